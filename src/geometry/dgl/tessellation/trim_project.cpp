// Makes trim polygons from the edges' curves in space. Neighbouring faces then follow the same
// polyline, so the seam between them stays closed.

#include <algorithm>
#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/segment.h"
#include "geometry/dmd/vector.h"

namespace {

struct UV {
  double u, v;
};

// Finds the places on the surface for the samples of an edge's polyline in space, one after
// another. The edge's curve in the parameter plane is only a rough guide: if the last place was
// found a little beside this curve, the next one is expected as far beside it.
class Projector {
 public:
  Projector(dglSurface* surface, const dglCurve* guide, double tolerance, double scale,
            double shift)
      : surface_(surface),
        guide_(guide),
        tolerance_(tolerance),
        scale_(scale),
        shift_(shift),
        farU_(kFar * std::fabs(surface->rangeU[1] - surface->rangeU[0])),
        farV_(kFar * std::fabs(surface->rangeV[1] - surface->rangeV[0])) {}

  // Finds the place on the surface for the next sample. `isEnd` says that this is an end of the
  // edge, where its two curves should meet. False when there is no place.
  bool project(const dglCTessPoint* sample, bool isEnd, UV* place) {
    const UV guess = guideAt(sample->t * scale_ + shift_);
    const UV seed = isEnd || !previous_ ? guess : UV{guess.u + beside_.u, guess.v + beside_.v};
    if (!find(sample, seed, seed, place)) {
      // The search from `seed` has found no place that is near enough to the sample. Start it from
      // other places too. If none does better, keep the first result.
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
  // The place of each sample on the surface is predicted from the earlier ones. This is the largest
  // distance between the place found and the predicted one, relative to the surface's ranges. A
  // place further away belongs to another part of the surface.
  static constexpr double kFar = 0.35;

  UV guideAt(double t) const {
    double point[3] = {NAN, NAN, NAN};
    dglCurveGetPoint(guide_, t, point);
    return {point[0], point[1]};
  }

  // Predicts the surface parameters of the next sample of an edge. Starts at those found for the
  // previous sample and goes on along the edge's curve in the parameter plane. How far follows from
  // the parameters of the two samples on the curve in space. NaN when that fails.
  UV guideBeside(const dglCTessPoint* sample) const {
    const double place[3] = {last_.u, last_.v, 0}, guess = previous_->t * scale_ + shift_;
    double t, point[3];
    if (dglCurveFindPoint(guide_, &guess, place, tolerance_, &t, point) <= 0) return {NAN, NAN};
    return guideAt(t + (sample->t - previous_->t) * scale_);
  }

  // Searches the surface for the point nearest to a sample, beginning at `start`. True when that
  // point is within the tolerance and its parameters aren't far from `expected`.
  bool find(const dglCTessPoint* sample, const UV& start, const UV& expected, UV* place) const {
    if (!std::isfinite(start.u) || !std::isfinite(start.v)) return false;
    const double guess[2] = {start.u, start.v};
    double uv[2] = {NAN, NAN}, uv2[2], point[3], point2[3];
    const int32_t result =
        dglSurfaceFindPoint(surface_, guess, sample->point, tolerance_, uv, point, uv2, point2);
    if (result == -1) return false;
    *place = {uv[0], uv[1]};
    return !(result & DGL_FIND_FAR) && std::fabs(expected.u - uv[0]) <= farU_ &&
           std::fabs(expected.v - uv[1]) <= farV_;
  }

  dglSurface* surface_;
  const dglCurve* guide_;
  double tolerance_;
  double scale_, shift_;  // from the curve's parameter to the guide's
  double farU_, farV_;
  UV beside_ = {0, 0};  // last place minus the guide's
  UV last_ = {0, 0};
  const dglCTessPoint* previous_ = nullptr;
};

struct Sample {
  double t;
  dglTrimSample at;
};

// Adds samples between `a` and `b` until the straight lines between them in the parameter plane are
// nowhere further than `bend` from the edge, as a distance in space. `depth` is how often the piece
// between two samples may still be halved.
void addBends(const dglSurface* surface, const dglCurve* curve, const Sample& a, const Sample& b,
              int depth, double bend, double tolerance, std::vector<dglTrimSample>* samples) {
  const double middle[2] = {(a.at.uv[0] + b.at.uv[0]) / 2, (a.at.uv[1] + b.at.uv[1]) / 2};
  Sample between = {(a.t + b.t) / 2, {}};
  between.at.isBend = true;
  double onLine[3], point[3], uv2[2], point2[3];
  if (depth == 0 || dglCurveGetPoint(curve, between.t, point)) return;
  const bool isNear =
      dglSurfaceGetPoint(surface, middle, onLine) == 0 &&
      std::min(dmdSquaredDistanceFromSegment(onLine, a.at.position, point),
               dmdSquaredDistanceFromSegment(onLine, point, b.at.position)) <= bend * bend;
  if (isNear) return;
  const int32_t result = dglSurfaceFindPoint(surface, middle, point, tolerance, between.at.uv,
                                             between.at.position, uv2, point2);
  constexpr int32_t kLost = DGL_FIND_FAR_10 | DGL_FIND_U_UNDETERMINED | DGL_FIND_V_UNDETERMINED;
  if (result < 1 || result & kLost) return;
  addBends(surface, curve, a, between, depth - 1, bend, tolerance, samples);
  samples->push_back(between.at);
  addBends(surface, curve, between, b, depth - 1, bend, tolerance, samples);
}

}  // namespace

// An edge and its neighbour in the other face must get the same points. So the curve is always
// sampled in its own direction, not in that of the edge.
bool dglTrimProjectEdge(dglSurface* surface, const dglEdge* edge, const dglSettings& limits,
                        double bend, std::vector<dglTrimSample>* samples) {
  const dglCurve* curve = edge->edge->curve;
  const double *range = curve->range, *guideRange = edge->primaryPSCurve->range;
  dglCTessContext tessellation = {limits};
  tessellation.curve = edge->edge->curve;
  tessellation.sense = 1;
  bool done = dglCTessConvertCurve(&tessellation, edge->edgeSense) == 0;

  const double start = range[!edge->edgeSense], end = range[edge->edgeSense];
  const double scale = (guideRange[1] - guideRange[0]) / (end - start);
  Projector projector(surface, edge->primaryPSCurve, limits.tolerance, scale,
                      guideRange[0] - start * scale);
  // On a plane, a side of the polygon is as close to the edge as a side of the polyline in space.
  const bool mayBend = surface->type != DGL_SURFACE_PLANE || bend < limits.maxChordHeight;
  constexpr int kMostHalvings = 8;  // of the interval between two samples
  Sample previous = {};
  for (const dglCTessPoint* p = tessellation.head; done && p; p = p->next) {
    const bool isEnd = p == tessellation.head || !p->next;
    UV place = {NAN, NAN};
    done = projector.project(p, isEnd, &place);
    if (!done) break;
    const Sample sample = {p->t,
                           {{place.u, place.v}, {p->point[0], p->point[1], p->point[2]}, true}};
    if (p != tessellation.head && mayBend) {
      addBends(surface, curve, previous, sample, kMostHalvings, bend, limits.tolerance, samples);
    }
    samples->push_back(sample.at);
    previous = sample;
  }
  dglCTessClear(&tessellation);
  return done;
}
