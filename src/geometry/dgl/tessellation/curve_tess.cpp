/*
 * Converts a curve into a linked list of samples, kept in a context together with its limits.
 * Conversion branches by kind of curve: point lists are thinned, composite curves recurse into
 * their members, and other curves are left to dglCTessEvaluateCurve. dglCTessAppend joins finished
 * chains to the list and drops the repeated sample at a joint. After that, dglCTessMerge can thin
 * the list and dglCTessGetPoints copies it into arrays. The context's `head`, `tail` and `count`
 * must change together, and its `curve` is swapped for a member's during the recursion.
 */
#include "geometry/dgl/tessellation/curve_tess.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/polyline.h"

namespace {

// Largest number of samples for one curve; they take 80 MB. A curve that needs more has a wrong
// size or a wrong limit.
constexpr int32_t kMostSamples = 1 << 20;

bool isFinite(const double p[3]) {
  return std::isfinite(p[0]) && std::isfinite(p[1]) && std::isfinite(p[2]);
}

// On a surface, `point` holds the parameters u and v, so distances in space have to use
// `surfacePoint`.
const double* position(const dglCTessContext* context, const dglCTessPoint* p) {
  return context->onSurface ? p->surfacePoint : p->point;
}

// Accepts null. It doesn't touch the context, so a caller that frees the context's own list must
// reset `head`, `tail` and `count`.
void freeChain(dglCTessPoint* chain) {
  while (chain) {
    dglCTessPoint* next = chain->next;
    dpgPoolDelete(chain);
    chain = next;
  }
}

// Reverses a chain of samples. Each sample also stores the height of the curve over the span that
// follows it, so these heights move to the other end of their spans.
dglCTessPoint* reverse(dglCTessPoint* chain) {
  dglCTessPoint* reversed = nullptr;
  double height = 0;
  while (chain) {
    dglCTessPoint* next = chain->next;
    chain->next = reversed;
    // Hands each height on to the following sample. For heights 1, 2, 0 on samples a, b, c, the
    // swaps leave 0 on a, 1 on b and 2 on c, so the result c, b, a has 2, 1, 0.
    std::swap(chain->height, height);
    reversed = chain;
    chain = next;
  }
  return reversed;
}

// Runs no constructors, so Entry has to be a plain type such as double or double[3].
template <class Entry>
Entry* allocate(int32_t count) {
  return static_cast<Entry*>(dpgMalloc(count * sizeof(Entry)));
}

}  // namespace

// The box holds the least u and v, then the greatest. It starts inside out, so that the first
// sample replaces both ends.
void dglCTessClearBox(double uvBox[4]) {
  uvBox[0] = uvBox[1] = kNoLimit;
  uvBox[2] = uvBox[3] = -kNoLimit;
}

