// The exact form of faces: a part of a surface within contours. Edges: edges.h.
#pragma once

#include <vector>

#include "host/standin/geometry/surface.h"

namespace host {

struct Edge;

// A piece of a face's boundary. It runs counter-clockwise round the face as seen from outside, in
// holes clockwise.
struct Side {
  Curve curve;
  // Whether the side is a line of constant u or v on the surface, between the parameters `from` and
  // `to`. The parameters of any other side are computed from its points.
  bool isIsoline = false;
  Parameters from = {}, to = {};

  // The edge that this side shares with the neighbouring face. Null until all faces of the model
  // are read, unless the model file names the edge.
  const Edge* edge = nullptr;
  bool runsAlong = true;  // whether the side runs in the direction of `edge`
};

using Contour = std::vector<Side>;

struct ExactFace {
  Surface surface;
  Parameters low = {}, high = {};  // range of the parameters, which contains the whole face
  Parameters shift = {};           // to add to the plug-in's parameters to get those of the surface
  bool isReversed = false;         // the outside is against (derivative by u) x (derivative by v)
  bool isWhole = false;  // covers its range: the contour consists of the range's four sides
  std::vector<Contour> contours;  // the outer one first
};

// Whether the triangles of the face stand in rows along u and v.
inline bool isGrid(const ExactFace& face) {
  return face.isWhole && face.surface.form != ZEM_SURFACE_PLANE;
}
// Whether u changes along a side of the face, not v. This is for faces that cover a whole rectangle
// of their surface's parameters, so each side has a constant u or a constant v.
inline bool runsAlongU(const Side& side) { return side.from[1] == side.to[1]; }

// Makes a face that covers a rectangle of the surface's parameters, from `low` to `high`. Seen from
// outside, with v upwards, its contour starts at the lower left corner, or with `fromTop` at the
// upper right one. Sides without length are left out.
ExactFace coverRange(const Surface& surface, const Parameters& low, const Parameters& high,
                     bool isReversed, bool fromTop = false);

// Makes a flat face within closed contours, in the xy plane of `frame`. Its outside is in the
// direction of the z axis, or opposite to it when `isReversed` is true. Seen from outside, the
// outer contour has to run counter-clockwise, and holes clockwise.
ExactFace cutPlane(const Matrix& frame, bool isReversed, std::vector<std::vector<Curve>> contours);

// Returns the parameters at a place in the rectangle of u and v that contains the face. The
// arguments `u` and `v` run from 0 to 1 across this rectangle.
Parameters placeIn(const ExactFace& face, double u, double v);
Point outsideAt(const ExactFace& face, const Parameters& at);  // the normal to the outside

// Sets the parameter range of a flat face to the smallest rectangle that contains its contours.
void fitRange(ExactFace* plane);

// Moves the face. Its outside stays outside even when the matrix mirrors it.
void move(ExactFace* face, const Matrix& matrix);
void scale(ExactFace* face, double factor);  // about the origin

// Returns the face's parameters (u, v) for points on one of its sides. The points have to be in
// their order along the side.
std::vector<Parameters> parametersAlong(const ExactFace& face, const Side& side,
                                        const std::vector<Point>& points);

}  // namespace host
