// Reads structure files and the shape files that they name, as far as people ask about a product.
//
// Records are walked by their sizes, so that most of what they hold needn't be known here. Failures
// are std::runtime_error: those of readProduct and namingFile name the file, the others say only what
// is wrong with it: "ends too early".
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

using Box = std::array<float, 6>;  // least corner, greatest corner, in metres

struct Component {
  std::string name;
  std::string shape;       // its shape file, in scenes without the ending; "" without one
  std::string link;        // a structure file of its own that describes it; "" without one
  std::optional<Box> box;  // of the shape with its annotations
  std::vector<std::string> drawings;  // their files
  std::vector<uint32_t> children;     // a component that is placed twice stands here twice
  uint64_t places = 0;                // in the whole product
};

struct Product {
  std::vector<Component> components;  // files as seen from the folder of the first one
  std::vector<std::string> files;     // the structure files, the first one in front
};

// Of a structure file (.kss) with all that it is linked to, a scene (.vdi) or a file for the oldest
// viewers (.ed). In the first one children stand before those that place them, the product itself
// last; of the others there are the components with shapes.
Product readProduct(const std::filesystem::path& structure);

// What a shape file shows from near: its triangles, -1 when it can't tell, and the box around its mesh.
struct ShapeFacts {
  int64_t triangles = -1;
  std::optional<Box> box;
};

// Of a binary .ol file, without making anything of it; no facts for any other.
ShapeFacts readRecordedShape(std::string_view file);

// The files that were written with one that can't name them all, as seen from its folder.
std::vector<std::string> readFileList(const std::filesystem::path& structure);

std::string readFile(const std::filesystem::path& name);

// What `read` answers. Its failures get the file's name in front.
template <class Read>
auto namingFile(const std::filesystem::path& file, Read read) {
  try {
    return read();
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(file.string() + " " + error.what());
  }
}
