/*
 * Turns a curve form read from a file into a curve of the geometry library. makeCurve() first
 * tests the numbers, then create() picks the library call by the form's type, and last the range
 * and the sense are applied if the flags ask for them. Unusable input gives null after a warning,
 * so callers must test the result. Only a composite uses `members`, the curves that the caller has
 * already made for it.
 */
#include "geometry/dgl/curve.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/curve.h"
#include "readers/ol/context.h"
#include "structure/dvf/shapes/finite.h"

namespace ol {
namespace {

template <size_t N>
using Points = std::vector<std::array<double, N>>;

// The cast relies on std::array<double, N> having the layout of double[N]. The result is valid
// only while `points` lives and keeps its size.
template <size_t N>
const double (*pointer(const Points<N>& points))[N] {
  return reinterpret_cast<const double(*)[N]>(points.data());
}

// Returns the points of a polyline. For a polyline in the parameter plane of a surface (`flat`),
// the file has only two coordinates for each point.
Points<3> polylinePoints(const CurveForm& form, bool flat) {
  const size_t width = flat ? 2 : 3;
  // The new arrays are zeroed, so a flat point gets z = 0: 2, 5 becomes (2, 5, 0).
  Points<3> points(form.points.size() / width);
  for (size_t i = 0; i < points.size(); i++) {
    std::copy_n(&form.points[width * i], width, points[i].begin());
  }
  return points;
}

Points<4> controlPoints(const CurveForm& form, bool flat) {
  const size_t width = flat ? 3 : 4;
  Points<4> points(form.points.size() / width);
  for (size_t i = 0; i < points.size(); i++) {
    const double* point = &form.points[width * i];
    std::copy_n(point, width - 1, points[i].begin());
    // The weight is last in the file, after two or three coordinates, but belongs at index 3: a
    // flat 2, 5, 1 becomes (2, 5, 0, 1).
    points[i][3] = point[width - 1];
  }
  return points;
}

dglCurve* makeNurb(const CurveForm& form, bool flat) {
  const Points<4> points = controlPoints(form, flat);
  if (points.empty() || form.knots.empty()) return nullptr;
  dnrbCurve* nurb = dnrbCurveCreate(form.order, static_cast<int32_t>(form.knots.size()),
                                    form.knots.data(), static_cast<int32_t>(points.size()),
                                    pointer(points), form.rational != 0, DNRB_OPEN);
  return nurb ? dglCurveCreateNurb(nurb) : nullptr;
}

dglCurve* create(const CurveForm& form, bool flat, std::span<dglCurve* const> members) {
  const double *point = form.point.data(), *x = form.axisX.data(), *y = form.axisY.data();
  switch (form.type) {
    case CurveForm::CIRCLE:
      return dglCurveCreateCircle(point, x, y, nullptr, 1);
    case CurveForm::COMPOSITE:
      if (members.empty()) return nullptr;
      return dglCurveCreateComposite(static_cast<int32_t>(members.size()), members.data());
    case CurveForm::DEGENERATE:
      return dglCurveCreateDegenerate(point);
    case CurveForm::ELLIPSE:
      return dglCurveCreateEllipse(point, x, y, nullptr, 1, 1);
    case CurveForm::LINE:
      return dglCurveCreateLine(point, form.direction.data());
    case CurveForm::NURB:
      return makeNurb(form, flat);
    case CurveForm::POLYLINE: {
      const Points<3> points = polylinePoints(form, flat);
      if (points.empty()) return nullptr;
      return dglCurveCreatePolyline(static_cast<int32_t>(points.size()), pointer(points));
    }
  }
  // Reached for a type without a case; makeCurve() then warns.
  return nullptr;
}

bool isFinite(const CurveForm& form) {
  return dvfAreFinite(form.point, form.axisX, form.axisY, form.direction, form.points, form.range);
}

}  // namespace

dglCurve* makeCurve(const CurveForm& form, bool flat, std::span<dglCurve* const> members) {
  dglCurve* curve = isFinite(form) ? create(form, flat, members) : nullptr;
  if (!curve) {
    dpgWarning(1, "A curve of type %d can't be made - ignored\n", form.type);
    return nullptr;
  }
  if (form.flags & CurveForm::RANGE) {
    const bool round = form.type == CurveForm::CIRCLE || form.type == CurveForm::ELLIPSE;
    // Only circles and ellipses have angles as parameters, so 0 to 90 degrees becomes 0 to pi/2,
    // while other types keep their numbers even with the flag set.
    const double unit = round && form.flags & CurveForm::DEGREES ? std::numbers::pi / 180 : 1;
    const double range[] = {form.range[0] * unit, form.range[1] * unit};
    dglCurveCalculateInfo(curve, range);
  }
  if (form.flags & CurveForm::BACKWARD) dglCurveFlipSense(curve);
  return curve;
}

}  // namespace ol
