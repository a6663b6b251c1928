#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"

namespace {

// How far a search may go in one parameter direction.
struct Reach {
  double first;
  double last;
  double middle;
  double span;  // length of the surface's range
};

Reach findReach(double start, const double range[2], double period, bool unbounded) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const double span = range[1] - range[0];
  if (period > 0) return {start - period, start + period, start, period};
  if (unbounded) return {-kInfinity, kInfinity, start, span > 0 ? span : 1};
  return {range[0], range[1], 0.5 * (range[0] + range[1]), span};
}

struct Place {
  double uv[2];
  dmdVector point;
  double distance;  // squared, from the target
};

// First and second derivatives of a surface point by u and v. They are measured in fractions of the
// surface's ranges, so that both directions have the same scale.
struct Slopes {
  dmdVector first[2];
  dmdVector second[2];
  dmdVector mixed;
};

enum Ways { kAlongU = 1, kAlongV = 2, kBoth = 3 };

// Finds the nearest point by Newton's method on the squared distance. The derivatives come from
// differences between points, since some surfaces have no formula for them: those made of arbitrary
// curves, and those with an offset (a constant distance along the normals). Every step reduces the
// distance.
class Descent {
 public:
  Descent(const dglSurface* surface, const dmdVector& target, const double start[2])
      : surface_(surface), target_(target) {
    const uint32_t flags = surface->flags;
    reach_[0] = findReach(start[0], surface->rangeU, dglSurfaceGetPeriod(surface, 0),
                          flags & DGL_SURFACE_PLANAR);
    reach_[1] = findReach(start[1], surface->rangeV, dglSurfaceGetPeriod(surface, 1),
                          flags & DGL_SURFACE_STRAIGHT_V);
  }

  // at(), differentiate() and walk() compute points of the surface. They return false where it has
  // none.
  bool at(double u, double v, Place* place) const;
  bool differentiate(const Place& here, Slopes* slopes) const;
  bool walk(const double step[2], Place* here) const;

  // Computes the next step of the search. `ways` says which parameters may change: kAlongU, kAlongV
  // or kBoth. Returns how far the step leads in space.
  double propose(const Place& here, const Slopes& slopes, int ways, double step[2]) const;

 private:
  const dglSurface* surface_;
  dmdVector target_;
  Reach reach_[2];
};

bool Descent::at(double u, double v, Place* place) const {
  place->uv[0] = std::clamp(u, reach_[0].first, reach_[0].last);
  place->uv[1] = std::clamp(v, reach_[1].first, reach_[1].last);
  double point[3];
  if (dglSurfaceGetPoint(surface_, place->uv, point)) return false;
  place->point = point;
  place->distance = squaredLength(target_ - place->point);
  return place->distance < std::numeric_limits<double>::infinity();
}

bool Descent::differentiate(const Place& here, Slopes* slopes) const {
  constexpr double kShare = 1e-5;  // step of the differences: balances rounding errors and bends
  constexpr double kNear = 1e-3;   // relative to the surface's size; nearer, bends don't matter
  double share[2];
  dmdVector moved[2];
  for (int i = 0; i < 2; i++) {
    share[i] = here.uv[i] > reach_[i].middle ? -kShare : kShare;
    double uv[2] = {here.uv[0], here.uv[1]};
    uv[i] += share[i] * reach_[i].span;
    Place next;
    if (!at(uv[0], uv[1], &next)) return false;
    moved[i] = next.point - here.point;
    slopes->first[i] = 1 / share[i] * moved[i];
    slopes->second[i] = {0, 0, 0};
  }
  slopes->mixed = {0, 0, 0};
  const double size = squaredLength(slopes->first[0]) + squaredLength(slopes->first[1]);
  if (here.distance < kNear * kNear * size) return true;

  const double du = share[0] * reach_[0].span, dv = share[1] * reach_[1].span;
  Place far[3];
  if (!at(here.uv[0] + 2 * du, here.uv[1], &far[0])) return false;
  if (!at(here.uv[0], here.uv[1] + 2 * dv, &far[1])) return false;
  if (!at(here.uv[0] + du, here.uv[1] + dv, &far[2])) return false;
  for (int i = 0; i < 2; i++) {
    const dmdVector way = far[i].point - here.point;
    slopes->first[i] = 0.5 / share[i] * (4 * moved[i] - way);
    slopes->second[i] = 1 / (share[i] * share[i]) * (way - 2 * moved[i]);
  }
  slopes->mixed = 1 / (share[0] * share[1]) * (far[2].point - here.point - moved[0] - moved[1]);
  return true;
}

