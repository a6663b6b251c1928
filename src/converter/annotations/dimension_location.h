// Where the host draws a dimension: points in the coordinates of the converted model.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"
#include "host/interface/zem.h"

struct dtarnFile;

// One of the two things that a dimension lies between.
struct dtarnDimensionEnd {
  struct PathPoint {
    dmdVector point;
    int type;  // ZEM_WITNESS_...
  };

  dmdVector witness = {0, 0, 0};  // on the model
  dmdVector arrow = {0, 0, 0};    // of the dimension line
  int32_t hostArrow = 1;
  bool isErased = false;           // the witness line isn't drawn
  bool isClipped = false;          // cut away as a whole
  std::vector<PathPoint> path;     // of the witness line; empty for a straight one
  std::optional<dmdVector> depth;  // where a line leads from its first point, out of the plane

  bool hasWitnessLine() const { return !isErased && !isClipped; }
};

struct dtarnDimensionLocation {
  dmdVector text = {0, 0, 0};
  std::optional<double> elbow;  // length of a line along the text from there; below 0 to the left
  dtarnDimensionEnd ends[2];
  bool hasWitnessLines = false;  // else `witness` has no meaning
  bool isOrdinate = false;       // one witness line and no dimension line
  bool hasArrows = false;        // an ordinate dimension may have a dimension line after all
  int32_t arrowState = 0;        // ZEM_ARROWS_...
};

// False after a report.
bool dtarnDimensionGetLocation(const dtarnFile* job, const ZemModelitem* dimension,
                               dtarnDimensionLocation* location);
