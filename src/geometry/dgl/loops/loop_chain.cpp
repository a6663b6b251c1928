// Connects the edges of one loop in the parameter plane: reverses them and moves them by whole
// periods until each starts where the previous one ends.
//
// At a pole they needn't meet. All parameters there are the same point in space, so the loop may
// jump from one place to another.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dmd/vector.h"

namespace {

// Largest distance in the parameter plane between two edge ends that are the same point in space,
// as a share of the surface's period (the length of a closed parameter range).
constexpr double kSame = 1e-4;

// ---- Senses

// The start or end of an edge in the parameter plane.
struct End {
  dglLoopPlace place;
  bool isPole[2];  // this coordinate has no meaning, as the end is at a pole
};

double squaredGap(const dglLoopPlane& plane, const End& a, const End& b) {
  double sum = 0;
  for (int i = 0; i < 2; i++) {
    if (a.isPole[i] && b.isPole[i]) continue;
    double gap = b.place[i] - a.place[i];
    if (plane.closed[i]) gap -= std::round(gap);
    sum += gap * gap;
  }
  return sum;
}

void turnEdge(dglLoopInfo* info, size_t i) {
  dglEdge* edge = info->edges[i];
  dglCurveFlipSense(edge->primaryPSCurve);
  edge->edgeSense = !edge->edgeSense;
  std::swap(info->starts[i], info->ends[i]);
}

// Chooses which edges of a loop to reverse, so that the sum of the gaps between the edges becomes
// as small as possible. Where that makes no difference, an edge keeps its direction: a loop of two
// edges could always run either way.
//
// `gap(i, turned, next, nextTurned)` returns the squared gap from edge `i` to edge `next`, if they
// are reversed or not. An edge is only reversed if that reduces the sum by more than `turning`, the
// square of a negligible gap.
template <class Gap>
std::vector<bool> chooseTurned(size_t count, double turning, Gap gap) {
  constexpr double kNever = std::numeric_limits<double>::infinity();
  // before[i][turned] tells how edge i - 1 must run to give the smallest gaps, if edge i keeps its
  // direction (`turned` false) or is reversed (true). The value is true when edge i - 1 must be
  // reversed.
  std::vector<std::array<bool, 2>> before(count);
  std::vector<bool> best(count);
  double least = kNever;
  for (const bool first : {false, true}) {
    std::array<double, 2> costs = {kNever, kNever};
    costs[first] = first * turning;
    for (size_t i = 1; i < count; i++) {
      std::array<double, 2> next;
      for (const bool turned : {false, true}) {
        const double along = costs[0] + gap(i - 1, false, i, turned);
        const double against = costs[1] + gap(i - 1, true, i, turned);
        before[i][turned] = against < along;
        next[turned] = std::min(along, against) + turned * turning;
      }
      costs = next;
    }
    for (const bool last : {false, true}) {
      const double cost = costs[last] + gap(count - 1, last, 0, first);
      if (!(cost < least)) continue;
      least = cost;
      best[count - 1] = last;
      for (size_t i = count - 1; i > 0; i--) best[i - 1] = before[i][best[i]];
    }
  }
  return best;
}

}  // namespace

void dglLoopOrientInSpace(dglLoop* loop, double tolerance) {
  std::vector<dglEdge*> edges;
  std::vector<std::array<dmdVector, 2>> ends;  // start and end as given
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
    const dglCurve* curve = edge->edge ? edge->edge->curve : nullptr;
    double start[3], end[3];
    if (!curve || edge->primaryPSCurve || dglCurveGetPoint(curve, curve->range[0], start) ||
        dglCurveGetPoint(curve, curve->range[1], end)) {
      return;
    }
    if (!edge->edgeSense) std::swap(start, end);
    edges.push_back(edge);
    ends.push_back({dmdVector(start), dmdVector(end)});
  }
  if (edges.empty()) return;
  const std::vector<bool> isTurned =
      chooseTurned(edges.size(), tolerance * tolerance,
                   [&](size_t i, bool turned, size_t next, bool nextTurned) {
                     return squaredLength(ends[next][nextTurned] - ends[i][!turned]);
                   });
  for (size_t i = 0; i < edges.size(); i++) edges[i]->edgeSense ^= isTurned[i];
}

