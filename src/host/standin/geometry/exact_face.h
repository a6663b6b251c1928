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
  // Where it runs straight through the parameters; else they follow from its points.
  bool isIsoline = false;
  Parameters from = {}, to = {};

  const Edge* edge = nullptr;  // once all faces of the model are read, or if the file names it
  bool runsAlong = true;       // like the edge
};

using Contour = std::vector<Side>;

struct ExactFace {
  Surface surface;
  Parameters low = {}, high = {};  // the range, with all of the face inside
  Parameters shift = {};           // what the plug-in's parameters lack of these
  bool isReversed = false;         // outside is against (by u) x (by v)
  bool isWhole = false;            // covers the range: its contour has no sides but its four
  std::vector<Contour> contours;   // the outer one first
};

// Whether the triangles stand in rows along u and v.
inline bool isGrid(const ExactFace& face) {
  return face.isWhole && face.surface.form != ZEM_SURFACE_PLANE;
}
inline bool runsAlongU(const Side& side) { return side.from[1] == side.to[1]; }  // of a whole face

// A face that covers a range of its surface. The contour starts where u and v are least as seen from
// outside, or with `fromTop` at the opposite corner. Sides that are a point are left out.
ExactFace coverRange(const Surface& surface, const Parameters& low, const Parameters& high,
                     bool isReversed, bool fromTop = false);

// The part of a plane within closed rows of curves, which run as those of a Contour.
ExactFace cutPlane(const Matrix& frame, bool isReversed, std::vector<std::vector<Curve>> contours);

// At shares of the range, 0 to 1 along u and v.
Parameters placeIn(const ExactFace& face, double u, double v);
Point outsideAt(const ExactFace& face, const Parameters& at);  // the normal

// The smallest range around the contours of a plane.
void fitRange(ExactFace* plane);

// A mirrored face keeps its outside.
void move(ExactFace* face, const Matrix& matrix);
void scale(ExactFace* face, double factor);  // about the origin

// Places on the face for a row of points along one side.
std::vector<Parameters> parametersAlong(const ExactFace& face, const Side& side,
                                        const std::vector<Point>& points);

}  // namespace host
