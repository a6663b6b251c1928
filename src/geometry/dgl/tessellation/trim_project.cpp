// Trim polygons of edges whose curve in space is the better one. Neighbouring faces follow the same
// polyline then, so their seam stays closed.

#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/trim.h"

namespace {

struct UV {
  double u, v;
};

// Follows the polyline on the surface. How far the last sample lay from the parameter-space curve,
// which is the rougher guide, is expected of the next one too.
class Projector {
 public:
  Projector(dglSurface* surface, const dglCurve* guide, double scale, double shift)
      : surface_(surface),
        guide_(guide),
        scale_(scale),
        shift_(shift),
        farU_(kFar * std::fabs(surface->rangeU[1] - surface->rangeU[0])),
        farV_(kFar * std::fabs(surface->rangeV[1] - surface->rangeV[0])) {}

  // False after a report. `isEnd`: there the curves should meet.
  bool project(const dglCTessPoint* sample, bool isEnd, UV* place) {
    const UV guess = guideAt(sample->t * scale_ + shift_);
    const UV seed = isEnd || !previous_ ? guess : UV{guess.u + beside_.u, guess.v + beside_.v};
    if (!find(sample, seed, seed, place)) {
      // Other starts may do better. If none does, the first place stays.
      const UV onwards = previous_ ? guideBeside(sample) : guess;
      UV other;
      if (find(sample, guess, seed, &other) || (previous_ && find(sample, last_, seed, &other)) ||
          find(sample, onwards, onwards, &other)) {
        *place = other;
      }
    }
    if (!std::isfinite(place->u) || !std::isfinite(place->v)) return false;
    beside_ = {place->u - guess.u, place->v - guess.v};
    last_ = *place;
    previous_ = sample;
    return true;
  }

 private:
  static constexpr double kFar = 0.35;  // of the surface's ranges: that isn't the same way

  UV guideAt(double t) const {
    double point[3] = {NAN, NAN, NAN};
    dglCurveGetPoint(guide_, t, point);
    return {point[0], point[1]};
  }

  // Where the guide goes from the place of the last sample.
  UV guideBeside(const dglCTessPoint* sample) const {
    const double place[3] = {last_.u, last_.v, 0}, guess = previous_->t * scale_ + shift_;
    double t, point[3];
    if (dglCurveFindPoint(guide_, &guess, place, &t, point) <= 0) return {NAN, NAN};
    return guideAt(t + (sample->t - previous_->t) * scale_);
  }

  // Whether the surface passes the sample not far from `expected`.
  bool find(const dglCTessPoint* sample, const UV& start, const UV& expected, UV* place) const {
    if (!std::isfinite(start.u) || !std::isfinite(start.v)) return false;
    const double guess[2] = {start.u, start.v};
    double uv[2] = {NAN, NAN}, uv2[2], point[3], point2[3];
    const int32_t result =
        dglSurfaceFindPoint(surface_, guess, sample->point, uv, point, uv2, point2);
    if (result == -1) return false;
    *place = {uv[0], uv[1]};
    return !(result & DGL_FIND_FAR) && std::fabs(expected.u - uv[0]) <= farU_ &&
           std::fabs(expected.v - uv[1]) <= farV_;
  }

  dglSurface* surface_;
  const dglCurve* guide_;
  double scale_, shift_;  // from the curve's parameter to the guide's
  double farU_, farV_;
  UV beside_ = {0, 0};  // from the guide to the last place
  UV last_ = {0, 0};
  const dglCTessPoint* previous_ = nullptr;
};

}  // namespace

// Both users of a curve in space must get the same points, so it is always sampled in its own
// direction.
bool dglTrimProjectEdge(dglSurface* surface, const dglEdge* edge,
                        std::vector<dglTrimSample>* samples) {
  const dglCurve* curve = edge->edge->curve;
  const double *range = curve->range, *guideRange = edge->primaryPSCurve->range;
  dglCTessContext tessellation = {};
  tessellation.curve = edge->edge->curve;
  tessellation.sense = 1;
  bool done = dglCTessConvertCurve(&tessellation, edge->edgeSense) == 0;

  const double start = range[!edge->edgeSense], end = range[edge->edgeSense];
  const double scale = (guideRange[1] - guideRange[0]) / (end - start);
  Projector projector(surface, edge->primaryPSCurve, scale, guideRange[0] - start * scale);
  for (const dglCTessPoint* p = tessellation.head; done && p; p = p->next) {
    const bool isEnd = p == tessellation.head || !p->next;
    UV place = {NAN, NAN};
    done = projector.project(p, isEnd, &place);
    if (!done) break;
    samples->push_back({{place.u, place.v}, {p->point[0], p->point[1], p->point[2]}, true});
  }
  dglCTessClear(&tessellation);
  return done;
}
