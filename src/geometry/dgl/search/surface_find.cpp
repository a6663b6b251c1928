#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/search/surface_project.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"

namespace {

struct Place {
  double uv[2];
  dmdVector point;
  double distance;  // squared, from the target
};

struct Direction {
  double range[2];
  double period;  // 0: not closed
  bool bounded;   // parameters can't leave the range
  double reach;   // places this near to an end of the range are also tried at the end

  Direction(const double range[2], double period, bool endless)
      : range{range[0], range[1]},
        period(period),
        bounded(period == 0 && !endless),
        reach(1e-6 * (range[1] - range[0])) {}
};

class Search {
 public:
  Search(const dglSurface* surface, const double guess[2], const double point[3], double tolerance)
      : surface_(surface),
        guess_(guess),
        target_(point),
        tolerance_(tolerance),
        directions_{{surface->rangeU, dglSurfaceGetPeriod(surface, 0),
                     (surface->flags & DGL_SURFACE_PLANAR) != 0},
                    {surface->rangeV, dglSurfaceGetPeriod(surface, 1),
                     (surface->flags & DGL_SURFACE_STRAIGHT_V) != 0}} {}

  int32_t run();
  int32_t runWide();
  const Place& best() const { return best_; }
  const Place& second() const { return second_; }

 private:
  bool at(const double uv[2], Place* place) const;
  bool settle(const double uv[2], bool refine, Place* place) const;
  bool isFar() const;
  bool isBesidePole() const;
  bool isInside(const Place& place) const;
  bool choose(const dglProjection& projection, bool refine);
  void settleUndetermined();
  bool limit();
  void snapToEnds();
  double fits() const {
    const double tolerance = dglFindTolerance(tolerance_, target_);
    return tolerance * tolerance;
  }

  const dglSurface* surface_;
  const double* guess_;
  dmdVector target_;
  double tolerance_;
  Direction directions_[2];

