// Datum tags: a letter in a box, and a triangle that stands on the datum.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a datum tag of the current model to an annotation of the model's node, if the recipe
// wants it and it isn't deferred (item.h). Serves as the action of a host visit; `job` is a
// dtarnFile. Returns 0 to continue the visit.
int dtarnFileConvertSetDatumTag(const ZemModelitem* tag, int status, void* job);
