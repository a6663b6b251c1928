// Inside the tool: structure files for other viewers.
#pragma once

#include "tools/contents/product.h"

// Of a scene (.vdi). Children come first, the product last; shapes are named without their ending.
std::vector<Component> readScene(std::string_view file);

// Of a structure file for the oldest viewers (.ed): a component for each occurrence.
std::vector<Component> readRecords(std::string_view file);

// One component for all occurrences of a shape under one name.
std::vector<Component> joinOccurrences(const std::vector<Component>& components);
