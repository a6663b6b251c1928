// Makes the models that a product-link description wants (driver/ddpl/file.h): the source models are
// loaded, renamed, lose components, get parameters and are regenerated. Their files stay as they are.
#pragma once

#include <string>

class dtarnUsersModels;
struct ddplFile;

// The host may write files for new names into `folder`. What a user works on isn't changed: that is an
// error. 0, or -1 (reported). Either way each component's `client` is the model that was made for it, null for
// one that shares the model of another component, and `fullPath` the file that it came from.
int dtarnDplGenerate(ddplFile* file, const std::string& folder, const dtarnUsersModels& others);
