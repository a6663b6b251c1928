#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr int32_t kTooDeep = -2;  // composites are nested without end

// Finds the point of the curve that is nearest to `point` and its parameter `t`. `depth` is the
// number of composite curves that contain this one. Returns DGL_FIND_... flags, -1 when there is no
// nearest point, or kTooDeep when composite curves are nested too deeply.
int32_t find(const dglCurve* curve, const double* guess, const dmdVector& point, double tolerance,
             int32_t depth, double* t, dmdVector* foot);

// Returns the parameter `t` of a closed curve, moved by whole periods into `range` or, if that
// isn't possible, to where it is least outside. When several values are inside, the one nearest to
// `guess` is chosen.
double intoRange(double t, double period, const double range[2], const double* guess) {
  // How far outside the range a parameter may be and still count as inside, relative to the range:
  // the guess is computed and may be rounded.
  constexpr double kSameEnd = 1e-8;
  t = dglWrapNear(t, 0.5 * (range[0] + range[1]), period);
  if (!guess) return t;
  const double slack = kSameEnd * (range[1] - range[0]);
  const double image = dglWrapNear(t, *guess, period);
  return image >= range[0] - slack && image <= range[1] + slack ? image : t;
}

// ---- Circles and ellipses

struct Ellipse {
  dmdVector x;
  dmdVector y;
  dmdVector target;  // relative to the centre

  dmdVector offset(double t) const { return std::cos(t) * x + std::sin(t) * y - target; }
  double distance(double t) const { return squaredLength(offset(t)); }
  double descend(double t, const double range[2]) const;
};

// Finds the place where the line to the target is normal to the ellipse, by Newton's method. The
// search begins at the parameter `t`. Returns the parameter of the place.
double Ellipse::descend(double t, const double range[2]) const {
  constexpr int kMaxSteps = 50;        // after as many halvings, only rounding errors are left
  constexpr double kRounding = 1e-15;  // relative to the parameter
  double here = distance(t);
  double change = 0;
  bool worse = false;
  for (int step = 0; step < kMaxSteps; step++) {
    if (worse) {
      change /= 2;
    } else {
      const dmdVector way = offset(t), along = -std::sin(t) * x + std::cos(t) * y;
      const double speed = squaredLength(along);
      const double bend = speed - dot(way, way + target);
      change = -dot(way, along) / (bend > 0 ? bend : speed);
    }
    const double next = std::clamp(t + change, range[0], range[1]);
    if (std::fabs(next - t) < kRounding * (1 + std::fabs(t))) break;
    const double there = distance(next);
    worse = there > here;
    if (worse) continue;
    t = next;
    here = there;
  }
  return t;
}

bool findOnEllipse(const dglCurve* curve, const double* guess, const dmdVector& point, double* t) {
  constexpr double kTurn = 2 * std::numbers::pi;
  // Tolerances relative to the size of the ellipse: more than rounding errors, and far less than
  // any tolerance of a job.
  constexpr double kRound = 1e-10, kOnCurve = 1e-10;
  const auto* data = static_cast<const dglCurveEllipse*>(curve->data);
  const Ellipse e = {data->axisX, data->axisY, point - data->point};

  // Start the search at the angle of the target: its coordinates along the two axes are taken as
  // cos t and sin t.
  const double xx = squaredLength(e.x), yy = squaredLength(e.y), xy = dot(e.x, e.y);
  if (!(xx * yy - xy * xy > 0)) return false;
  const double gainX = dot(e.target, e.x), gainY = dot(e.target, e.y);
  const double c = yy * gainX - xy * gainY, s = xx * gainY - xy * gainX;
  *t = intoRange(std::atan2(s, c), kTurn, curve->range, guess);

  const double size = xx + yy;
  const bool round = std::fabs(xx - yy) < kRound * size && std::fabs(xy) < kRound * size;
  if (round || e.distance(*t) < kOnCurve * kOnCurve * size) return true;
  *t = dglSearchRange(
      curve->range, dglCurveCountSamples(curve), kOnCurve * std::sqrt(size),
      [&](double at) {
        const dmdVector offset = e.offset(at);
        return dglSearchSample{length(offset), offset, offset};
      },
      [&](double start) { return e.descend(start, curve->range); });
  return true;
}

// ---- The other kinds

class NurbSearch {
 public:
  NurbSearch(const dglCurve* curve, const double* guess, const dmdVector& point, double tolerance)
      : curve_(curve),
        nurb_(static_cast<dnrbCurve*>(curve->data)),
        guess_(guess),
        point_(point),
        precision_(dglFindPrecision(tolerance, point)),
        closed_(nurb_->closure & DNRB_CLOSED) {
    dnrbCurveGetKnotRange(nurb_, knots_);
  }

