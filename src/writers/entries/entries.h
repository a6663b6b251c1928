// Registers the writers of all output formats. The settings of a job (its recipe) decide which of
// them it uses.
#pragma once

void dvfWritersInit();
