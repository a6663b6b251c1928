// Turns one piece of a curve into a polyline.
//
// Trial samples are inserted at the joints, where the formula of the curve or of the surface below
// it changes, and at even steps between the joints, so that no bump is missed. A span between two
// kept samples is accepted when all trial samples in it lie within the chord height of its chord
// and the path over none of them turns too sharply. Otherwise the span is halved at its middle
// joint or, without joints, at its middle sample. A span without trial samples gets three.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dmd/segment.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/polyline.h"
#include "geometry/dnrb/surface_eval.h"
#include "platform/plat/env.h"

namespace {

dmdVector position(const dglCTessContext* context, const dglCTessPoint* p) {
  return context->onSurface ? p->surfacePoint : p->point;
}

// Limits for squared lengths. kOnePoint: two points are the same when they are nearer to each other
// than about 1e-10 of their distance from the origin. This is well above the rounding of a double
// and well below any tolerance. kLopsided: when one side of a turn is a thousand times longer than
// the other, the angle says nothing, and the middle point counts as equal to the nearer end.
constexpr double kOnePoint = 1e-20, kLopsided = 1e6;

// Returns how often the piece of a curve between two samples may be halved. The environment
// variable "dglCURVE_MAX" can change it and is read once.
int32_t depthLimit() {
  static const int32_t limit = [] {
    constexpr uint8_t kUsual = 30;  // halvings, which leave a billionth of the curve
    const char* text = plat::GetEnv("dglCURVE_MAX");
    const auto value = static_cast<uint8_t>(text ? strtol(text, nullptr, 10) : 0);
    return value ? value : kUsual;
  }();
  return limit;
}

// Returns the squared distance by which rounding alone can move points with coordinates as large as
// those of `a` and `b`.
double squaredNoise(const dmdVector& a, const dmdVector& b) {
  constexpr double kRounding = 1e-14;  // some dozens of roundings, as in the evaluation of a point
  return kRounding * kRounding * (squaredLength(a) + squaredLength(b));
}

// ---- Trial samples

enum Joint : uint8_t { kSmooth = 1, kCorner = 2 };

// Inserts a trial sample, with which the polyline is compared, between the neighbouring samples `a`
// and `b` for each of the `breaks`, at which the formula of the curve changes. False after a
// reported error.
bool plantJoints(dglCTessContext* context, dglCTessPoint* a, const dglCTessPoint* b,
                 std::vector<dglBreak>* breaks) {
  // Breaks are parameters at which the formula of a curve or surface changes. Two of them that are
  // nearer to each other than this, relative to the distance between the samples `a` and `b`, are
  // the same one, found twice.
  constexpr double kSamePlace = 1e-10;
  const double apart = kSamePlace * (b->t - a->t);
  std::sort(breaks->begin(), breaks->end(),
            [](const dglBreak& p, const dglBreak& q) { return p.t < q.t; });
  for (const dglBreak& place : *breaks) {
    if (b->t - place.t <= apart) break;
    if (place.t - a->t > apart) {
      a = dglCTessPointCreate(context, a, place.t);
      if (!a) return false;
      a->joint = kSmooth;
    }
    if (place.corner) a->joint = kCorner;
  }
  return true;
}

// Returns the parameter between `low` and `high` at which coordinate `axis` of the curve equals
// `value`, found by regula falsi. `axis` is 0 for x, 1 for y and 2 for z. `lowValue` and
// `highValue` are the values of this coordinate at `low` and `high`.
double findCrossing(const dglCurve* curve, int axis, double value, double low, double lowValue,
                    double high, double highValue) {
  constexpr int kSteps = 20;
  double t = low;
  for (int i = 0; i < kSteps; i++) {
    // Every third step bisects, since regula falsi can be slow when it approaches from one side
    // only.
    const double share = i % 3 == 2 ? 0.5 : (value - lowValue) / (highValue - lowValue);
    const double next = low + share * (high - low);
    double point[3];
    if (next == t || dglCurveGetPoint(curve, next, point)) break;
    t = next;
    if (point[axis] == value) break;
    const bool isBelow = (point[axis] < value) == (lowValue < highValue);
    (isBelow ? low : high) = t;
    (isBelow ? lowValue : highValue) = point[axis];
    if (std::fabs(highValue - lowValue) < 1e-14 * std::fabs(value)) break;
  }
  return t;
}

// The polyline of a curve is tested at trial samples. Inserts such samples between `a` and `b`,
// wherever the curve in the parameter plane crosses a break of the surface, a value of u or v at
// which its formula changes. A curve that bends is searched in four steps, in each of which it is
// nearly straight. False when that fails.
bool plantCrossings(dglCTessContext* context, dglCTessPoint* a, const dglCTessPoint* b) {
  const dglCurve* curve = context->curve;
  const bool bends = curve->type == DGL_CURVE_NURB || curve->type == DGL_CURVE_CIRCLE ||
                     curve->type == DGL_CURVE_ELLIPSE;
  const int steps = bends ? 4 : 1;
  std::vector<dglBreak> crossings, lines;
  double from[3], to[3];
  std::copy_n(a->point, 3, from);
  for (int step = 0; step < steps; step++) {
    const double low = a->t + step * (b->t - a->t) / steps;
    const double high = a->t + (step + 1) * (b->t - a->t) / steps;
    if (step == steps - 1) {
      std::copy_n(b->point, 3, to);
    } else if (dglCurveGetPoint(curve, high, to)) {
      return false;
    }
    for (int axis = 0; axis < 2; axis++) {
      lines.clear();
      dglSurfaceAddBreaks(context->surface, axis, std::min(from[axis], to[axis]),
                          std::max(from[axis], to[axis]), &lines);
      for (const dglBreak& line : lines) {
        const double t = findCrossing(curve, axis, line.t, low, from[axis], high, to[axis]);
        crossings.push_back({t, line.corner});
      }
    }
    std::copy_n(to, 3, from);
  }
  return plantJoints(context, a, b, &crossings);
}

// The formula of a curve changes at its joints. Returns how many even steps between two joints show
// the shape between them: a polynomial of degree n is known from n + 1 points.
int32_t stepsBetweenJoints(const dglCTessContext* context) {
  int32_t steps = context->onSurface && context->surface->type == DGL_SURFACE_NURB ? 8 : 4;
  if (context->curve->type == DGL_CURVE_NURB) {
    const auto* nurb = static_cast<const dnrbCurve*>(context->curve->data);
    const auto degree = static_cast<int32_t>(nurb->knotVector->order) - 1;
    if (degree == 1 && !context->onSurface) return 1;
    while (steps < degree) steps *= 2;
  }
  return steps;
}

bool plantTrialSamples(dglCTessContext* context, dglCTessPoint* a, const dglCTessPoint* b) {
  std::vector<dglBreak> breaks;
  dglCurveAddBreaks(context->curve, a->t, b->t, &breaks);
  if (!plantJoints(context, a, b, &breaks)) return false;
  for (dglCTessPoint *p = a, *next; context->onSurface && p != b; p = next) {
    next = p->next;
    if (!plantCrossings(context, p, next)) return false;
  }
  const int32_t steps = stepsBetweenJoints(context);
  if (a->next == b && steps <= 4) return true;
  for (dglCTessPoint *p = a, *next; p != b; p = next) {
    next = p->next;
    for (int32_t i = steps - 1; i > 0; i--) {
      if (!dglCTessPointCreate(context, p, p->t + i * (next->t - p->t) / steps)) return false;
    }
  }
  return true;
}

// Marks the corners of the curve between `a` and `b` that its polyline has to keep to stay within
// the job's limits. Returns whether any corner is kept.
bool keepCorners(const dglCTessContext* context, dglCTessPoint* a, const dglCTessPoint* b) {
  const dglSettings& limits = context->limits;
  std::vector<dglCTessPoint*> corners = {a};
  for (dglCTessPoint* p = a->next; p != b; p = p->next) {
    if (p->joint == kCorner) corners.push_back(p);
  }
  if (corners.size() == 1) return false;
  std::vector<dmdVector> points, uv;
  for (const dglCTessPoint* p : corners) points.push_back(position(context, p));
  for (const dglCTessPoint* p : corners) uv.push_back(p->point);
  points.push_back(position(context, b));
  uv.push_back(b->point);
  const auto count = static_cast<int32_t>(points.size());
  std::vector<uint32_t> unseen(count), straight(count, DNRB_POINT_REMOVED);
  dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(points.data()), unseen.data(),
                   limits.maxChordHeight, limits.maxEdgeAngle, limits.maxEdgeLength, 1);
  if (context->onSurface) {
    dnrbPolylineThin(count, reinterpret_cast<const double(*)[3]>(uv.data()), straight.data(),
                     kNoLimit, kTurnInParameters, -1, 1);
  }
  bool any = false;
  for (size_t i = 1; i < corners.size(); i++) {
    corners[i]->keep = !unseen[i] || !straight[i];
    any |= corners[i]->keep;
  }
  return any;
}

