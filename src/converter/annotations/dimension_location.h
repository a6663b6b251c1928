// Where the host draws a dimension: points in the coordinates of the converted model.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"
#include "host/interface/zem.h"

struct dtarnFile;

// One end of a dimension.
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
  // End of a line that leads from the first point of `path` out of the plane.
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

// Reads the location from the host. Returns false after it has reported an error.
bool dtarnDimensionGetLocation(const dtarnFile* job, const ZemModelitem* dimension,
                               dtarnDimensionLocation* location);
