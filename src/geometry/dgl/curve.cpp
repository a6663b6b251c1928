/*
 * Creates, copies, trims and frees exact curves of all types. A creator fills the struct for its
 * type, wraps it in a dglCurve through newCurve and calls dglCurveCalculateInfo, which sets the
 * range and the flags that follow from it. Copying goes back through the creators and then applies
 * the source's range and remaining flags. Composites hold counted references to their members, so
 * copying and releasing them recurse. The type decides how `data` is cast everywhere, so a new
 * type needs a case in each switch.
 */
#include "geometry/dgl/curve.h"

#include <cassert>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numbers>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/frame.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_create.h"

namespace {

// Tolerance for the ends of a range, relative to the length of the natural range, which covers the
// whole geometry of the curve. A range that differs less from the natural one counts as the whole
// curve, so that a circle stays closed when a file gives its ends with six digits.
constexpr double kTrimTolerance = 1e-5;

// Flags that can be computed from a curve's geometry and range. When a curve is copied, these flags
// are computed again, while all others are copied.
constexpr uint32_t kDerivedFlags =
    DGL_CURVE_POINT | DGL_CURVE_NATURAL | DGL_CURVE_TRIMMED | DGL_CURVE_STRAIGHT | DGL_CURVE_CLOSED;

// Takes ownership of `data`, which must be the struct that belongs to `type`, since later casts
// rely on it. The range isn't set here, so the caller has to follow with dglCurveCalculateInfo.
dglCurve* newCurve(dglCurveType type, void* data, const char* message) {
  assert(data);
  dpgMonitor(dglModule, DGL_MONITOR_CURVES, "%s", message);
  dglCurve* curve = dpgPoolNew<dglCurve>();
  curve->type = type;
  curve->data = data;
  return curve;
}

dglCurve* createEllipse(dglCurveType type, const char* message, const double centre[3],
                        const double axisX[3], const double axisY[3], const double normal[3],
                        double radiusX, double radiusY) {
  // At least two of the three axes must be given, as a missing one is computed from the others.
  assert(dglFrameIsDefined(axisX, axisY, normal));
  auto* ellipse = dpgPoolNew<dglCurveEllipse>();
  vec3::copy(ellipse->point, centre);
  // The radii are multiplied into axisX and axisY and not stored anywhere else. The normal is
  // passed a factor of 1. For each axis the other two are handed over in cyclic order: Y and Z for
  // X, Z and X for Y, X and Y for Z.
  dglFrameFromAxes(ellipse->axisX, axisX, radiusX, axisY, normal,
                   DGL_FRAME_SCALE | DGL_FRAME_KEEP | DGL_FRAME_TIMES_A);
  dglFrameFromAxes(ellipse->axisY, axisY, radiusY, normal, axisX,
                   DGL_FRAME_SCALE | DGL_FRAME_KEEP | DGL_FRAME_TIMES_B);
  dglFrameFromAxes(ellipse->axisZ, normal, 1, axisX, axisY, 0);
  dglCurve* curve = newCurve(type, ellipse, message);
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

}  // namespace

dglCurve* dglCurveCreateEllipse(const double centre[3], const double axisX[3],
                                const double axisY[3], const double normal[3], double radiusX,
                                double radiusY) {
  return createEllipse(DGL_CURVE_ELLIPSE, "Creating ellipse curve\n", centre, axisX, axisY, normal,
                       radiusX, radiusY);
}

dglCurve* dglCurveCreateCircle(const double centre[3], const double axisX[3], const double axisY[3],
                               const double normal[3], double radius) {
  return createEllipse(DGL_CURVE_CIRCLE, "Creating circle curve\n", centre, axisX, axisY, normal,
                       radius, radius);
}

dglCurve* dglCurveCreateComposite(int32_t count, dglCurve* const* curves) {
  // An empty composite is refused because closureFlags reads the first and last member without
  // checking the count.
  if (count < 1) {
    dpgError(DGL_ERROR_GEOMETRY, 1, "A composite curve of %d curves\n", count);
    return nullptr;
  }
  auto* composite = dpgPoolNew<dglCurveComposite>();
  composite->curveCount = count;
  composite->curves = static_cast<dglCurve**>(dpgMalloc(count * sizeof *curves));
  for (int32_t i = 0; i < count; i++) {
    composite->curves[i] = curves[i];
    // Null members are allowed and stay null. A curve that occurs twice in the array gets two
    // references, matching freeGeometry, which releases once per entry.
    if (curves[i]) curves[i]->refCount++;
  }
  dglCurve* curve = newCurve(DGL_CURVE_COMPOSITE, composite, "Creating composite curve\n");
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

dglCurve* dglCurveCreateDegenerate(const double point[3]) {
  auto* data = dpgPoolNew<dglCurvePoint>();
  vec3::copy(data->point, point);
  dglCurve* curve = newCurve(DGL_CURVE_DEGENERATE, data, "Creating degenerate curve\n");
  // The flag has to be set here: closureFlags returns 0 for this type, and dglCurveCalculateInfo
  // leaves an existing DGL_CURVE_POINT alone.
  curve->flags = DGL_CURVE_POINT;
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

dglCurve* dglCurveCreateLine(const double point[3], const double direction[3]) {
  // Only an exactly zero direction is a point. However short it is, another direction still makes
  // a line.
  if (direction[0] == 0 && direction[1] == 0 && direction[2] == 0) {
    return dglCurveCreateDegenerate(point);
  }
  auto* line = dpgPoolNew<dglCurveLine>();
  vec3::copy(line->point, point);
  vec3::copy(line->direction, direction);
  dglCurve* curve = newCurve(DGL_CURVE_LINE, line, "Creating line curve\n");
  // Set at creation, as dglCurveCalculateInfo neither sets nor clears this flag.
  curve->flags = DGL_CURVE_STRAIGHT;
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

namespace {

// Compares exactly, without a tolerance. Ends that differ by one rounding error make a curve open.
bool samePoint(const double a[3], const double b[3]) {
  return a[0] == b[0] && a[1] == b[1] && a[2] == b[2];
}

dglCurve* createPointList(dglCurveType type, const char* message, int32_t count,
                          const double (*points)[3]) {
  // At least one point is needed, because the natural range ends at count - 1 and closureFlags
  // reads the first and last point.
  if (count < 1) {
    dpgError(DGL_ERROR_GEOMETRY, 1, "A polyline of %d points\n", count);
    return nullptr;
  }
  auto* list = dpgPoolNew<dglCurvePolyline>();
  list->pointCount = count;
  list->points = static_cast<double(*)[3]>(dpgMalloc(count * sizeof *points));
  // The points are copied, so the caller keeps its own array. The copy is freed in freeGeometry.
  memcpy(list->points, points, count * sizeof *points);
  dglCurve* curve = newCurve(type, list, message);
  if (count == 1 || (count == 2 && samePoint(points[0], points[1]))) curve->flags = DGL_CURVE_POINT;
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

}  // namespace

dglCurve* dglCurveCreatePolyline(int32_t count, const double (*points)[3]) {
  return createPointList(DGL_CURVE_POLYLINE, "Creating polyline curve\n", count, points);
}

dglCurve* dglCurveCreatePSList(int32_t count, const double (*points)[3]) {
  return createPointList(DGL_CURVE_PSLIST, "Creating pslist curve\n", count, points);
}

dglCurve* dglCurveCreateNurb(dnrbCurve* nurb) {
  if (!nurb) {
    dpgError(9022, 2, "Failed to create dnrb curve!\n");
    return nullptr;
  }
  dglCurve* curve = newCurve(DGL_CURVE_NURB, nurb, "Creating nurb curve\n");
  dglCurveCalculateInfo(curve, nullptr);
  return curve;
}

dglCurve* dglCurveCreateNurbFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                    const double (*points)[4], int32_t knotType, int32_t valueCount,
                                    const int32_t* multiplicities, const double* values) {
  dnrbCurve* nurb = dnrbCurveCreateFromDNM(rationalMode, degree, controlPointCount, points,
                                           knotType, valueCount, multiplicities, values);
  // Checked here so that a failed construction is reported once, with this function's error
  // number, and not again by dglCurveCreateNurb.
  if (nurb) return dglCurveCreateNurb(nurb);
  dpgError(9021, 2, "Failed to create dnrb curve!\n");
  return nullptr;
}

namespace {

// Sets `range` to that of the whole geometry. False for an unknown curve type.
bool naturalRange(const dglCurve* curve, double range[2]) {
  range[0] = 0;
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      range[1] = 2 * std::numbers::pi;
      return true;
    case DGL_CURVE_COMPOSITE:
      range[1] = static_cast<const dglCurveComposite*>(curve->data)->curveCount;
      return true;
    case DGL_CURVE_DEGENERATE:
      range[1] = 0;
      return true;
    case DGL_CURVE_LINE:
      range[1] = 1;
      return true;
    case DGL_CURVE_NURB: {
      const dnrbKnotVector* knots = static_cast<const dnrbCurve*>(curve->data)->knotVector;
      range[0] = knots->knots[0];
      range[1] = knots->knots[knots->knotCount - 1];
      return true;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      range[1] = static_cast<const dglCurvePolyline*>(curve->data)->pointCount - 1;
      return true;
  }
  return false;
}

uint32_t closureFlags(const dglCurve* curve, const dglCurveComposite* composite) {
  const dglCurve* first = composite->curves[0];
  const dglCurve* last = composite->curves[composite->curveCount - 1];
  if (!first || !last) return 0;
  // A single member is closed exactly when its own flag says so, which takes that member's range
  // into account.
  if (composite->curveCount == 1) return first->flags & DGL_CURVE_CLOSED;
  double start[3], end[3];
  // Several members are closed as a whole when the points at parameter 0 and at `curveCount` are
  // equal. If either point can't be computed, the curve counts as open. Gaps between members in
  // the middle aren't looked at.
  const bool closed = dglCurveGetPoint(curve, 0, start) == 0 &&
                      dglCurveGetPoint(curve, composite->curveCount, end) == 0 &&
                      samePoint(start, end);
  return closed * DGL_CURVE_CLOSED;
}

// Returns DGL_CURVE_POINT when the whole curve is a single point, DGL_CURVE_CLOSED for any other
// curve that ends where it starts, and 0 for an open curve.
uint32_t closureFlags(const dglCurve* curve) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return DGL_CURVE_CLOSED;
    case DGL_CURVE_COMPOSITE:
      return closureFlags(curve, static_cast<const dglCurveComposite*>(curve->data));
    case DGL_CURVE_NURB: {
      const uint8_t closure = static_cast<const dnrbCurve*>(curve->data)->closure;
      if (closure == DNRB_OPEN) return 0;
      // Anything that is neither open nor marked closed is treated as a single point.
      return closure & DNRB_CLOSED ? DGL_CURVE_CLOSED : DGL_CURVE_POINT;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      const int32_t last = list->pointCount - 1;
      if (!samePoint(list->points[0], list->points[last])) return 0;
      // Equal ends need at least three points to enclose anything: A, B, A has `last` = 2 and is
      // closed, while A, A has `last` = 1 and is a point.
      return last > 1 ? DGL_CURVE_CLOSED : DGL_CURVE_POINT;
    }
  }
  return 0;
}

}  // namespace

// Works out the natural range first, then stores the range and sets the flags. For an unknown type
// it reports an error and leaves range and flags as they were. DGL_CURVE_NATURAL is set only when
// `range` is null; a given range that matches the natural one gets neither that flag nor
// DGL_CURVE_TRIMMED.
void dglCurveCalculateInfo(dglCurve* curve, const double range[2]) {
  double natural[2];
  if (!naturalRange(curve, natural)) {
    dpgError(9023, 1, "Unknown curve type!\n");
    return;
  }
  // DGL_CURVE_POINT isn't cleared with the others, so that the flag a creator has set survives.
  curve->flags &= ~(DGL_CURVE_NATURAL | DGL_CURVE_TRIMMED | DGL_CURVE_CLOSED);
  if (range) {
    // For a circle the tolerance is about 6.3e-5. An end given as 6.28319 is off by 4.7e-6, so the
    // circle doesn't count as trimmed. The range is still stored as given, not rounded to the
    // natural one.
    const double span = natural[1] - natural[0], tolerance = kTrimTolerance * span;
    const double first = range[0], last = range[1];
    curve->range[0] = first;
    curve->range[1] = last;
    if (std::fabs(first - natural[0]) > tolerance || std::fabs(last - natural[1]) > tolerance) {
      curve->flags |= DGL_CURVE_TRIMMED;
      if (first == last) curve->flags |= DGL_CURVE_POINT;
    }
    // Only a range as long as the whole geometry can be closed, wherever it starts. A circle from
    // 1 to 1 + 2 pi is marked trimmed, yet passes this check and is also marked closed. A half
    // circle returns here as open.
    if (span - tolerance > last - first) return;
  } else {
    curve->flags |= DGL_CURVE_NATURAL;
    curve->range[0] = natural[0];
    curve->range[1] = natural[1];
  }
  curve->flags |= closureFlags(curve);
}

namespace {

// Declared ahead because copyComposite and copyOf call each other through copyGeometry.
dglCurve* copyOf(const dglCurve* curve, int32_t depth);

dglCurve* copyComposite(const dglCurve* curve, int32_t depth) {
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  // Stops the recursion for a composite that contains itself, which would otherwise never end.
  if (depth >= DGL_MAX_NESTING) {
    dpgError(DGL_ERROR_GEOMETRY, 1, "Composite curves are nested too deeply\n");
    return nullptr;
  }
  std::vector<dglCurve*> members;
  for (int32_t i = 0; i < composite->curveCount; i++) {
    const dglCurve* member = composite->curves[i];
    members.push_back(member ? copyOf(member, depth + 1) : nullptr);
    // A null member is copied as null and isn't a failure. Null from copyOf for a real member is
    // one, and the whole copy is then given up.
    if (!member || members.back()) continue;
    // The copies still have refCount 0, so one release frees each of them. The null just appended
    // is ignored by dglCurveRelease.
    for (dglCurve* copied : members) dglCurveRelease(copied);
    return nullptr;
  }
  // The new composite takes the only reference on each copied member, so the copies need no
  // release here.
  return dglCurveCreateComposite(composite->curveCount, members.data());
}

dglCurve* copyGeometry(const dglCurve* curve, int32_t depth) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE: {
      const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
      // The radius is 1 because the stored axes already contain it. For a circle of radius 2,
      // passing 2 again would make the copy's radius 4. The ellipse below works the same way.
      return dglCurveCreateCircle(e->point, e->axisX, e->axisY, e->axisZ, 1);
    }
    case DGL_CURVE_ELLIPSE: {
      const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
      return dglCurveCreateEllipse(e->point, e->axisX, e->axisY, e->axisZ, 1, 1);
    }
    case DGL_CURVE_COMPOSITE:
      return copyComposite(curve, depth);
    case DGL_CURVE_DEGENERATE:
      return dglCurveCreateDegenerate(static_cast<const dglCurvePoint*>(curve->data)->point);
    case DGL_CURVE_LINE: {
      const auto* line = static_cast<const dglCurveLine*>(curve->data);
      return dglCurveCreateLine(line->point, line->direction);
    }
    case DGL_CURVE_NURB:
      // When the NURB copy fails, dglCurveCreateNurb gets null, reports the error and returns
      // null.
      return dglCurveCreateNurb(dnrbCurveCopy(static_cast<const dnrbCurve*>(curve->data)));
    case DGL_CURVE_POLYLINE: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      return dglCurveCreatePolyline(list->pointCount, list->points);
    }
    case DGL_CURVE_PSLIST: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      return dglCurveCreatePSList(list->pointCount, list->points);
    }
  }
  dpgError(9024, 1, "Unknown curve type!\n");
  return nullptr;
}

