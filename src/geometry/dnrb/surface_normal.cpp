#include "geometry/dnrb/basis_inline.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"
#include "geometry/dnrb/tangent_plane.h"

namespace {

// The normal is computed as the cross product of two derivatives. These limits say when one of them
// is too short for that, and when the two are too parallel. Otherwise the direction of the product
// has about twelve correct digits.
constexpr double kVanishes = 1e-8;  // squared ratio of two derivatives
constexpr double kParallel = 1e-6;  // squared sine of the angle between them

constexpr double kNoticeable = 1e-4;  // squared ratio; a derivative that is shorter counts as zero

// Where there is no normal, up to four places beside it are tried. The last one is 1% of the
// parameter range away; further on, the surface may face in another direction.
constexpr double kFirstStep = 1e-6;  // of the parameter range
constexpr double kLongerSteps = 20;
constexpr int kMostSteps = 4;

struct Direction {
  double first, last;  // parameter range
  double at;
  double step;

  Direction(const dnrbKnotVector* vector, double parameter)
      : first(vector->knots[0]), last(vector->knots[vector->knotCount - 1]) {
    at = dnrbLimit(vector, parameter);
    step = (last - first) * kFirstStep;
  }
  bool beyondMiddle() const { return at > (first + last) / 2; }
  // Moves the parameter `at` one step towards the middle of its range, to look for a normal there.
  // `leadsSomewhere` is false when a change of this parameter hardly moves the point on the
  // surface. Then `at` only changes when it is less than a step away from an end of the range.
  void stepInwards(bool leadsSomewhere) {
    if (leadsSomewhere) {
      at += beyondMiddle() ? -step : step;
    } else if (last - at < step) {
      at = last - step;
    } else if (at - first < step) {
      at = first + step;
    }
  }
};

}  // namespace

// Computes the unit normal. Returns 0, or -1 when there is none. Mostly the normal is the cross
// product of the first derivatives. At a pole, one of them is zero, and the mixed derivative takes
// its place. It also helps where the first derivatives are parallel. In both cases the normal could
// point to either side of the surface, so a point beside this one decides. When all this fails, the
// normal is taken from points further and further away.
int dnrbSurfaceGetNormal(const dnrbSurface* surface, double u, double v, double normal[3]) {
  Direction directionU(surface->knotsU, u);
  Direction directionV(surface->knotsV, v);
  dmdVector limit;  // the normal here, except for its sense
  bool hasLimit = false;
  dmdVector best(0, 0, 0);
  const auto answer = [&](const dmdVector& found) {
    const dmdVector result = !hasLimit ? found : dot(limit, found) < 0 ? -1 * limit : limit;
    (1 / length(result) * result).store(normal);
    return 0;
  };

  for (int step = 0;; step++) {
    const dnrbTangentPlane plane =
        dnrbSurfaceGetTangentPlane(surface, directionU.at, directionV.at);
    dmdVector byU = plane.byU;
    dmdVector byV = plane.byV;
    double a = squaredLength(byU);
    double c = squaredLength(byV);
    const double e = squaredLength(plane.mixed);
    const bool regular = a != 0 && c != 0 && c * kVanishes <= a && a * kVanishes <= c;
    if (!regular) {
      if (c * kVanishes > a && e > c * kVanishes) {
        byU = directionV.beyondMiddle() ? -1 * plane.mixed : plane.mixed;
        a = e;
      } else if (a * kVanishes > c && e > a * kVanishes) {
        byV = directionU.beyondMiddle() ? -1 * plane.mixed : plane.mixed;
        c = e;
      } else {
        byU = dmdVector(0, 0, 0);  // no normal here
      }
    }
    const dmdVector found = cross(byU, byV);
    const double size = squaredLength(found);
    const bool clear = size > kParallel * a * c;
    if (clear && (regular || step > 0)) return answer(found);

    if (step == 0 && clear) {
      limit = found;
      hasLimit = true;
    } else if (step == 0 && regular && e > a * kVanishes && e > c * kVanishes) {
      limit = cross(byU, plane.mixed);
      hasLimit = squaredLength(limit) > kParallel * a * e;
    } else {
      if (size > squaredLength(best)) best = found;
      if (step == kMostSteps) return squaredLength(best) > 0 ? answer(best) : -1;
      if (step > 0) {
        directionU.step *= kLongerSteps;
        directionV.step *= kLongerSteps;
      }
    }
    directionU.stepInwards(c > a * kNoticeable);
    directionV.stepInwards(a > c * kNoticeable);
  }
}
