#include "geometry/dgl/tessellation/curve_tess.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/polyline.h"

namespace {

constexpr int32_t kMostSamples = 1 << 20;

}  // namespace

void dglCTessClearBox(double uvBox[4]) {
  uvBox[0] = uvBox[1] = kNoLimit;
  uvBox[2] = uvBox[3] = -kNoLimit;
}

namespace {

bool isFinite(const double p[3]) {
  return std::isfinite(p[0]) && std::isfinite(p[1]) && std::isfinite(p[2]);
}

}  // namespace

dglCTessPoint* dglCTessPointCreate(dglCTessContext* context, dglCTessPoint* after, double t) {
  if (context->made >= kMostSamples) {
    dpgError(DGL_ERROR_GEOMETRY, 2, "A curve takes too many points for its tolerance\n");
    return nullptr;
  }
  dglCTessPoint* sample = dpgPoolNew<dglCTessPoint>();
  sample->t = t;
  int status = dglCurveGetPoint(context->curve, t, sample->point);
  if (status == 0 && context->onSurface) {
    status = dglSurfaceGetPoint(context->surface, sample->point, sample->surfacePoint);
  }
  if (status || !isFinite(sample->point) || !isFinite(sample->surfacePoint)) {
    dpgPoolDelete(sample);
    dpgError(9014, 2, "dglCTessPointCreate failed on param %g\n", t);
    return nullptr;
  }
  context->made++;
  if (after) {
    sample->next = after->next;
    after->next = sample;
  }
  return sample;
}

namespace {

const double* position(const dglCTessContext* context, const dglCTessPoint* p) {
  return context->onSurface ? p->surfacePoint : p->point;
}

}  // namespace

int dglCTessSamePoint(const dglCTessContext* context, const dglCTessPoint* p,
                      const dglCTessPoint* q) {
  const dmdVector between = dmdVector(position(context, q)) - dmdVector(position(context, p));
  return squaredLength(between) <= dglLimits.toleranceSquared;
}

namespace {

void freeChain(dglCTessPoint* chain) {
  while (chain) {
    dglCTessPoint* next = chain->next;
    dpgPoolDelete(chain);
    chain = next;
  }
}

}  // namespace

void dglCTessClear(dglCTessContext* context) {
  freeChain(context->head);
  context->head = context->tail = nullptr;
  context->count = 0;
}

namespace {

// Each height goes over to the other end of its span.
dglCTessPoint* reverse(dglCTessPoint* chain) {
  dglCTessPoint* reversed = nullptr;
  double height = 0;
  while (chain) {
    dglCTessPoint* next = chain->next;
    chain->next = reversed;
    std::swap(chain->height, height);
    reversed = chain;
    chain = next;
  }
  return reversed;
}

}  // namespace

void dglCTessAppend(dglCTessContext* context, dglCTessPoint* chain, uint8_t sense) {
  if (!sense) chain = reverse(chain);
  if (!chain) return;
  if (context->onSurface) {
    for (const dglCTessPoint* p = chain; p; p = p->next) {
      for (int k = 0; k < 2; k++) {
        context->uvBox[k] = std::min(context->uvBox[k], p->point[k]);
        context->uvBox[k + 2] = std::max(context->uvBox[k + 2], p->point[k]);
      }
    }
  }
  if (context->tail && dglCTessSamePoint(context, chain, context->tail)) {
    dglCTessPoint* repeated = chain;
    context->tail->height = repeated->height;
    chain = chain->next;
    dpgPoolDelete(repeated);
  }
  (context->tail ? context->tail->next : context->head) = chain;
  for (; chain; chain = chain->next) {
    context->tail = chain;
    context->count++;
  }
}

