// Reads a structure file and the shape files that it names, as far as people ask about a product.
//
// Records are walked by their sizes, so that most of what they hold needn't be known here. Failures
// are std::runtime_error, with a text that goes on from the file's name: "ends too early".
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct Component {
  std::string name;
  std::string shape;  // its shape file, in scenes without the ending; "" without one
  std::optional<std::array<float, 6>>
      box;                            // of the shape: least corner, greatest corner, in metres
  std::vector<std::string> drawings;  // their files
  std::vector<uint32_t> children;     // a component that is placed twice stands here twice
  uint64_t places = 0;                // in the whole product
};

// Of a structure file (.kss), a scene (.vdi) or a file for the oldest viewers (.ed). In the first one
// children stand before those that place them, the product itself last; of the others there are the
// components with shapes.
std::vector<Component> readProduct(std::string_view file);

// Triangles of the finest level of a binary .ol file; -1 for any other.
int64_t countRecordedTriangles(std::string_view file);

// The files that were written with one that can't name them all, as seen from its folder.
std::vector<std::string> readFileList(const std::filesystem::path& structure);

std::string readFile(const std::filesystem::path& name);
