/*
 * Picks the line where a closed surface is cut open and makes a loop begin there. Positions are in
 * periods, so adding a whole number leaves the place in space unchanged. The search tries corners
 * of the loops to be cut first, then the widest stretch the other loops leave free. Opening splits
 * an edge if need be, rotates the edge list and shifts the curves into one chain; edge indices
 * taken before it no longer hold.
 */
#include "geometry/dgl/loop_seam.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_split.h"
#include "geometry/dgl/loop.h"

static constexpr double kNear = 1e-5;

// ---- Where to cut

// How often the edges of a loop pass a line, ends on it counting half; twice that. Edges that run
// along the line make it unfit: -1.
static int CountCrossings(const dglLoopInfo& info, int direction, double x) {
  int count = 0;
  for (size_t i = 0; i < info.edges.size(); i++) {
    double low = info.starts[i][direction], high = info.ends[i][direction];
    if (low > high) std::swap(low, high);
    const double shift = std::ceil(x - kNear - high);  // the last place at which it can reach x
    low += shift;
    high += shift;
    if (low > x + kNear) continue;
    if (low >= x - kNear && high <= x + kNear) return -1;
    // A corner on the line gets 1 + 1 = 2 from the two edges that meet there, the same as one edge
    // passing straight through.
    count += low < x - kNear && high > x + kNear ? 2 : 1;
  }
  return count;
}

// Whether a line in the period of `x` passes the loop's extent.
static bool IsWithin(const dglLoopInfo& info, int direction, double x) {
  // Some whole number must lie between the two. For a box from 0.8 to 1.3, x = 0.1 gives 1 <= 1,
  // but x = 0.5 gives 1 <= 0.
  return std::ceil(info.box[direction] - x) <= std::floor(info.box[direction + 2] - x);
}

double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, const dglLoopInfo* a,
                                   const dglLoopInfo* b, int direction) {
  const auto isFit = [&](double x) {
    for (const dglLoopInfo& info : infos) {
      // Loops are compared by address, so `a` and `b` must point into `infos`.
      if (&info != a && &info != b) {
        if (IsWithin(info, direction, x)) return false;
      } else {
        const int count = CountCrossings(info, direction, x);
        // A count of 1 is a single edge going all the way round from the line: with x = 0.3, one
        // from 0.3 to 1.3 moves to -0.7 to 0.3 and only its end touches.
        if (count < 1 || count > 2) return false;
      }
    }
    return true;
  };
  // Corners at a neighbouring face are best, and those at the rim of a hole less so.
  uint8_t typeA, typeB;
  const dglLoopInfo* order[2] = {a, b};
  if (b && dglLoopInfoFindPartnerType(*b, &typeB) &&
      (!dglLoopInfoFindPartnerType(*a, &typeA) ||
       (typeA == DGL_LOOP_INNER && typeB != DGL_LOOP_INNER))) {
    std::swap(order[0], order[1]);
  }
  for (const dglLoopInfo* info : order) {
    for (size_t i = info ? info->edges.size() : 0; i-- > 0;) {
      for (const double x : {info->starts[i][direction], info->ends[i][direction]}) {
        if (isFit(x)) return x;
      }
    }
  }
  const double free = dglLoopInfoFindFreePosition(infos, a, b, direction, a->box[direction]);
  return std::isnan(free) ? a->box[direction] : free;
}

double dglLoopInfoFindFreePosition(const std::vector<dglLoopInfo>& infos, const dglLoopInfo* a,
                                   const dglLoopInfo* b, int direction, double low) {
  // The empty entry at the window's end lets the sweep measure the stretch after the last loop
  // too.
  std::vector<std::array<double, 2>> taken = {{low + 1, low + 1}};
  for (const dglLoopInfo& info : infos) {
    if (&info == a || &info == b) continue;
    const double shift = std::floor(info.box[direction] - low);
    const double start = info.box[direction] - shift, end = info.box[direction + 2] - shift;
    taken.push_back({start, end});
    // The part beyond the window covers its beginning: with `low` = 0, a box from 0.8 to 1.2 also
    // takes 0 to 0.2, so the result is 0.5.
    if (end > low + 1) taken.push_back({low, end - 1});
  }
  std::sort(taken.begin(), taken.end());
  double widest = 0, position = std::nan("");
  for (const auto& [start, end] : taken) {
    if (start - low > widest) {
      widest = start - low;
      position = 0.5 * (start + low);
    }
    low = std::max(low, end);
  }
  return position;
}

// ---- Cutting

// Where the edge, moved by `shift`, comes to `x` from below.
static double FindParameter(const dglLoopInfo& info, const dglEdge* edge, int direction, double x) {
  constexpr int kHalvings = 60;
  const dglCurve* curve = edge->primaryPSCurve;
  const double target = info.plane->toSurface(direction, x);
  double low = curve->range[0], high = curve->range[1];
  // Halving relies on the coordinate rising along the edge, with the target between its ends.
  for (int i = 0; i < kHalvings; i++) {
    const double middle = 0.5 * (low + high);
    double point[3];
    if (dglCurveGetPoint(curve, middle, point)) break;
    (point[direction] < target ? low : high) = middle;
  }
  return 0.5 * (low + high);
}

static void BeginWith(dglLoopInfo* info, dglEdge* first) {
  if (info->loop->edges == first) return;
  dglEdge* last = first;
  while (last->next) last = last->next;
  // Closes the list into a ring, which has no end until it is cut just before `first`.
  last->next = info->loop->edges;
  while (last->next != first) last = last->next;
  last->next = nullptr;
  info->loop->edges = first;
}

void dglLoopInfoOpenAtSeam(const dglFace* face, std::vector<dglLoopInfo>* infos, dglLoopInfo* info,
                           int direction, double x, double line) {
  const int across = 1 - direction;
  const size_t count = info->edges.size();
  size_t passing = count, behind = 0;
  double nearest = 0, firstStart = 0;
  for (size_t i = 0; i < count; i++) {
    const double start = info->starts[i][direction], end = info->ends[i][direction];
    const double shift = std::floor(x + kNear - start);
    const double distance =
        std::fabs(0.5 * (info->starts[i][across] + info->ends[i][across]) - line);
    if (end + shift > x + kNear) {
      if (passing < count && distance >= nearest) continue;
      passing = i;
      nearest = distance;
    } else if (i == 0 || start + shift < firstStart) {
      // Needed when the loop has a gap at `x`. Starts lie in the period up to `x`, so the lowest
      // belongs to the first edge after the gap.
      behind = i;
      firstStart = start + shift;
    }
  }
  dglEdge* first = info->edges[behind];
  if (passing < count) {
    first = info->edges[passing];
    const double start = info->starts[passing][direction];
    const double shift = std::floor(x + kNear - start);
    if (start + shift < x - kNear) {
      // The curve is still in its own period, so the target moves instead: for an edge from 1.8 to
      // 2.3 and x = 0.1, `shift` is -2 and the cut is at 2.1.
      dglEdgeSplit(face, first, FindParameter(*info, first, direction, x - shift));
      first = first->next;
    }
  }
  BeginWith(info, first);
  for (dglLoopInfo& changed : *infos) dglLoopInfoUpdate(&changed);
  double end = x;
  for (size_t i = 0; i < info->edges.size(); i++) {
    // Each edge goes to the period where its start is nearest to the previous end, the first one
    // nearest to `x`.
    dglLoopInfoShiftEdge(info, i, direction, std::round(end - info->starts[i][direction]));
    end = info->ends[i][direction];
  }
}
