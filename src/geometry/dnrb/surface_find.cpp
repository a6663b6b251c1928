#include "geometry/dnrb/surface_find.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"
#include "geometry/dnrb/surface_grid.h"
#include "geometry/dnrb/tangent_plane.h"

namespace {

constexpr int kBudget = 100;  // steps from one start; 99.9% of the searches in tests took up to ten
// The search ends when a step reduces the squared distance to the point by less than this factor
// times the squared tolerance. Outside the tolerance, such a step leads less than 1e-4 tolerances
// nearer.
constexpr double kSmallestGain = 1e-4;
// Two places that the search finds count as equally near when the ratio of their squared distances
// is below this. The ratio needn't be exactly 1, since a search may end slightly before it reaches
// the nearest place.
constexpr double kSameDistance = 1.01;
constexpr double kMuchNearer = 0.25;  // ratio of squared distances: half as far away
// A point that is further from the surface than this, relative to the surface's size, probably
// isn't meant to lie on it. The search then takes more steps and more starts, so that it doesn't
// miss a nearer place. Points of curves on a surface are closer to it.
constexpr double kFar = 1e-4;
// A step that reduces the squared distance by less than this share of it shows that the search has
// almost reached its end. If the place is still further away than the caller wants, the search is
// given up then.
constexpr double kSlow = 0.01;
// When a step leaves no more than this share of the squared distance, it isn't repeated. A new
// Gauss-Newton step gains even more then.
constexpr double kFast = 0.01;
// A step that helped is repeated with the length that gains most. When this length is less than
// this share of the first step, the repetition costs more than it gains.
constexpr double kSmallestShare = 0.01;

struct Step {
  double u;
  double v;
};

struct Place {
  double u;
  double v;
  dnrbTangentPlane plane;
  double distance;  // squared, from the target
};

// Searches from one start for the place on the surface that is nearest to the target, by
// Gauss-Newton steps on the squared distance. A step that led nearer is repeated in the same
// direction, as far as that reduces the distance. When a step leads further away, other steps are
// tried in turn, such as a corrected one, or one that changes only u or only v.
class Descent {
 public:
  Descent(const dnrbSurface* surface, const double target[3], double enough)
      : surface_(surface), target_(target), enough_(enough) {
    dnrbSurfaceGetRange(surface, rangeU_, rangeV_);
  }

  // Searches from the parameters `start` and returns the nearest place found. `wanted` is a squared
  // distance. The search ends early when it is still further away than that and its steps hardly
  // lead nearer any more.
  Place run(const double start[2], double wanted = std::numeric_limits<double>::infinity());

  Place at(double u, double v) {
    const dnrbTangentPlane plane = dnrbSurfaceGetTangentPlane(surface_, u, v, spans_);
    return {u, v, plane, squaredLength(target_ - plane.point)};
  }

  // Whether two searches have ended at different places.
  bool areApart(const Place& a, const Place& b) const {
    constexpr double kApart = 1e-3;  // relative to the ranges
    return std::abs(a.u - b.u) > kApart * (rangeU_[1] - rangeU_[0]) ||
           std::abs(a.v - b.v) > kApart * (rangeV_[1] - rangeV_[0]);
  }

 private:
  enum Kind {
    Repeated,
    GaussNewton,
    Corrected,     // the Gauss-Newton step, corrected in one direction by its error
    CorrectedToo,  // changed in the other direction
    Scaled,
    OneDirection,
    OtherDirection,
    None,
  };

  bool isLowest() const;
  void polish();
  bool repeat();
  bool gaussNewton();
  bool propose(int kind);
  bool limit();

  // Returns how far to move along the vector `way`, as a multiple of its length, to get from the
  // current place as near to the target as possible.
  double shareOf(const dmdVector& way) const {
    const double size = squaredLength(way);
    return size == 0 ? 0 : dot(target_ - here_.plane.point, way) / size;
  }

