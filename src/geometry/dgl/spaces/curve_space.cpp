#include "geometry/dgl/spaces/curve_space.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/spaces/exact_space.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/spaces/sample.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vector.h"
#include "platform/plat/env.h"

namespace {

constexpr uint32_t kStartMarks = DGL_CURVE_POLE_U_START | DGL_CURVE_POLE_V_START;
constexpr uint32_t kEndMarks = DGL_CURVE_POLE_U_END | DGL_CURVE_POLE_V_END;

// ---- One curve

// Creates the straight curve from `uv` to `uvEnd` in the parameter plane, all of which is one point
// in space. It gets pole flags when a whole side of the surface is that point. `result` has the
// DGL_FIND_... flags of the search for this point.
dglCurve* createPoint(const double uv[2], const double uvEnd[2], int32_t result) {
  const double points[2][3] = {{uv[0], uv[1], 0}, {uvEnd[0], uvEnd[1], 0}};
  dglCurve* curve = dglCurveCreatePSList(2, points);
  if (result & DGL_FIND_V_UNDETERMINED) {
    curve->flags |= DGL_CURVE_POLE | DGL_CURVE_POLE_U_START | DGL_CURVE_POLE_U_END;
  }
  if (result & DGL_FIND_U_UNDETERMINED) {
    curve->flags |= DGL_CURVE_POLE | DGL_CURVE_POLE_V_START | DGL_CURVE_POLE_V_END;
  }
  return curve;
}

// Creates a polyline in the parameter plane through all samples, or only through the first and the
// last one.
dglCurve* createList(const dglSampleNode* first, bool endsOnly) {
  std::vector<double> points;
  for (const dglSampleNode* node = first; node; node = node->next) {
    if (endsOnly && node->prev && node->next) continue;
    points.insert(points.end(), {node->uv[0], node->uv[1], 0});
  }
  return dglCurveCreatePSList(static_cast<int32_t>(points.size() / 3),
                              reinterpret_cast<const double(*)[3]>(points.data()));
}

// Whether the curve belongs to the surface. It doesn't when it leaves the surface by more than
// meshes may miss it and by a good part of its own length.
bool isOnSurface(const dglSampleSource& source, const dglSampleNode* first) {
  constexpr double kMissed = 1000;  // in tolerances: the chord height
  constexpr double kPart = 0.05;    // relative to the curve's length
  double size = 0, worst = 0;
  for (const dglSampleNode* node = first; node; node = node->next) {
    worst = std::max(worst, length(dmdVector(node->targetPoint) - node->point));
    if (node->next) size += length(dmdVector(node->next->point) - node->point);
  }
  return worst <= std::max(kMissed * source.tolerance, kPart * size);
}

// Whether at least the polyline through the samples stays near the curve. Imprecise models have
// edges that miss their surfaces by a little more than isOnSurface accepts.
bool isFollowed(const dglSampleSource& source, const dglSampleNode* first) {
  constexpr double kMissed = 2000;  // in tolerances
  if (source.from || !source.to) return false;
  const auto isNear = [&](const double a[3], const double b[3]) {
    return length(dmdVector(b) - a) <= kMissed * source.tolerance;
  };
  for (const dglSampleNode* node = first; node; node = node->next) {
    if (!isNear(node->point, node->targetPoint)) return false;
    const dglSampleNode* next = node->next;
    if (!next) break;
    const double uv[2] = {(node->uv[0] + next->uv[0]) / 2, (node->uv[1] + next->uv[1]) / 2};
    double point[3], onSurface[3];
    if (dglCurveGetPoint(source.curve, (node->t + next->t) / 2, point) ||
        dglSurfaceGetPoint(source.to, uv, onSurface) || !isNear(point, onSurface)) {
      return false;
    }
  }
  return true;
}

// Whether the environment variable "dgl_USE_PSLIST" is a number other than 0. New curves in
// parameter planes are then polylines instead of smooth curves.
bool keepsSamples() {
  const char* text = plat::GetEnv("dgl_USE_PSLIST");
  return text && atoi(text) != 0;
}

dglCurve* convert(const dglSampleSource& source) {
  dglSampleNode* first;
  const int32_t marks = dglCurveSample(source, &first);
  if (marks < 0) return nullptr;
  const bool isClose = isOnSurface(source, first);
  if (!isClose && !isFollowed(source, first)) {
    dglSampleFree(first);
    return nullptr;
  }
  const dglSampleNode* last = first;
  while (last->next) last = last->next;
  dglCurve* result;
  if (dglSampleIsPoint(first, last)) {
    result = source.to ? createPoint(first->uv, last->uv, source.from ? 0 : first->result)
                       : dglCurveCreateDegenerate(first->targetPoint);
  } else {
    result = dglSampleToLine(source, first);
    const bool straight = result;
    if (!straight && isClose) {
      result = dglSampleToNurb(source, first);  // adds samples where it bends
      // Fitting a curve to the samples ends without a result after a few rounds without progress.
      // That can happen with a long curve that still has too few samples. A curve in space can't
      // jump, so a second try makes sense: it goes on with the samples that the first one has
      // added.
      if (!result && !source.to) result = dglSampleToNurb(source, first);
    }
    if (result ? source.to && keepsSamples() : isFollowed(source, first)) {
      if (result) dglCurveRelease(result);
      result = createList(first, straight);
    }
    if (result) result->flags |= marks;
  }
  dglSampleFree(first);
  return result;
}

void shift(dglCurve* curve, const double way[2]) {
  double matrix[16];
  if (way[0] == 0 && way[1] == 0) return;
  dglMatrixSetIdentity(matrix);
  std::copy_n(way, 2, matrix + 12);
  dglPSCurveTransform(curve, matrix);
}

// On a closed surface, a seam is both the start and the end of a parameter range. Moves a curve
// that lies on a seam from the start of the range to its end.
void crossSeam(const dglSurface* surface, dglCurve* curve) {
  double start[3], end[3], way[2] = {0, 0};
  if (dglCurveGetPoint(curve, curve->range[0], start)) return;
  if (dglCurveGetPoint(curve, curve->range[1], end)) return;
  const double seams[2] = {surface->rangeU[0], surface->rangeV[0]};
  for (int i = 0; i < 2; i++) {
    if (start[i] == seams[i] && end[i] == seams[i]) way[i] = dglSurfaceGetPeriod(surface, i);
  }
  shift(curve, way);
}

// Moves `curve` in the parameter plane by whole periods so that it starts where the curve `before`
// ends.
void append(const dglSurface* surface, const dglCurve* before, dglCurve* curve) {
  double end[3], start[3], way[2] = {0, 0};
  if (dglCurveGetPoint(before, before->range[1], end)) return;
  if (dglCurveGetPoint(curve, curve->range[0], start)) return;
  for (int i = 0; i < 2; i++) {
    const double period = dglSurfaceGetPeriod(surface, i);
    if (period > 0) way[i] = dglWrapNear(start[i], end[i], period) - start[i];
  }
  shift(curve, way);
}

// ---- Composite curves

// The flags in `marks` say whether the start and the end of a curve lie at a pole, a side of the
// surface that is one point. They refer to the geometry's own parameter, which runs against a
// backward curve. Returns the flags, exchanged if the curve is backward.
uint32_t turnMarks(const dglCurve* curve, uint32_t marks) {
  if (!(curve->flags & DGL_CURVE_BACKWARD)) return marks;
  return (marks & ~(kStartMarks | kEndMarks)) | (marks & kStartMarks) << 1 |
         (marks & kEndMarks) >> 1;
}

void takeMarks(dglCurve* composite) {
  const auto* data = static_cast<const dglCurveComposite*>(composite->data);
  const dglCurve *first = data->curves[0], *last = data->curves[data->curveCount - 1];
  composite->flags |=
      (turnMarks(first, first->flags) & kStartMarks) | (turnMarks(last, last->flags) & kEndMarks);
}

// Converts a composite curve: calls `convert` for each member that the range of `curve` covers and
// joins the results.
template <class ConvertMember>
dglCurve* convertMembers(const dglCurve* curve, const ConvertMember& convert) {
  const dglMemberSpan span = dglCompositeGetSpan(curve, curve->range);
  std::vector<dglCurve*> members;
  bool complete = span.first <= span.last;
  for (int32_t i = span.first; i <= span.last && complete; i++) {
    dglMemberPart part;
    dglCurve* member = nullptr;
    if (dglCompositeGetPart(curve, curve->range, i, &part)) member = convert(&part.curve);
    if (member) members.push_back(member);
    complete = member;
  }
  if (!complete) {
    for (dglCurve* member : members) dglCurveRelease(member);
    return nullptr;
  }
  dglCurve* result = dglCurveCreateComposite(static_cast<int32_t>(members.size()), members.data());
  takeMarks(result);
  result->flags |= curve->flags & DGL_CURVE_BACKWARD;
  return result;
}

dglCurve* toParameters(const dglSurface* surface, dglCurve* curve, int32_t depth,
                       double tolerance) {
  if (curve->type != DGL_CURVE_COMPOSITE) {
    return dglCurveToPSCurve(surface, curve, false, tolerance);
  }
  if (depth >= DGL_MAX_NESTING) return nullptr;
  const dglCurve* before = nullptr;
  return convertMembers(curve, [&](dglCurve* member) {
    dglCurve* converted = toParameters(surface, member, depth + 1, tolerance);
    if (before && converted) append(surface, before, converted);
    before = converted;
    return converted;
  });
}

dglCurve* toSpace(const dglSurface* surface, const dglCurve* curve, int32_t depth,
                  double tolerance) {
  if (curve->type != DGL_CURVE_COMPOSITE) return dglPSCurveToCurve(surface, curve, tolerance);
  if (depth >= DGL_MAX_NESTING) return nullptr;
  return convertMembers(curve, [=](const dglCurve* member) {
    return toSpace(surface, member, depth + 1, tolerance);
  });
}

dglCurve* toSurface(const dglSurface* from, const dglCurve* curve, const dglSurface* to,
                    int32_t depth, double tolerance) {
  dglCurve* result = nullptr;
  if (curve->type != DGL_CURVE_COMPOSITE) {
    result = dglPSCurveToPSCurve(from, to, curve, tolerance);
  } else if (depth < DGL_MAX_NESTING) {
    result = convertMembers(curve, [=](const dglCurve* member) {
      return toSurface(from, member, to, depth + 1, tolerance);
    });
  }
  if (result) dglPSCurveCopyPoleMarks(curve, result);
  return result;
}

}  // namespace

