#include "writers/ol4/geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"
#include "geometry/dnrb/surface.h"

namespace ol4 {
namespace {

using Point = std::array<double, 3>;

// ---- Frames

struct Frame {
  Point x, y, z;
  double radius[3];  // lengths of the axes
};

enum FrameRule { ANY = 0, ROUND = 1, BALL = 2 };  // axes that must be as long as the first one

double unit(const double axis[3], Point* out) {
  const double length = std::hypot(axis[0], axis[1], axis[2]);
  for (int i = 0; i < 3; i++) (*out)[i] = length > 0 ? axis[i] / length : 0;
  return length;
}

// Computes the unit axes and radii of a curve or surface from its axes. Returns false if the file
// format can't represent them: if they are left-handed, not perpendicular, or of different lengths
// where `rule` (a FrameRule) forbids that.
bool findFrame(const double x[3], const double y[3], const double z[3], int rule, Frame* frame) {
  constexpr double kRightAngles = 0.999, kSameLength = 0.0001;
  double* r = frame->radius;
  r[0] = unit(x, &frame->x);
  r[1] = unit(y, &frame->y);
  r[2] = unit(z, &frame->z);
  const double volume = dot(cross(frame->x.data(), frame->y.data()), frame->z.data());
  return volume >= kRightAngles &&
         (!(rule & ROUND) || std::fabs(r[0] - r[1]) <= kSameLength * r[0]) &&
         (!(rule & BALL) || std::fabs(r[0] - r[2]) <= kSameLength * r[0]);
}

// ---- Curves

void putEnds(Output* output, const double start[3], const double end[3]) {
  output->putValue(DIRECTION, 1);
  output->putInText(END1);
  output->putNumbers({start, 3});
  output->putInText(END2);
  output->putNumbers({end, 3});
}

void putKnots(Output* output, Token token, const dnrbKnotVector* vector) {
  constexpr size_t kLine = 10;
  const auto count = static_cast<size_t>(vector->knotCount);
  output->putValue(token, vector->knotCount);
  for (size_t i = 0; i < count; i += kLine) {
    output->putNumbers({vector->knots + i, std::min(kLine, count - i)});
  }
}

void putRational(Output* output, bool isRational) {
  if (output->isText()) {
    output->put(isRational ? RATIONAL : NON_RATIONAL);
  } else {
    output->putIntegers({isRational});
  }
}

void putControlPoint(Output* output, const double point[4], size_t size, bool isRational) {
  double values[4];
  std::copy_n(point, size, values);
  values[size] = point[3];
  output->putNumbers({values, size + isRational});
}

void putNurb(Output* output, const dnrbCurve* nurb, bool isFlat) {
  const dnrbKnotVector* knots = nurb->knotVector;
  const dnrbControlPolygon* polygon = nurb->polygon;
  const double range[] = {knots->knots[knots->order - 1], knots->knots[polygon->controlPointCount]};
  output->put(isFlat ? PS_NURB_CURVE : NURB_CURVE);
  output->putValue(DEGREE, static_cast<int32_t>(knots->order) - 1);
  putRational(output, nurb->rational);
  putKnots(output, KNOTS, knots);
  output->putValue(CONTROL_POINTS, polygon->controlPointCount);
  for (int32_t i = 0; i < polygon->controlPointCount; i++) {
    putControlPoint(output, polygon->controlPoints[i], isFlat ? 2 : 3, nurb->rational);
  }
  if (isFlat) {
    output->putInText(BOUNDS);
    output->putNumbers(range);
    output->put(END_PS_NURB_CURVE);
    return;
  }
  Point ends[2];
  for (int i = 0; i < 2; i++) dnrbCurveGetPoint(nurb, range[i], ends[i].data());
  putEnds(output, ends[0].data(), ends[1].data());
  output->put(END_NURB_CURVE);
}

bool putAsNurb(Output* output, const dglCurve* curve) {
  dglCurve* nurb = dglCurveToNurb(curve, nullptr);
  if (!nurb) return false;
  putNurb(output, static_cast<const dnrbCurve*>(nurb->data), false);
  dglCurveRelease(nurb);
  return true;
}

// The functions below write a curve in its own form, such as a circle. They return false if it must
// be written as a NURB curve instead.
bool putEllipse(Output* output, const dglCurve* curve) {
  const auto* ellipse = static_cast<const dglCurveEllipse*>(curve->data);
  Frame frame;
  if (!findFrame(ellipse->axisX, ellipse->axisY, ellipse->axisZ, ANY, &frame)) return false;
  Point ends[2];
  for (int i = 0; i < 2; i++) {
    // A curve that runs backward starts at the end of its range.
    const int end = dglCurveIsForward(curve) ? i : 1 - i;
    if (dglCurveGetPoint(curve, curve->range[end], ends[i].data()) != 0) return false;
  }
  const bool isArc = frame.radius[0] == frame.radius[1];
  output->put(isArc ? ARC : ELLIPSE);
  output->putNumbers(frame.x);
  output->putNumbers(frame.y);
  output->putNumbers(ellipse->point);
  const double values[] = {curve->range[0], curve->range[1], frame.radius[0], frame.radius[1]};
  output->putNumbers({values, isArc ? 3u : 4u});
  putEnds(output, ends[0].data(), ends[1].data());
  output->put(isArc ? END_ARC : END_ELLIPSE);
  return true;
}

bool putLine(Output* output, const dglCurve* curve) {
  Point ends[2];
  for (int i = 0; i < 2; i++) {
    if (dglCurveGetPoint(curve, curve->range[i], ends[i].data()) != 0) return false;
  }
  output->put(LINE);
  for (const Point& end : ends) output->putNumbers(end);
  putEnds(output, ends[0].data(), ends[1].data());
  output->put(END_LINE);
  return true;
}

bool putPolylineCurve(Output* output, const dglCurve* curve, const dglSettings& limits) {
  const auto* polyline = static_cast<const dglCurvePolyline*>(curve->data);
  if (dglCurveIsForward(curve) && curve->range[0] == 0 &&
      curve->range[1] == polyline->pointCount - 1) {
    putPolyline(output, polyline->pointCount, polyline->points);
    return true;
  }
  dglMSCurve* part = dglMSCurveCreate(const_cast<dglCurve*>(curve));
  double(*points)[3] = nullptr;
  const int32_t count = dglMSCurveTessellate(part, limits, &points);
  if (count > 1) putPolyline(output, count, points);
  free(points);
  dglMSCurveRelease(part);
  return count > 1;
}

// Calls `action` for each curve of which a composite curve consists, cut to the part that is in
// use. Stops and returns false when `action` returns false.
template <class Action>
bool forEachMember(const dglCurve* curve, Action action) {
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  const double* range = curve->range;
  const int first = std::max(0, static_cast<int>(std::floor(range[0])));
  const int end = std::min(composite->curveCount, static_cast<int>(std::ceil(range[1])));
  const bool isForward = dglCurveIsForward(curve);
  for (int step = 0; step < end - first; step++) {
    const int i = isForward ? first + step : end - 1 - step;
    dglCurve* member = composite->curves[i];
    uint32_t flags;
    double whole[2];
    dglCurveGetRange(member, &flags, whole);
    const double length = whole[1] - whole[0];
    const double part[] = {whole[0] + length * std::max(0., range[0] - i),
                           whole[0] + length * std::min(1., range[1] - i)};
    dglCurveCalculateInfo(member, part);
    if (!isForward) dglCurveFlipSense(member);
    const bool good = action(member);
    dglCurveSetRange(member, flags, whole);
    if (!good) return false;
  }
  return true;
}

bool putMembers(Output* output, const dglCurve* curve, const dglSettings& limits) {
  const size_t start = output->content().size();
  const bool good = forEachMember(
      curve, [&](const dglCurve* member) { return putCurve(output, member, limits); });
  if (!good) output->cut(start);
  return good;
}

// ---- Surfaces

void putRange(Output* output, const dglSurface* surface, double scaleU, double scaleV) {
  output->putValue(DIRECTION, dglSurfaceIsForward(surface) ? 1 : -1);
  output->putInText(UV_MIN);
  output->putNumbers({surface->rangeU[0] * scaleU, surface->rangeV[0] * scaleV});
  output->putInText(UV_MAX);
  output->putNumbers({surface->rangeU[1] * scaleU, surface->rangeV[1] * scaleV});
}

// Writes a plane, cylinder, cone or sphere in its own form. Returns false for any other surface,
// since the file format has no form for it.
bool putAnalytic(Output* output, const dglSurface* surface) {
  constexpr struct {
    uint8_t type;
    Token start, end;
    int rule;
  } kForms[] = {{DGL_SURFACE_CONE, CONE, END_CONE, ROUND},
                {DGL_SURFACE_CYLINDER, CYLINDER, END_CYLINDER, ROUND},
                {DGL_SURFACE_PLANE, PLANE, END_PLANE, ROUND},
                {DGL_SURFACE_SPHERE, SPHERE, END_SPHERE, ROUND | BALL}};
  const auto form = std::find_if(std::begin(kForms), std::end(kForms),
                                 [&](const auto& f) { return f.type == surface->type; });
  if (form == std::end(kForms)) return false;
  const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
  const bool isCone = form->start == CONE;
  if (isCone && cone->slope == 0) return false;
  const auto* axes = isCone ? &cone->frame : static_cast<const dglSurfaceFrame*>(surface->data);
  Frame frame;
  if (!findFrame(axes->axisX, axes->axisY, axes->axisZ, form->rule, &frame)) return false;

  output->put(form->start);
  output->putNumbers(frame.z);
  output->putNumbers(frame.x);
  output->putNumbers(axes->point);
  const double* r = frame.radius;
  if (isCone) {
    output->putNumbers({cone->scaleZ * r[0], std::atan(cone->slope * r[0] / r[2])});
  } else if (form->start != PLANE) {
    output->putNumbers({r[0]});
  }
  const bool isPlane = form->start == PLANE;
  putRange(output, surface, isPlane ? r[0] : 1, isPlane ? r[1] : form->start == SPHERE ? 1 : r[2]);
  output->put(form->end);
  return true;
}

void putNurbSurface(Output* output, const dglSurface* surface) {
  const auto* nurb = static_cast<const dnrbSurface*>(surface->data);
  const dnrbControlNet* net = nurb->net;
  output->put(NURB_SURFACE);
  output->putValue(DEGREE_U, static_cast<int32_t>(nurb->knotsU->order) - 1);
  output->putValue(DEGREE_V, static_cast<int32_t>(nurb->knotsV->order) - 1);
  putRational(output, nurb->rational);
  putKnots(output, KNOTS_U, nurb->knotsU);
  putKnots(output, KNOTS_V, nurb->knotsV);
  output->putInText(CONTROL_POINTS);
  output->putIntegers({net->controlPointCountU, net->controlPointCountV});
  for (int32_t u = 0; u < net->controlPointCountU; u++) {
    for (int32_t v = 0; v < net->controlPointCountV; v++) {
      putControlPoint(output, net->rows[u][v], 3, nurb->rational);
    }
  }
  putRange(output, surface, 1, 1);
  output->put(END_NURB_SURFACE);
}

// The curves that bound a face along one loop, as NURB curves, since the file format knows no
// others here.
class Trims {
 public:
  ~Trims() { cut(0); }

