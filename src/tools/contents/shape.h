// Reads shape files of every format for which there is a reader.
#pragma once

#include <filesystem>

#include "tools/contents/product.h"

// Returns the number of triangles in a shape file and the box around them. If the file can't be
// read, the number is -1 and there is no box.
ShapeFacts readShape(const std::filesystem::path& shape);

// Reads a shape file completely, with its exact geometry and annotations. What is wrong with it
// goes to standard error. Returns false if it can't be read.
bool checkShape(const std::filesystem::path& shape);
