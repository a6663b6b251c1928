// The frames of geometric tolerances as texts: boxes with the characteristic, its value and the datums,
// one row above the other.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnGtolText {
  std::string text;   // all of it: also the boxed texts above and below
  std::string frame;  // the boxes alone; "" when the host doesn't know the characteristic
  bool hasIndicators = false;
};
dtarnGtolText dtarnGtolBuildText(dtarnFile* job, const ZemModelitem* gtol);

// A text of the host for annotations, by the symbol font of the current model.
std::string dtarnGtolConvertText(const dtarnFile* job, const char16_t* text);

// Whether the text above or below the frame (ZEM_GTOL_TOP, ZEM_GTOL_BOTTOM) is a part of it.
bool dtarnGtolTextIsBoxed(const ZemModelitem* gtol, int side);

// The code of the characteristic in the output; -1 for one that it doesn't have.
int dtarnGtolGetCode(int type);
