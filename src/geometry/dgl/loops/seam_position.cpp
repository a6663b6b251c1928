#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_seam.h"

namespace {

// The values that one parameter (u or v) takes along an edge. They may go beyond the values at the
// edge's ends.
using Course = std::vector<double>;

std::vector<Course> followEdges(const dglLoopInfo& info, int direction) {
  std::vector<Course> courses;
  for (size_t i = 0; i < info.edges.size(); i++) {
    Course& course = courses.emplace_back();
    const dglCurve* curve = info.edges[i]->primaryPSCurve;
    course.push_back(info.starts[i][direction]);
    const std::vector<double> parameters = dglCurveSampleParameters(curve);
    for (size_t k = 1; k + 1 < parameters.size(); k++) {
      double uv[3];
      if (dglCurveGetPoint(curve, parameters[k], uv)) continue;
      course.push_back((uv[direction] - info.plane->origin[direction]) /
                       info.plane->unit[direction]);
    }
    course.push_back(info.ends[i][direction]);
  }
  return courses;
}

// Returns twice the number of times that a loop's edges cross the line at which one parameter
// equals `x`, plus or minus whole periods. An edge that ends on the line counts half. Returns -1
// when an edge runs along the line: the surface can't be cut open there.
int countCrossings(const std::vector<Course>& courses, double x) {
  int count = 0;
  for (const Course& course : courses) {
    for (size_t i = 1; i < course.size(); i++) {
      double low = course[i - 1], high = course[i];
      if (low > high) std::swap(low, high);
      // On a closed surface, the same place repeats after each period. Move the edge by whole
      // periods to the first place where it reaches x.
      const double shift = std::ceil(x - kLoopNear - high);
      low += shift;
      high += shift;
      if (low > x + kLoopNear) continue;
      if (low >= x - kLoopNear && high <= x + kLoopNear) return -1;
      count += low < x - kLoopNear && high > x + kLoopNear ? 2 : 1;
    }
  }
  return count;
}

// Whether the line at which the parameter `direction` equals `x`, plus or minus whole periods,
// crosses or touches the box around the loop. If the surface were cut open there, the cut would
// probably cross the loop away from its corners.
bool isWithin(const dglLoopInfo& info, int direction, double x) {
  return std::ceil(info.box[direction] - kLoopNear - x) <=
         std::floor(info.box[direction + 2] + kLoopNear - x);
}

// Ranks the loops at whose corners a seam (the line along which a closed surface is cut open) may
// begin: 0 (best) for a loop with a neighbouring face, 1 for the rim of a hole in the neighbouring
// face, 2 for a loop without a neighbour.
int rank(const dglLoopInfo& info) {
  uint8_t type;
  if (!dglLoopInfoFindPartnerType(info, &type)) return 2;
  return type == DGL_LOOP_INNER ? 1 : 0;
}

// Returns the middle of the widest part of a period (the range of a closed parameter, from 0 to 1)
// that none of the intervals in `taken` covers, or NaN when there is none.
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
  double covered = low;  // also by intervals that began in the previous period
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
  std::vector<std::vector<Course>> courses;
  for (const dglLoopInfo* info : round) courses.push_back(followEdges(*info, direction));
  const auto isFit = [&](double x) {
    for (const dglLoopInfo& info : infos) {
      const bool isRound = std::find(round.begin(), round.end(), &info) != round.end();
      if (!isRound && isWithin(info, direction, x)) return false;
    }
    return std::all_of(courses.begin(), courses.end(), [x](const std::vector<Course>& loop) {
      const int count = countCrossings(loop, x);
      return count == 1 || count == 2;
    });
  };
  for (const dglLoopInfo* info : round) {
    for (size_t i = info->edges.size(); i-- > 0;) {
      for (const double x : {info->starts[i][direction], info->ends[i][direction]}) {
        if (isFit(x)) return x;
      }
    }
  }
  // Whether a seam at `x`, the line along which the surface is cut open, wouldn't run along any
  // edge.
  const auto isOff = [&](double x) {
    return std::all_of(courses.begin(), courses.end(), [x](const std::vector<Course>& loop) {
      return countCrossings(loop, x) >= 0;
    });
  };
  const double free = findGap(others);
  return !std::isnan(free) && isOff(free) ? free : findGap(corners);
}