  const dnrbSurface* surface_;
  dmdVector target_;
  double enough_;
  double rangeU_[2];
  double rangeV_[2];
  int32_t spans_[2] = {0, 0};

  Place here_;
  Step step_;         // the next one to try
  bool alone_;        // only one parameter moves the point
  Step newton_;       // the Gauss-Newton step that made things worse
  dmdVector missed_;  // the point to which that step led
  dmdVector way_;     // vector of the last step that helped
};

Place Descent::run(const double start[2], double wanted) {
  here_ = at(std::clamp(start[0], rangeU_[0], rangeU_[1]),
             std::clamp(start[1], rangeV_[0], rangeV_[1]));
  int kind = GaussNewton;
  for (int budget = kBudget; budget > 0 && kind != None && !isLowest(); budget--) {
    if (kind == Repeated && !repeat()) kind = GaussNewton;
    if (kind != Repeated && !propose(kind)) break;
    if (!limit()) {
      // The step would leave the surface. Steps in u alone or v alone may still lead along the
      // edge.
      kind = kind == GaussNewton ? OneDirection : kind + 1;
      continue;
    }
    const Place next = at(here_.u + step_.u, here_.v + step_.v);
    if (next.distance < here_.distance) {
      const double gain = here_.distance - next.distance;
      const bool isFast = next.distance < kFast * here_.distance;
      if (kind != Repeated) way_ = next.plane.point - here_.plane.point;
      here_ = next;
      if (gain < kSmallestGain * enough_) break;
      if (here_.distance > wanted && gain < kSlow * here_.distance) break;
      kind = kind == Repeated || isFast ? GaussNewton : Repeated;
      continue;
    }
    if (kind == GaussNewton) {
      newton_ = step_;
      missed_ = next.plane.point;
    }
    kind++;
  }
  if (here_.distance <= enough_) polish();
  return here_;
}

// Takes a last step when the search has come within the tolerance of the target. The surface is
// almost flat there, so this step leads to the nearest point of the tangent plane. In this way, the
// result hardly depends on where the search began.
void Descent::polish() {
  if (!gaussNewton() || !limit()) return;
  const dmdVector way = step_.u * here_.plane.byU + step_.v * here_.plane.byV;
  const double rest = squaredLength(target_ - here_.plane.point - way);
  if (!(rest < here_.distance)) return;
  here_.u += step_.u;
  here_.v += step_.v;
  here_.plane.point = here_.plane.point + way;
  here_.distance = rest;
}

// Whether the search can end here. It can when the target is reached. It also can when the surface
// is close to the target and no step along the surface leads noticeably nearer. Far from the
// target, the surface's curvature may hide a step that does.
bool Descent::isLowest() const {
  if (here_.distance <= enough_) return true;
  const dnrbTangentPlane& plane = here_.plane;
  const dmdVector offset = target_ - plane.point;
  const double a = squaredLength(plane.byU), c = squaredLength(plane.byV);
  const double spanU = rangeU_[1] - rangeU_[0], spanV = rangeV_[1] - rangeV_[0];
  if (here_.distance > kFar * kFar * (a * spanU * spanU + c * spanV * spanV)) return false;
  const auto gainAlong = [](double gain, double at, const double range[2]) {
    return (gain > 0 && at >= range[1]) || (gain < 0 && at <= range[0]) ? 0 : gain;
  };
  const double gainU = gainAlong(dot(offset, plane.byU), here_.u, rangeU_);
  const double gainV = gainAlong(dot(offset, plane.byV), here_.v, rangeV_);
  const double b = gainU == 0 || gainV == 0 ? 0 : dot(plane.byU, plane.byV);
  const double determinant = a * c - b * b;
  const double gain = c * gainU * gainU - 2 * b * gainU * gainV + a * gainV * gainV;
  return determinant > 0 && gain < kSmallestGain * enough_ * determinant;
}

bool Descent::repeat() {
  const double share = shareOf(way_);
  if (!(std::abs(share) > kSmallestShare)) return false;
  const Step step = {share * step_.u, share * step_.v};
  const auto leaves = [](double change, double at, const double range[2]) {
    return (change > 0 && at >= range[1]) || (change < 0 && at <= range[0]);
  };
  if (leaves(step.u, here_.u, rangeU_) || leaves(step.v, here_.v, rangeV_)) return false;
  step_ = step;
  return true;
}

bool Descent::gaussNewton() {
  const dnrbTangentPlane& plane = here_.plane;
  const dmdVector offset = target_ - plane.point;
  const double a = squaredLength(plane.byU);
  const double b = dot(plane.byU, plane.byV);
  const double c = squaredLength(plane.byV);
  const double gainU = dot(offset, plane.byU);
  const double gainV = dot(offset, plane.byV);
  alone_ = a == 0 || c == 0;
  if (alone_) {
    step_ = {a == 0 ? 0 : gainU / a, c == 0 ? 0 : gainV / c};
    return a != c;
  }
  const double determinant = a * c - b * b;
  step_ = {(c * gainU - b * gainV) / determinant, (a * gainV - b * gainU) / determinant};
  return determinant != 0;
}

// Sets `step_` to the step that is tried next; `kind` (Kind) says how to compute it. False when
// there is nothing more to try.
bool Descent::propose(int kind) {
  if (kind == GaussNewton) return gaussNewton();
  if (alone_ || kind == Scaled) {
    const double share = shareOf(missed_ - here_.plane.point);
    if (alone_ && (kind != Corrected || share == 0)) return false;
    if (share != 0) {
      step_ = {share * newton_.u, share * newton_.v};
      return true;
    }
  }

  // `rest` is the vector to the target. It begins at the current place or, when this step corrects
  // a Gauss-Newton step that led further away, at the point to which that step led. restU and restV
  // are the changes of u alone and of v alone that reduce this distance most.
  const bool corrects = kind == Corrected || kind == CorrectedToo;
  const dmdVector rest = target_ - (corrects ? missed_ : here_.plane.point);
  const double a = squaredLength(here_.plane.byU);
  const double c = squaredLength(here_.plane.byV);
  const double restU = dot(rest, here_.plane.byU) / a;
  const double restV = dot(rest, here_.plane.byV) / c;
  const bool moreInU = restU * restU * a > restV * restV * c;
  if (corrects) {
    const bool changeU = moreInU == (kind == CorrectedToo);
    step_ = {newton_.u + (changeU ? restU : 0), newton_.v + (changeU ? 0 : restV)};
  } else {
    const bool alongU = moreInU == (kind != OtherDirection);
    step_ = {alongU ? restU : 0, alongU ? 0 : restV};
  }
  return true;
}

// Shortens the step so that it stays within the surface. False when nothing is left of it.
bool Descent::limit() {
  step_.u = std::clamp(here_.u + step_.u, rangeU_[0], rangeU_[1]) - here_.u;
  step_.v = std::clamp(here_.v + step_.v, rangeV_[0], rangeV_[1]) - here_.v;
  return step_.u != 0 || step_.v != 0;
}

void store(const Place& place, double parameters[2], double point[3]) {
  parameters[0] = place.u;
  parameters[1] = place.v;
  place.plane.point.store(point);
}

// At a pole, a whole side of the surface is a single point, such as the tip of a cone, so the
// parameter that runs along this side can have any value. Checks whether the first corner of the
// surface or, with `atEnd`, the last one is such a point and near `point`. Returns
// DNRB_FIND_U_UNDETERMINED or DNRB_FIND_V_UNDETERMINED for the parameter, or 0 when there is no
// pole.
int32_t findPole(const dnrbSurface* surface, bool atEnd, const dmdVector& point,
                 double squaredReach) {
  const uint8_t uSide = atEnd ? DNRB_COLLAPSED_U_END : DNRB_COLLAPSED_U_START;
  const uint8_t vSide = atEnd ? DNRB_COLLAPSED_V_END : DNRB_COLLAPSED_V_START;
  if (!(surface->shape & (uSide | vSide))) return 0;
  const dnrbControlNet* net = surface->net;
  const double* corner =
      atEnd ? net->rows[net->controlPointCountU - 1][net->controlPointCountV - 1] : net->rows[0][0];
  if (squaredLength(point - dnrbCartesian(corner)) >= squaredReach) return 0;
  return surface->shape & uSide ? DNRB_FIND_V_UNDETERMINED : DNRB_FIND_U_UNDETERMINED;
}

}  // namespace

