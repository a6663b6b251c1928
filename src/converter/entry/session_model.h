// Requests for a model that the host holds already: the one that its user looks at, one by name, or a
// component inside one of these.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnRequest {
  std::string file, workspace, part, form;  // "" for those that are missing
};

struct dtarnSessionModel {
  ZemMdl model = nullptr;
  ZemAsmcomppath path = {};  // from the model that was asked for to this one
};

// Finds the model, and says in the request which file it came from. True without a model when the
// request names a file that has to be loaded; false after a report.
bool dtarnSessionModelFind(dtarnRequest* request, dtarnSessionModel* found);

// Component ids such as "12_7"; what follows them is left out.
void dtarnComponentPathParse(const char* text, ZemAsmcomppath* path);
