/*
 * Computes points, derivatives and normals of parametric surfaces, finds the parameters of a
 * point, returns lines of constant u or v as curves, converts surfaces to NURBS and reads them
 * from model files. `form` selects the formulas, while `type` is merely carried along. The
 * formulas work in the surface's own frame, and `frame` then takes their results to model space.
 * Parameter 0 is u and parameter 1 is v. A new form needs its branch in pointInFrame() and
 * slopesInFrame(), on which the rest builds, and in limitsOf(), knotsFor() and isolineInFrame();
 * without one it is treated as a plane in several of them.
 */
#include "host/standin/geometry/surface.h"

#include <algorithm>
#include <cmath>

#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/vector.h"

namespace host {

namespace {

constexpr Point kUp = {0, 0, 1};

Point turnRoundZ(const Point& p, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {c * p[0] - s * p[1], s * p[0] + c * p[1], p[2]};
}

// Whether the surface results from turning a profile in the xz plane round z: cylinder, cone or
// torus.
bool isTurned(const Surface& s) {
  return s.form == ZEM_SURFACE_CYLINDER || s.form == ZEM_SURFACE_CONE ||
         s.form == ZEM_SURFACE_TORUS;
}

// Returns the point of the profile at v, for turned surfaces. A cylinder has its radius in
// values[0], a cone its half angle in radians, with the apex at v = 0 and negative x below it. A
// torus has the distance of the tube's centre from the axis in values[0] and the tube's radius in
// values[1]: with 3 and 1, x is 4 at v = 0 and 2 at v = pi.
Point profileAt(const Surface& s, double v) {
  if (s.form == ZEM_SURFACE_CYLINDER) return {s.values[0], 0, v};
  if (s.form == ZEM_SURFACE_CONE) return {v * std::tan(s.values[0]), 0, v};
  return {s.values[0] + s.values[1] * std::cos(v), 0, s.values[1] * std::sin(v)};
}

// The derivative of profileAt() by v; both must change together. For a cone it is longer than 1,
// because v is the height and not the length along the slope.
Point profileSlopeAt(const Surface& s, double v) {
  if (s.form == ZEM_SURFACE_CYLINDER) return kUp;
  if (s.form == ZEM_SURFACE_CONE) return {std::tan(s.values[0]), 0, 1};
  return {-s.values[1] * std::sin(v), 0, s.values[1] * std::cos(v)};
}

// Turns a share from 0 to 1 into the curve's own parameter: share 0.25 of a curve from 2 to 6 is
// parameter 3.
double parameterAt(const Curve& curve, double share) {
  return std::lerp(firstOf(curve), lastOf(curve), share);
}

// Adds up the control points near (u, v), still multiplied by their weights. They are stored with
// v running fastest: with 4 control points along v, the one at place 2 along u and 1 along v has
// index 2 * 4 + 1 = 9. pointOf() or slopeOf() has to remove the weight afterwards.
Weighted nurbsSum(const Surface& s, const Blend& byU, const Blend& byV) {
  Weighted sum = {};
  for (size_t i = 0; i < byU.values.size(); i++) {
    const size_t row = (byU.first + i) * s.knots[1].count() + byV.first;
    for (size_t j = 0; j < byV.values.size(); j++) {
      for (int k = 0; k < 4; k++) sum[k] += byU.values[i] * byV.values[j] * s.points[row + j][k];
    }
  }
  return sum;
}

// For a ruled surface, u is a share of both curves and v leads from the first curve to the second.
// A revolved surface has the angle in u and the curve's parameter in v; a tabulated cylinder has
// the curve's parameter in u and the height in v.
Point pointInFrame(const Surface& s, double u, double v) {
  if (isTurned(s)) return turnRoundZ(profileAt(s, v), u);
  switch (s.form) {
    case ZEM_SURFACE_RULED:
      return between(pointAlong(s.curves[0], u), pointAlong(s.curves[1], u), v);
    case ZEM_SURFACE_REVOLVED:
      return turnRoundZ(pointAt(s.curves[0], v), u);
    case ZEM_SURFACE_TABULATED_CYLINDER:
      return pointAt(s.curves[0], u) + v * kUp;
    case ZEM_SURFACE_NURBS:
      return pointOf(nurbsSum(s, blendAt(s.knots[0], u), blendAt(s.knots[1], v)));
    default:
      return {u, v, 0};
  }
}

struct Slopes {
  Point byU, byV;
};

Slopes slopesInFrame(const Surface& s, double u, double v) {
  if (isTurned(s)) {
    // Turning moves a point p in the direction z x p, with a speed equal to its distance from the
    // axis. The derivative by u is therefore zero on the axis, which normalAt() and searchFrom()
    // have to allow for.
    return {cross(kUp, turnRoundZ(profileAt(s, v), u)), turnRoundZ(profileSlopeAt(s, v), u)};
  }
  switch (s.form) {
    case ZEM_SURFACE_RULED: {
      Point along[2];
      for (int i = 0; i < 2; i++) {
        const Curve& curve = s.curves[i];
        // u is a share here, so the chain rule brings in the length of the curve's parameter
        // range. For a curve from 2 to 6 the derivative is multiplied by 4.
        along[i] = (lastOf(curve) - firstOf(curve)) * slopeAt(curve, parameterAt(curve, u));
      }
      return {between(along[0], along[1], v),
              pointAlong(s.curves[1], u) - pointAlong(s.curves[0], u)};
    }
    case ZEM_SURFACE_REVOLVED:
      return {cross(kUp, turnRoundZ(pointAt(s.curves[0], v), u)),
              turnRoundZ(slopeAt(s.curves[0], v), u)};
    case ZEM_SURFACE_TABULATED_CYLINDER:
      return {slopeAt(s.curves[0], u), kUp};
    case ZEM_SURFACE_NURBS: {
      const Blend byU = blendAt(s.knots[0], u), byV = blendAt(s.knots[1], v);
      const Weighted value = nurbsSum(s, byU, byV);
      // Points and weights both change along the surface, so slopeOf() needs the weighted sum as
      // well as its derivative.
      return {slopeOf(value, nurbsSum(s, slopesAt(s.knots[0], u), byV)),
              slopeOf(value, nurbsSum(s, byU, slopesAt(s.knots[1], v)))};
    }
    default:
      return {{1, 0, 0}, {0, 1, 0}};
  }
}

// The derivatives in model space. They are directions, so they are turned with the frame but not
// shifted by its origin.
Slopes slopesAt(const Surface& surface, const Parameters& at) {
  const Slopes slopes = slopesInFrame(surface, at[0], at[1]);
  return {turn(surface.frame, slopes.byU), turn(surface.frame, slopes.byV)};
}

}  // namespace

// Whether a parameter is an angle in radians; direction 0 is u, 1 is v. Parameters that are
// neither angles nor lengths, as those of NURBS and ruled surfaces, give false here and in
// isLength().
bool isAngle(const Surface& surface, int direction) {
  if (direction == 0) return isTurned(surface) || surface.form == ZEM_SURFACE_REVOLVED;
  return surface.form == ZEM_SURFACE_TORUS;
}

bool isLength(const Surface& surface, int direction) {
  if (surface.form == ZEM_SURFACE_PLANE) return true;
  return direction == 1 &&
         (surface.form == ZEM_SURFACE_CYLINDER || surface.form == ZEM_SURFACE_CONE ||
          surface.form == ZEM_SURFACE_TABULATED_CYLINDER);
}

// Returns the range in which a parameter may lie. Where a curve or knots define the surface, the
// range ends with them. Angles, and lengths along straight lines, have no limits, so callers must
// be ready for infinite values.
std::array<double, 2> limitsOf(const Surface& s, int direction) {
  if (s.form == ZEM_SURFACE_NURBS) return {s.knots[direction].first(), s.knots[direction].last()};
  if (s.form == ZEM_SURFACE_RULED) return {0, 1};
  const bool isAlong =
      s.form == (direction == 0 ? ZEM_SURFACE_TABULATED_CYLINDER : ZEM_SURFACE_REVOLVED);
  if (isAlong) return {firstOf(s.curves[0]), lastOf(s.curves[0])};
  return {-HUGE_VAL, HUGE_VAL};
}

Point pointAt(const Surface& surface, const Parameters& at) {
  return transform(surface.frame, pointInFrame(surface, at[0], at[1]));
}

// Returns the unit normal, in the direction of the derivative by u times the derivative by v.
// `inside` is a place away from the degenerate one, and it decides on which side of a pole or an
// apex the normal is taken.
Point normalAt(const Surface& surface, const Parameters& at, const Parameters& inside) {
  if (isTurned(surface)) {
    // Near a pole the derivative by u is almost zero. Its direction is then computed from the side
    // of the z axis on which the profile lies; the profile is the curve that was turned round this
    // axis.
    const double side = profileAt(surface, inside[1])[0] < 0 ? -1 : 1;
    const Point byU = turn(surface.frame, turnRoundZ({0, side, 0}, at[0]));
    const Point byV = turn(surface.frame, turnRoundZ(profileSlopeAt(surface, at[1]), at[0]));
    return unit(cross(byU, byV));
  }
  // The cross product is compared with the lengths of its factors, so the test depends on the
  // angle between them and not on the model's size. It also fails when a derivative is zero, as
  // where an edge of a net shrinks to a point. The normal is then taken a ten-millionth of the way
  // towards `inside`: from 0 towards 0.5, that is at 5e-8.
  constexpr double kFlat = 1e-9, kInwards = 1e-7;
  const Slopes slopes = slopesAt(surface, at);
  const Point normal = cross(slopes.byU, slopes.byV);
  if (length(normal) > kFlat * length(slopes.byU) * length(slopes.byV)) return unit(normal);
  const Slopes beside = slopesAt(
      surface, {std::lerp(at[0], inside[0], kInwards), std::lerp(at[1], inside[1], kInwards)});
  return unit(cross(beside.byU, beside.byV));
}

// Returns the area on the surface for a unit of area in the parameters, as needed for integrals.
// On a cylinder of radius 5 it is 5, since the derivative by u has length 5 and that by v length
// 1.
double stretchAt(const Surface& surface, const Parameters& at) {
  const Slopes slopes = slopesAt(surface, at);
  return length(cross(slopes.byU, slopes.byV));
}

// ---- Parameters of a point

namespace {

// Returns `angle`, in radians, plus as many whole turns as bring it nearest to `near`.
double nearTo(double near, double angle) { return near + std::remainder(angle - near, 2 * kPi); }

// Returns the parameters at which the surface is nearest to the point. The search begins at `at`
// and makes Gauss-Newton steps until a step is too small to matter. The angle of a revolved surface
// changes by a quarter turn at most, since steps next to the axis would lead round it many times.
Parameters searchFrom(const Surface& surface, const Point& point, Parameters at) {
  const double longest = surface.form == ZEM_SURFACE_REVOLVED ? kPi / 2 : HUGE_VAL;
  constexpr int kSteps = 100;
  constexpr double kSmallest = 1e-15;
  for (int i = 0; i < kSteps; i++) {
    const Slopes by = slopesAt(surface, at);
    const Point rest = point - pointAt(surface, at);
    const double uu = dot(by.byU, by.byU), uv = dot(by.byU, by.byV), vv = dot(by.byV, by.byV);
    const double u = dot(by.byU, rest), v = dot(by.byV, rest);
    // This is the determinant of the 2 x 2 equations for the step. When it is nearly zero, because
    // the derivatives are parallel or one vanishes, u and v take separate steps instead, and a
    // zero derivative gives no step.
    const double area = uu * vv - uv * uv;
    Parameters step = {uu > 0 ? u / uu : 0, vv > 0 ? v / vv : 0};
    if (area > 1e-12 * uu * vv) step = {(u * vv - v * uv) / area, (v * uu - u * uv) / area};
    step[0] = std::clamp(step[0], -longest, longest);
    const Parameters before = at;
    // Clamping keeps the parameters where curves and knots are defined. The step is measured after
    // clamping, so a search that is pressed against a limit ends as well.
    for (int k = 0; k < 2; k++) {
      const auto [low, high] = limitsOf(surface, k);
      at[k] = std::clamp(at[k] + step[k], low, high);
    }
    if (std::fabs(at[0] - before[0]) + std::fabs(at[1] - before[1]) < kSmallest) break;
  }
  return at;
}

}  // namespace

// Planes and turned surfaces have formulas; the other forms are searched, starting at `near`.
// `near` also selects among parameters that mean the same point: the result is the angle within
// half a turn of it.
Parameters parametersOf(const Surface& surface, const Point& point, const Parameters& near) {
  const bool isPlane = surface.form == ZEM_SURFACE_PLANE;
  if (!isPlane && !isTurned(surface)) return searchFrom(surface, point, near);
  Matrix inverse;
  invert(surface.frame, &inverse);
  const Point p = transform(inverse, point);
  if (isPlane) return {p[0], p[1]};
  // On the axis the angle has no meaning, so the one in `near` is kept.
  Parameters at = {near[0], p[2]};
  const double radius = std::hypot(p[0], p[1]);
  // Where the profile has a negative x, a point lies opposite to its angle. On a cone of 45° with
  // `near` at v = -1, the point (0, 1, -1) gives atan2(-1, 0) = -90°, and turning the profile's
  // point (-1, 0, -1) by that leads back to it.
  const double side = profileAt(surface, near[1])[0] < 0 ? -1 : 1;
  const double isOnAxis = 1e-9 * (1 + std::fabs(surface.values[0]) + std::fabs(surface.values[1]));
  if (radius > isOnAxis) at[0] = nearTo(near[0], std::atan2(side * p[1], side * p[0]));
  if (surface.form == ZEM_SURFACE_TORUS) {
    // The angle round the tube's centre. With radii 3 and 1, a point at distance 2 from the axis
    // and height 0 gives atan2(0, -1) = pi, the inner side of the ring.
    at[1] = nearTo(near[1], std::atan2(p[2], side * radius - surface.values[0]));
  }
  return at;
}

// Points are row vectors, so the surface's own frame is applied first and `matrix` after it.
void move(Surface* surface, const Matrix& matrix) {
  surface->frame = multiply(surface->frame, matrix);
}

// Scales about the origin of the model. The axes keep length 1, so the sizes are scaled in their
// place. Parameters that are lengths change their meaning: the point at v = 2 of a cylinder is at
// v = 20 after scaling by 10.
void scale(Surface* surface, double factor) {
  for (int i = 12; i < 15; i++) surface->frame[i] *= factor;
  if (surface->form != ZEM_SURFACE_CONE) {  // a cone has an angle in place of a radius
    for (double& radius : surface->values) radius *= factor;
  }
  for (Curve& curve : surface->curves) scale(&curve, factor);
  // The weight must stay as it is, so it is divided out before scaling and multiplied in again.
  for (Weighted& point : surface->points) point = weighted(factor * pointOf(point), point[3]);
}

// ---- Curves on surfaces

namespace {

// Returns the arc on which the point `from` moves when it is turned round the z axis, from the
// angle `first` to the angle `last`, in radians.
Curve arcRoundZ(const Point& from, double first, double last) {
  Curve arc = {ZEM_CURVE_ARC};
  arc.centre = {0, 0, from[2]};
  // Angles count from the direction of `from`, so the arc's angle equals the surface's u, even for
  // a profile with negative x.
  arc.x = unit({from[0], from[1], 0});
  arc.y = cross(kUp, arc.x);
  arc.radii[0] = arc.radii[1] = std::hypot(from[0], from[1]);
  arc.angles[0] = first;
  arc.angles[1] = last;
  return arc;
}

// Returns the part of a torus at the fixed u `angle`, with v from `first` to `last` as the arc's
// angle. On a sphere the centre is the origin, and the arc is a meridian.
Curve tubeArc(const Surface& s, double angle, double first, double last) {
  Curve arc = {ZEM_CURVE_ARC};
  arc.centre = turnRoundZ({s.values[0], 0, 0}, angle);
  arc.x = turnRoundZ({1, 0, 0}, angle);
  arc.y = kUp;
  arc.radii[0] = arc.radii[1] = s.values[1];
  arc.angles[0] = first;
  arc.angles[1] = last;
  return arc;
}

// Returns knots for a spline that can have the same shape as any spline with one of the given knot
// vectors.
Knots merge(const std::vector<Knots>& all) {
  Knots merged = {1, {}};
  std::vector<double> values;
  for (const Knots& knots : all) {
    merged.degree = std::max(merged.degree, knots.degree);
    values.insert(values.end(), knots.values.begin(), knots.values.end());
  }
  std::sort(values.begin(), values.end());
  // The range is taken from the first knot vector, so the others must have the same one;
  // asShares() sees to that.
  const double first = all[0].first(), last = all[0].last(), rounding = 1e-12 * (last - first);
  merged.values.assign(merged.degree + 1, first);
  double before = first;
  for (double value : values) {
    // Skips knots already handled, and those at both ends, which are added with full multiplicity
    // outside the loop.
    if (value < before + rounding || value > last - rounding) continue;
    int times = 1;  // multiplicity that the least smooth of the splines needs there
    for (const Knots& knots : all) {
      const auto isHere = [&](double knot) { return std::fabs(knot - value) < rounding; };
      const auto count = std::count_if(knots.values.begin(), knots.values.end(), isHere);
      // A higher degree makes a spline smoother at a knot unless the knot is repeated more often.
      // A corner of a polyline, a single knot of degree 1, needs 3 - 1 + 1 = 3 knots in degree 3.
      if (count > 0) times = std::max(times, merged.degree - knots.degree + int(count));
    }
    merged.values.insert(merged.values.end(), times, value);
    before = value + rounding;
  }
  merged.values.insert(merged.values.end(), merged.degree + 1, last);
  return merged;
}

// Maps the range of the knots to 0 to 1, so {2, 2, 4, 6, 6} with degree 1 becomes {0, 0, 0.5, 1,
// 1}. The range must not be empty.
Knots asShares(Knots knots) {
  const double first = knots.first(), size = knots.last() - first;
  for (double& knot : knots.values) knot = (knot - first) / size;
  return knots;
}

// Returns the knots for writing the surface as a spline in one direction, from `low` to `high`.
// They fix how many points are interpolated. Directions that are straight lines need just two
// control points.
Knots knotsFor(const Surface& s, int direction, double low, double high) {
  const Knots straight = {1, {low, low, high, high}};
  if (isTurned(s)) {
    const bool isArc = direction == 0 || s.form == ZEM_SURFACE_TORUS;
    return isArc ? knotsForArc(low, high) : straight;
  }
  if (s.form == ZEM_SURFACE_NURBS) return partOf(s.knots[direction], low, high);
  if (s.form == ZEM_SURFACE_REVOLVED && direction == 0) return knotsForArc(low, high);
  // The angle of a revolved surface has been dealt with above, so what remains is its v, along the
  // curve.
  const bool isAlong = s.form == ZEM_SURFACE_REVOLVED ||
                       (s.form == ZEM_SURFACE_TABULATED_CYLINDER && direction == 0);
  if (isAlong) return partOf(knotsFor(s.curves[0]), low, high);
  if (s.form != ZEM_SURFACE_RULED || direction == 1) return straight;
  return partOf(merge({asShares(knotsFor(s.curves[0])), asShares(knotsFor(s.curves[1]))}), low,
                high);
}

// Returns a line of constant u or v as a spline, for surfaces where there is no formula for it.
Curve followLine(const Surface& s, const Parameters& from, const Parameters& to) {
  // `from` and `to` must agree exactly in one parameter; the other one runs. Knots have to ascend,
  // so the spline is built from low to high and reversed at the end if `to` is the lower one.
  const int direction = from[0] == to[0] ? 1 : 0;
  const double low = std::min(from[direction], to[direction]);
  const double high = std::max(from[direction], to[direction]);
  Curve curve = {ZEM_CURVE_B_SPLINE};
  curve.knots = knotsFor(s, direction, low, high);
  curve.hasWeights = s.hasWeights;
  const std::vector<double> supports = supportsOf(curve.knots);
  std::vector<Columns> rows;
  for (double support : supports) {
    Parameters at = from;
    at[direction] = support;
    // A net is interpolated with its weights multiplied in, because in that form it is a plain
    // spline along the line. Dividing first would give a quotient, which these knots can't
    // reproduce in general.
    rows.push_back({s.form == ZEM_SURFACE_NURBS
                        ? nurbsSum(s, blendAt(s.knots[0], at[0]), blendAt(s.knots[1], at[1]))
                        : weighted(pointInFrame(s, at[0], at[1]))});
  }
  for (const Columns& row : interpolate(curve.knots, supports, std::move(rows))) {
    curve.points.push_back(row[0]);
  }
  return from[direction] < to[direction] ? curve : reversed(curve);
}

// Returns the line between two places with equal u or equal v, in the surface's frame. It prefers
// arcs, straight lines and parts of the surface's own curves; followLine() serves nets and the
// inner lines of ruled surfaces.
Curve isolineInFrame(const Surface& s, const Parameters& from, const Parameters& to) {
  const bool isAlongU = from[1] == to[1];
  const Curve straight =
      lineBetween(pointInFrame(s, from[0], from[1]), pointInFrame(s, to[0], to[1]));
  if (isTurned(s) && isAlongU) return arcRoundZ(profileAt(s, from[1]), from[0], to[0]);
  switch (s.form) {
    case ZEM_SURFACE_TORUS:
      return tubeArc(s, from[0], from[1], to[1]);
    case ZEM_SURFACE_REVOLVED: {
      if (isAlongU) return arcRoundZ(pointAt(s.curves[0], from[1]), from[0], to[0]);
      const double c = std::cos(from[0]), sn = std::sin(from[0]);
      // The matrix turns by the angle u. Its first row is the image of the x axis, since points
      // are row vectors.
      return moved(partOf(s.curves[0], from[1], to[1]),
                   {c, sn, 0, 0, -sn, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    }
    case ZEM_SURFACE_TABULATED_CYLINDER: {
      if (!isAlongU) return straight;
      Matrix shift = identity();
      shift[14] = from[1];
      return moved(partOf(s.curves[0], from[0], to[0]), shift);
    }
    case ZEM_SURFACE_RULED: {
      if (!isAlongU) return straight;
      // At v = 0 and v = 1 the line is one of the two given curves, so a part of that curve is
      // returned. In between it is a mixture of both.
      if (from[1] != 0 && from[1] != 1) return followLine(s, from, to);
      const Curve& curve = s.curves[from[1] == 0 ? 0 : 1];
      return partOf(curve, parameterAt(curve, from[0]), parameterAt(curve, to[0]));
    }
    case ZEM_SURFACE_NURBS:
      return followLine(s, from, to);
    default:
      return straight;
  }
}

}  // namespace

Curve isolineOf(const Surface& surface, const Parameters& from, const Parameters& to) {
  return moved(isolineInFrame(surface, from, to), surface.frame);
}

// Returns the surface as a net in model space, with the identity as its frame. `low` and `high`
// must be finite for the forms that are interpolated. A surface that is a net already keeps its
// whole range, and they aren't used.
Surface asNurbs(const Surface& surface, const Parameters& low, const Parameters& high) {
  Surface nurbs;
  nurbs.form = nurbs.type = ZEM_SURFACE_NURBS;
  if (surface.form == ZEM_SURFACE_NURBS) {
    nurbs = surface;
    nurbs.type = ZEM_SURFACE_NURBS;
  } else {
    // Find the control points by interpolation: first along u, for each of the parameters in v,
    // then along v.
    for (int i = 0; i < 2; i++) nurbs.knots[i] = knotsFor(surface, i, low[i], high[i]);
    const std::vector<double> us = supportsOf(nurbs.knots[0]), vs = supportsOf(nurbs.knots[1]);
    // Each row holds the points for one u and all values of v, so one call solves the equations
    // for all v together. The result is then transposed for the second direction.
    std::vector<Columns> rows(us.size());
    for (size_t i = 0; i < us.size(); i++) {
      for (double v : vs) rows[i].push_back(weighted(pointInFrame(surface, us[i], v)));
    }
    rows = interpolate(nurbs.knots[0], us, std::move(rows));
    std::vector<Columns> columns(vs.size());
    for (size_t j = 0; j < vs.size(); j++) {
      for (const Columns& row : rows) columns[j].push_back(row[j]);
    }
    columns = interpolate(nurbs.knots[1], vs, std::move(columns));
    for (size_t i = 0; i < us.size(); i++) {
      // v runs fastest, the order that nurbsSum() expects.
      for (size_t j = 0; j < vs.size(); j++) nurbs.points.push_back(columns[j][i]);
    }
  }
  for (Weighted& point : nurbs.points) {
    point = weighted(transform(surface.frame, pointOf(point)), point[3]);
  }
  nurbs.frame = identity();
  return nurbs;
}

// ---- Model files

namespace {

using Numbers = std::vector<double>;

struct Form {
  const char* key;
  int form;
};
// The first key in this order that the object has decides the form. A sphere is a torus whose tube
// is centred on the axis, so two keys share that form and readSurface() tells them apart by key.
constexpr Form kForms[] = {
    {"plane", ZEM_SURFACE_PLANE},       {"cylinder", ZEM_SURFACE_CYLINDER},
    {"cone", ZEM_SURFACE_CONE},         {"torus", ZEM_SURFACE_TORUS},
    {"sphere", ZEM_SURFACE_TORUS},      {"ruled", ZEM_SURFACE_RULED},
    {"revolved", ZEM_SURFACE_REVOLVED}, {"extruded", ZEM_SURFACE_TABULATED_CYLINDER},
    {"nurbs", ZEM_SURFACE_NURBS},
};

const Form* formOf(const JsonObject& json) {
  const auto found = std::find_if(std::begin(kForms), std::end(kForms),
                                  [&](const Form& form) { return json.has(form.key); });
  return found == std::end(kForms) ? nullptr : found;
}

void readNet(JsonObject json, Surface* surface) {
  const auto degrees = json.get<std::array<int, 2>>("degrees");
  const auto knots = json.get<std::array<Numbers, 2>>("knots");
  const auto points = json.get<std::vector<std::vector<Point>>>("points");
  std::vector<Numbers> weights;
  // Missing weights become 1 in the shape of the points, so the checks below serve both cases.
  for (const auto& row : points) weights.emplace_back(row.size(), 1);
  weights = json.get("weights", weights);
  const size_t counts[2] = {points.size(), points.empty() ? 0 : points[0].size()};
  for (int i = 0; i < 2; i++) {
    surface->knots[i] = {degrees[i], knots[i]};
    checkKnots(json, surface->knots[i], counts[i]);
  }
  // The number of rows is checked before the loop uses weights[i], and the length of each row
  // before its elements are used.
  if (weights.size() != points.size()) json.fail("weights", "aren't one for a point");
  for (size_t i = 0; i < points.size(); i++) {
    if (points[i].size() != counts[1]) json.fail("points", "have rows of two lengths");
    if (weights[i].size() != counts[1]) json.fail("weights", "aren't one for a point");
    for (size_t j = 0; j < counts[1]; j++) {
      // Points are divided by a sum of weights, which could become 0 if weights of 0 or below were
      // allowed.
      if (!(weights[i][j] > 0)) json.fail("weights", "aren't above 0");
      surface->points.push_back(weighted(points[i][j], weights[i][j]));
    }
  }
  surface->hasWeights = json.has("weights");
}

// Reads one curve from an object, or several from a list. The plug-in doesn't accept the types
// ZEM_CURVE_SPLINE and ZEM_CURVE_CIRCLE in a surface, so they are replaced by B-splines and arcs.
void readCurves(JsonObject& json, const char* key, size_t count, Surface* surface) {
  const auto add = [&](JsonObject& item) {
    Curve& curve = surface->curves.emplace_back(readCurve(item));
    if (curve.type == ZEM_CURVE_SPLINE) curve.type = ZEM_CURVE_B_SPLINE;
    if (curve.type == ZEM_CURVE_CIRCLE) curve.type = ZEM_CURVE_ARC;
  };
  if (count == 1) {
    JsonObject curve = json.object(key);
    add(curve);
  } else {
    json.forEach(key, add);
    if (surface->curves.size() != count) json.fail(key, "aren't two curves");
  }
}

}  // namespace

bool hasSurface(const JsonObject& json) { return formOf(json); }

// Finds the form first, since its key names the entry that holds the sizes, the net or the curves.
// The angle of a cone is given in degrees and stored in radians, so 45 becomes 0.785.
Surface readSurface(JsonObject& json) {
  const Form* found = formOf(json);
  if (!found) json.fail("type", "belongs to a surface without a form");
  const std::string key = found->key;
  Surface surface;
  surface.form = found->form;
  surface.type = json.get("type", surface.form);
  surface.frame = readFrame(json);
  double* values = surface.values;
  if (key == "plane") {
    if (!json.get<bool>("plane")) json.fail("plane", "can only be true");
  } else if (key == "cylinder") {
    values[0] = readSize(json, "cylinder");
  } else if (key == "cone") {
    values[0] = readSize(json, "cone") * kPi / 180;
    if (values[0] >= kPi / 2) json.fail("cone", "is the half angle, below 90");
  } else if (key == "torus") {
    const auto radii = json.get<std::array<double, 2>>("torus");
    // With the tube thinner than its distance from the axis, the profile stays at positive x and
    // the surface doesn't meet itself.
    if (!(radii[1] > 0 && radii[0] > radii[1]))
      json.fail("torus", "has a tube that fills its hole");
    std::copy(radii.begin(), radii.end(), values);
  } else if (key == "sphere") {
    // values[0] isn't set here and has to be 0, which puts the tube's centre on the axis. v is
    // then the latitude: for radius 2, the profile reaches the pole at height 2 when v is pi / 2.
    values[1] = readSize(json, "sphere");
  } else if (key == "nurbs") {
    readNet(json.object("nurbs"), &surface);
  } else {
    readCurves(json, found->key, key == "ruled" ? 2 : 1, &surface);
  }
  return surface;
}

}  // namespace host