// A sample that lies between its neighbours goes, unless the polyline gets too far from the curve
// or a segment too long.
int dglCTessMerge(dglCTessContext* context) {
  constexpr double kStraight = 0.9999;
  const auto remove = [context](dglCTessPoint* before) {
    dglCTessPoint* removed = before->next;
    before->next = removed->next;
    if (context->tail == removed) context->tail = before;
    context->count--;
    dpgPoolDelete(removed);
  };
  dglCTessPoint* before = nullptr;
  for (dglCTessPoint* p = context->head; p && p->next;) {
    const dglCTessPoint* q = p->next;
    const dmdVector out = dmdVector(q->point) - dmdVector(p->point);
    if (squaredLength(out) == 0) {
      p->height = std::max(p->height, q->height);
      remove(p);
      continue;
    }
    if (before) {
      const dmdVector in = dmdVector(p->point) - dmdVector(before->point), whole = in + out;
      const double height = std::max(before->height, p->height) +
                            length(cross(whole, in)) / std::max(length(whole), 1e-300);
      const bool fits =
          dglLimits.maxEdgeLength <= 0 || length(in) + length(out) <= dglLimits.maxEdgeLength;
      if (fits && height <= dglLimits.maxChordHeight &&
          dot(in, out) > kStraight * length(in) * length(out)) {
        before->height = height;
        p = p->next;
        remove(before);
        continue;
      }
    }
    before = p;
    p = p->next;
  }
  return 0;
}

namespace {

template <class Entry>
Entry* allocate(int32_t count) {
  return static_cast<Entry*>(dpgMalloc(count * sizeof(Entry)));
}

}  // namespace

int32_t dglCTessGetPoints(const dglCTessContext* context, double** parameters, double (**uv)[2],
                          double (**points)[3]) {
  if (parameters) *parameters = nullptr;
  if (uv) *uv = nullptr;
  if (points) *points = nullptr;
  if (!context->count) return 0;
  const bool closed = context->closed;
  const int32_t extra =
      closed && context->count >= 2 && !dglCTessSamePoint(context, context->tail, context->head);
  const int32_t count = context->count + extra;
  if (parameters) *parameters = allocate<double>(count);
  if (uv) *uv = allocate<double[2]>(count);
  if (points) *points = allocate<double[3]>(count);
  const dglCTessPoint* p = context->head;
  for (int32_t i = 0; i < count; i++, p = p->next) {
    if (closed && i == count - 1) p = context->head;
    if (parameters) (*parameters)[i] = p->t;
    if (uv) std::copy_n(p->point, 2, (*uv)[i]);
    if (points) vec3::copy((*points)[i], p->point);
  }
  return count;
}

// ---- Conversion by kind of curve

