// Reads shape files of every format for which there is a reader.
#pragma once

#include <filesystem>

#include "tools/contents/product.h"

// Returns the number of triangles in a shape file and the box around them. If the file can't be
// read, the number is -1 and there is no box.
ShapeFacts readShape(const std::filesystem::path& shape);