  // Adds a bounding curve. Of a composite curve, adds each part. Returns false if a curve can't be
  // converted to a NURB curve.
  bool add(const dglCurve* curve) {
    if (!curve || curve->flags & DGL_CURVE_POINT) return true;
    if (curve->type == DGL_CURVE_COMPOSITE) {
      const size_t start = nurbs_.size();
      if (forEachMember(curve, [this](const dglCurve* member) { return add(member); })) return true;
      cut(start);
    }
    dglCurve* nurb = dglCurveToNurb(curve, nullptr);
    if (nurb) nurbs_.push_back(nurb);
    return nurb;
  }

  const std::vector<dglCurve*>& nurbs() const { return nurbs_; }

 private:
  void cut(size_t size) {
    for (size_t i = size; i < nurbs_.size(); i++) dglCurveRelease(nurbs_[i]);
    nurbs_.resize(size);
  }

  std::vector<dglCurve*> nurbs_;
};

// Reverses the loops (closed borders) of a face if necessary. In the file they run
// counter-clockwise in the parameter plane of the surface; in the model, clockwise as seen from
// outside the face.
void turnLoops(dglFace* face) {
  if (!dglSurfaceIsForward(face->surface)) return;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) dglLoopReverse(loop);
}

void putLoops(Output* output, dglFace* face, dglCurve* dglEdge::*trim) {
  turnLoops(face);
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    Trims trims;
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (!trims.add(edge->*trim)) dpgWarning(2, "A border of a face could not be written\n");
    }
    if (trims.nurbs().empty()) continue;
    output->putSized(loop->type == DGL_LOOP_INNER ? LOOP : OUTER_LOOP, trims.nurbs().size());
    for (const dglCurve* nurb : trims.nurbs()) {
      putNurb(output, static_cast<const dnrbCurve*>(nurb->data), true);
    }
    output->put(END_LOOP);
  }
  turnLoops(face);
}

}  // namespace