  double run() const {
    if (guess_) return descend(guess_);
    const double t = descend(nullptr), nearest = distance(t);
    if (nearest <= precision_ * precision_) return t;
    const double other = dglSearchRange(
        curve_->range, dglCurveCountSamples(curve_), precision_,
        [this](double t) {
          double p[3] = {};
          const bool found = dglCurveGetPoint(curve_, dglCurveOwnParameter(curve_, t), p) == 0;
          return dglSearchSample{found ? length(point_ - p) : kInfinity, p, p};
        },
        [this](double start) { return descend(&start); });
    return distance(other) < nearest ? other : t;
  }

 private:
  double distance(double t) const {
    double sample[3];
    if (dglCurveGetPoint(curve_, dglCurveOwnParameter(curve_, t), sample)) return kInfinity;
    return squaredLength(dmdVector(sample) - point_);
  }
  double intoOwnRange(double t) const {
    if (closed_) t = intoRange(t, knots_[1] - knots_[0], curve_->range, guess_);
    return std::clamp(t, curve_->range[0], curve_->range[1]);
  }
  double descend(const double* start) const;

  const dglCurve* curve_;
  dnrbCurve* nurb_;
  const double* guess_;
  dmdVector point_;
  double precision_;
  bool closed_;
  double knots_[2];
};

double NurbSearch::descend(const double* start) const {
  double target[3], foot[3], inside, t;
  point_.store(target);
  if (start) {
    inside = closed_ ? dglWrapNear(*start, 0.5 * (knots_[0] + knots_[1]), knots_[1] - knots_[0])
                     : *start;
    start = &inside;
  }
  dnrbCurveFindParameter(nurb_, precision_, nullptr, nullptr, start, target, &t, foot);
  double best = intoOwnRange(t), nearest = distance(best);
  if (nearest <= precision_ * precision_) return best;
  // The nearest point may be a corner of the curve. Corners lie at knots, the parameters at which
  // the curve's formula changes. The search only comes close to such a corner, so test the knots on
  // both sides.
  const double* knots = nurb_->knotVector->knots + dnrbKnotVectorFindSpan(nurb_->knotVector, t);
  for (int i = 0; i < 2; i++) {
    const double knot = intoOwnRange(knots[i]), there = distance(knot);
    if (there >= nearest) continue;
    best = knot;
    nearest = there;
  }
  return best;
}

double findOnLine(const dglCurve* curve, const dmdVector& point) {
  const auto* line = static_cast<const dglCurveLine*>(curve->data);
  const dmdVector direction = line->direction;
  const double size = squaredLength(direction);
  return size > 0 ? dot(point - line->point, direction) / size : 0;
}

// Returns the parameter of the point of a polyline that is nearest to `point`. If that is the point
// at which a closed polyline starts and ends, it has two parameters, and `guess` decides between
// them.
double findOnPolyline(const dglCurve* curve, const double* guess, const dmdVector& point) {
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const dglMemberSpan span = dglGetSpan(list->pointCount - 1, curve->range);
  double best = curve->range[0], bestDistance = kInfinity;
  for (int32_t i = span.first; i <= span.last; i++) {
    const dmdVector start = list->points[i], way = dmdVector(list->points[i + 1]) - start;
    const double size = squaredLength(way);
    double share = size > 0 ? dot(point - start, way) / size : 0;
    share =
        std::clamp(share, std::max(curve->range[0] - i, 0.0), std::min(curve->range[1] - i, 1.0));
    const double distance = squaredLength(start + share * way - point);
    const bool nearerToGuess = guess && std::fabs(i + share - *guess) < std::fabs(best - *guess);
    if (distance < bestDistance || (distance == bestDistance && nearerToGuess)) {
      best = i + share;
      bestDistance = distance;
    }
  }
  return best;
}

// Sets `t` to the parameter of the nearest point of a composite curve. Returns 0 on success, -1
// when none of its members has a nearest point, or kTooDeep when composite curves are nested too
// deeply.
int32_t findOnComposite(const dglCurve* curve, const dmdVector& point, double tolerance,
                        int32_t depth, double* t) {
  if (depth >= DGL_MAX_NESTING) return kTooDeep;
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  const dglMemberSpan span = dglCompositeGetSpan(curve, curve->range);
  double bestDistance = kInfinity;
  for (int32_t i = span.first; i <= span.last; i++) {
    dglMemberPart part;
    dmdVector foot(0, 0, 0);
    double partT = 0;
    if (!dglCompositeGetPart(curve, curve->range, i, &part)) continue;
    const int32_t result = find(&part.curve, nullptr, point, tolerance, depth + 1, &partT, &foot);
    if (result == kTooDeep) return result;
    const double distance = squaredLength(foot - point);
    if (result < 0 || !(distance < bestDistance)) continue;
    bestDistance = distance;
    const double *range = composite->curves[i]->range, length = range[1] - range[0];
    *t = length > 0 ? i + (partT + part.shift - range[0]) / length : i;
  }
  return bestDistance < kInfinity ? 0 : -1;
}