void dglLoopInfoOrient(dglLoopInfo* info) {
  const dglLoopPlane& plane = *info->plane;
  const size_t count = info->edges.size();
  std::vector<std::array<End, 2>> ends(count);  // start and end as given
  for (size_t i = 0; i < count; i++) {
    const dglLoopPlace *a = &info->starts[i], *b = &info->ends[i];
    ends[i] = {End{*a, {plane.isPole(0, *a), plane.isPole(1, *a)}},
               End{*b, {plane.isPole(0, *b), plane.isPole(1, *b)}}};
  }
  const std::vector<bool> isTurned =
      chooseTurned(count, kSame * kSame, [&](size_t i, bool turned, size_t next, bool nextTurned) {
        return squaredGap(plane, ends[i][!turned], ends[next][nextTurned]);
      });
  for (size_t i = 0; i < count; i++) {
    if (isTurned[i]) turnEdge(info, i);
  }
}

// ---- Periods

namespace {

// Whether the whole edge is one point in space.
bool isPointLike(const dglEdge* edge) {
  const dglCurve* curve = edge->edge ? edge->edge->curve : nullptr;
  return !curve || curve->flags & DGL_CURVE_POINT;
}

// Whether the edges number `from` and `to`, which follow each other, meet at a pole in u
// (`direction` 0) or v (1), where all values of this parameter are one point in space, so that the
// loop may jump from one place to another.
bool isJump(const dglLoopInfo& info, size_t from, size_t to, int direction) {
  for (const size_t i : {from, to}) {  // an edge along the pole already makes the jump
    if (isPointLike(info.edges[i]) &&
        std::fabs(info.ends[i][direction] - info.starts[i][direction]) > kSame) {
      return false;
    }
  }
  return info.plane->isPole(direction, info.ends[from]) &&
         info.plane->isPole(direction, info.starts[to]);
}

// At a pole, all values of u (`direction` 0) or v (1) are one point in space, so a loop may jump
// there from one value to another. Returns the signed length of its jump between two edges, with 1
// for a whole period: more than 0 and at most 1, towards the side that leaves the face between the
// two edges.
double findJump(const dglLoopInfo& info, size_t from, size_t to, int direction) {
  const int across = 1 - direction;
  const bool isUpper = info.ends[from][across] > info.starts[from][across];
  const double sign = isUpper == info.plane->isBelow(direction) ? 1 : -1;
  const double jump = sign * (info.starts[to][direction] - info.ends[from][direction]);
  return sign * (jump - std::ceil(jump - kSame) + 1);
}

void moveEdges(dglLoopInfo* info) {
  const size_t count = info->edges.size();
  const bool* closed = info->plane->closed;
  // At a pole, where a whole line of the parameter plane is one point in space, a loop may jump
  // along that line. If the loop has such a jump, start with the edge after it: the length of the
  // jump follows from all other edges.
  size_t first = 0;
  for (size_t i = 0; i < count && (closed[0] || closed[1]); i++) {
    const size_t next = (i + 1) % count;
    if (isPointLike(info->edges[next])) continue;
    if (isJump(*info, i, next, 0) || isJump(*info, i, next, 1)) first = next;
  }
  size_t last = first;  // the last edge that isn't a single point
  for (size_t step = 1; step < count; step++) {
    const size_t i = (first + step) % count, previous = (i + count - 1) % count;
    const bool isPoint = isPointLike(info->edges[i]);
    for (int direction = 0; direction < 2; direction++) {
      if (!closed[direction]) continue;
      double end = info->ends[previous][direction];
      if (!isPoint && isJump(*info, previous, i, direction)) {
        end = info->ends[last][direction] + findJump(*info, last, i, direction);
      }
      dglLoopInfoShiftEdge(info, i, direction, std::round(end - info->starts[i][direction]));
    }
    if (!isPoint) last = i;
  }
  dglLoopInfoCompute(info);
}

// Reverses an edge when the loop seems to go round the surface twice, which no loop does. An edge
// that goes round once ends where it starts, so its ends don't show its direction. Returns whether
// an edge was reversed.
bool turnSecondRound(dglLoopInfo* info) {
  for (int direction = 0; direction < 2; direction++) {
    const double gap = info->maxGap[direction];
    if (std::fabs(gap) < 1.5) continue;  // about one period, not two
    for (size_t i = info->edges.size(); i-- > 0;) {
      const double way = info->ends[i][direction] - info->starts[i][direction];
      if (std::fabs(way + std::copysign(1, gap)) > kSame) continue;
      turnEdge(info, i);
      return true;
    }
  }
  return false;
}

}  // namespace

void dglLoopInfoChainPSCurves(dglLoopInfo* info) {
  moveEdges(info);
  if (turnSecondRound(info)) moveEdges(info);
}
