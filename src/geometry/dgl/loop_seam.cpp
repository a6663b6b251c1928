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
    count += low < x - kNear && high > x + kNear ? 2 : 1;
  }
  return count;
}
