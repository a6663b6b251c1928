#include "geometry/dgl/tessellation/trim_joint.h"

#include <algorithm>
#include <tuple>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dmd/vector.h"

namespace {

constexpr int kMostEdges = 1000;  // at one corner; longer chains never end

// The start or end of an edge, in the direction in which its loop runs.
struct End {
  const dglEdge* edge;
  bool isStart;

  bool operator==(const End&) const = default;
};

bool hasCurve(const dglEdge* edge) { return edge->edge && edge->edge->curve; }

bool isPole(const dglEdge* edge) {
  return !hasCurve(edge) && edge->primaryPSCurve && edge->primaryPSCurve->flags & DGL_CURVE_POLE;
}

const dglEdge* edgeAfter(const dglEdge* edge) {
  return edge->next || !edge->loop ? edge->next : edge->loop->edges;
}

const dglEdge* edgeBefore(const dglEdge* edge) {
  const dglEdge* before = edge->loop ? edge->loop->edges : nullptr;
  while (before && edgeAfter(before) != edge) before = before->next;
  return before;
}

bool isShort(const dglEdge* edge, double chordHeight) {
  constexpr double kShort = 0.05;  // relative to the chord height; too short to be seen
  constexpr double kBridge = 1;    // for an edge that fills a gap and that no other face has
  constexpr int kSteps = 4;        // a closed curve may be long between its ends
  if (!hasCurve(edge) || chordHeight >= kNoLimit) return false;
  const bool isBridge = edge->edge->flags & DGL_MSCURVE_FROM_PS && !dglEdgeGetPartner(edge);
  const double most = (isBridge ? kBridge : kShort) * chordHeight;
  const dglCurve* curve = edge->edge->curve;
  const double start = curve->range[0], span = curve->range[1] - start;
  double first[3], point[3];
  if (dglCurveGetPoint(curve, start, first)) return false;
  for (int i = kSteps; i > 0; i--) {
    if (dglCurveGetPoint(curve, start + i * span / kSteps, point)) return false;
    if (length(dmdVector(point) - first) > most) return false;
  }
  return true;
}

// Whether a loop has at least three edges that aren't very short. The very short ones can then be
// treated as points, and the loop still surrounds an area.
bool hasLongEdges(const dglLoop* loop, double chordHeight) {
  int count = 0;
  for (const dglEdge* edge = loop ? loop->edges : nullptr; edge && count < 3; edge = edge->next) {
    count += hasCurve(edge) && !isShort(edge, chordHeight);
  }
  return count == 3;
}

// Returns the end of the neighbouring edge in the loop that touches `end`. Edges that are single
// points are skipped. The result has no edge when the neighbour has no curve in space.
End turn(const End& end, double chordHeight) {
  const dglEdge* edge = end.edge;
  do {
    edge = end.isStart ? edgeBefore(edge) : edgeAfter(edge);
  } while (edge && edge != end.edge && (isPole(edge) || dglTrimIsPoint(edge, chordHeight)));
  return {edge && hasCurve(edge) ? edge : nullptr, !end.isStart};
}

// Two faces meet at a curve, and each has an edge on it. Returns the end of the other face's edge
// that is at the same end of the curve as `end`. The result has no edge when there is no other
// face.
End passCurve(const End& end) {
  const dglEdge* partner = dglEdgeGetPartner(end.edge);
  // Callers go round a corner from edge to edge until they are back at the first one. A curve has
  // pointers to only two of the edges that use it, so from a third edge they would never come back.
  if (!partner || dglEdgeGetPartner(partner) != end.edge) return {nullptr, false};
  return {partner, end.isStart == (partner->edgeSense == end.edge->edgeSense)};
}

class JointFinder {
 public:
  // Adds the point in space at one end of an edge to the points that should coincide at the corner.
  // False when the curve has no point there.
  bool add(const End& end) {
    const dglCurve* curve = end.edge->edge->curve;
    double at[3];
    if (dglCurveGetPoint(curve, curve->range[end.isStart != (end.edge->edgeSense != 0)], at)) {
      return false;
    }
    const dmdVector point = at;
    if (isEmpty_) first_ = low_ = high_ = point;
    isEmpty_ = false;
    const auto key = [](const dmdVector& p) { return std::tuple(p.x, p.y, p.z); };
    if (key(point) < key(first_)) first_ = point;
    low_ = {std::min(low_.x, point.x), std::min(low_.y, point.y), std::min(low_.z, point.z)};
    high_ = {std::max(high_.x, point.x), std::max(high_.y, point.y), std::max(high_.z, point.z)};
    return true;
  }

  // Returns the point at which all edges meet. False when their ends are further apart than the
  // chord height (the largest error of the triangles), since they aren't meant to meet then.
  bool get(double chordHeight, double point[3]) const {
    if (isEmpty_ || length(high_ - low_) > chordHeight) return false;
    first_.store(point);
    return true;
  }

 private:
  bool isEmpty_ = true;
  dmdVector first_{0, 0, 0};  // the end with the smallest coordinates: every face gets the same
  dmdVector low_{0, 0, 0}, high_{0, 0, 0};
};

}  // namespace

bool dglTrimIsPoint(const dglEdge* edge, double chordHeight) {
  if (!isShort(edge, chordHeight) || !hasLongEdges(edge->loop, chordHeight)) return false;
  const dglEdge* partner = dglEdgeGetPartner(edge);
  return !partner || hasLongEdges(partner->loop, chordHeight);
}

bool dglTrimFindJoint(const dglEdge* edge, double chordHeight, double point[3]) {
  const End start = hasCurve(edge) && !dglTrimIsPoint(edge, chordHeight)
                        ? End{edge, true}
                        : turn({edge, true}, chordHeight);
  if (!start.edge) return false;
  JointFinder joint;
  // Several edges of different faces meet at a corner. Go round it from edge to edge until the
  // first edge is reached again. If some edge has no neighbour, that never happens; then go round
  // from the first edge in the other direction too.
  int left = kMostEdges;
  End end = start;
  do {
    if (!joint.add(end) || --left == 0) return false;
    end = passCurve(end);
    if (end.edge) end = turn(end, chordHeight);
  } while (end.edge && end != start);
  if (end != start) {
    for (end = turn(start, chordHeight); end.edge; end = turn(end, chordHeight)) {
      if (!joint.add(end) || --left == 0) return false;
      end = passCurve(end);
      if (!end.edge) break;
    }
  }
  return joint.get(chordHeight, point);
}
