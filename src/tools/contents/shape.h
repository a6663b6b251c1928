// Triangles of shape files, of every format that has a reader.
#pragma once

#include <cstdint>
#include <filesystem>

// Of the finest level; -1 for a file that can't be read back.
int64_t countTriangles(const std::filesystem::path& shape);
