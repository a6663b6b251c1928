// Files that the host writes for the plug-in.
#pragma once

#include <string>

#include "host/standin/model.h"

namespace host {

// Where a name leads that the plug-in gives: into a workspace of the session ("hdws://ALIAS/NAME/x"),
// or from the working directory. "" for a server that isn't registered.
std::string placeOf(const std::string& name);

// ZEM_TK_INVALID_DIR when there is no such folder.
ZemStatus writeFile(const std::string& path, const std::string& content);

// Writes the model with what the plug-in changed in it, and the models that it refers to.
ZemStatus backup(Model* model, const std::string& directory);

// Whether documents can't be published, as host.json wants it.
bool publishingFails();

}  // namespace host