void putPolyline(Output* output, int32_t count, const double (*points)[3]) {
  output->putSized(POLYLINE, static_cast<size_t>(count));
  for (int32_t i = 0; i < count; i++) output->putNumbers({points[i], 3});
  output->put(END_POLYLINE);
}

bool putCurve(Output* output, const dglCurve* curve, const dglSettings& limits) {
  // Set by the user for some old viewers, which also need an equivalent NURB curve after each
  // circle, ellipse and the like.
  static const bool alsoNurb = dpgGetenv("dvfOL_USE_CURVETONURB");
  static const bool alsoNurbOfAll = dpgGetenv("dvfOL_USE_COMPTONURB");
  if (curve->flags & DGL_CURVE_POINT) return true;
  bool good = false, isDone = !alsoNurb;
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      good = putEllipse(output, curve);
      break;
    case DGL_CURVE_LINE:
      good = putLine(output, curve);
      break;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      good = putPolylineCurve(output, curve, limits);
      break;
    case DGL_CURVE_COMPOSITE:
      good = putMembers(output, curve, limits);
      isDone = !alsoNurbOfAll;
      break;
    case DGL_CURVE_NURB:
      break;
    default:
      dpgWarning(2, "Cannot write out dglCurve type %d\n", curve->type);
  }
  return (good && isDone) || putAsNurb(output, curve);
}

void putSurfaces(Output* output, dglFace* face, const dglSettings& limits) {
  // The file format has no offset surfaces, which run parallel to another surface. Such a face is
  // shown by its triangles alone.
  if (face->surface->flags & DGL_SURFACE_OFFSET) return;
  const bool isNurb = face->surface->type == DGL_SURFACE_NURB;
  if (isNurb) {
    putNurbSurface(output, face->surface);
    putLoops(output, face, &dglEdge::primaryPSCurve);
    return;
  }
  const bool isAnalytic = putAnalytic(output, face->surface);
  // If the face covers its whole surface, the surface's range is enough and no borders are needed.
  if (isAnalytic && (!face->loops || face->defaultLoop)) return;
  const bool hasSecond = face->secondarySurface;
  if (dglFaceEnsureNurbSurface(face, limits) != 0) return;
  putNurbSurface(output, face->secondarySurface);
  putLoops(output, face, &dglEdge::secondaryPSCurve);
  if (!hasSecond) dglFaceClearSecondary(face);
}

}  // namespace ol4
