// Surface finishes.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The host's visits come here. Converts one finish of the current model, if it is due and wanted, into
// an annotation of the node: its symbol, or its value alone. `job` is a dtarnFile. 0 to go on.
int dtarnFileConvertSurfFinish(const ZemModelitem* finish, int status, void* job);
