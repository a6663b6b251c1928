// Geometric tolerances.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The host's visits come here. Converts one tolerance of the current model, if it is due and wanted,
// into an annotation of the node. Dimensions and datums get the texts of those that hang on them.
// `job` is a dtarnFile. 0 to go on.
int dtarnFileVisitGtol(const ZemModelitem* gtol, int status, void* job);

// Both visit all geometric tolerances of the current model: to convert them, and then to tell dimensions
// and datums which of them hang there. 0, or -1 after a report.
int dtarnModelGtolsConvert(dtarnFile* job);
int dtarnModelGtolsAssociate(dtarnFile* job);
