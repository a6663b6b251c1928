/*
 * Turns a list of samples into a new curve, either in the parameters of the surface `source.to`
 * or, without one, in space. dglSampleToLine returns null unless one straight line fits all
 * samples. dglSampleToNurb splits the list at breaks, lets Piece fit a NURB to each part, and
 * joins the results. Fitting changes the caller's list: it inserts samples and sets DGL_SAMPLE_FIT
 * on those the curve must pass through.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/sample.h"
#include "geometry/dgl/search.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/curve_eval.h"

namespace {

struct NurbDelete {
  void operator()(dnrbCurve* nurb) const { dnrbCurveDelete(nurb); }
};
using OwnedNurb = std::unique_ptr<dnrbCurve, NurbDelete>;

// Where the new curve is wanted: in parameters or in space.
dmdVector PlaceOf(const dglSampleSource& source, const dglSampleNode* node) {
  return source.to ? dmdVector(node->uv[0], node->uv[1], 0) : dmdVector(node->targetPoint);
}

// How far a place of the new curve lies from where the sample is, in space and in tolerances.
double ErrorOf(const dglSampleSource& source, const dmdVector& place, const dglSampleNode* node) {
  dmdVector inSpace = place;
  if (source.to) {
    const double uv[2] = {place.x, place.y};
    double point[3];
    // An infinite error can't be accepted, so a place where the surface can't be evaluated counts
    // as a miss.
    if (dglSurfaceGetPoint(source.to, uv, point)) return std::numeric_limits<double>::infinity();
    inSpace = point;
  }
  const dmdVector target = node->targetPoint;
  return length(inSpace - target) / dglFindTolerance(target);
}

// The samples between two breaks, both included.
class Piece {
 public:
  Piece(const dglSampleSource& source, dglSampleNode* first, dglSampleNode* last)
      : source_(source), first_(first), last_(last) {}

  OwnedNurb fit();

 private:
  // Maps the piece's parameters to 0 to 1. The ends must have different `t`, which is why fit()
  // handles equal ones first.
  double shareOf(const dglSampleNode* node) const {
    return (node->t - first_->t) / (last_->t - first_->t);
  }
  OwnedNurb interpolate(int32_t order) const;
  bool addTests();
  double check(const dnrbCurve* curve);

  const dglSampleSource& source_;
  dglSampleNode* first_;
  dglSampleNode* last_;
};

OwnedNurb Piece::interpolate(int32_t order) const {
  std::vector<std::array<double, 3>> points;
  std::vector<double> shares;
  for (const dglSampleNode* node = first_;; node = node->next) {
    if (node->flags & DGL_SAMPLE_FIT) {
      points.emplace_back();
      PlaceOf(source_, node).store(points.back().data());
      shares.push_back(shareOf(node));
    }
    if (node == last_) break;
  }
  const auto count = static_cast<int32_t>(points.size());
  // The order can't exceed the number of points: with two samples, order 4 becomes 2, a straight
  // line.
  return OwnedNurb(dnrbCurveCreateFromPointsAndSValues(
      std::min(order, count), count, reinterpret_cast<const double(*)[3]>(points.data()),
      shares.data()));
}

// Between two neighbours that the curve passes through there has to be one to test it with.
bool Piece::addTests() {
  for (dglSampleNode* node = first_; node != last_; node = node->next) {
    if (!(node->flags & node->next->flags & DGL_SAMPLE_FIT)) continue;
    const dglSampleNode* next = node->next;
    const double guess[2] = {0.5 * (node->uv[0] + next->uv[0]), 0.5 * (node->uv[1] + next->uv[1])};
    if (!dglSampleInsert(source_, node, 0.5 * (node->t + next->t), guess)) return false;
    // Steps onto the inserted sample, so that the loop goes on with the old neighbour and doesn't
    // halve the same interval again.
    node = node->next;
  }
  return true;
}

// Returns the largest error. Samples with too large ones go into the next fit.
double Piece::check(const dnrbCurve* curve) {
  constexpr double kAccepted = 0.5;  // between the samples it may be larger
  double worst = 0;
  for (dglSampleNode* node = first_->next; node != last_; node = node->next) {
    // The curve was made to pass through these, so they say nothing about its error.
    if (node->flags & DGL_SAMPLE_FIT) continue;
    double place[3];
    dnrbCurveGetPoint(curve, shareOf(node), place);
    const double error = ErrorOf(source_, place, node);
    if (!(error <= kAccepted)) node->flags |= DGL_SAMPLE_FIT;
    worst = std::max(worst, error);
  }
  // 0 tells fit() that the curve is accepted: a worst error of 0.4 returns 0, while 0.7 is
  // returned as it is.
  return worst <= kAccepted ? 0 : worst;
}

// Each round interpolates the flagged samples, makes sure that there are others to test between
// them, and flags those the curve misses, so the next round follows the samples more closely.
OwnedNurb Piece::fit() {
  constexpr int kMaxRounds = 12;
  constexpr double kBearable = 100;  // tolerances; a tenth of what meshes of the curve may miss
  if (first_->t == last_->t) {       // along a pole
    double start[3], end[3];
    PlaceOf(source_, first_).store(start);
    PlaceOf(source_, last_).store(end);
    return OwnedNurb(dnrbCurveCreateLine(start, end));
  }
  OwnedNurb best;
  // Curves with an error of 100 tolerances or more are never kept, so `best` may still be null
  // after the last round.
  double smallest = kBearable;
  for (int round = 0; round < kMaxRounds; round++) {
    OwnedNurb curve = interpolate(4);
    if (!curve || !addTests()) return nullptr;
    const double error = check(curve.get());
    if (error == 0) return curve;
    if (error < smallest) {
      smallest = error;
      best = std::move(curve);
    }
  }
  // Straight pieces don't swing.
  OwnedNurb polygon = interpolate(2);
  if (!polygon || !addTests()) return nullptr;
  // The polygon has to beat the best smooth curve. If neither is bearable, the result is null and
  // dglSampleToNurb fails.
  return check(polygon.get()) < smallest ? std::move(polygon) : std::move(best);
}

}  // namespace

dglCurve* dglSampleToLine(const dglSampleSource& source, const dglSampleNode* first) {
  constexpr double kStraight = 0.1;  // tolerances
  const dglSampleNode* last = first;
  while (last->next) last = last->next;
  const dmdVector start = PlaceOf(source, first);
  dmdVector way = PlaceOf(source, last) - start;
  // A parameter that only rounding has changed stays the same.
  for (const dmdVector& along : {dmdVector(0, way.y, 0), dmdVector(way.x, 0, 0)}) {
    // Tries the line with x held constant, then with y held constant. It replaces the direction
    // only if the end moves by at most 0.01 tolerances.
    if (source.to && ErrorOf(source, start + along, last) <= 0.1 * kStraight) way = along;
  }
  for (const dglSampleNode* node = first->next; node; node = node->next) {
    const double share = (node->t - first->t) / (last->t - first->t);
    // The samples must match in parameter as well as in shape: one halfway in `t` has to lie near
    // the middle of the line. NaN counts as a miss.
    if (!(ErrorOf(source, start + share * way, node) <= kStraight)) return nullptr;
  }
  double point[3], direction[3];
  start.store(point);
  way.store(direction);
  return dglCurveCreateLine(point, direction);
}

dglCurve* dglSampleToNurb(const dglSampleSource& source, dglSampleNode* first) {
  constexpr double kPoleShare = 1e-3;  // of the new curve's parameters
  const double *range = source.curve->range, span = range[1] - range[0];
  std::vector<OwnedNurb> pieces;
  std::vector<const dnrbCurve*> joined;
  // Neighbouring pieces share the sample at the break. The last sample must carry DGL_SAMPLE_BREAK
  // too, or the inner loop would run past the end of the list.
  while (first->next) {
    dglSampleNode* last = first->next;
    while (!(last->flags & DGL_SAMPLE_BREAK)) last = last->next;
    OwnedNurb piece = Piece(source, first, last).fit();
    if (!piece) return nullptr;
    const double length = last->t - first->t;
    // Gives each piece the same parameter length as its part of the source. A piece along a pole
    // has length 0 and would vanish, so it gets a small share: with a span of 2, that is 0.002.
    dnrbKnotVectorNormalise(piece->knotVector, 0, length > 0 ? length : kPoleShare * span);
    joined.push_back(piece.get());
    // Moving the owner leaves the NURB where it is, so the pointer in `joined` stays valid until
    // the pieces are joined.
    pieces.push_back(std::move(piece));
    first = last;
  }
  dnrbCurve* nurb = dnrbCurveJoin(static_cast<int32_t>(joined.size()), joined.data());
  return nurb ? dglCurveCreateNurb(nurb) : nullptr;
}
