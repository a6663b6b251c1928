// Registers all writers with the structure model, which chooses among them according to the recipe.
#pragma once

void dvfWritersInit();