// ---- Tests of a span

// Compares the curve between two corners of its polyline with the straight line between them.
// Samples of the curve show how far it is from that line, and how sharply the path over them turns.
struct Span {
  dglCTessPoint* middle;
  double height = 0;  // squared distance of the farthest sample from the chord
  bool turns = false;
};

// Whether a kink is high enough to matter: its distance from the chord is larger than the tolerance
// between points. Without this test, halving would go on around the smallest kinks.
bool isSeen(const dglSettings& limits, double squaredHeight) {
  return limits.tolerance >= kNoLimit || squaredHeight > limits.tolerance * limits.tolerance;
}

Span measure(const dglCTessContext* context, dglCTessPoint* a, const dglCTessPoint* b) {
  const dglSettings& limits = context->limits;
  Span span;
  const dmdVector first = position(context, a), last = position(context, b);
  double from[3], to[3], over[3];
  first.store(from);
  last.store(to);
  int32_t samples = 0, joints = 0;
  for (dglCTessPoint* p = a->next; p != b; p = p->next) {
    samples++;
    joints += p->joint != 0;
    const dmdVector point = position(context, p);
    const double height = dmdSquaredDistanceFromSegment(point, first, last);
    span.height = std::max(span.height, height);
    point.store(over);
    if (isSeen(limits, height) &&
        dglCTessTurnCheck(from, to, over, limits.maxEdgeAngleCos) == DGL_TURN_SHARP) {
      span.turns = true;
    }
  }
  span.middle = a;
  for (int32_t steps = ((joints ? joints : samples) + 1) / 2; steps > 0;) {
    span.middle = span.middle->next;
    if (!joints || span.middle->joint) steps--;
  }
  return span;
}

