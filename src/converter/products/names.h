// Inside the products: names in a product-link description. They come from outside, so only their last
// part ever names a file that is written.
#pragma once

#include <cstdint>
#include <string>

struct ddplComponent;

const char* dtarnDplNameShown(const char* name);  // "<UNNAMED>" for null

// Destination, else source: for messages.
const char* dtarnDplComponentName(const ddplComponent* component);

// "bolt.prt" for "a/bolt.prt.3", and "bolt_m6.prt" for an instance of its family.
std::string dtarnDplFileName(const ddplComponent* component);
std::string dtarnDplBaseName(const ddplComponent* component);  // without the extension

// FILE:WkSp:WORKSPACE:Part:INSTANCE:Form:REPRESENTATION; texts that are missing are empty.
struct dtarnDplSource {
  explicit dtarnDplSource(const char* name);

  std::string file, workspace, part, form;
  int32_t type;  // by the file's extension

  std::string fileName() const;   // "bolt_m6.prt"
  std::string modelName() const;  // "bolt_m6<bolt>"

 private:
  std::string instance() const;  // "bolt_m6"; "" when it is the file's own model
};
