// Small functions that compare component paths and examine output formats and component names.
#pragma once

#include "host/interface/zem.h"

struct dvfFile;

// Returns whether the structure file is written for viewers of the current generation.
bool dtarnFileIsKStelOutput(const dvfFile* file);

enum dtarnPathOrder : int {
  DTARN_PATH_DIFFERENT = -1,
  DTARN_PATH_EQUAL = 0,
  DTARN_PATH_ABOVE = 1,  // `a` leads to an assembly above `b`
  DTARN_PATH_BELOW = 2,
};
dtarnPathOrder dtarnCompPathCompare(const ZemAsmcomppath* a, const ZemAsmcomppath* b);

// Returns whether a component that comes from another CAD system has a different name than the file
// that contains it.
bool dtarnUniteChildNameDiffers(ZemMdl model);