// Finds the direction of the curve in space at a sample. False when there is none.
bool getDirection(const dglCTessContext* context, const dglCTessPoint* p, dmdVector* direction) {
  double tangent[3];
  if (dglCurveGetTangent(context->curve, p->t, tangent)) return false;
  if (context->onSurface && dglCTessSurfaceTangent(context->surface, p->point, tangent, tangent)) {
    return false;
  }
  *direction = tangent;
  return true;
}

bool getSurfaceNormal(const dglCTessContext* context, const dglCTessPoint* p, dmdVector* normal) {
  double value[3];
  if (dglSurfaceGetNormal(context->surface, p->point, value)) return false;
  *normal = value;
  return true;
}

// Whether a whole curve turns evenly, like one arc. This catches shapes that the samples happen to
// miss: the curve's direction, or the normal of the surface below it, is compared at the start,
// middle and end.
bool isOneArc(const dglCTessContext* context, const dglCTessPoint* a, const dglCTessPoint* m,
              const dglCTessPoint* b) {
  const bool onNurb = context->onSurface && context->surface->type == DGL_SURFACE_NURB;
  if (!context->onSurface && context->curve->type != DGL_CURVE_NURB) return true;
  dmdVector first, middle, last;
  const auto get = [&](auto find) {
    return find(context, a, &first) && find(context, m, &middle) && find(context, b, &last);
  };
  const bool byDirection = (!context->onSurface || onNurb) && get(getDirection);
  if (!byDirection && (!context->onSurface || !get(getSurfaceNormal))) return true;

  const double alpha = angleBetween(first, middle), beta = angleBetween(last, middle);
  const double limit = context->limits.maxEdgeAngle;
  if (!(std::fabs(alpha - beta) < limit)) return false;
  if (!(std::fabs(angleBetween(last, first) - (alpha + beta)) < limit)) return false;
  const dmdVector chord = position(context, b) - position(context, a);
  const double size = length(chord);
  return !byDirection || size == 0 || std::fabs(dot(middle, chord)) > std::cos(limit) * size;
}

