// Converts surface finishes, which tell how smooth a face must be.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a surface finish of the current model and adds it to the output, with its symbol or only
// with its value. Does nothing if the job's settings don't ask for surface finishes, or if this one
// must be converted later, together with a saved view that shows it (item.h). The host calls this
// function for each finish; `job` points to a dtarnFile, and `status` isn't used. Always returns 0,
// so that the host goes on to the next finish.
int dtarnFileConvertSurfFinish(const ZemModelitem* finish, int status, void* job);
