// Computes into how many straight steps the sides of faces are divided, so that triangles keep the
// limits that the plug-in asks for, and neighbouring faces have the same points on their edge.
#pragma once

#include "host/standin/geometry/exact_face.h"
#include "host/standin/model.h"

namespace host {

// Limits for triangles; 0 means no limit.
struct Fineness {
  double angle = 0;        // between neighbouring triangles, in radians
  double chordHeight = 0;  // greatest distance of a triangle from its face

  bool operator==(const Fineness&) const = default;
};

int stepsAlong(const Curve& curve, const Fineness& fineness);
int stepsOn(Model* model, const Side& side, const Fineness& fineness);
// Returns the steps along u and along v, for a face whose triangles stand in rows (see isGrid).
std::array<int, 2> stepsAcross(const Face& face, const Fineness& fineness);

}  // namespace host