// Whether an ellipse turns too much between two samples. At the tip of a slender ellipse, the
// samples alone show less than the whole turn.
bool turnsRoundTip(const dglCTessContext* context, const dglCTessPoint* a, const dglCTessPoint* b) {
  if (context->onSurface || context->curve->type != DGL_CURVE_ELLIPSE) return false;
  dmdVector first, last;
  if (!getDirection(context, a, &first) || !getDirection(context, b, &last)) return false;
  constexpr double kRounding = 1e-9;  // accepts a piece that is exactly at a limit
  return b->t - a->t > std::numbers::pi * (1 + kRounding) ||
         angleBetween(first, last) > 2 * context->limits.maxEdgeAngle + kRounding;
}

bool split(dglCTessContext* context, dglCTessPoint* a, dglCTessPoint* m, dglCTessPoint* b,
           int32_t depth) {
  m->keep = 1;
  return dglCTessRefine(context, a, m, depth + 1) == 0 &&
         dglCTessRefine(context, m, b, depth + 1) == 0;
}

// Whether all samples from `a` to `b` lie within the given distance of `end`.
bool areNear(const dglCTessContext* context, const dglCTessPoint* a, const dglCTessPoint* b,
             const dmdVector& end, double squaredDistance) {
  for (; a != b; a = a->next) {
    if (squaredLength(position(context, a) - end) > squaredDistance) return false;
  }
  return squaredLength(position(context, b) - end) <= squaredDistance;
}

// To find the corners of a polyline along a curve, more samples are taken than it needs. Removes
// those that didn't become corners. With `all`, frees the whole chain of samples instead.
void dropSamples(dglCTessPoint* chain, bool all) {
  for (dglCTessPoint* p = chain; p->next;) {
    if (p->next->keep && !all) {
      p = p->next;
      continue;
    }
    dglCTessPoint* dropped = p->next;
    p->next = dropped->next;
    dpgPoolDelete(dropped);
  }
  if (all) dpgPoolDelete(chain);
}

bool refinePieces(dglCTessContext* context, dglCTessPoint* a, dglCTessPoint* b) {
  if (!plantTrialSamples(context, a, b)) return false;
  const int32_t depth = keepCorners(context, a, b) ? 1 : 0;
  for (dglCTessPoint *from = a, *to; from != b; from = to) {
    for (to = from->next; !to->keep;) to = to->next;
    if (dglCTessRefine(context, from, to, depth)) return false;
  }
  dropSamples(a, false);
  for (dglCTessPoint *p = a, *next; p != b; p = next) {
    next = p->next;
    if (dglCTessSplitLong(context, p)) return false;
  }
  return true;
}

}  // namespace

int32_t dglCTessTurnCheck(const double a[3], const double b[3], const double m[3],
                          double maxAngleCos) {
  const dmdVector in = dmdVector(m) - dmdVector(a), out = dmdVector(b) - dmdVector(m);
  const double in2 = squaredLength(in), out2 = squaredLength(out);
  const double inLength = std::sqrt(in2), outLength = std::sqrt(out2);
  if (length(dmdVector(b) - dmdVector(a)) == inLength + outLength) return DGL_TURN_FLAT;
  const double onePoint = squaredLength(dmdVector(a) + dmdVector(b)) * kOnePoint;
  if (in2 <= onePoint) return out2 <= onePoint ? DGL_TURN_AT_BOTH : DGL_TURN_NEAR_A;
  if (out2 <= onePoint) return DGL_TURN_NEAR_B;
  if (in2 > out2 && in2 >= out2 * kLopsided) return DGL_TURN_NEAR_B;
  if (out2 >= in2 && out2 >= in2 * kLopsided) return DGL_TURN_NEAR_A;
  return dot(in, out) < maxAngleCos * inLength * outLength ? DGL_TURN_SHARP : DGL_TURN_FLAT;
}

int dglCTessSurfaceTangent(const dglSurface* surface, const double uv[2], const double direction[2],
                           double tangent[3]) {
  if (direction[0] == 0 && direction[1] == 0) return -1;
  double values[2][2][3];
  double(*const rows[2])[3] = {values[0], values[1]};
  dnrbSurfaceGetDerivatives(static_cast<const dnrbSurface*>(surface->data), uv[0], uv[1], 1, rows);
  const dmdVector way =
      direction[0] * dmdVector(values[1][0]) + direction[1] * dmdVector(values[0][1]);
  const double speed = length(way);
  if (!(speed > 0)) return -1;
  (1 / speed * way).store(tangent);
  return 0;
}

