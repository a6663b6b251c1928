// Reads shape files of every format for which there is a reader.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "tools/contents/product.h"

// Returns the number of triangles in a shape file and the box around them. If the file can't be
// read, the number is -1 and there is no box.
ShapeFacts readShape(const std::filesystem::path& shape);

struct ShapeContents {
  int64_t levels = 0;    // of detail
  int64_t surfaces = 0;  // exact ones, which a viewer measures
  int64_t annotations = 0;
};

// Reads a shape file completely, with its exact geometry and annotations, and counts what is in it.
// What is wrong with it goes to standard error. Returns nothing if it can't be read.
std::optional<ShapeContents> checkShape(const std::filesystem::path& shape);
