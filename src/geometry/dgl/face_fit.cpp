// Computes what a surface takes from the boundary of its face: the frame of a plane, and the ranges
// of any surface.

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dgl/box.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dmd/vector.h"

int dglPlaneFitPolygon(dglSurface* plane, int32_t count, const double (*points)[3]) {
  // Smallest width, in model units, of a polygon from which a plane is computed: 0.01 micrometres
  // when they are metres.
  constexpr double kFlat = 1e-8;
  assert(plane->type == DGL_SURFACE_PLANE && count > 0);
  assert(std::equal(points[0], points[0] + 3, points[count - 1]));
  const dmdVector origin = points[0];
  dmdVector longest(0, 0, 0), normal(0, 0, 0);
  for (int32_t i = 1; i < count - 1; i++) {
    const dmdVector spoke = dmdVector(points[i]) - origin;
    if (squaredLength(spoke) > squaredLength(longest)) longest = spoke;
    if (i < count - 2) normal = normal + cross(spoke, dmdVector(points[i + 1]) - origin);
  }
  const double area = length(normal), reach = length(longest);
  if (!(area >= kFlat * reach) || area == 0) return -1;
  normal = 1 / area * normal;

  auto* frame = static_cast<dglSurfaceFrame*>(plane->data);
  origin.store(frame->point);
  longest.store(frame->axisX);
  const dmdVector across = cross(normal, longest);
  (reach / length(across) * across).store(frame->axisY);
  normal.store(frame->axisZ);
  plane->flags &= ~DGL_SURFACE_FRAMELESS;
  return 0;
}

namespace {

// Whether the face's plane can be computed from its loops: every loop has edges, each edge has a
// curve in space, and none has one in the parameter plane, which doesn't exist before the plane has
// a frame.
bool isReadyForFit(const dglFace* face) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    if (!loop->edges) return false;
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->primaryPSCurve || !edge->edge || !edge->edge->curve) return false;
    }
  }
  return face->loops;
}

}  // namespace

int dglFaceFitPlane(dglFace* face, const dglSettings& limits) {
  constexpr int32_t kTriangle = 4;  // points, with the repeated first one
  const dglSurface* surface = face->surface;
  if (!surface || surface->type != DGL_SURFACE_PLANE || !(surface->flags & DGL_SURFACE_FRAMELESS) ||
      !isReadyForFit(face)) {
    return -1;
  }
  dglCTessContext context = {limits};
  context.closed = 1;
  int status = 0;
  for (const dglEdge* edge = face->loops->edges; edge && status == 0; edge = edge->next) {
    context.curve = edge->edge->curve;
    status = dglCTessConvertCurve(&context, edge->edgeSense);
  }
  double(*points)[3] = nullptr;
  const int32_t count = status ? 0 : dglCTessGetPoints(&context, nullptr, nullptr, &points);
  const dpgOwned<void> owned(points);
  dglCTessClear(&context);
  return count < kTriangle ? -1 : dglPlaneFitPolygon(face->surface, count, points);
}

// ---- Ranges

namespace {

bool bends(const dglCurve* curve) {
  return curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE ||
         curve->type == DGL_CURVE_NURB || curve->type == DGL_CURVE_COMPOSITE;
}

// The path of an edge in the parameter plane. It can be computed for every parameter. An edge may
// have only a list of points in the parameter plane, which doesn't show what lies between them. Its
// path is then computed from the curve in space, and the list only says where to search.
class Way {
 public:
  Way(const dglSurface* surface, const dglEdge* edge, double tolerance)
      : curve(edge->primaryPSCurve), surface_(surface), edge_(edge), tolerance_(tolerance) {
    const dglCurve* exact = edge->edge ? edge->edge->curve : nullptr;
    if (curve->type != DGL_CURVE_PSLIST || !exact || !bends(exact)) return;
    guide_ = std::exchange(curve, exact);
  }

  bool find(double t, double point[3]) const {
    if (!guide_) return dglCurveGetPoint(curve, t, point) == 0;
    double share = (t - curve->range[0]) / (curve->range[1] - curve->range[0]);
    if (!edge_->edgeSense) share = 1 - share;
    if (dglCurveGetPoint(guide_, std::lerp(guide_->range[0], guide_->range[1], share), point)) {
      return false;
    }
    double inSpace[3], uv[2], unused[3];
    if (dglCurveGetPoint(curve, t, inSpace)) return true;
    const int32_t result =
        dglSurfaceFindPoint(surface_, point, inSpace, tolerance_, uv, unused, nullptr, nullptr);
    if ((result & ~DGL_FIND_SECOND) == DGL_FIND_FOUND) std::copy_n(uv, 2, point);
    return true;
  }

