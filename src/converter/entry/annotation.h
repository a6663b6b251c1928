// Small functions that compare component paths, and that answer questions about the output format
// and the names of components.
#pragma once

#include "host/interface/zem.h"

struct dvfFile;

// Returns whether the structure file is in a format for current viewers, not for older ones.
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
