// Handles requests for models that are already in the host's session: the model that the user is
// looking at, a model with a given name, or a component of either.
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

// Finds the requested model in session, and replaces the names in the request by those of its file.
// Returns true without a model if the request names a file that must be loaded, and false after it
// has reported an error.
bool dtarnSessionModelFind(dtarnRequest* request, dtarnSessionModel* found);

// Finds the model that the host has loaded from the file of the request, in exactly that version.
// Returns false, without an error, if there is none in session.
bool dtarnSessionVersionFind(const dtarnRequest& request, dtarnSessionModel* found);

// Parses component ids such as "12_7". Ignores any text after them.
void dtarnComponentPathParse(const char* text, ZemAsmcomppath* path);