// Links the new sample behind `after`. If `after` is null, the sample stays unlinked and belongs
// to the caller. Returns null after a reported error.
dglCTessPoint* dglCTessPointCreate(dglCTessContext* context, dglCTessPoint* after, double t) {
  assert(!context->onSurface || context->surface);
  // `made` counts created samples, not those in the list: neither dglCTessClear nor dglCTessMerge
  // lowers it.
  if (context->made >= kMostSamples) {
    dpgError(DGL_ERROR_GEOMETRY, 2, "A curve takes too many points for its tolerance\n");
    return nullptr;
  }
  dglCTessPoint* sample = dpgPoolNew<dglCTessPoint>();
  sample->t = t;
  int status = dglCurveGetPoint(context->curve, t, sample->point);
  if (status == 0 && context->onSurface) {
    // The curve's point serves as the u and v of the surface, so this has to come second and only
    // after success.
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

// The comparison includes equality, so identical points match even with a tolerance of 0.
int dglCTessSamePoint(const dglCTessContext* context, const dglCTessPoint* p,
                      const dglCTessPoint* q) {
  const dmdVector between = dmdVector(position(context, q)) - dmdVector(position(context, p));
  return squaredLength(between) <= context->limits.tolerance * context->limits.tolerance;
}

// Leaves `uvBox` and `made` as they are.
void dglCTessClear(dglCTessContext* context) {
  freeChain(context->head);
  context->head = context->tail = nullptr;
  context->count = 0;
}

// Takes over the chain, which the caller mustn't use afterwards, as its first sample may be
// deleted. An empty chain changes nothing.
void dglCTessAppend(dglCTessContext* context, dglCTessPoint* chain, uint8_t sense) {
  if (!sense) chain = reverse(chain);
  if (!chain) return;
  if (context->onSurface) {
    // Runs before a repeated sample is dropped. Such a sample can be at the same place in space
    // with other parameters, for example at a pole, and the box has to include these.
    for (const dglCTessPoint* p = chain; p; p = p->next) {
      for (int k = 0; k < 2; k++) {
        context->uvBox[k] = std::min(context->uvBox[k], p->point[k]);
        context->uvBox[k + 2] = std::max(context->uvBox[k + 2], p->point[k]);
      }
    }
  }
  if (context->tail && dglCTessSamePoint(context, chain, context->tail)) {
    dglCTessPoint* repeated = chain;
    // The dropped sample carried the height of the span that now starts at the old tail. If it was
    // the only one in the chain, nothing is left to append.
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

// Removes each sample that lies on a nearly straight line between its neighbours, unless the
// polyline would get too far from the curve or a segment too long.
int dglCTessMerge(dglCTessContext* context) {
  // Cosine of 0.8 degrees. A sample at which the polyline turns by more than this is always kept,
  // since such a turn is visible, however near to a straight line the sample is.
  constexpr double kStraight = 0.9999;
  const dglSettings& limits = context->limits;
  // Takes the sample before the one to remove, since the list has no links backwards.
  const auto remove = [context](dglCTessPoint* before) {
    dglCTessPoint* removed = before->next;
    before->next = removed->next;
    if (context->tail == removed) context->tail = before;
    context->count--;
    dpgPoolDelete(removed);
  };
  // The last sample kept. It is null at the head, so the head always stays.
  dglCTessPoint* before = nullptr;
  for (dglCTessPoint* p = context->head; p && p->next;) {
    const dglCTessPoint* q = p->next;
    const dmdVector out = dmdVector(q->point) - dmdVector(p->point);
    // Coinciding points have no direction between them, which the test for straightness needs. `p`
    // stays current, so a further repeat is found too.
    if (squaredLength(out) == 0) {
      p->height = std::max(p->height, q->height);
      remove(p);
      continue;
    }
    if (before) {
      // The new height adds the distance of `p` from the new chord to the larger of the two old
      // heights. For points (0, 0), (1, 0.001) and (2, 0), the cross product is 0.002 and the
      // chord 2 long, so 0.001 is added. The lower limit of the divisor matters when the path
      // turns straight back and `whole` is zero.
      const dmdVector in = dmdVector(p->point) - dmdVector(before->point), whole = in + out;
      const double height = std::max(before->height, p->height) +
                            length(cross(whole, in)) / std::max(length(whole), 1e-300);
      const bool fits =
          limits.maxEdgeLength <= 0 || length(in) + length(out) <= limits.maxEdgeLength;
      if (fits && height <= limits.maxChordHeight &&
          dot(in, out) > kStraight * length(in) * length(out)) {
        // The height accumulates in `before`, so a run of removals can't drift beyond the limit
        // step by step. `p` must move on before its old sample is deleted.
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

// Each output may be null if it isn't wanted. The arrays pass to the caller. For an empty list
// they are null and the result is 0.
int32_t dglCTessGetPoints(const dglCTessContext* context, double** parameters, double (**uv)[2],
                          double (**points)[3]) {
  if (parameters) *parameters = nullptr;
  if (uv) *uv = nullptr;
  if (points) *points = nullptr;
  if (!context->count) return 0;
  const bool closed = context->closed;
  // A closed curve repeats its first sample at the end unless the tail is already there. Four
  // corners of a square give five entries.
  const int32_t extra =
      closed && context->count >= 2 && !dglCTessSamePoint(context, context->tail, context->head);
  const int32_t count = context->count + extra;
  if (parameters) *parameters = allocate<double>(count);
  if (uv) *uv = allocate<double[2]>(count);
  if (points) *points = allocate<double[3]>(count);
  const dglCTessPoint* p = context->head;
  for (int32_t i = 0; i < count; i++, p = p->next) {
    // Covers both cases of a closed curve. With an extra entry, `p` has run off the list. Without
    // one, the tail is only within tolerance of the head, and the head's values replace it so that
    // the ends match exactly. The last parameter is then the head's as well.
    if (closed && i == count - 1) p = context->head;
    if (parameters) (*parameters)[i] = p->t;
    if (uv) std::copy_n(p->point, 2, (*uv)[i]);
    if (points) vec3::copy((*points)[i], p->point);
  }
  return count;
}

// ---- Conversion by kind of curve

namespace {

struct Vertex {
  double t;
  // Points into the curve's own list, so a vertex is valid only as long as that list.
  const double* point;
};

// Returns the vertices of a point list strictly inside its range, ascending by the parameter at
// which the curve passes them.
std::vector<Vertex> innerVertices(const dglCurve* curve) {
  if (curve->type == DGL_CURVE_LINE) return {};
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const double *range = curve->range, last = list->pointCount - 1;
  // Clamps before the conversion, since a double outside the range of int32_t has no defined
  // result.
  const auto first = static_cast<int32_t>(std::clamp<double>(range[0], 0, last));
  std::vector<Vertex> vertices;
  // Vertex i has parameter i. A range of 0.5 to 3 gives vertices 1 and 2. The ends are left out
  // because the callers add them themselves.
  for (int32_t i = first; i <= last && i < range[1]; i++) {
    if (i > range[0]) vertices.push_back({static_cast<double>(i), list->points[i]});
  }
  if (curve->flags & DGL_CURVE_BACKWARD) {
    // Mirrors the parameters within the range: for 0.5 to 3, vertices 1 and 2 get 2.5 and 1.5.
    // Reversing the list then restores ascending order.
    for (Vertex& vertex : vertices) vertex.t = range[0] + range[1] - vertex.t;
    std::reverse(vertices.begin(), vertices.end());
  }
  return vertices;
}

bool isPointList(const dglCurve* curve) {
  return curve->type == DGL_CURVE_POLYLINE || curve->type == DGL_CURVE_PSLIST;
}

// Returns the largest distance of the removed points from the chord between `a` and `b`, which
// replaces them.
double chordHeight(const dmdVector& a, const dmdVector& b, const dmdVector* from,
                   const dmdVector* to) {
  const dmdVector chord = b - a;
  const double size = length(chord);
  double height = 0;
  for (; from < to; from++) {
    const dmdVector way = *from - a;
    // Without a chord, as when a closed loop shrinks to one point, the distance from `a` counts.
    height = std::max(height, size > 0 ? length(cross(chord, way)) / size : length(way));
  }
  return height;
}

// Converts a polyline or a line in space into samples. Their order is reversed when `sense` is 0.
// False after a reported error.
bool convertPolyline(dglCTessContext* context, uint8_t sense) {
  const dglSettings& limits = context->limits;
  const double* range = context->curve->range;
  // Both ends are created first and linked to each other. The vertices that are kept are then
  // inserted between them.
  dglCTessPoint* start = dglCTessPointCreate(context, nullptr, range[0]);
  dglCTessPoint* end = start ? dglCTessPointCreate(context, start, range[1]) : nullptr;
  bool done = end;
  if (end) {
    const std::vector<Vertex> inner = innerVertices(context->curve);
    std::vector<dmdVector> points = {start->point};
    for (const Vertex& vertex : inner) points.push_back(vertex.point);
    points.push_back(end->point);
    std::vector<uint32_t> flags(points.size());
    // Sets a flag for each point that can be dropped. The cast relies on dmdVector being three
    // consecutive doubles.
    dnrbPolylineThin(static_cast<int32_t>(points.size()),
                     reinterpret_cast<const double(*)[3]>(points.data()), flags.data(),
                     limits.maxChordHeight, limits.maxEdgeAngle, limits.maxEdgeLength, 1);
    dglCTessPoint* previous = start;
    size_t previousIndex = 0;
    for (size_t i = 1; done && i < points.size(); i++) {
      if (i < points.size() - 1 && flags[i]) continue;
      // Covers the points dropped since the last one kept. It also runs for the last point, so the
      // final span gets its height before the loop ends.
      previous->height =
          chordHeight(points[previousIndex], points[i], &points[previousIndex + 1], &points[i]);
      previousIndex = i;
      if (i == points.size() - 1) break;
      // `points` has the start in front, so points[i] is inner[i - 1].
      previous = dglCTessPointCreate(context, previous, inner[i - 1].t);
      done = previous;
    }
  }
  for (dglCTessPoint *p = start, *next; done && p != end; p = next) {
    // Read before the split, so that each span is handed over once even if samples are put into
    // it.
    next = p->next;
    done = dglCTessSplitLong(context, p) == 0;
  }
  if (!done) {
    // The chain isn't part of the context yet, so clearing the context wouldn't free it.
    freeChain(start);
    return false;
  }
  dglCTessAppend(context, start, sense);
  return true;
}

// Converts a polyline in a parameter plane into samples: refines it on the surface between those
// vertices at which the path turns noticeably, on the surface or in the parameter plane. The order
// of the samples is reversed when `sense` is 0. False when that fails.
bool convertPolylineOnSurface(dglCTessContext* context, uint8_t sense) {
  const dglSettings& limits = context->limits;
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
    // The first pass judges the path in space. The second looks only at turns in the parameter
    // plane, without limits on height or length.
    dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(points.data()), unseen.data(),
                     limits.maxChordHeight, limits.maxEdgeAngle, limits.maxEdgeLength, 1);
    dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(uv.data()), straight.data(),
                     kNoLimit, kTurnInParameters, -1, 1);
  }
  std::vector<double> ends;
  for (int32_t i = 0; i < count; i++) {
    // A vertex is dropped only if both passes allow it. If a point couldn't be computed, the flags
    // are still zero and the vertices all stay.
    if (!unseen[i] || !straight[i]) ends.push_back(parameters[i]);
  }
  const size_t spans = ends.size() - 1;
  for (size_t i = 0; i < spans; i++) {
    // With `sense` 0 the spans run from last to first, and each is converted in reverse, which
    // makes the whole path run backwards.
    const size_t span = sense ? i : spans - 1 - i;
    if (dglCTessEvaluateCurve(context, ends[span], ends[span + 1], sense)) {
      dpgError(9018, 2, "Failed to convert curve\n");
      return false;
    }
  }
  return true;
}

bool convertMember(dglCTessContext* context, int32_t i, uint8_t sense) {
  dglCurve* composite = context->curve;
  const double* range = composite->range;
  dglMemberPart part;
  // The depth limit ends the recursion for composites nested too deeply.
  if (context->depth >= DGL_MAX_NESTING || !dglCompositeGetPart(composite, range, i, &part)) {
    return false;
  }
  // Marks where the new samples begin. A sample shared with the previous member lies before this
  // mark and keeps its converted parameter.
  const dglCTessPoint* before = context->tail;
  context->curve = &part.curve;
  context->depth++;
  const bool converted = dglCTessConvertCurve(context, sense) == 0;
  context->depth--;
  // Must be restored on failure too, because `part` lives only in this function.
  context->curve = composite;

  // The new samples have parameters of the member curve. Convert these into parameters of the
  // composite curve.
  const double start = part.curve.range[0], span = part.curve.range[1] - start;
  // Member i covers the parameters i to i + 1, cut to the composite's range. With a range of 0.5
  // to 2, member 0 covers 0.5 to 1. If its own range is 10 to 14, the scale is 0.125 and t = 12
  // becomes 0.75. On a backward composite this is mirrored to 1.75.
  const double first = std::max(range[0], static_cast<double>(i));
  const double last = std::min(range[1], i + 1.0);
  const double scale = span > 0 ? (last - first) / span : 0;
  for (dglCTessPoint* p = before ? before->next : context->head; p; p = p->next) {
    p->t = first + (p->t - start) * scale;
    if (!dglCurveIsForward(composite)) p->t = range[0] + range[1] - p->t;
  }
  return converted;
}

bool convertComposite(dglCTessContext* context, uint8_t sense) {
  const dglCurve* composite = context->curve;
  const double* range = composite->range;
  const int32_t last = static_cast<const dglCurveComposite*>(composite->data)->curveCount - 1;
  const auto i0 = static_cast<int32_t>(std::clamp<double>(range[0], 0, last));
  // A range that ends at 2 stops at member 1, one that ends at 2.3 at member 2. The lower limit i0
  // keeps one member for a range of zero length.
  const auto i1 = static_cast<int32_t>(std::clamp<double>(std::ceil(range[1]) - 1, i0, last));
  // Two reversals cancel out. The result sets the order of the members and is also passed on as
  // the sense of each one.
  const bool ascending = (sense != 0) == dglCurveIsForward(composite);
  for (int32_t i = ascending ? i0 : i1; i >= i0 && i <= i1; i += ascending ? 1 : -1) {
    if (convertMember(context, i, ascending)) continue;
    dpgError(9017, 2, "Failed to tessellate COMPOSITE_CURVE %d\n", i);
    return false;
  }
  return true;
}

bool convertByKind(dglCTessContext* context, uint8_t sense) {
  const dglCurve* curve = context->curve;
  // Comes before the checks of the type, so a curve marked as a point gives a single sample
  // whatever its type.
  if (curve->flags & DGL_CURVE_POINT) {
    dglCTessPoint* sample = dglCTessPointCreate(context, nullptr, curve->range[0]);
    if (sample) dglCTessAppend(context, sample, sense);
    return sample;
  }
  if (curve->type == DGL_CURVE_COMPOSITE) return convertComposite(context, sense);
  // A line is handled here only in space. On a surface, a straight line in u and v can bend, so it
  // goes to dglCTessEvaluateCurve below.
  if (!context->onSurface && (isPointList(curve) || curve->type == DGL_CURVE_LINE)) {
    return convertPolyline(context, sense);
  }
  if (context->onSurface && isPointList(curve)) return convertPolylineOnSurface(context, sense);
  if (dglCTessEvaluateCurve(context, curve->range[0], curve->range[1], sense) == 0) return true;
  dpgError(9019, 2, "Failed to convert curve\n");
  return false;
}

}  // namespace

// Also runs for each member of a composite. Ranges that are infinite or not a number are refused
// before any sampling.
int dglCTessConvertCurve(dglCTessContext* context, uint8_t sense) {
  const double* range = context->curve->range;
  if (!std::isfinite(range[0]) || !std::isfinite(range[1])) {
    return dpgError(DGL_ERROR_GEOMETRY, 2, "A curve has the range %g to %g\n", range[0], range[1]);
  }
  return convertByKind(context, sense) ? 0 : -1;
}

int dglCTessConvert(dglCTessContext* context) {
  // A conversion that leaves the list empty counts as a failure. Samples already in the context
  // are kept and counted, so a fresh start needs dglCTessClear first.
  if (dglCTessConvertCurve(context, context->sense) == 0 && context->count) return 0;
  return dpgError(9020, 2, "Failed to convert CURVE\n");
}
