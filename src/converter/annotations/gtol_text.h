// Writes the frame of a geometric tolerance as a text. The frame consists of boxes with the
// characteristic (such as flatness), the value and the datums, in one or more rows.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnGtolText {
  std::string text;   // the frame with the boxed texts above and below it
  std::string frame;  // only the frame; "" when the host can't tell the characteristic
  bool hasIndicators = false;
};
dtarnGtolText dtarnGtolBuildText(const ZemModelitem* gtol);

// The frame of a geometric tolerance consists of boxes with its symbol, its value and its datums.
// Returns whether the text above or below the frame (`side` is ZEM_GTOL_TOP or ZEM_GTOL_BOTTOM)
// stands in a box, too, and so is a part of the frame.
bool dtarnGtolTextIsBoxed(const ZemModelitem* gtol, int side);

// Returns the output's code for a geometric characteristic. `type` is the host's number for it,
// such as ZEM_GTOL_FLATNESS. Returns -1 if the output has no code for it.
int dtarnGtolGetCode(int type);