int32_t dnrbSurfaceFindPoles(const dnrbSurface* surface, const double point[3], double reach) {
  return findPole(surface, false, point, reach * reach) |
         findPole(surface, true, point, reach * reach);
}

int32_t dnrbSurfaceFindPoint(dnrbSurface* surface, double tolerance, const double start[2],
                             const double point[3], double best[2], double bestPoint[3],
                             double second[2], double secondPoint[3]) {
  const double enough = tolerance * tolerance;
  double starts[2][2];
  int32_t count = 1;
  if (start) {
    std::copy_n(start, 2, starts[0]);
  } else {
    count = dnrbSurfaceFindStartPoints(surface, point, starts);
  }

  Descent descent(surface, point, enough);
  Place nearest = descent.run(starts[count - 1]);
  int32_t flags = DNRB_FIND_FOUND;
  if (count == 2) {
    Place other = descent.run(starts[0]);
    if (other.distance < nearest.distance) std::swap(nearest, other);
    const bool asNear =
        other.distance < enough || other.distance < kSameDistance * nearest.distance;
    if (asNear && descent.areApart(nearest, other)) {
      flags |= DNRB_FIND_SECOND;
      if (other.distance >= enough) flags |= DNRB_FIND_SECOND_FAR;
      if (second) store(other, second, secondPoint);
    }
  }
  // The search from the samples may have ended far from the point, although a part of the surface
  // that is curled up between two samples passes close to it. So a point that isn't near yet is
  // searched for again from a finer grid of samples.
  const double far = start ? 0 : kFar * surface->sampleGrid->size;
  if (!start && nearest.distance > std::max(far * far, enough)) {
    constexpr size_t kMostStarts = 8;
    const double nearer = std::sqrt(kMuchNearer * nearest.distance);
    const double known[2] = {nearest.u, nearest.v};
    for (const auto& sample :
         dnrbSurfaceFindNearSamples(surface, point, known, nearer, kMostStarts)) {
      const Place other = descent.run(sample.data(), nearer * nearer);
      if (other.distance >= nearer * nearer) continue;
      nearest = other;
      flags = DNRB_FIND_FOUND;
      if (other.distance < enough) break;
    }
  }
  if (nearest.distance >= enough) flags |= DNRB_FIND_FAR;

  // On a side that is one point, the parameter along the side can have any value, so take the value
  // from `start` if the caller has given it.
  for (const bool atEnd : {false, true}) {
    const int32_t undetermined = findPole(surface, atEnd, nearest.plane.point, enough);
    if (!undetermined) continue;
    flags |= undetermined;
    double range[2][2];
    dnrbSurfaceGetRange(surface, range[0], range[1]);
    double u = start ? start[0] : nearest.u;
    double v = start ? start[1] : nearest.v;
    (undetermined == DNRB_FIND_V_UNDETERMINED ? u : v) =
        range[undetermined == DNRB_FIND_U_UNDETERMINED][atEnd];
    const Place pole = descent.at(u, v);
    if (pole.distance <= std::max(nearest.distance, enough)) nearest = pole;
  }
  store(nearest, best, bestPoint);
  return flags;
}
