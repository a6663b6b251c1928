// Inside the products: names in a product-link description. They come from outside, so only their last
// part ever names a file that is written.
#pragma once

#include <cstdint>
#include <string>

struct ddplComponent;

const char* dtarnDplNameShown(const char* name);  // "<UNNAMED>" for null

// "bolt" for "a/bolt.prt.3"
std::string dtarnDplBaseName(const std::string& name);

// That of the destination, else of the source.
const char* dtarnDplComponentName(const ddplComponent* component);

// FILE:WkSp:WORKSPACE:Part:INSTANCE:Form:REPRESENTATION; texts that are missing are empty.
struct dtarnDplSource {
  explicit dtarnDplSource(const char* name);

  std::string file, workspace, part, form;
  int32_t type;  // by the file's extension

  std::string modelName() const;  // "bolt_m6<bolt>"
};
