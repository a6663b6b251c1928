// The frame of a geometric tolerance as a text: boxes with the characteristic, the value and the
// datums, one row above the other.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnGtolText {
  std::string text;   // the frame with the boxed texts above and below it
  std::string frame;  // only the frame; "" when the host can't tell the characteristic
  bool hasIndicators = false;
};
dtarnGtolText dtarnGtolBuildText(dtarnFile* job, const ZemModelitem* gtol);

// Converts a text of the host to an annotation text. The symbol font of the current model decides
// which symbols it can have.
std::string dtarnGtolConvertText(const dtarnFile* job, const char16_t* text);

// Whether the text above or below the frame (ZEM_GTOL_TOP, ZEM_GTOL_BOTTOM) is a part of it.
bool dtarnGtolTextIsBoxed(const ZemModelitem* gtol, int side);

// Returns the code of a characteristic (ZEM_GTOL_...) in the output, or -1 when it has none.
int dtarnGtolGetCode(int type);