// The vertices of a point list strictly between the ends of its range, with the parameters at which
// the curve passes them, ascending.
namespace {
struct Vertex {
  double t;
  const double* point;
};
std::vector<Vertex> innerVertices(const dglCurve* curve) {
  if (curve->type == DGL_CURVE_LINE) return {};
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const double *range = curve->range, last = list->pointCount - 1;
  const auto first = static_cast<int32_t>(std::clamp<double>(range[0], 0, last));
  std::vector<Vertex> vertices;
  for (int32_t i = first; i <= last && i < range[1]; i++) {
    if (i > range[0]) vertices.push_back({static_cast<double>(i), list->points[i]});
  }
  if (curve->flags & DGL_CURVE_BACKWARD) {
    for (Vertex& vertex : vertices) vertex.t = range[0] + range[1] - vertex.t;
    std::reverse(vertices.begin(), vertices.end());
  }
  return vertices;
}

bool isPointList(const dglCurve* curve) {
  return curve->type == DGL_CURVE_POLYLINE || curve->type == DGL_CURVE_PSLIST;
}

// How far the thinned-out points lie from the chord that takes their place.
double chordHeight(const dmdVector& a, const dmdVector& b, const dmdVector* from,
                   const dmdVector* to) {
  const dmdVector chord = b - a;
  const double size = length(chord);
  double height = 0;
  for (; from < to; from++) {
    const dmdVector way = *from - a;
    height = std::max(height, size > 0 ? length(cross(chord, way)) / size : length(way));
  }
  return height;
}

// Lines too.
int convertPolyline(dglCTessContext* context, uint8_t sense) {
  const double* range = context->curve->range;
  dglCTessPoint* start = dglCTessPointCreate(context, nullptr, range[0]);
  dglCTessPoint* end = start ? dglCTessPointCreate(context, start, range[1]) : nullptr;
  bool done = end;
  if (end) {
    const std::vector<Vertex> inner = innerVertices(context->curve);
    std::vector<dmdVector> points = {start->point};
    for (const Vertex& vertex : inner) points.push_back(vertex.point);
    points.push_back(end->point);
    std::vector<uint32_t> flags(points.size());
    dnrbPolylineThin(static_cast<int32_t>(points.size()),
                     reinterpret_cast<const double(*)[3]>(points.data()), flags.data(),
                     dglLimits.maxChordHeight, dglLimits.maxEdgeAngle, dglLimits.maxEdgeLength, 1);
    dglCTessPoint* previous = start;
    size_t previousIndex = 0;
    for (size_t i = 1; done && i < points.size(); i++) {
      if (i < points.size() - 1 && flags[i]) continue;
      previous->height =
          chordHeight(points[previousIndex], points[i], &points[previousIndex + 1], &points[i]);
      previousIndex = i;
      if (i == points.size() - 1) break;
      previous = dglCTessPointCreate(context, previous, inner[i - 1].t);
      done = previous;
    }
  }
  for (dglCTessPoint *p = start, *next; done && p != end; p = next) {
    next = p->next;
    done = dglCTessSplitLong(context, p) == 0;
  }
  if (!done) {
    freeChain(start);
    return -1;
  }
  dglCTessAppend(context, start, sense);
  return 0;
}

int convertPiece(dglCTessContext* context, double t0, double t1, uint8_t sense) {
  if (dglCTessEvaluateCurve(context, t0, t1, sense) == 0) return 0;
  return dpgError(9019, 2, "Failed to convert curve\n");
}

// Between vertices that count, on the surface or by a turn in its parameters.
int convertPolylineOnSurface(dglCTessContext* context, uint8_t sense) {
  constexpr double kTurnInParameters = 1.309;
  const dglCurve* curve = context->curve;
  const std::vector<Vertex> inner = innerVertices(curve);
  const auto count = static_cast<int32_t>(inner.size() + 2);
  std::vector<double> parameters = {curve->range[0]};
  for (const Vertex& vertex : inner) parameters.push_back(vertex.t);
  parameters.push_back(curve->range[1]);

  std::vector<dmdVector> uv(count), points(count);
  std::vector<uint32_t> unseen(count), straight(count);
  bool evaluated = true;
  for (int32_t i = 0; evaluated && i < count; i++) {
    double place[3], point[3] = {};
    evaluated = dglCurveGetPoint(curve, parameters[i], place) == 0 &&
                dglSurfaceGetPoint(context->surface, place, point) == 0;
    uv[i] = place;
    points[i] = point;
  }
  if (evaluated) {
    dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(points.data()), unseen.data(),
                     dglLimits.maxChordHeight, dglLimits.maxEdgeAngle, dglLimits.maxEdgeLength, 1);
    dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(uv.data()), straight.data(),
                     kNoLimit, kTurnInParameters, -1, 1);
  }
  std::vector<double> ends;
  for (int32_t i = 0; i < count; i++) {
    if (!unseen[i] || !straight[i]) ends.push_back(parameters[i]);
  }
  const size_t spans = ends.size() - 1;
  for (size_t i = 0; i < spans; i++) {
    const size_t span = sense ? i : spans - 1 - i;
    if (dglCTessEvaluateCurve(context, ends[span], ends[span + 1], sense)) {
      return dpgError(9018, 2, "Failed to convert curve\n");
    }
  }
  return 0;
}

