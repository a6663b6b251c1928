#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_seam.h"

namespace {

// How often the edges of a loop pass a line, ends on it counting half; twice that. Edges that run
// along the line make it unfit: -1.
int countCrossings(const dglLoopInfo& info, int direction, double x) {
  int count = 0;
  for (size_t i = 0; i < info.edges.size(); i++) {
    double low = info.starts[i][direction], high = info.ends[i][direction];
    if (low > high) std::swap(low, high);
    const double shift = std::ceil(x - kLoopNear - high);  // the first place where it reaches x
    low += shift;
    high += shift;
    if (low > x + kLoopNear) continue;
    if (low >= x - kLoopNear && high <= x + kLoopNear) return -1;
    count += low < x - kLoopNear && high > x + kLoopNear ? 2 : 1;
  }
  return count;
}

// Whether the line, in any period, passes the loop's extent.
bool isWithin(const dglLoopInfo& info, int direction, double x) {
  return std::ceil(info.box[direction] - x) <= std::floor(info.box[direction + 2] - x);
}

// Corners at a neighbouring face are best, and those at the rim of a hole less so.
int rank(const dglLoopInfo& info) {
  uint8_t type;
  if (!dglLoopInfoFindPartnerType(info, &type)) return 2;
  return type == DGL_LOOP_INNER ? 1 : 0;
}

// The middle of the widest part of a period that is in none of the intervals, or NaN.
double findGap(std::vector<std::array<double, 2>> taken) {
  if (taken.empty()) return 0;
  const double low = taken[0][0];
  for (auto& [start, end] : taken) {
    const double shift = std::floor(start - low);
    start -= shift;
    end -= shift;
  }
  std::sort(taken.begin(), taken.end());
  taken.push_back({low + 1, low + 1});
  double widest = 0, position = std::numeric_limits<double>::quiet_NaN();
  double covered = low;  // also by what began in the period before
  for (const auto& interval : taken) covered = std::max(covered, interval[1] - 1);
  for (const auto& [start, end] : taken) {
    if (start - covered > widest) {
      widest = start - covered;
      position = 0.5 * (start + covered);
    }
    covered = std::max(covered, end);
  }
  return position;
}

}  // namespace

double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, int direction) {
  std::vector<const dglLoopInfo*> round;
  std::vector<std::array<double, 2>> others, corners;
  for (const dglLoopInfo& info : infos) {
    if (dglLoopInfoGoesRound(info, direction)) {
      round.push_back(&info);
    } else {
      others.push_back({info.box[direction], info.box[direction + 2]});
      for (const double end : others.back()) corners.push_back({end, end});
    }
    for (const dglLoopPlace& start : info.starts) {
      corners.push_back({start[direction], start[direction]});
    }
  }
  std::stable_sort(round.begin(), round.end(),
                   [](const dglLoopInfo* a, const dglLoopInfo* b) { return rank(*a) < rank(*b); });
  const auto isFit = [&](double x) {
    for (const dglLoopInfo& info : infos) {
      const bool isRound = std::find(round.begin(), round.end(), &info) != round.end();
      if (!isRound && isWithin(info, direction, x)) return false;
      if (!isRound) continue;
      const int count = countCrossings(info, direction, x);
      if (count < 1 || count > 2) return false;
    }
    return true;
  };
  for (const dglLoopInfo* info : round) {
    for (size_t i = info->edges.size(); i-- > 0;) {
      for (const double x : {info->starts[i][direction], info->ends[i][direction]}) {
        if (isFit(x)) return x;
      }
    }
  }
  const double free = findGap(others);
  return std::isnan(free) ? findGap(corners) : free;
}
