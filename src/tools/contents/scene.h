// Inside the tool: reads structure files for other viewers.
#pragma once

#include "tools/contents/product.h"

// Reads a scene (.vdi). Children come first, the product last. Shapes are named without their
// extension. A linked scene is a component without a name.
std::vector<Component> readScene(std::string_view file);

// Reads a structure file for the oldest viewers (.ed). Every occurrence of a part is a component of
// its own. Children come first, the product last.
std::vector<Component> readRecords(std::string_view file);

// Joins all occurrences with the same shape and the same name to one component.
std::vector<Component> joinOccurrences(const std::vector<Component>& components);
