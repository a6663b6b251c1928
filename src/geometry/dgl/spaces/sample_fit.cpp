#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/spaces/sample.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/curve_eval.h"
#include "geometry/dnrb/owned.h"

namespace {

using OwnedNurb = dnrbOwned<dnrbCurve>;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// The limits below are distances between the samples and the curve that is fitted to them, in
// multiples of the tolerance between points.
constexpr double kAccepted = 0.4;  // at samples; between them it may be larger
// A curve whose error is larger than this many tolerances isn't used at all. That is a tenth of the
// chord height, the distance by which the triangles may miss the curve anyway.
constexpr double kBearable = 100;

// Returns the point through which the fitted curve should pass at a sample: (u, v, 0) when the
// curve is made for the parameters of a surface, else the point in space.
dmdVector placeOf(const dglSampleSource& source, const dglSampleNode* node) {
  return source.to ? dmdVector(node->uv[0], node->uv[1], 0) : dmdVector(node->targetPoint);
}

// Returns the distance in space between `target` and `place`, a point of the curve that is fitted
// to the samples. The unit is the tolerance, the largest distance between points that count as one.
double errorOf(const dglSampleSource& source, const dmdVector& place, const dmdVector& target) {
  dmdVector inSpace = place;
  if (source.to) {
    const double uv[2] = {place.x, place.y};
    double point[3];
    if (dglSurfaceGetPoint(source.to, uv, point)) return kInfinity;
    inSpace = point;
  }
  return length(inSpace - target) / dglFindTolerance(source.tolerance, target);
}

// Sets `way` to the vector from the first sample to the last. False unless all samples lie on a
// straight line between them, at distances proportional to their parameters.
bool findStraightWay(const dglSampleSource& source, const dglSampleNode* first,
                     const dglSampleNode* last, dmdVector* way) {
  constexpr double kStraight = 0.1;  // in tolerances
  const dmdVector start = placeOf(source, first);
  *way = placeOf(source, last) - start;
  // When u or v changes along the new curve only by rounding errors, make it exactly constant.
  for (const dmdVector& along : {dmdVector(0, way->y, 0), dmdVector(way->x, 0, 0)}) {
    if (source.to && errorOf(source, start + along, last->targetPoint) <= 0.1 * kStraight)
      *way = along;
  }
  for (const dglSampleNode* node = first; node != last; node = node->next) {
    const double share = (node->next->t - first->t) / (last->t - first->t);
    if (!(errorOf(source, start + share * *way, node->next->targetPoint) <= kStraight))
      return false;
  }
  return true;
}

// Fits one curve through the samples between two neighbouring breaks, the places at which the new
// curve may have corners.
class Piece {
 public:
  Piece(const dglSampleSource& source, dglSampleNode* first, dglSampleNode* last)
      : source_(source), first_(first), last_(last) {}

  OwnedNurb fit();

 private:
  double shareOf(const dglSampleNode* node) const {
    return (node->t - first_->t) / (last_->t - first_->t);
  }
  OwnedNurb interpolate(int32_t order) const;
  bool addTests();
  bool estimate(const dmdVector& place, dglSampleNode* node) const;
  double allowedError(const dglSampleNode* node) const;
  bool locate(const dmdVector& place, dglSampleNode* node) const;
  double check(const dnrbCurve* curve);