  int32_t flags_;  // DGL_FIND_..., or -1
  Place best_;
  Place second_;  // valid with DGL_FIND_SECOND
};

int32_t Search::run() {
  flags_ = -1;
  dglSurface base = *surface_;
  base.flags &= ~DGL_SURFACE_OFFSET;
  dglProjection projection = {};
  projection.surface = &base;
  projection.point = target_;
  projection.tolerance = tolerance_;
  projection.guided = guess_;
  for (int i = 0; i < 2; i++) {
    const Direction& d = directions_[i];
    double& near = projection.near[i];
    near = guess_ ? guess_[i] : 0.5 * (d.range[0] + d.range[1]);
    if (d.bounded) near = std::clamp(near, d.range[0], d.range[1]);
  }
  if (!dglProjectPoint(&projection)) return -1;
  const bool refine = projection.rough || surface_->flags & DGL_SURFACE_OFFSET;
  flags_ = projection.flags | DGL_FIND_FOUND;
  // At a pole, all values of one parameter give the same point, so a second result would mean
  // nothing.
  if (flags_ & (DGL_FIND_UNDETERMINED[0] | DGL_FIND_UNDETERMINED[1])) flags_ &= ~DGL_FIND_SECOND;
  if (!choose(projection, refine)) return flags_ = -1;
  settleUndetermined();
  if (!limit()) return flags_ = -1;
  snapToEnds();
  if (best_.distance > tolerance_ * tolerance_) flags_ |= DGL_FIND_FAR;
  if (best_.distance > 100 * (tolerance_ * tolerance_)) flags_ |= DGL_FIND_FAR_10;
  return flags_;
}

// Searches again without the caller's guess when the first search ended far away from the surface,
// as it may have missed the nearest place. The new place counts only if it is much nearer, since
// neighbouring samples of a curve belong together. Returns the DGL_FIND_... flags of the place that
// counts.
int32_t Search::runWide() {
  constexpr double kMuchNearer = 0.25;  // ratio of squared distances: half as far away
  const uint8_t type = surface_->type;
  const bool isLocal = type == DGL_SURFACE_EXTRUSION || type == DGL_SURFACE_NURB ||
                       type == DGL_SURFACE_REVOLVE || type == DGL_SURFACE_RULED;
  run();
  if (!guess_ || !isLocal || (flags_ > 0 && !isFar())) return flags_;
  if (flags_ > 0 && type == DGL_SURFACE_NURB && !(surface_->flags & DGL_SURFACE_OFFSET) &&
      !dglNurbMayComeNearer(surface_, target_, best_.uv, std::sqrt(kMuchNearer * best_.distance))) {
    return flags_;
  }
  Search wide = *this;
  wide.guess_ = nullptr;
  if (wide.run() < 0) return flags_;
  if (flags_ > 0 && wide.best_.distance > kMuchNearer * best_.distance) return flags_;
  best_ = wide.best_;
  flags_ = wide.flags_ & ~DGL_FIND_SECOND;
  for (int i = 0; i < 2; i++) {
    const Direction& d = directions_[i];
    if (d.period > 0) best_.uv[i] = dglWrapNear(best_.uv[i], guess_[i], d.period);
  }
  return flags_;
}

// Whether the place found is further away from the target than an edge may lie from its surface,
// which can be many tolerances. A place at a pole, where a whole side of the surface is one point,
// also counts as far, since the search can't get from there to the other side.
bool Search::isFar() const {
  constexpr double kFar = 1e-3;  // relative to the surface's size
  if (!(flags_ & DGL_FIND_FAR_10)) return false;
  if (flags_ & (DGL_FIND_UNDETERMINED[0] | DGL_FIND_UNDETERMINED[1])) return true;
  if (isBesidePole()) return true;
  Place start, end;
  const double first[2] = {directions_[0].range[0], directions_[1].range[0]};
  const double middle[2] = {0.5 * (first[0] + directions_[0].range[1]),
                            0.5 * (first[1] + directions_[1].range[1])};
  if (!at(first, &start) || !at(middle, &end)) return false;
  return best_.distance > kFar * kFar * squaredLength(end.point - start.point);
}

// Whether a pole, a side of the surface that is one point, is hardly further from the target than
// the place found. The nearest place may then lie across the pole, where the parameters are quite
// different.
bool Search::isBesidePole() const {
  constexpr double kHardlyFurther = 4;  // ratio of squared distances: twice as far away
  constexpr uint32_t kPoles[2][2] = {{DGL_SURFACE_POLE_U_START, DGL_SURFACE_POLE_U_END},
                                     {DGL_SURFACE_POLE_V_START, DGL_SURFACE_POLE_V_END}};
  for (int i = 0; i < 2; i++) {
    for (int end = 0; end < 2; end++) {
      double uv[2] = {best_.uv[0], best_.uv[1]};
      uv[i] = directions_[i].range[end];
      Place pole;
      if (surface_->flags & kPoles[i][end] && at(uv, &pole) &&
          pole.distance <= kHardlyFurther * best_.distance) {
        return true;
      }
    }
  }
  return false;
}

bool Search::at(const double uv[2], Place* place) const {
  double point[3];
  std::copy_n(uv, 2, place->uv);
  if (dglSurfaceGetPoint(surface_, uv, point)) return false;
  place->point = point;
  place->distance = squaredLength(target_ - place->point);
  return place->distance < std::numeric_limits<double>::infinity();
}

bool Search::settle(const double uv[2], bool refine, Place* place) const {
  if (!refine) return at(uv, place);
  double target[3], point[3];
  target_.store(target);
  if (dglSurfaceRefinePoint(surface_, uv, target, tolerance_, place->uv, point) < 0) return false;
  place->point = point;
  place->distance = squaredLength(target_ - place->point);
  return true;
}

bool Search::isInside(const Place& place) const {
  for (int i = 0; i < 2; i++) {
    const Direction& d = directions_[i];
    const double t = place.uv[i];
    if (d.bounded && (t < d.range[0] - d.reach || t > d.range[1] + d.reach)) return false;
  }
  return true;
}

// The first step of the search, a projection onto the surface, may have found two places. Chooses
// the first one, unless only the second one can be used or lies within the surface's ranges. With
// `refine`, both are improved before. False when neither can be used.
bool Search::choose(const dglProjection& projection, bool refine) {
  // Two places count as equally near when the ratio of their squared distances is at most this.
  constexpr double kSameDistance = 1.01;
  const bool found = settle(projection.uv, refine, &best_);
  if (!(flags_ & DGL_FIND_SECOND)) return found;
  if (!settle(projection.uv2, refine, &second_)) {
    flags_ &= ~DGL_FIND_SECOND;
    return found;
  }
  const bool secondInside = isInside(second_);
  if (!found || (secondInside && !isInside(best_))) std::swap(best_, second_);
  if (!found || !secondInside ||
      second_.distance > std::max(best_.distance * kSameDistance, fits())) {
    flags_ &= ~DGL_FIND_SECOND;
  }
  return true;
}

// At a pole, all values of one parameter give the same point. Sets this parameter to the value that
// the caller has guessed. Refining may have moved the place away from the pole, so this is checked
// first.
void Search::settleUndetermined() {
  for (int i = 0; i < 2; i++) {
    if (!(flags_ & DGL_FIND_UNDETERMINED[i])) continue;
    const Direction& d = directions_[i];
    const double quarter = 0.25 * (d.period > 0 ? d.period : d.range[1] - d.range[0]);
    Place place;
    double uv[2] = {best_.uv[0], best_.uv[1]};
    uv[i] += uv[i] + quarter > d.range[1] ? -quarter : quarter;
    const double here = std::sqrt(best_.distance);
    if (!at(uv, &place) ||
        std::sqrt(place.distance) > here + 2 * dglFindPoleReach(tolerance_, target_)) {
      flags_ &= ~DGL_FIND_UNDETERMINED[i];
      continue;
    }
    if (!guess_ || best_.uv[i] == guess_[i]) continue;
    uv[i] = guess_[i];
    if (at(uv, &place) && place.distance <= std::max(best_.distance, fits())) best_ = place;
  }
}

// Moves the place found into the surface's ranges, and then along their borders to the point
// nearest to the target. False when the surface has no point there.
bool Search::limit() {
  bool moved = false, far = false;
  double uv[2];
  for (int i = 0; i < 2; i++) {
    const Direction& d = directions_[i];
    uv[i] = d.bounded ? std::clamp(best_.uv[i], d.range[0], d.range[1]) : best_.uv[i];
    moved = moved || uv[i] != best_.uv[i];
    far = far || std::fabs(uv[i] - best_.uv[i]) > d.reach;
  }
  return !moved || settle(uv, far, &best_);
}

// Moves a place that is next to an end of a range exactly to that end. On a closed surface, both
// ends of the range are the same line in space. The same place at the other end then becomes the
// second result.
void Search::snapToEnds() {
  constexpr double kMeant = 0.01;  // a tenth of the tolerance, squared
  double image[2] = {best_.uv[0], best_.uv[1]};
  bool onSeam = false;
  for (int i = 0; i < 2; i++) {
    const Direction& d = directions_[i];
    const double t = best_.uv[i];
    const bool atLast = std::fabs(t - d.range[1]) < d.reach;
    if (flags_ & DGL_FIND_UNDETERMINED[i] || (!atLast && !(std::fabs(t - d.range[0]) < d.reach)))
      continue;
    double uv[2] = {best_.uv[0], best_.uv[1]};
    uv[i] = d.range[atLast];
    Place place;
    if (uv[i] != t) {
      if (!at(uv, &place) || place.distance > std::max(best_.distance, kMeant * fits())) continue;
      best_ = place;
    }
    image[i] = uv[i] + (atLast ? -d.period : d.period);
    onSeam = onSeam || d.period > 0;
  }
  if (!onSeam || guess_ || flags_ & DGL_FIND_SECOND) return;
  second_ = best_;
  std::copy_n(image, 2, second_.uv);
  flags_ |= DGL_FIND_SECOND;
}

}  // namespace

int32_t dglSurfaceFindPoint(const dglSurface* surface, const double guess[2], const double point[3],
                            double tolerance, double uv[2], double surfacePoint[3], double uv2[2],
                            double surfacePoint2[3]) {
  Search search(surface, guess, point, tolerance);
  const int32_t flags = search.runWide();
  if (flags < 0) return -1;
  std::copy_n(search.best().uv, 2, uv);
  search.best().point.store(surfacePoint);
  if (uv2 && flags & DGL_FIND_SECOND) {
    std::copy_n(search.second().uv, 2, uv2);
    search.second().point.store(surfacePoint2);
  }
  return flags;
}