// The creators called by copyGeometry give the copy its natural range and flags. The source's
// other flags, such as DGL_CURVE_BACKWARD, are then added, and its range is applied last so that
// trimming and closure are computed for it.
dglCurve* copyOf(const dglCurve* curve, int32_t depth) {
  dglCurve* copy = copyGeometry(curve, depth);
  if (!copy) return nullptr;
  copy->flags |= curve->flags & ~kDerivedFlags;
  dglCurveCalculateInfo(copy, curve->range);
  return copy;
}

}  // namespace

dglCurve* dglCurveCopy(const dglCurve* curve, const double matrix[16]) {
  dglCurve* copy = copyOf(curve, 0);
  // The transformation changes the copy in place. As the copy is deep, the source and its members
  // stay as they are.
  if (copy && matrix) dglCurveTransform(copy, matrix, 0);
  return copy;
}

namespace {

// Frees what `data` points to, but not the dglCurve itself. Arrays from dpgMalloc go to free,
// while the structs go back to their pool.
void freeGeometry(dglCurve* curve) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      dpgPoolDelete(static_cast<dglCurveEllipse*>(curve->data));
      break;
    case DGL_CURVE_COMPOSITE: {
      auto* composite = static_cast<dglCurveComposite*>(curve->data);
      for (int32_t i = composite->curveCount - 1; i >= 0; i--) {
        // Gives up one reference per entry. A member that is also kept elsewhere lives on, and
        // null entries are ignored.
        dglCurveRelease(composite->curves[i]);
      }
      free(composite->curves);
      dpgPoolDelete(composite);
      break;
    }
    case DGL_CURVE_DEGENERATE:
      dpgPoolDelete(static_cast<dglCurvePoint*>(curve->data));
      break;
    case DGL_CURVE_LINE:
      dpgPoolDelete(static_cast<dglCurveLine*>(curve->data));
      break;
    case DGL_CURVE_NURB:
      dnrbCurveDelete(static_cast<dnrbCurve*>(curve->data));
      break;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      auto* list = static_cast<dglCurvePolyline*>(curve->data);
      free(list->points);
      dpgPoolDelete(list);
    }
  }
}

}  // namespace

