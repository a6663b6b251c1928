// Reads shape files of every format for which there is a reader.
#pragma once

#include <filesystem>

#include "tools/contents/product.h"

// Returns the number of triangles and the box of a shape; -1 triangles and no box if the file can't
// be read.
ShapeFacts readShape(const std::filesystem::path& shape);
