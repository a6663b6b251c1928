// Exact surfaces: points, normals and parameters on them, and their form in model files.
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
  int type = ZEM_SURFACE_PLANE;  // the type that the host reports; usually the same
  Matrix frame = identity();
  double values[2] = {};      // radius or half angle; second radius
  std::vector<Curve> curves;  // in the coordinates of `frame`

  // The next members describe a NURBS surface only. The points are in the coordinates of `frame`,
  // too. Point (i, j) has the index i * (number of points along v) + j.
  Knots knots[2];
  std::vector<Weighted> points;
  bool hasWeights = false;
};

bool isAngle(const Surface& surface, int direction);   // whether u (0) or v (1) is an angle
bool isLength(const Surface& surface, int direction);  // whether u (0) or v (1) is a length
// Returns the lowest and the highest value that u (`direction` 0) or v (1) can have on the surface.
// They are infinite, as on a plane or a cylinder, unless curves or knots limit the surface in that
// direction.
std::array<double, 2> limitsOf(const Surface& surface, int direction);

Point pointAt(const Surface& surface, const Parameters& at);
// Returns the unit normal in the direction of (derivative by u) x (derivative by v). Where a
// derivative has no length, as at a pole, the direction is taken towards `inside`, a place within
// the face.
Point normalAt(const Surface& surface, const Parameters& at, const Parameters& inside);
// Returns by which factor a small piece of the surface is larger than the rectangle of its
// parameters.
double stretchAt(const Surface& surface, const Parameters& at);
// Returns the parameters at which the surface is nearest to the point. The search starts at `near`.
Parameters parametersOf(const Surface& surface, const Point& point, const Parameters& near);

void move(Surface* surface, const Matrix& matrix);
void scale(Surface* surface, double factor);  // about the origin

// Returns the curve on the surface between two places that have the same u or the same v.
Curve isolineOf(const Surface& surface, const Parameters& from, const Parameters& to);

// Returns the part of the surface between two corners as a NURBS surface with the same parameters.
Surface asNurbs(const Surface& surface, const Parameters& low, const Parameters& high);

// Reads a surface from the one key that names its form ("plane", "cylinder", ... "nurbs"), and its
// "type", "at" and "axes".
Surface readSurface(JsonObject& json);
bool hasSurface(const JsonObject& json);

}  // namespace host