void dglCurveRelease(dglCurve* curve) {
  assert(!curve || curve->refCount >= 0);
  // A curve nobody has kept goes from 0 to -1 and is freed, as is one with a single owner, which
  // goes from 1 to 0. With two owners the count drops to 1 and the curve stays.
  if (!curve || --curve->refCount > 0) return;
  curve->refCount = INT32_MAX;  // so that a composite that contains itself isn't freed twice
  if (curve->data) freeGeometry(curve);
  dpgPoolDelete(curve);
}

// The field must hold null or a valid curve beforehand, since its old content is released. Passing
// null as `curve` just empties it.
void dglCurveReplace(dglCurve** field, dglCurve* curve) {
  if (curve) curve->refCount++;  // before the release, as `curve` may be the old one
  dglCurveRelease(*field);
  *field = curve;
}

void dglCurveGetRange(const dglCurve* curve, uint32_t* flags, double range[2]) {
  *flags = curve->flags;
  range[0] = curve->range[0];
  range[1] = curve->range[1];
}

void dglCurveSetRange(dglCurve* curve, uint32_t flags, const double range[2]) {
  // Replaces all flags, not only those about the range, so a change of direction made since
  // dglCurveGetRange is undone too.
  curve->flags = flags;
  curve->range[0] = range[0];
  curve->range[1] = range[1];
}

// Only the direction flag changes; the range keeps its order. A second call restores the first
// direction.
void dglCurveFlipSense(dglCurve* curve) { curve->flags ^= DGL_CURVE_BACKWARD; }

bool dglCurveIsForward(const dglCurve* curve) { return !(curve->flags & DGL_CURVE_BACKWARD); }
