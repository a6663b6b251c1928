// Cables: with a node for each, those of a harness, else the segments of a part in the part's own
// node. All of them: dtarnModelConvertCables (passes.inc).
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The cables of the current model, below its node. 1 when done, -1 after a report.
int dtarnFileConvertHarnessCables(dtarnFile* job);

// Features of a visit; `data` is the job. They answer 0, to go on.
int dtarnFileConvertCableSegment(const ZemFeature* feature, int status, void* data);
int dtarnFileConvertCableCosmetics(const ZemFeature* feature, int status, void* data);
