// Creates the models for a product-link description (driver/ddpl/file.h): loads the source models,
// renames them, deletes components, sets parameters and regenerates the result. The source files
// stay unchanged.
#pragma once

#include <string>

class dtarnUsersModels;
struct ddplFile;

// Creates the models for the product-link description `file`, which says for each component which
// model to use and how to change it. Returns 0 on success and -1 after it has reported an error. In
// both cases, `client` of each component is then the model that was created for it, or null if it
// shares the model of another component. `fullPath` of the component is the file from which the
// model was loaded.
//
// The host may write files for renamed models into `folder`. `others` are the models on which a
// user works: it is an error if the description would change one of them.
int dtarnDplGenerate(ddplFile* file, const std::string& folder, const dtarnUsersModels& others);
