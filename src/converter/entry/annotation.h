// Small questions about annotated items, component paths and the output format.
#pragma once

#include "host/interface/zem.h"

struct dvfFile;

// True when the structure file is written for the viewer of the current generation.
bool dtarnFileIsKStelOutput(const dvfFile* file);

enum dtarnPathOrder : int {
  DTARN_PATH_DIFFERENT = -1,
  DTARN_PATH_EQUAL = 0,
  DTARN_PATH_ABOVE = 1,  // the first one leads to an assembly above the second
  DTARN_PATH_BELOW = 2,
};
dtarnPathOrder dtarnCompPathCompare(const ZemAsmcomppath* a, const ZemAsmcomppath* b);

// Whether a component of a foreign document carries another name than its container's file.
bool dtarnUniteChildNameDiffers(ZemMdl model);
