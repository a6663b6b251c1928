// Geometric tolerances.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a geometric tolerance of the current model to an annotation of the model's node, if the
// recipe wants it and it isn't deferred (item.h). If it hangs on a dimension or a datum, these get
// its text, too. Serves as the action of a host visit; `job` is a dtarnFile. Returns 0 to continue
// the visit.
int dtarnFileVisitGtol(const ZemModelitem* gtol, int status, void* job);

// Both functions visit all geometric tolerances of the current model. dtarnModelGtolsConvert
// converts them; dtarnModelGtolsAssociate then notes in other annotations which tolerances hang on
// them. Both return 0, or -1 after they have reported an error.
int dtarnModelGtolsConvert(dtarnFile* job);
int dtarnModelGtolsAssociate(dtarnFile* job);