// The part of member `i` that the composite's range covers, in the member's parameters.
void findMemberRange(const dglCurve* composite, const dglCurve* member, int32_t i,
                     double range[2]) {
  const double start = member->range[0], end = member->range[1];
  const double first = std::max(composite->range[0] - i, 0.0);
  const double last = std::min(composite->range[1] - i, 1.0);
  range[0] = first > 0 ? start + first * (end - start) : start;
  range[1] = last < 1 ? start + last * (end - start) : end;
  if (dglCurveIsForward(member)) return;
  // A backward curve passes the same part at the mirrored parameters.
  const double turned = start + end - range[1];
  range[1] = start + end - range[0];
  range[0] = turned;
}

int convertMember(dglCTessContext* context, dglCurve* composite, int32_t i, uint8_t sense) {
  dglCurve* member = static_cast<const dglCurveComposite*>(composite->data)->curves[i];
  if (!member || context->depth >= DGL_MAX_NESTING) return -1;
  uint32_t flags;
  double range[2], part[2];
  dglCurveGetRange(member, &flags, range);
  findMemberRange(composite, member, i, part);
  dglCurveCalculateInfo(member, part);
  const dglCTessPoint* before = context->tail;

  context->curve = member;
  context->depth++;
  const int status = dglCTessConvertCurve(context, sense);
  context->depth--;
  context->curve = composite;

  // From the member's parameters to the composite's. Those of a trimmed backward curve count from
  // the ends of the part.
  const double first = std::max(composite->range[0], static_cast<double>(i));
  const double last = std::min(composite->range[1], i + 1.0);
  const double scale = part[1] > part[0] ? (last - first) / (part[1] - part[0]) : 0;
  for (dglCTessPoint* p = before ? before->next : context->head; p; p = p->next) {
    p->t = first + (p->t - part[0]) * scale;
    if (!dglCurveIsForward(composite)) p->t = composite->range[0] + composite->range[1] - p->t;
  }
  dglCurveSetRange(member, flags, range);
  return status;
}

int convertComposite(dglCTessContext* context, uint8_t sense) {
  dglCurve* composite = context->curve;
  const double* range = composite->range;
  const int32_t last = static_cast<const dglCurveComposite*>(composite->data)->curveCount - 1;
  const auto i0 = static_cast<int32_t>(std::clamp<double>(range[0], 0, last));
  const auto i1 = static_cast<int32_t>(std::clamp<double>(std::ceil(range[1]) - 1, i0, last));
  const bool ascending = (sense != 0) == dglCurveIsForward(composite);
  for (int32_t i = ascending ? i0 : i1; i >= i0 && i <= i1; i += ascending ? 1 : -1) {
    if (convertMember(context, composite, i, ascending)) {
      return dpgError(9017, 2, "Failed to tessellate COMPOSITE_CURVE %d\n", i);
    }
  }
  return 0;
}

}  // namespace

int dglCTessConvertCurve(dglCTessContext* context, uint8_t sense) {
  const dglCurve* curve = context->curve;
  const double t0 = curve->range[0], t1 = curve->range[1];
  if (!std::isfinite(t0) || !std::isfinite(t1)) {
    return dpgError(DGL_ERROR_GEOMETRY, 2, "A curve has the range %g to %g\n", t0, t1);
  }
  if (curve->flags & DGL_CURVE_POINT) {
    dglCTessPoint* sample = dglCTessPointCreate(context, nullptr, t0);
    if (!sample) return -1;
    dglCTessAppend(context, sample, sense);
    return 0;
  }
  if (curve->type == DGL_CURVE_COMPOSITE) return convertComposite(context, sense);
  if (!context->onSurface && (isPointList(curve) || curve->type == DGL_CURVE_LINE)) {
    return convertPolyline(context, sense);
  }
  if (context->onSurface && isPointList(curve)) return convertPolylineOnSurface(context, sense);
  return convertPiece(context, t0, t1, sense);
}

int dglCTessConvert(dglCTessContext* context) {
  if (dglCTessConvertCurve(context, context->sense) == 0 && context->count) return 0;
  return dpgError(9020, 2, "Failed to convert CURVE\n");
}
