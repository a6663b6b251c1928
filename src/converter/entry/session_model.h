// Handles requests for models that the host has already loaded: the model that the user is looking
// at, a model with a given name, or a component of either.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnRequest {
  std::string file, workspace, part, form;  // empty if not given
};

struct dtarnSessionModel {
  ZemMdl model = nullptr;
  ZemAsmcomppath path = {};  // path from the requested model to this one
};

// Finds the model that a request means among those that the host has loaded. Replaces the names in
// the request by those of the model's file. Returns true on success. Also returns true if the
// request names a file that must still be loaded; `found->model` stays null then. Returns false
// after it has reported an error.
bool dtarnSessionModelFind(dtarnRequest* request, dtarnSessionModel* found);

// Looks among the models that the host has loaded for exactly the file version that the request
// names. Returns false, without an error, if that version isn't loaded.
bool dtarnSessionVersionFind(const dtarnRequest& request, dtarnSessionModel* found);

// Converts a component path such as "12_7" to the ids in it. Ignores any text after them.
void dtarnComponentPathParse(const char* text, ZemAsmcomppath* path);
