#include "converter/annotations/dimension_arc.h"

#include <cmath>
#include <numbers>

#include "converter/annotations/dimension_location.h"

using std::numbers::pi;

dmdVector dtarnDimensionArc::pointAt(double at) const {
  return centre + radius * (std::cos(at) * start + std::sin(at) * side);
}

double dtarnDimensionArc::angleOf(const dmdVector& point) const {
  const double at = std::atan2(dot(point - centre, side), dot(point - centre, start));
  return at < 0 ? at + 2 * pi : at;
}

std::vector<dmdVector> dtarnDimensionArc::divide(double from, double to) const {
  // Angle between neighbouring points, in radians. It is so small that the straight lines between
  // them stay within a thousandth of the radius from the arc.
  constexpr double kStep = pi / 60;
  const int count = 1 + static_cast<int>(std::fabs(to - from) / kStep);
  std::vector<dmdVector> points;
  for (int i = 0; i <= count; i++) points.push_back(pointAt(from + (to - from) * i / count));
  return points;
}

namespace {

struct Line {
  dmdVector point, direction;
};

// Returns the last piece of a witness line, the line that leads from the measured edge to the arc.
Line lastPieceOf(const dtarnDimensionEnd& end) {
  const size_t count = end.path.size();
  if (end.isClipped || count == 0 || end.path.back().type != ZEM_WITNESS_END) {
    return {end.witness, end.arrow - end.witness};
  }
  const dmdVector& before = count > 1 ? end.path[count - 2].point : end.witness;
  return {before, end.path.back().point - before};
}

// Returns the part of `direction` that is perpendicular to `axis`. `axis` must be a unit vector.
dmdVector across(const dmdVector& axis, const dmdVector& direction) {
  return direction - dot(axis, direction) * axis;
}

}  // namespace

std::optional<dtarnDimensionArc> dtarnDimensionFindArc(const dtarnDimensionLocation& location,
                                                       double degrees) {
  constexpr double kParallel = 1e-8;  // sine of the angle up to which lines count as parallel
  // For an angle of 180 degrees: the distance between the two arrows, relative to the radius. It is
  // a little more than 2, because the arrows lie slightly outside the arc.
  constexpr double kStraight = 2.05;
  const Line a = lastPieceOf(location.ends[0]), b = lastPieceOf(location.ends[1]);
  const dmdVector &first = location.ends[0].arrow, &second = location.ends[1].arrow;
  const dmdVector normal = cross(a.direction, b.direction);
  const bool isStraight = length(normal) < kParallel * length(a.direction) * length(b.direction);

  dtarnDimensionArc arc = {};
  if (!isStraight) {
    const double along = dot(cross(b.point - a.point, b.direction), normal) / squaredLength(normal);
    arc.centre = a.point + along * a.direction;
    arc.radius = length(first - arc.centre);
  } else if (dot(a.direction, b.direction) < 0) {
    arc.centre = 0.5 * (first + second);
    arc.radius = length(second - first) / kStraight;
  }
  arc.start = unit(first - arc.centre);
  arc.side = unit(across(arc.start, (isStraight ? location.text : second) - arc.centre));
  if (!(arc.radius > 0) || !(squaredLength(arc.side) > 0)) return std::nullopt;
  arc.angle = isStraight ? pi : arc.angleOf(second);
  if (std::fabs(degrees) > 180) {  // the arc runs the long way round
    arc.side = -1 * arc.side;
    arc.angle = 2 * pi - arc.angle;
  }
  return arc;
}
