// Datum tags: a letter in a box, and a triangle that stands on the datum.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The host's visits come here. Converts one tag of the current model, if it is due and wanted, into an
// annotation of the node. `job` is a dtarnFile. 0 to go on.
int dtarnFileConvertSetDatumTag(const ZemModelitem* tag, int status, void* job);
