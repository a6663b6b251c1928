// Reads structure files and the shape files to which they refer, as far as necessary to describe a
// product.
//
// Most records are skipped by their size, so their content needn't be known here. Errors are
// reported as std::runtime_error. readProduct and namingFile add the name of the file; the messages
// of the other functions only say what is wrong with it, such as "ends too early".
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

using Box = std::array<float, 6>;  // smallest, then greatest coordinates, in metres

struct Component {
  std::string name;
  std::string shape;       // its shape file, without extension in scenes; "" if it has none
  std::string link;        // its own structure file, if another file describes it; otherwise ""
  std::string path;        // in scenes, "LIBRARY/NAME" if it is a definition in a library
  std::string linkedPath;  // path of its definition, if another scene has that; otherwise ""
  std::optional<Box> box;  // box of the shape with its annotations
  std::vector<std::string> drawings;  // names of the drawing files
  std::vector<uint32_t> children;     // indices; a component that is placed twice occurs twice
  uint64_t places = 0;                // how often it occurs in the whole product
};

// All file names are relative to the folder of the first structure file.
struct Product {
  std::vector<Component> components;
  std::vector<std::string> files;    // the structure files; the one that was asked for comes first
  std::vector<std::string> missing;  // linked structure files that don't exist
};

// Reads a structure file (.kss), a scene (.vdi) or a structure file for the oldest viewers (.ed),
// with all files linked to it. For a .kss file, children come before the components that contain
// them, and the product itself comes last. For the other formats, only components with shapes or
// drawings are returned.
Product readProduct(const std::filesystem::path& structure);

// What a shape file shows at the finest level of detail: the number of triangles (-1 if unknown)
// and the box around them.
struct ShapeFacts {
  int64_t triangles = -1;
  std::optional<Box> box;
};

// Reads a shape file (.ol), as far as its triangles and its size are concerned. Only works for
// binary files. For others, the number of triangles is -1.
ShapeFacts readRecordedShape(std::string_view file);

// Returns the files that belong to a structure file but aren't named in it, relative to its folder.
// The job has listed them in a separate file.
std::vector<std::string> readFileList(const std::filesystem::path& structure);

std::string readFile(const std::filesystem::path& name);

// Calls `read` and returns its result. If it throws an exception, adds the name of the file to the
// message.
template <class Read>
auto namingFile(const std::filesystem::path& file, Read read) {
  try {
    return read();
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(file.string() + " " + error.what());
  }
}
