// Internal to this folder: names in a product-link description. They come from outside, so only the
// last part of such a name is used for files that are written.
#pragma once

#include <cstdint>
#include <string>

struct ddplComponent;

const char* dtarnDplNameShown(const char* name);  // "<UNNAMED>" for null

// Returns the component's destination, or its source if it has none. For messages.
const char* dtarnDplComponentName(const ddplComponent* component);

// Returns the name of the component's model file, such as "bolt.prt" for "a/bolt.prt.3", or
// "bolt_m6.prt" for an instance of its family.
std::string dtarnDplFileName(const ddplComponent* component);
std::string dtarnDplBaseName(const ddplComponent* component);  // without the extension

// The parts of a name such as FILE:WkSp:WORKSPACE:Part:INSTANCE:Form:REPRESENTATION. Parts that are
// missing are empty.
struct dtarnDplSource {
  explicit dtarnDplSource(const char* name);

  std::string file, workspace, part, form;
  int32_t type;  // ZEM_MDL_..., from the file's extension

  std::string fileName() const;   // such as "bolt_m6.prt"
  std::string modelName() const;  // such as "bolt_m6<bolt>"

 private:
  std::string instance() const;  // such as "bolt_m6"; "" for the file's own model
};
