// Makes the writers known to the structure model, which chooses among them by the recipe.
#pragma once

void dvfWritersInit();
