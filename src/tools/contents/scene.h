// Inside the tool: reads structure files for other viewers.
#pragma once

#include "tools/contents/product.h"

// Reads the components of a scene, a structure file for other viewers (.vdi). Children come before
// the components that contain them, and the product comes last. Shapes are named without their
// extension.
std::vector<Component> readScene(std::string_view file);

// Reads the components of a structure file for the oldest viewers (.ed). If a part occurs several
// times, each occurrence is a component of its own.
std::vector<Component> readRecords(std::string_view file);

// Joins components that have the same shape and the same name to one that occurs several times.
std::vector<Component> joinOccurrences(const std::vector<Component>& components);
