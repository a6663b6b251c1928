/*
 * Builds curves and surfaces from the records of a stream. The three public functions work alike:
 * they read the numbers of the shape, then what limits it and the closing keyword, and only then
 * decide whether the result is kept. A shape may already exist when the rest of its record turns
 * out to be damaged; checked() releases it in that case. Null with a good input thus means that
 * the record was read to its end but gave nothing usable.
 */
#include "readers/ol4/geometry.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/surface.h"
#include "structure/dvf/shapes/finite.h"

namespace ol4 {
namespace {

using Points = std::vector<std::array<double, 4>>;
using Numbers = std::vector<double>;

// Returns a vector: the three numbers from the index `at` on, multiplied by `scale`.
std::array<double, 3> vectorAt(const Numbers& numbers, size_t at, double scale = 1) {
  return {numbers[at] * scale, numbers[at + 1] * scale, numbers[at + 2] * scale};
}

// Gives the rows of four doubles that the dnrb functions take. The pointer is only valid while
// `points` exists and keeps its size.
const double (*pointer(const Points& points))[4] {
  return reinterpret_cast<const double(*)[4]>(points.data());
}

// The knots of a NURB curve, or of one direction of a NURB surface.
struct Knots {
  uint32_t order = 0;
  Numbers values;

  // A cubic curve with 6 points has order 4 and needs 10 knots. An order of 0, which arises when 1
  // is added to the largest word, fails at the first test.
  bool fit(uint64_t count) const {
    return order > 1 && count >= order && values.size() == count + order && dvfAreFinite(values);
  }
};

// Reads control points with `size` coordinates each; missing coordinates are 0. Returns an empty
// list when a number is missing or isn't finite.
Points readPoints(Input* input, uint64_t count, size_t size, bool isRational, double scale) {
  const size_t width = size + (isRational ? 1 : 0);
  const Numbers numbers = input->numbers(count * width);
  Points points(numbers.size() / width);
  for (size_t i = 0; i < points.size(); i++) {
    for (size_t j = 0; j < size; j++) points[i][j] = numbers[i * width + j] * scale;
    // The weight is a plain factor, so `scale` isn't applied to it.
    points[i][3] = isRational ? numbers[i * width + size] : 1;
  }
  if (!dvfAreFinite(numbers)) points.clear();
  return points;
}

// ---- Curves

dglCurve* makeNurb(const Knots& knots, const Points& points, bool isRational) {
  if (!knots.fit(points.size())) return nullptr;
  return dglCurveCreateNurb(
      dnrbCurveCreate(knots.order, static_cast<int32_t>(knots.values.size()), knots.values.data(),
                      static_cast<int32_t>(points.size()), pointer(points), isRational, DNRB_OPEN));
}

dglCurve* readNurb(Input* input, size_t size, double scale) {
  Knots knots;
  knots.order = input->word() + 1;
  const bool isRational = input->word() != 0;
  knots.values = input->numbers(input->word());
  const uint32_t count = input->word();
  // The points are read even if the knots turn out not to fit, because the input has to stand
  // behind them for the rest of the record.
  return makeNurb(knots, readPoints(input, count, size, isRational, scale), isRational);
}

dglCurve* readConic(Input* input, Token token, double scale) {
  const Numbers n = input->numbers(token == LINE ? 6 : token == ARC ? 12 : 13);
  if (n.empty() || !dvfAreFinite(n)) return nullptr;
  const auto first = vectorAt(n, 0), second = vectorAt(n, 3);
  // For a line, both vectors are positions and need `scale`; for the other curves they are
  // directions and don't.
  if (token == LINE) {
    std::array<double, 3> start, direction;
    for (int i = 0; i < 3; i++) {
      start[i] = first[i] * scale;
      direction[i] = (second[i] - first[i]) * scale;
    }
    return dglCurveCreateLine(start.data(), direction.data());
  }
  const auto centre = vectorAt(n, 6, scale);
  const double radius = n[11] * scale;
  dglCurve* curve = token == ARC ? dglCurveCreateCircle(centre.data(), first.data(), second.data(),
                                                        nullptr, radius)
                                 : dglCurveCreateEllipse(centre.data(), first.data(), second.data(),
                                                         nullptr, radius, n[12] * scale);
  dglCurveCalculateInfo(curve, &n[9]);
  return curve;
}

dglCurve* readPolyline(Input* input, double scale) {
  std::vector<std::array<double, 3>> points;
  for (const auto& p : readPoints(input, input->word(), 3, false, scale)) {
    points.push_back({p[0], p[1], p[2]});
  }
  return dglCurveCreatePolyline(static_cast<int32_t>(points.size()),
                                reinterpret_cast<const double(*)[3]>(points.data()));
}

// Cuts a curve to the part between two points. Returns false when the points aren't on the curve. A
// curve that already has these ends is left as it is: on a closed curve both ends are the same
// point, so a search couldn't tell them apart.
bool cut(dglCurve* curve, const std::array<double, 3> ends[2], double tolerance) {
  constexpr double kRounding = 2e-6;  // some steps of single precision
  const auto isAt = [&](int own, int given) {
    double point[3];
    if (dglCurveGetPoint(curve, curve->range[own], point) != 0) return false;
    double size = 0, distance = 0;
    for (int i = 0; i < 3; i++) {
      size += std::fabs(point[i]);
      distance += std::fabs(point[i] - ends[given][i]);
    }
    // The limit is relative: near (0.1, 0.2, 0.3) the coordinates may differ by 1.2e-6 in total,
    // and at the origin they have to be equal.
    return distance <= kRounding * size;
  };
  if (isAt(0, 0) && isAt(1, 1)) return true;
  double range[2], found[3];
  for (int i = 0; i < 2; i++) {
    if (dglCurveFindPoint(curve, nullptr, ends[i].data(), tolerance, &range[i], found) < 0) {
      return false;
    }
  }
  const bool isBackward = range[1] < range[0];
  // The range has to rise, so the direction goes into the sense: ends found at 0.8 and 0.2 give
  // the range 0.2 to 0.8 on a flipped curve.
  if (isBackward) std::swap(range[0], range[1]);
  dglCurveCalculateInfo(curve, range);
  if (isBackward) dglCurveFlipSense(curve);
  return true;
}

// ---- Surfaces

dglSurface* readNurbSurface(Input* input, double scale) {
  Knots u, v;
  u.order = input->word() + 1;
  v.order = input->word() + 1;
  const bool isRational = input->word() != 0;
  u.values = input->numbers(input->word());
  v.values = input->numbers(input->word());
  const uint64_t countU = input->word(), countV = input->word();
  // This test comes before the points because it ties both counts to the knots that were really
  // read, which limits their product, and because it excludes a `countV` of 0, by which the loop
  // below divides.
  if (!u.fit(countU) || !v.fit(countV)) {
    input->refuse();
    return nullptr;
  }
  const Points points = readPoints(input, countU * countV, 3, isRational, scale);
  if (points.empty()) return nullptr;
  Points turned(points.size());  // in the file, v changes fastest
  // The point with the indices u and v moves from u * countV + v to v * countU + u. With 3 by 2
  // points, number 3 has u = 1 and v = 1 and goes to 4.
  for (uint64_t i = 0; i < points.size(); i++) turned[i % countV * countU + i / countV] = points[i];
  return dglSurfaceCreateNurb(dnrbSurfaceCreate(
      u.order, static_cast<int32_t>(u.values.size()), u.values.data(), v.order,
      static_cast<int32_t>(v.values.size()), v.values.data(), static_cast<int32_t>(countU),
      static_cast<int32_t>(countV), pointer(turned), isRational, 0));
}

// Reads a plane, cylinder, cone or other surface, but not a NURB surface. Parameters that are
// lengths stay in the file's unit, so the axes along which they count get the length `scale`.
// Returns null when the numbers are missing or can't be used.
dglSurface* readAnalytic(Input* input, Token token, double scale) {
  const Numbers n = input->numbers(token == PLANE ? 9 : token == CONE || token == TORUS ? 11 : 10);
  if (n.empty() || !dvfAreFinite(n)) return nullptr;
  const auto z = vectorAt(n, 0), x = vectorAt(n, 3), origin = vectorAt(n, 6, scale);
  const double radius = token == PLANE ? 0 : n[9] * scale;
  switch (token) {
    case PLANE: {
      const double along[] = {x[0] * scale, x[1] * scale, x[2] * scale};
      // The cross product of z and the scaled x, so it gets the length `scale` too when the axes
      // are unit vectors at a right angle.
      const double across[] = {z[1] * along[2] - z[2] * along[1], z[2] * along[0] - z[0] * along[2],
                               z[0] * along[1] - z[1] * along[0]};
      return dglSurfaceCreatePlane(origin.data(), along, across, z.data());
    }
    case CYLINDER:
      return dglSurfaceCreateCylinder(origin.data(), x.data(), nullptr, z.data(), radius, scale);
    // The second radius is the one at the distance `scale` along the axis: with millimetres, a
    // radius of 5 and an angle of 45 degrees, it is 0.005 + 1 * 0.001 = 0.006.
    case CONE:
      return dglSurfaceCreateCone(origin.data(), x.data(), nullptr, z.data(), 1, scale, radius,
                                  radius + std::tan(n[10]) * scale);
    case SPHERE:
      return dglSurfaceCreateSphere(origin.data(), x.data(), nullptr, z.data(), radius);
    default:
      return dglSurfaceCreateTorus(origin.data(), x.data(), nullptr, z.data(), radius, x.data(),
                                   z.data(), nullptr, n[10] * scale);
  }
}

// The closing keyword shows that the record had the expected length. If the input has failed
// already, refusing it again changes nothing.
void expect(Input* input, Token end) {
  if (input->byte() != end) input->refuse();
}

// Passes `made` on, but releases it and returns null when the input has failed, so that the
// callers have a single place for this.
template <class Made>
Made* checked(const Input& input, Made* made, void (*release)(Made*)) {
  if (input.isGood() || !made) return made;
  release(made);
  return nullptr;
}

}  // namespace

dglCurve* readCurve(Input* input, Token token, double scale, double tolerance) {
  // A polyline is complete with its points; its record has neither a direction nor separate end
  // points.
  if (token == POLYLINE) {
    dglCurve* curve = readPolyline(input, scale);
    expect(input, END_POLYLINE);
    return checked(*input, curve, dglCurveRelease);
  }
  dglCurve* curve =
      token == NURB_CURVE ? readNurb(input, 3, scale) : readConic(input, token, scale);
  input->word();  // the direction isn't needed
  const Numbers n = input->numbers(6);
  expect(input, token == LINE      ? END_LINE
                : token == ARC     ? END_ARC
                : token == ELLIPSE ? END_ELLIPSE
                                   : END_NURB_CURVE);
  curve = checked(*input, curve, dglCurveRelease);
  // There is no message here, since the caller reports damaged input. Past this line, `n` surely
  // has its six numbers.
  if (!input->isGood()) return nullptr;
  if (!curve) {
    dpgError(11111, 1, "Failed to create a dnurb curve\n");
    return nullptr;
  }
  const std::array<double, 3> ends[] = {vectorAt(n, 0, scale), vectorAt(n, 3, scale)};
  if (dvfAreFinite(n) && cut(curve, ends, tolerance)) return curve;
  dpgError(11110, 1, "Failed to find curve end points\n");
  dglCurveRelease(curve);
  return nullptr;
}

dglCurve* readTrim(Input* input, Token token) {
  dglCurve* curve = nullptr;
  Numbers range;
  if (token == PS_NURB_CURVE) {
    curve = readNurb(input, 2, 1);
    range = input->numbers(2);
    expect(input, END_PS_NURB_CURVE);
  } else {
    const bool isRational = input->word() != 0;
    const Points points = readPoints(input, input->word(), 2, isRational, 1);
    const size_t count = points.size();
    // Knots for order 2, spread evenly from 0 to 1 with both ends doubled: three points get 0, 0,
    // 0.5, 1, 1. A single point gets 0, 0, 1, which avoids dividing 0 by 0, and is then turned
    // down by fit().
    Knots knots{2, {0}};
    for (size_t i = 0; i < count; i++) {
      knots.values.push_back(count > 1 ? static_cast<double>(i) / static_cast<double>(count - 1)
                                       : 0);
    }
    knots.values.push_back(1);
    curve = makeNurb(knots, points, isRational);
    expect(input, END_PS_POLYLINE);
  }
  curve = checked(*input, curve, dglCurveRelease);
  if (!input->isGood()) return nullptr;
  if (!curve || !dvfAreFinite(range)) {
    // `range` tells the two kinds apart, since a NURB curve that got this far has two numbers in
    // it.
    dpgWarning(2, "Failed to create a dnurb %s curve\n", range.empty() ? "PSString" : "PS");
    dglCurveRelease(curve);
    return nullptr;
  }
  if (!range.empty()) {
    // A range from 0.8 to 0.2 means the part between them, run backwards; the sense keeps that
    // when the numbers are sorted.
    const bool isBackward = range[0] > range[1];
    std::sort(range.begin(), range.end());
    dglCurveCalculateInfo(curve, range.data());
    if (isBackward) dglCurveFlipSense(curve);
  }
  return curve;
}

dglSurface* readSurface(Input* input, Token token, double scale) {
  // Indexed by the distance from PLANE, so the keywords from PLANE to TORUS must have consecutive
  // values in this order.
  constexpr Token kEnds[] = {END_PLANE, END_CYLINDER, END_CONE, END_SPHERE, END_TORUS};
  const bool isNurb = token == NURB_SURFACE;
  dglSurface* surface = isNurb ? readNurbSurface(input, scale) : readAnalytic(input, token, scale);
  const bool isBackward = static_cast<int32_t>(input->word()) < 0;
  const Numbers n = input->numbers(4);
  expect(input, isNurb ? END_NURB_SURFACE : kEnds[token - PLANE]);
  surface = checked(*input, surface, dglSurfaceRelease);
  if (!input->isGood()) return nullptr;
  if (!surface || !dvfAreFinite(n)) {
    dpgError(11109, 1, "Failed to create a %s surface\n", isNurb ? "dnurb" : "dgl");
    dglSurfaceRelease(surface);
    return nullptr;
  }
  // The file alternates between the directions: 0, 1, 6, 5 means u from 0 to 6 and v from 1 to 5.
  double u[] = {n[0], n[2]}, v[] = {n[1], n[3]};
  dglSurfaceSetRange(surface, u, v);
  if (isBackward) dglSurfaceFlipSense(surface);
  return surface;
}

}  // namespace ol4
