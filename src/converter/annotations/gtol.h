// Geometric tolerances.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The host's visits come here. Converts one tolerance of the current model, if it is due and wanted,
// into an annotation of the node. Dimensions and datums get the texts of those that hang on them.
// `job` is a dtarnFile. 0 to go on.
int dtarnFileVisitGtol(const ZemModelitem* gtol, int status, void* job);
