// Internal to this folder: names in a product-link description. They come from outside, so only the
// last part of such a name is used for files that are written.
#pragma once

#include <cstdint>
#include <string>

struct ddplComponent;

const char* dtarnDplNameShown(const char* name);  // "<UNNAMED>" for null

// Returns the name of a component for messages. A product-link description, the file that says what
// to make of each component, can give it a new name (its destination). If there is none, returns
// the name of its source.
const char* dtarnDplComponentName(const ddplComponent* component);

// Returns the name of the component's model file, without folder and version: "bolt.prt" for
// "a/bolt.prt.3". If the file contains several variants (a family table), this is the name of the
// variant, such as "bolt_m6.prt".
std::string dtarnDplFileName(const ddplComponent* component);
std::string dtarnDplBaseName(const ddplComponent* component);  // without the extension

// Splits the name of a source model, such as FILE:WkSp:WORKSPACE:Part:INSTANCE:Form:REPRESENTATION.
// Parts that are missing are empty.
struct dtarnDplSource {
  explicit dtarnDplSource(const char* name);

  std::string file, workspace, part, form;
  int32_t type;  // ZEM_MDL_..., from the file's extension

  // Returns the path of the file. If the name is relative, it counts from the folder of the
  // product-link description, which is the file `description`.
  std::string path(const std::string& description) const;
  std::string fileName() const;   // such as "bolt_m6.prt"
  std::string modelName() const;  // such as "bolt_m6<bolt>"

 private:
  std::string instance() const;  // such as "bolt_m6"; "" for the file's own model
};
