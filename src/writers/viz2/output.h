// Inside the library: the parts of geometry and material files, in binary or text form. Everything
// that an open... function begins must be ended with close().
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "writers/viz2/blocks.h"

namespace viz2 {

struct Level {
  float nearDist;
  float farDist;  // -1: no limit
  std::optional<std::vector<float>> centre;
};

struct Vertices {
  uint8_t format;  // VertexFlag
  std::vector<float> values;
};

class Output {
 public:
  virtual ~Output() = default;
  virtual void header(bool materials) = 0;
  virtual void boundary(const float box[6], const float sphere[4]) = 0;

  virtual void openObject() = 0;
  virtual void openLevel(const Level& level) = 0;
  virtual void openGroup(const std::string& material, bool bothSides, uint8_t format) = 0;
  virtual void openMesh(const Vertices& vertices) = 0;
  virtual void strip(const std::vector<uint32_t>& indices) = 0;
  virtual void triangles(const std::vector<uint32_t>& indices) = 0;
  virtual void line(const Vertices& vertices) = 0;
  virtual void points(const Vertices& vertices) = 0;

  virtual void openTexture(const std::string& name) = 0;
  virtual void openMaterial(const std::string& name) = 0;  // "" if it has no name
  virtual void text(Token entry, const std::string& text) = 0;
  virtual void mode(Token entry, uint32_t mode) = 0;  // an unknown mode is reported
  virtual void numbers(Token entry, const std::vector<float>& numbers) = 0;

  virtual void close() = 0;
  virtual std::string finish() = 0;  // returns the whole file
};

std::unique_ptr<Output> createBinaryOutput();
std::unique_ptr<Output> createTextOutput();

// Returns the name of a material or texture as geometry and material files contain it: in the
// character set of the language, and with other characters in place of those that would end the
// name, such as quotation marks.
std::string plainName(const char* name);

// The words by which text files name the filters of a texture. The index is the number of the
// filter; 0 has the name "".
extern const std::vector<const char*> minifyModes;
extern const std::vector<const char*> magnifyModes;

}  // namespace viz2
