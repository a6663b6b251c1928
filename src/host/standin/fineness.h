// Into how many straight steps the sides of faces are cut, so that triangles keep their limits and
// neighbours agree.
#pragma once

#include "host/standin/geometry/exact_face.h"
#include "host/standin/model.h"

namespace host {

// A limit of 0 is none.
struct Fineness {
  double angle = 0;        // between neighbours, in radians
  double chordHeight = 0;  // between face and triangle

  bool operator==(const Fineness&) const = default;
};

int stepsAlong(const Curve& curve, const Fineness& fineness);
int stepsOn(Model* model, const Side& side, const Fineness& fineness);
// Along u and along v, for a face whose triangles stand in rows (isGrid).
std::array<int, 2> stepsAcross(const Face& face, const Fineness& fineness);

}  // namespace host
