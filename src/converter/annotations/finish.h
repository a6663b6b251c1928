// Surface finishes.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a surface finish of the current model to an annotation of the model's node, which shows
// its symbol or only its value, if the recipe wants it and it isn't deferred (item.h). Serves as
// the action of a host visit; `job` is a dtarnFile. Returns 0 to continue the visit.
int dtarnFileConvertSurfFinish(const ZemModelitem* finish, int status, void* job);