int dglCTessRefine(dglCTessContext* context, dglCTessPoint* a, dglCTessPoint* b, int32_t depth) {
  if (depth > depthLimit()) return 0;
  const dglSettings& limits = context->limits;
  const auto sampleBehind = [&](dglCTessPoint* after) {
    return dglCTessPointCreate(context, after, 0.5 * (after->t + after->next->t));
  };
  if (a->next == b && !sampleBehind(a)) return -1;
  if (a->next->next == b && (!sampleBehind(a->next) || !sampleBehind(a))) return -1;
  const Span span = measure(context, a, b);
  dglCTessPoint* m = span.middle;
  const dmdVector first = position(context, a), last = position(context, b);
  const dmdVector over = position(context, m);
  double values[3][3];
  first.store(values[0]);
  last.store(values[1]);
  over.store(values[2]);

  const double onePoint = squaredLength(first + last) * kOnePoint;
  const double whole = squaredLength(last - first) / kLopsided;
  switch (dglCTessTurnCheck(values[0], values[1], values[2], limits.maxEdgeAngleCos)) {
    case DGL_TURN_AT_BOTH:  // a pole, or a curve that has come back
      if (areNear(context, a, b, last, onePoint)) return 0;
      return split(context, a, m, b, depth) ? 0 : -1;
    case DGL_TURN_NEAR_B:
      if (!areNear(context, m, b, last, std::max(onePoint, whole))) break;
      return dglCTessRefine(context, a, m, depth + 1);
    case DGL_TURN_NEAR_A:
      if (!areNear(context, a, m, first, std::max(onePoint, whole))) break;
      return dglCTessRefine(context, m, b, depth + 1);
  }
  const double limit =
      std::max(limits.maxChordHeight * limits.maxChordHeight, squaredNoise(first, last));
  if (span.turns || span.height >= limit ||
      (isSeen(limits, span.height) && turnsRoundTip(context, a, b)) ||
      (depth == 0 && !isOneArc(context, a, m, b))) {
    return split(context, a, m, b, depth) ? 0 : -1;
  }
  a->height = std::sqrt(span.height);
  return 0;
}

int dglCTessSplitLong(dglCTessContext* context, dglCTessPoint* a) {
  // A surface that was moved along its normals has steps, where the curve on it jumps. A piece that
  // is longer than the limit although it covers only this part of the curve's range is a jump,
  // which can't be shortened.
  constexpr double kJump = 1e-9;
  const double* range = context->curve->range;
  const dglCTessPoint* b = a->next;
  const double limit = context->limits.maxEdgeLength;
  if (!(limit > 0)) return 0;
  const double pieces = std::ceil(length(position(context, b) - position(context, a)) / limit);
  if (pieces < 2) return 0;
  for (double i = pieces - 1; i >= 1; i--) {
    dglCTessPoint* sample =
        dglCTessPointCreate(context, a, a->t + i / (i + 1) * (a->next->t - a->t));
    if (!sample) return -1;
    sample->keep = 1;
    sample->height = a->height;
  }
  // Even steps of the parameter needn't have even lengths in space, so pieces that are still too
  // long are split again. An excess that may be a rounding error is accepted.
  for (dglCTessPoint *p = a, *next; p != b; p = next) {
    next = p->next;
    const double size = length(position(context, next) - position(context, p));
    const bool isJump = next->t - p->t <= kJump * (range[1] - range[0]);
    if (size > limit * (1 + 1e-9) && !isJump && dglCTessSplitLong(context, p)) return -1;
  }
  return 0;
}

int dglCTessEvaluateCurve(dglCTessContext* context, double t0, double t1, uint8_t sense) {
  if (t0 > t1) {
    std::swap(t0, t1);
    sense = !sense;
  }
  dglCTessPoint* a = dglCTessPointCreate(context, nullptr, t0);
  dglCTessPoint* b = a ? dglCTessPointCreate(context, a, t1) : nullptr;
  if (!b) {
    if (a) dpgPoolDelete(a);
    return dpgError(9015, 2, "dglCTessEvaluateCurve failed to initialise (%g,%g)\n", t0, t1);
  }
  a->keep = b->keep = 1;
  if (!refinePieces(context, a, b)) {
    dropSamples(a, true);
    return -1;
  }
  dglCTessAppend(context, a, sense);
  return 0;
}