// ---- All kinds

int32_t findOwnParameter(const dglCurve* curve, const double* guess, const dmdVector& point,
                         double tolerance, int32_t depth, double* t) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return findOnEllipse(curve, guess, point, t) ? 0 : -1;
    case DGL_CURVE_COMPOSITE:
      return findOnComposite(curve, point, tolerance, depth, t);
    case DGL_CURVE_DEGENERATE:
      *t = 0;
      return 0;
    case DGL_CURVE_LINE:
      *t = findOnLine(curve, point);
      return 0;
    case DGL_CURVE_NURB:
      *t = NurbSearch(curve, guess, point, tolerance).run();
      return 0;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      *t = findOnPolyline(curve, guess, point);
      return 0;
  }
  return dpgError(9011, 2, "dglCurveFindPoint Bad type %d\n", curve->type);
}

// When the parameter `t` is very close to an end of the curve, and that end is as near to `point`,
// returns the end; otherwise returns `t`. `guided` says that the caller gave an approximate
// parameter.
double snapToEnd(const dglCurve* curve, bool guided, const dmdVector& point, double t) {
  const double first = curve->range[0], last = curve->range[1];
  if (t <= first) return first;
  if (t >= last) return last;
  // Distance from an end within which `t` may snap to it. A caller with a guess may follow the
  // curve in small steps, which must not all snap to the end, so the distance is shorter then.
  const double reach = (last - first) * (guided ? 1e-8 : 1e-6);
  if (t - first >= reach && last - t >= reach) return t;
  const double end = t - first < reach ? first : last;
  double atEnd[3], here[3];
  if (dglCurveGetPoint(curve, end, atEnd)) return t;
  if (dglCurveGetPoint(curve, t, here)) return end;
  return squaredLength(point - here) >= squaredLength(point - atEnd) ? end : t;
}

int32_t find(const dglCurve* curve, const double* guess, const dmdVector& point, double tolerance,
             int32_t depth, double* t, dmdVector* foot) {
  double own, ownGuess;
  if (guess) ownGuess = dglCurveOwnParameter(curve, *guess);
  const int32_t status =
      findOwnParameter(curve, guess ? &ownGuess : nullptr, point, tolerance, depth, &own);
  if (status) return status;
  double at[3];
  *t = snapToEnd(curve, guess, point, dglCurveOwnParameter(curve, own));
  if (dglCurveGetPoint(curve, *t, at)) return -1;
  *foot = at;
  const double distance = squaredLength(*foot - point);
  if (!(distance < kInfinity)) return -1;
  return distance > tolerance * tolerance ? DGL_FIND_FOUND | DGL_FIND_FAR : DGL_FIND_FOUND;
}

int32_t countSamples(const dglCurve* curve, int32_t depth) {
  constexpr int32_t kMost = DGL_MOST_SAMPLES;
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return 16;
    case DGL_CURVE_COMPOSITE: {
      const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
      int32_t each = depth < DGL_MAX_NESTING ? 1 : kMost;
      for (int32_t i = 0; i < composite->curveCount && each < kMost; i++) {
        if (composite->curves[i])
          each = std::max(each, countSamples(composite->curves[i], depth + 1));
      }
      return std::min<int64_t>(kMost, static_cast<int64_t>(each) * composite->curveCount);
    }
    case DGL_CURVE_NURB:
      return std::min(kMost,
                      4 * static_cast<const dnrbCurve*>(curve->data)->polygon->controlPointCount);
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      return std::clamp(static_cast<const dglCurvePolyline*>(curve->data)->pointCount - 1, 1,
                        kMost);
  }
  return 1;
}

}  // namespace

int32_t dglCurveCountSamples(const dglCurve* curve) { return countSamples(curve, 0); }

int32_t dglCurveFindPoint(const dglCurve* curve, const double* guess, const double point[3],
                          double tolerance, double* t, double curvePoint[3]) {
  dmdVector foot(0, 0, 0);
  const int32_t result = find(curve, guess, point, tolerance, 0, t, &foot);
  if (result < 0) return -1;
  foot.store(curvePoint);
  return result;
}
