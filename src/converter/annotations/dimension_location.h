// Where the host draws a dimension: points in the coordinates of the converted model.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"
#include "host/interface/zem.h"

struct dtarnFile;

// One of the two ends of a dimension: its arrow, and its witness line, which leads from the
// measured point on the model to the arrow.
struct dtarnDimensionEnd {
  struct PathPoint {
    dmdVector point;
    int type;  // ZEM_WITNESS_...
  };

  dmdVector witness = {0, 0, 0};  // where the witness line begins, on the model
  dmdVector arrow = {0, 0, 0};    // tip of the arrow at the dimension line
  int32_t hostArrow = 1;          // the host's number for the type of arrow
  bool isErased = false;          // the witness line isn't drawn
  bool isClipped = false;         // the whole witness line is cut away
  std::vector<PathPoint> path;    // of the witness line; empty for a straight one
  // If the measured point lies outside the annotation plane, this is the point; otherwise there is
  // no value. A line then connects the point with the first point of `path`, the witness line.
  std::optional<dmdVector> depth;

  bool hasWitnessLine() const { return !isErased && !isClipped; }
};

struct dtarnDimensionLocation {
  dmdVector text = {0, 0, 0};
  std::optional<double> elbow;  // length of the elbow along the text; negative to the left
  dtarnDimensionEnd ends[2];
  bool hasWitnessLines = false;  // otherwise `witness` has no meaning
  bool isOrdinate = false;       // has one witness line, and usually no dimension line
  bool hasArrows = false;        // has a dimension line with arrows
  int32_t arrowState = 0;        // ZEM_ARROWS_...
};

// Reads from the host where it draws a dimension. Returns false after it has reported an error.
bool dtarnDimensionGetLocation(const dtarnFile* job, const ZemModelitem* dimension,
                               dtarnDimensionLocation* location);