  const dglCurve* curve;  // find() takes parameters of this curve

 private:
  const dglSurface* surface_;
  const dglEdge* edge_;
  double tolerance_;
  const dglCurve* guide_ = nullptr;
};

// Widens the box by the largest (`sign` 1) or smallest (`sign` -1) value that the coordinate `axis`
// takes on the path between `low` and `high`. The coordinate must have at most one peak there; it
// is found by golden-section search (Kiefer, 1953).
void addExtreme(const Way& way, int axis, int sign, double low, double high, double box[6]) {
  constexpr double kGolden = 0.6180339887498949;
  // Number of steps of the search. They narrow the interval to 1e-10 of its length; nearer to a
  // peak, the values no longer differ in double precision.
  constexpr int kSteps = 48;
  constexpr double kBeside = 1e-5;
  double point[3];
  const auto valueAt = [&](double t) { return way.find(t, point) ? sign * point[axis] : -1e300; };
  // Mostly the coordinate has its extreme value at `low` or `high`, and no search between them is
  // needed.
  const double ends[2] = {valueAt(low), valueAt(high)};
  const double beside = kBeside * (high - low);
  if (valueAt(low + beside) <= ends[0] || valueAt(high - beside) <= ends[1]) return;
  double a = high - kGolden * (high - low), b = low + kGolden * (high - low);
  double valueA = valueAt(a), valueB = valueAt(b);
  for (int i = 0; i < kSteps; i++) {
    if (valueA > valueB) {
      high = b;
      b = a;
      valueB = valueA;
      valueA = valueAt(a = high - kGolden * (high - low));
    } else {
      low = a;
      a = b;
      valueA = valueB;
      valueB = valueAt(b = low + kGolden * (high - low));
    }
  }
  if (way.find(valueA > valueB ? a : b, point)) dglBoxAddPoint(box, point);
}

// Widens the box by the exact extents in u and v of an edge's path in the parameter plane. False
// when a point of the path can't be computed.
bool addParameterBox(const Way& way, double box[6]) {
  const dglCurve* curve = way.curve;
  const std::vector<double> parameters = dglCurveSampleParameters(curve, bends(curve) ? 4 : 1);
  std::vector<dmdVector> points;
  for (const double t : parameters) {
    double point[3];
    if (!way.find(t, point)) return false;
    dglBoxAddPoint(box, point);
    points.push_back(point);
  }
  if (!bends(curve)) return true;
  for (int axis = 0; axis < 2; axis++) {
    for (const int sign : {-1, 1}) {
      const auto value = [&](const dmdVector& p) { return sign * (axis == 0 ? p.x : p.y); };
      size_t top = 0;
      for (size_t i = 1; i < points.size(); i++) {
        if (value(points[i]) > value(points[top])) top = i;
      }
      // The sample with the largest value shows where to search for the real extreme. If it is the
      // first or the last sample, the path may be closed there. The extreme may then lie just after
      // the start or just before the end, so both pieces are searched.
      const size_t last = points.size() - 1;
      if (top == 0 || top == last) {
        addExtreme(way, axis, sign, parameters[0], parameters[1], box);
        addExtreme(way, axis, sign, parameters[last - 1], parameters[last], box);
      } else {
        addExtreme(way, axis, sign, parameters[top - 1], parameters[top + 1], box);
      }
    }
  }
  return true;
}

}  // namespace

int dglFaceSetSurfacePSRange(dglFace* face, double tolerance) {
  if (face->defaultLoop) return 0;
  dglSurface* surface = dglFaceTakeSurface(face);
  if (!surface || surface->flags & DGL_SURFACE_FITTED) return 0;
  double box[6];
  dglBoxClear(box);
  bool measured = false;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    if (loop->type == DGL_LOOP_INNER) continue;
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->primaryPSCurve && addParameterBox(Way(surface, edge, tolerance), box)) {
        measured = true;
      }
    }
  }
  if (!measured) return dpgError(9028, 3, "Set surface PS range failed\n");
  double rangeU[2] = {box[0], box[3]}, rangeV[2] = {box[1], box[4]};
  dglSurfaceSetRange(surface, rangeU, rangeV);
  surface->flags |= DGL_SURFACE_FITTED;
  return 0;
}