  const dglSampleSource& source_;
  dglSampleNode* first_;
  dglSampleNode* last_;
};

// Returns a curve of the given order (degree + 1) that passes exactly through all samples with the
// flag DGL_SAMPLE_FIT. Returns null when there are more of them than any smooth curve needs.
OwnedNurb Piece::interpolate(int32_t order) const {
  constexpr size_t kMostPoints = 10000;
  std::vector<std::array<double, 3>> points;
  std::vector<double> shares;
  for (const dglSampleNode* node = first_;; node = node->next) {
    if (node->flags & DGL_SAMPLE_FIT) {
      points.emplace_back();
      placeOf(source_, node).store(points.back().data());
      shares.push_back(shareOf(node));
    }
    if (node == last_) break;
  }
  if (points.size() > kMostPoints) return nullptr;
  const auto count = static_cast<int32_t>(points.size());
  return OwnedNurb(dnrbCurveCreateFromPointsAndSValues(
      std::min(order, count), count, reinterpret_cast<const double(*)[3]>(points.data()),
      shares.data()));
}

// Inserts new samples to test the curve with. They lie between the samples through which the curve
// passes exactly. False on failure.
bool Piece::addTests() {
  double before = 0;  // length of the step to this sample
  for (dglSampleNode* node = first_; node != last_;) {
    dglSampleNode* next = node->next;
    while (!(next->flags & DGL_SAMPLE_FIT)) next = next->next;
    const dglSampleNode* afterNext = next == last_ ? nullptr : next->next;
    while (afterNext && !(afterNext->flags & DGL_SAMPLE_FIT)) afterNext = afterNext->next;
    const double step = next->t - node->t, after = afterNext ? afterNext->t - next->t : 0;
    // When the samples are evenly spaced, the error is largest in the middle between two of them,
    // so one test is enough there.
    const auto isEven = [&](double other) { return std::fabs(other - step) < 0.1 * step; };
    const int tests = isEven(before) && isEven(after) ? 1 : 3;
    for (int i = 1; i <= tests && (i > 1 || node->next == next); i++) {
      const double t = node->t + i * step / (tests + 1);
      if (!dglSampleInsertInSpace(source_, next->prev, t)) return false;
    }
    before = step;
    node = next;
  }
  return true;
}

// Tests the fitted curve at a sample without searching the surface. The tangent plane at `place`, a
// point of the curve, shows where the surface is nearest to the sample. Returns true when the error
// is certainly small enough, and false when a search is needed.
bool Piece::estimate(const dmdVector& place, dglSampleNode* node) const {
  const double uv[2] = {place.x, place.y};
  double point[3], normal[3];
  if (dglSurfaceGetPoint(source_.to, uv, point)) return false;
  const dmdVector way = dmdVector(node->point) - point;
  const double distance = length(way) / dglFindTolerance(source_.tolerance, point);
  constexpr double kFlat = 10 * kBearable;  // further away, the surface's curvature matters
  if (!(distance <= kFlat)) return false;
  dmdVector along = way;
  if (distance > kAccepted) {
    if (dglSurfaceGetNormal(source_.to, uv, normal)) return false;
    along = way - dot(way, normal) * dmdVector(normal);
  }
  std::copy_n(uv, 2, node->uv);
  (along + point).store(node->targetPoint);
  return length(along) <= allowedError(node) * dglFindTolerance(source_.tolerance, point);
}

// Searches the surface for the point nearest to a sample. The search starts at `place`, the point
// that the fitted curve has there. If the curve swings out too far, the search starts between the
// neighbouring samples instead. False when there is no such point.
bool Piece::locate(const dmdVector& place, dglSampleNode* node) const {
  double guess[2] = {place.x, place.y};
  if (!(errorOf(source_, place, node->point) <= kBearable)) {
    const dglSampleNode *a = node->prev, *b = node->next;
    while (!b->result) b = b->next;
    const double share = (node->t - a->t) / (b->t - a->t);
    for (int i = 0; i < 2; i++) guess[i] = a->uv[i] + share * (b->uv[i] - a->uv[i]);
  }
  return dglSampleLocate(source_, node, guess);
}

// Returns the largest error that is accepted at a sample, in multiples of the tolerance. Where an
// edge lies beside the surface, its nearest point on the surface is known less exactly, so a part
// of the distance is added.
double Piece::allowedError(const dglSampleNode* node) const {
  constexpr double kOfGap = 0.05;
  const double gap = length(dmdVector(node->point) - node->targetPoint);
  return std::max(kAccepted, kOfGap * gap / dglFindTolerance(source_.tolerance, node->targetPoint));
}

// Tests the new curve at those samples that it needn't pass through. Samples with too large an
// error are marked, so that the next fit passes through them. Next to a pole, where a whole side of
// the surface is one point, larger errors are accepted, as the new curve ends at the pole but the
// samples pass beside it. Returns the largest error, or -1 on failure.
double Piece::check(const dnrbCurve* curve) {
  constexpr int32_t kAtPole = DGL_FIND_U_UNDETERMINED | DGL_FIND_V_UNDETERMINED;
  double worst = 0;
  for (dglSampleNode* node = first_->next; node != last_; node = node->next) {
    if (node->flags & DGL_SAMPLE_FIT) continue;
    double place[3];
    dnrbCurveGetPoint(curve, shareOf(node), place);
    if (!node->result) {
      if (estimate(place, node)) continue;
      if (!locate(place, node)) return -1;
    }
    const double error = errorOf(source_, place, node->targetPoint);
    if (node->result & kAtPole && error <= kBearable) continue;
    if (error <= allowedError(node)) continue;
    node->flags |= DGL_SAMPLE_FIT;
    worst = std::max(worst, error);
  }
  return worst;
}

OwnedNurb Piece::fit() {
  constexpr int kMaxRounds = 24;  // each round can halve a step
  constexpr int kMostIdle = 4;
  constexpr double kProgress = 0.8;
  if (first_->t == last_->t) {  // the whole piece runs along a pole
    double start[3], end[3];
    placeOf(source_, first_).store(start);
    placeOf(source_, last_).store(end);
    return OwnedNurb(dnrbCurveCreateLine(start, end));
  }
  OwnedNurb best;
  double smallest = kBearable, latest = kInfinity;
  // Counts the rounds that hardly reduce the error. Each round halves the distance between samples.
  // That halves the error at a corner, and reduces that of a smooth curve much more. If the error
  // remains, the curve has a jump, which no fit can follow.
  int idle = 0;
  for (int round = 0; round < kMaxRounds && idle < kMostIdle; round++) {
    OwnedNurb curve = interpolate(4);
    if (!curve) break;
    if (!addTests()) return nullptr;
    const double error = check(curve.get());
    if (error < 0) return nullptr;
    if (error == 0) return curve;
    idle = error < kProgress * latest ? 0 : idle + 1;
    latest = std::min(latest, error);
    if (error < smallest) {
      smallest = error;
      best = std::move(curve);
    }
  }
  // No smooth curve came near enough to all samples. Try a polyline too, since its straight pieces
  // don't swing out between the samples.
  OwnedNurb polygon = interpolate(2);
  const double error = polygon && addTests() ? check(polygon.get()) : -1;
  return error >= 0 && error < smallest ? std::move(polygon) : std::move(best);
}

}  // namespace

