// Files that the host writes for the plug-in.
#pragma once

#include <string>

#include "host/standin/model.h"

namespace host {

// Returns the path of a file that the plug-in names. A name like "hdws://ALIAS/NAME/x" leads into a
// workspace, any other is relative to the working directory. Returns "" when no server is
// registered as ALIAS.
std::string placeOf(const std::string& name);

// Returns ZEM_TK_INVALID_DIR when the folder doesn't exist.
ZemStatus writeFile(const std::string& path, const std::string& content);

// Writes the model with the plug-in's changes, and the models that it refers to.
ZemStatus backup(Model* model, const std::string& directory);

// Whether host.json demands that publishing a document fails.
bool publishingFails();

}  // namespace host