double Descent::propose(const Place& here, const Slopes& slopes, int ways, double step[2]) const {
  const dmdVector *first = slopes.first, *second = slopes.second;
  const dmdVector rest = target_ - here.point;
  double gain[2] = {dot(rest, first[0]), dot(rest, first[1])};
  // At an end of the surface's range, a step could leave the surface. Then only the other parameter
  // is changed, which leads along the border.
  bool fixed = false;
  for (int i = 0; i < 2; i++) {
    const Reach& reach = reach_[i];
    const bool leaves =
        (gain[i] < 0 && here.uv[i] <= reach.first) || (gain[i] > 0 && here.uv[i] >= reach.last);
    if (ways & (1 << i) && reach.span > 0 && !leaves) continue;
    fixed = true;
    gain[i] = 0;
  }
  const double uu = squaredLength(first[0]), vv = squaredLength(first[1]);
  const double uv = dot(first[0], first[1]);
  double a = uu - dot(rest, second[0]), b = uv - dot(rest, slopes.mixed);
  double c = vv - dot(rest, second[1]);
  if (!(a > 0 && c > 0 && a * c > b * b)) {  // no minimum ahead: leave out the second derivatives
    a = uu;
    b = uv;
    c = vv;
  }
  // Keeps the step finite where the derivatives of the surface vanish. Elsewhere this term is
  // smaller than the rounding errors of the differences.
  const double least = 1e-12 * (uu + vv);
  a += least;
  c += least;
  if (fixed) b = 0;
  const double determinant = a * c - b * b;
  step[0] = determinant > 0 ? (c * gain[0] - b * gain[1]) / determinant : 0;
  step[1] = determinant > 0 ? (a * gain[1] - b * gain[0]) / determinant : 0;
  constexpr double kLongest = 0.5;  // of the ranges; derivatives don't hold further away
  const double longest = std::max(std::fabs(step[0]), std::fabs(step[1]));
  const double scale = longest > kLongest ? kLongest / longest : 1;
  const dmdVector way = scale * (step[0] * first[0] + step[1] * first[1]);
  for (int i = 0; i < 2; i++) step[i] *= scale * reach_[i].span;
  return length(way);
}

// Makes a step of the search for the nearest point. The step is halved until it reduces the
// distance. False where the surface has no point.
bool Descent::walk(const double step[2], Place* here) const {
  constexpr int kMaxHalvings = 12;  // a step a thousand times shorter gains nothing either
  double share = 1;
  for (int halvings = 0; halvings < kMaxHalvings; halvings++, share /= 2) {
    Place next;
    if (!at(here->uv[0] + share * step[0], here->uv[1] + share * step[1], &next)) return false;
    if (next.distance >= here->distance) continue;
    *here = next;
    break;
  }
  return true;
}

}  // namespace

int32_t dglSurfaceRefinePoint(const dglSurface* surface, const double start[2],
                              const double point[3], double tolerance, double uv[2],
                              double surfacePoint[3]) {
  constexpr int kMaxSteps = 100;  // a search that creeps along a crease gives up
  // The search ends when a step would move the point by less than kLeastStep, or reduce its
  // distance by less than kLeastGain. Both are in multiples of the search's precision.
  constexpr double kLeastStep = 0.1, kLeastGain = 0.01;
  const dmdVector target = point;
  const Descent descent(surface, target, start);
  const double precision = dglFindPrecision(tolerance, target);
  Place here;
  if (!descent.at(start[0], start[1], &here)) return -1;
  bool complete = true, moves = true;
  for (int i = 0; i < kMaxSteps && moves && here.distance > precision * precision; i++) {
    Slopes slopes = {};
    complete = descent.differentiate(here, &slopes);
    moves = false;
    // On a crease of the surface only steps along the crease reduce the distance, so steps in u
    // alone and in v alone are tried too.
    for (const int ways : {kBoth, kAlongV, kAlongU}) {
      const double before = std::sqrt(here.distance);
      double step[2];
      if (!complete || descent.propose(here, slopes, ways, step) < kLeastStep * precision) break;
      complete = descent.walk(step, &here);
      moves = before - std::sqrt(here.distance) >= kLeastGain * precision;
      if (moves) break;
    }
    if (!complete) break;
  }
  std::copy_n(here.uv, 2, uv);
  here.point.store(surfacePoint);
  if (!complete) return -1;
  return here.distance <= tolerance * tolerance ? 0 : DGL_FIND_FAR;
}