dglCurve* dglSampleToLine(const dglSampleSource& source, const dglSampleNode* first) {
  const dglSampleNode* last = first;
  while (last->next) last = last->next;
  dmdVector way;
  if (!findStraightWay(source, first, last, &way)) return nullptr;
  double point[3], direction[3];
  placeOf(source, first).store(point);
  way.store(direction);
  return dglCurveCreateLine(point, direction);
}

dglCurve* dglSampleToNurb(const dglSampleSource& source, dglSampleNode* first) {
  // A piece that runs along a pole is a single point of the source curve, so its samples have the
  // same parameter. It gets this share of the new curve's parameters.
  constexpr double kPoleShare = 1e-3;
  const double *range = source.curve->range, span = range[1] - range[0];
  std::vector<OwnedNurb> pieces;
  std::vector<const dnrbCurve*> joined;
  while (first->next) {
    dglSampleNode* last = first->next;
    while (!(last->flags & DGL_SAMPLE_BREAK)) last = last->next;
    OwnedNurb piece = Piece(source, first, last).fit();
    if (!piece) return nullptr;
    const double length = last->t - first->t;
    dnrbKnotVectorNormalise(piece->knotVector, 0, length > 0 ? length : kPoleShare * span);
    joined.push_back(piece.get());
    pieces.push_back(std::move(piece));
    first = last;
  }
  dnrbCurve* nurb = dnrbCurveJoin(static_cast<int32_t>(joined.size()), joined.data());
  return nurb ? dglCurveCreateNurb(nurb) : nullptr;
}
