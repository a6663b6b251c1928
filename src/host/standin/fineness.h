// Computes into how many straight steps the sides of faces are divided, so that triangles keep the
// limits that the plug-in asks for, and neighbouring faces have the same points on their edge.
#pragma once

#include "host/standin/geometry/exact_face.h"
#include "host/standin/model.h"

namespace host {

// How closely the triangles of a face have to follow the face. A value of 0 means that there is no
// limit.
struct Fineness {
  double angle = 0;        // between neighbouring triangles, in radians
  double chordHeight = 0;  // greatest distance of a triangle from its face

  bool operator==(const Fineness&) const = default;
};

int stepsAlong(const Curve& curve, const Fineness& fineness);
int stepsOn(Model* model, const Side& side, const Fineness& fineness);
// Returns into how many steps a face is divided along u and along v. This is for curved faces that
// cover a whole rectangle of u and v, so that their triangles stand in rows.
std::array<int, 2> stepsAcross(const Face& face, const Fineness& fineness);

}  // namespace host
