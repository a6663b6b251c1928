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
  std::string shape;  // its shape file; "" without one
  std::optional<std::array<float, 6>>
      box;                            // of the shape: least corner, greatest corner, in metres
  std::vector<std::string> drawings;  // their files
  std::vector<uint32_t> children;     // a component that is placed twice stands here twice
  uint64_t places = 0;                // in the whole product
};

// Children stand before those that place them, the product itself last.
std::vector<Component> readProduct(std::string_view file);

// Triangles of the finest level; -1 for an ASCII file.
int64_t countTriangles(std::string_view file);

std::string readFile(const std::filesystem::path& name);
