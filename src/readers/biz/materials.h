// Inside the library: the appearances from material files. They are kept for the whole process, as
// the geometry files that refer to them may be read in a later job.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "readers/biz/blocks.h"

struct dappAppearance;
struct dappFile;
struct dappTexture;

namespace biz {

// Returns the appearance that `reference` names after its last colon, so "red" for "frame:red". If
// `table` doesn't have it yet, adds a copy of the one from the material files that were read before
// or, when they don't have it, an appearance without a material.
dappAppearance* findAppearance(dappFile* table, const std::string& reference);

class MaterialReader {
 public:
  explicit MaterialReader(const Source& source) : source_(source) {}
  Step read(uint16_t token, std::string_view content);

 private:
  Step readTexture(std::string_view content);
  Step readMaterial(std::string_view content);
  dappTexture* textureOf(std::string_view reference) const;

  const Source& source_;
  std::vector<std::pair<std::string, dappTexture*>>
      textures_;  // of this file, by their names in it
};

}  // namespace biz
