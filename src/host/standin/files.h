// Files that this program writes for the plug-in.
#pragma once

#include <string>

#include "host/standin/model.h"

namespace host {

// Returns the full path of a file that the plug-in names. A name like "hdws://ALIAS/NAME/x" leads
// into a workspace, any other is relative to the working directory. Returns "" when no server is
// registered as ALIAS.
std::string placeOf(const std::string& name);

// Writes a file. Returns ZEM_TK_INVALID_DIR when its folder doesn't exist.
ZemStatus writeFile(const std::string& path, const std::string& content);

// Writes the model's file, with the changes that the plug-in has made in memory, into `directory`,
// and also the files that it needs, such as those of its components, and pictures.
ZemStatus backup(Model* model, const std::string& directory);

// Whether host.json, the settings of this program, says that publishing has to fail: writing a
// model as a document of another CAD system.
bool publishingFails();

}  // namespace host
