// Converts geometric tolerances, which tell how exact the form or position of a face must be.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a geometric tolerance of the current model and adds it to the output. If it is attached
// to a dimension or a datum, its text is also added to that. Does nothing if the job's settings
// don't ask for tolerances, or if this one must be converted later, together with a saved view that
// shows it (item.h). The host calls this function for each tolerance; `job` points to a dtarnFile,
// and `status` isn't used. Always returns 0, so that the host goes on to the next tolerance.
int dtarnFileVisitGtol(const ZemModelitem* gtol, int status, void* job);

// dtarnModelGtolsConvert converts all geometric tolerances of the current model. After it,
// dtarnModelGtolsAssociate records in the other annotations which tolerances are attached to them.
// Both return 0, or -1 after they have reported an error.
int dtarnModelGtolsConvert(dtarnFile* job);
int dtarnModelGtolsAssociate(dtarnFile* job);
