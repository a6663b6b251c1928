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
  // A side with isIsoline lies on a line of constant u or v, between the parameters `from` and
  // `to`. The parameters of any other side are computed from its points.
  bool isIsoline = false;
  Parameters from = {}, to = {};

  // Null until all faces of the model are read, unless the model file names the edge.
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

// Whether the triangles stand in rows along u and v.
inline bool isGrid(const ExactFace& face) {
  return face.isWhole && face.surface.form != ZEM_SURFACE_PLANE;
}
// Whether a side of a whole face lies along u; otherwise it lies along v.
inline bool runsAlongU(const Side& side) { return side.from[1] == side.to[1]; }

// Makes a face that covers a range of its surface. Seen from outside, with v upwards, its contour
// starts at the lower left corner, or with `fromTop` at the upper right one. Sides without length
// are left out.
ExactFace coverRange(const Surface& surface, const Parameters& low, const Parameters& high,
                     bool isReversed, bool fromTop = false);

// Makes the part of a plane within closed contours, whose curves run in the directions that Side
// describes.
ExactFace cutPlane(const Matrix& frame, bool isReversed, std::vector<std::vector<Curve>> contours);

// Returns the parameters at shares of the face's range, 0 to 1 along u and v.
Parameters placeIn(const ExactFace& face, double u, double v);
Point outsideAt(const ExactFace& face, const Parameters& at);  // the normal to the outside

// Sets the range of a plane to the smallest one that contains its contours.
void fitRange(ExactFace* plane);

// Moves the face. Its outside stays outside even when the matrix mirrors it.
void move(ExactFace* face, const Matrix& matrix);
void scale(ExactFace* face, double factor);  // about the origin

// Returns the parameters on the face of points that follow each other along one side.
std::vector<Parameters> parametersAlong(const ExactFace& face, const Side& side,
                                        const std::vector<Point>& points);

}  // namespace host
