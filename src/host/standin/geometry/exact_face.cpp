/*
 * Builds faces from a surface and contours, and moves, scales and measures them in the surface's
 * parameters. coverRange makes sides that know their parameters, while those of cutPlane carry
 * only curves. parametersAlong therefore interpolates for the first kind and searches on the
 * surface for the second. Changes to a face have to keep its surface, range, side curves and side
 * parameters in step, and its contours in their direction as seen from outside.
 */
#include "host/standin/geometry/exact_face.h"

#include <algorithm>

#include "host/standin/geometry/vector.h"

namespace host {

namespace {

bool isPoint(const Curve& curve) {
  constexpr double kRounding = 1e-9;
  const Point start = pointAlong(curve, 0), end = pointAlong(curve, 1);
  const double size = kRounding * (1 + length(start));
  // Equal ends aren't enough, since a closed circle has them too. Its point at 0.4 lies far from
  // the start. The tolerance grows with the distance from the origin, as rounding errors do.
  return distance(start, end) < size && distance(start, pointAlong(curve, 0.4)) < size;
}

bool isMirror(const Matrix& m) {
  const Point x = turn(m, {1, 0, 0}), y = turn(m, {0, 1, 0}), z = turn(m, {0, 0, 1});
  // The axes of a mirrored frame are left-handed. With x negated, x cross y is (0, 0, -1), and the
  // product with z is -1.
  return dot(cross(x, y), z) < 0;
}

// Returns the parameters at which the search for the point of the face nearest to `point` starts:
// the best of 17 x 17 evenly spaced places.
Parameters nearestOfGrid(const ExactFace& face, const Point& point) {
  constexpr int kSteps = 16;
  Parameters best = face.low;
  double least = HUGE_VAL;
  for (int i = 0; i <= kSteps; i++) {
    for (int j = 0; j <= kSteps; j++) {
      const Parameters at = placeIn(face, double(i) / kSteps, double(j) / kSteps);
      const double way = distance(pointAt(face.surface, at), point);
      // Of equally near places, the first one stays, which has the lower u.
      if (way >= least) continue;
      least = way;
      best = at;
    }
  }
  return best;
}

// Returns the parameters of points along an edge of the face. The search goes from the middle to
// both ends, since these can lie at a pole, where a point doesn't tell all of its parameters.
std::vector<Parameters> searchAlong(const ExactFace& face, const std::vector<Point>& points) {
  const size_t middle = points.size() / 2;
  const bool isPlane = face.surface.form == ZEM_SURFACE_PLANE;
  std::vector<Parameters> places(points.size());
  // Needs at least one point. Only the middle point pays for the grid search; the others start
  // from their neighbour's result.
  places[middle] = parametersOf(face.surface, points[middle],
                                isPlane ? face.low : nearestOfGrid(face, points[middle]));
  for (size_t i = middle + 1; i < points.size(); i++) {
    places[i] = parametersOf(face.surface, points[i], places[i - 1]);
  }
  // The condition tests `i` before lowering it, so place 0 is still reached and the unsigned
  // counter ends the loop in time.
  for (size_t i = middle; i-- > 0;) {
    places[i] = parametersOf(face.surface, points[i], places[i + 1]);
  }
  return places;
}

}  // namespace

// The corners run counter-clockwise when u points right and v up. Seen from the other side, u
// points left, so a reversed face swaps the corners in pairs. The range (0, 0) to (2, 1) then
// gives (2, 0), (0, 0), (0, 1), (2, 1).
ExactFace coverRange(const Surface& surface, const Parameters& low, const Parameters& high,
                     bool isReversed, bool fromTop) {
  ExactFace face;
  face.surface = surface;
  face.low = low;
  face.high = high;
  face.isReversed = isReversed;
  face.isWhole = true;
  Parameters corners[4] = {low, {high[0], low[1]}, high, {low[0], high[1]}};
  if (isReversed) {
    std::swap(corners[0], corners[1]);
    std::swap(corners[2], corners[3]);
  }
  Contour contour;
  for (int i = 0; i < 4; i++) {
    // Two corners further on is the opposite corner.
    const int first = fromTop ? i + 2 : i;
    Side side = {{}, true, corners[first % 4], corners[(first + 1) % 4]};
    side.curve = isolineOf(surface, side.from, side.to);
    // At a pole or the tip of a cone, a side shrinks to a point. Its neighbours meet there, so the
    // contour stays closed without it.
    if (!isPoint(side.curve)) contour.push_back(std::move(side));
  }
  face.contours = {std::move(contour)};
  return face;
}

ExactFace cutPlane(const Matrix& frame, bool isReversed, std::vector<std::vector<Curve>> contours) {
  ExactFace face;
  face.surface.frame = frame;
  face.isReversed = isReversed;
  face.contours.reserve(contours.size());
  for (std::vector<Curve>& curves : contours) {
    Contour& contour = face.contours.emplace_back();
    contour.reserve(curves.size());
    for (Curve& curve : curves) contour.push_back({std::move(curve)});
  }
  // Has to come after the contours are filled, as the range is computed from them.
  fitRange(&face);
  return face;
}

Parameters placeIn(const ExactFace& face, double u, double v) {
  return {std::lerp(face.low[0], face.high[0], u), std::lerp(face.low[1], face.high[1], v)};
}

Point outsideAt(const ExactFace& face, const Parameters& at) {
  const Point normal = normalAt(face.surface, at, placeIn(face, 0.5, 0.5));
  return face.isReversed ? -1.0 * normal : normal;
}

void fitRange(ExactFace* plane) {
  Matrix inverse;
  invert(plane->surface.frame, &inverse);
  Box box;
  for (const Contour& contour : plane->contours) {
    // In the coordinates of the plane's frame, x and y are the parameters u and v. The frame needs
    // axes that don't lie in one plane, or it has no inverse.
    for (const Side& side : contour) box.add(boxOf(moved(side.curve, inverse)));
  }
  plane->low = {box.low[0], box.low[1]};
  plane->high = {box.high[0], box.high[1]};
}

void move(ExactFace* face, const Matrix& matrix) {
  move(&face->surface, matrix);
  const bool isMirrored = isMirror(matrix);
  // Mirroring turns the surface's own normal against the outside, so the flag changes with it.
  face->isReversed ^= isMirrored;
  for (Contour& contour : face->contours) {
    for (Side& side : contour) {
      side.curve = moved(side.curve, matrix);
      if (!isMirrored) continue;
      side.curve = reversed(side.curve);
      // The parameters have to swap together with the curve, since parametersAlong applies the
      // same share to both.
      std::swap(side.from, side.to);
    }
    // Reversed sides join up only in the opposite order: A, B, C become C, B, A, each running
    // backwards.
    if (isMirrored) std::reverse(contour.begin(), contour.end());
  }
}

void scale(ExactFace* face, double factor) {
  scale(&face->surface, factor);
  const auto stretch = [&](Parameters* at) {
    for (int i : {0, 1}) {
      // Parameters that are angles stay the same at any size.
      if (isLength(face->surface, i)) (*at)[i] *= factor;
    }
  };
  for (Parameters* at : {&face->low, &face->high, &face->shift}) stretch(at);
  for (Contour& contour : face->contours) {
    for (Side& side : contour) {
      scale(&side.curve, factor);
      stretch(&side.from);
      stretch(&side.to);
    }
  }
}

std::vector<Parameters> parametersAlong(const ExactFace& face, const Side& side,
                                        const std::vector<Point>& points) {
  if (!side.isIsoline) return searchAlong(face, points);
  constexpr double kRounding = 1e-9;
  std::vector<Parameters> places;
  // An isoline needs at least two points, because `last` is the divisor below.
  const size_t last = points.size() - 1;
  for (size_t i = 0; i <= last; i++) {
    // The points divide an edge into equal parts. The side of the face lies on this edge, and
    // nearly always the same shares of it lead to the points. Only when that isn't so, the share is
    // searched for.
    const Point& point = points[i];
    // With five points, the second has the share 0.25, or 0.75 when the side runs against the
    // edge.
    double share = double(side.runsAlong ? i : last - i) / last;
    if (distance(pointAlong(side.curve, share), point) > kRounding * (1 + length(point))) {
      share = shareOf(side.curve, point);
    }
    places.push_back(
        {std::lerp(side.from[0], side.to[0], share), std::lerp(side.from[1], side.to[1], share)});
  }
  return places;
}

}  // namespace host
