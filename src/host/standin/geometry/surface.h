// Exact surfaces: points, normals and parameters on them, and how the model files give them.
#pragma once

#include <array>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/geometry/curve.h"

namespace host {

using Parameters = std::array<double, 2>;  // u and v; angles in radians

// What u and v mean, in the surface's own frame:
//
//   plane              x; y
//   cylinder           angle; z
//   cone               angle; height above the apex
//   torus              angle round z; angle round the tube. A first radius of 0 makes a sphere.
//   ruled              share of both curves; share of the way from one to the other
//   revolved, round z  angle; parameter of the curve
//   extruded, along z  parameter of the curve; height
//   NURBS              its own
struct Surface {
  int form = ZEM_SURFACE_PLANE;  // ZEM_SURFACE_PLANE to …NURBS
  int type = ZEM_SURFACE_PLANE;  // what the host calls it; usually the same
  Matrix frame = identity();
  double values[2] = {};      // radius or half angle; second radius
  std::vector<Curve> curves;  // in the frame

  // Of a NURBS surface, in the frame too. Point (i, j) stands at i * (number in v) + j.
  Knots knots[2];
  std::vector<Weighted> points;
  bool hasWeights = false;
};

bool isAngle(const Surface& surface, int direction);   // of u (0) or v (1)
bool isLength(const Surface& surface, int direction);  // others are shares and parameters of curves
// Where it ends in one direction. Surfaces with a frame and numbers alone never do.
std::array<double, 2> limitsOf(const Surface& surface, int direction);

Point pointAt(const Surface& surface, const Parameters& at);
// Of length 1, along (by u) x (by v). A place inside the face tells the side at poles.
Point normalAt(const Surface& surface, const Parameters& at, const Parameters& inside);
// The area of a small piece, by the area of its parameters.
double stretchAt(const Surface& surface, const Parameters& at);
// Where the surface is nearest to a point, looked for from a place near by.
Parameters parametersOf(const Surface& surface, const Point& point, const Parameters& near);

void move(Surface* surface, const Matrix& matrix);
void scale(Surface* surface, double factor);  // about the origin

// The curve between two places that share u or v.
Curve isolineOf(const Surface& surface, const Parameters& from, const Parameters& to);

// With the same parameters between two corners, as a surface of the form NURBS.
Surface asNurbs(const Surface& surface, const Parameters& low, const Parameters& high);

// From the one key that names a form, "plane" to "nurbs", with "type", "at" and "axes".
Surface readSurface(JsonObject& json);
bool hasSurface(const JsonObject& json);

}  // namespace host