void dglPSCurveCopyPoleMarks(const dglCurve* from, dglCurve* to) {
  const uint32_t marks = from->flags & (DGL_CURVE_POLE | kStartMarks | kEndMarks);
  to->flags |= turnMarks(to, turnMarks(from, marks));
}

dglCurve* dglPSCurveFromMSCurve(const dglSurface* surface, dglCurve* curve, double tolerance) {
  return toParameters(surface, curve, 0, tolerance);
}

dglCurve* dglMSCurveFromPSCurve(const dglSurface* surface, dglCurve* curve, double tolerance) {
  return toSpace(surface, curve, 0, tolerance);
}

dglCurve* dglPSCurveToSurface(const dglSurface* from, dglCurve* curve, const dglSurface* to,
                              double tolerance) {
  return toSurface(from, curve, to, 0, tolerance);
}

dglCurve* dglCurveToPSCurve(const dglSurface* surface, dglCurve* curve, bool useSecond,
                            double tolerance) {
  assert(curve->type != DGL_CURVE_COMPOSITE);
  if (dglCurve* result = dglCurveToPlanePSCurve(surface, curve)) return result;
  if (curve->range[0] == curve->range[1]) {
    curve->flags |= DGL_CURVE_POINT;
    double point[3], uv[2], foot[3];
    if (dglCurveGetPoint(curve, curve->range[0], point)) return nullptr;
    const int32_t found =
        dglSurfaceFindPoint(surface, nullptr, point, tolerance, uv, foot, nullptr, nullptr);
    return found < 0 ? nullptr : createPoint(uv, uv, found);
  }
  dglCurve* result = convert({curve, nullptr, surface, tolerance});
  if (result && useSecond && result->flags & DGL_CURVE_ON_SEAM) crossSeam(surface, result);
  return result;
}

dglCurve* dglPSCurveToCurve(const dglSurface* surface, const dglCurve* curve, double tolerance) {
  assert(curve->type != DGL_CURVE_COMPOSITE);
  if (dglCurve* result = dglPSCurveFromPlane(surface, curve)) return result;
  if (dglCurve* result = dglPSLineToCurve(surface, curve)) return result;
  return convert({curve, surface, nullptr, tolerance});
}

dglCurve* dglPSCurveToPSCurve(const dglSurface* from, const dglSurface* to, const dglCurve* curve,
                              double tolerance) {
  assert(curve->type != DGL_CURVE_COMPOSITE);
  if (dglCurve* result = dglPSCurveToPSCurvePlanar(from, to, curve, tolerance)) return result;
  if (curve->type == DGL_CURVE_PSLIST) {
    if (dglCurve* result = dglPSListToPSList(from, to, curve, tolerance)) return result;
  }
  return convert({curve, from, to, tolerance});
}
