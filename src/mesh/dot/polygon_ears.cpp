// Cuts ears off a loop. An ear is a convex corner whose triangle with its two neighbours contains
// no reflex corner.
//
// The thickest ear is cut first, so that corners on an almost straight line, whose triangles are
// slivers, wait until they get a better neighbour. A convex corner whose triangle contains a reflex
// corner waits until this reflex corner is cut off or becomes convex. Reflex corners are stored in
// a tree of boxes, so one cut usually takes O(log n) time.

#include "mesh/dot/polygon_ears.h"

#include <algorithm>
#include <cmath>
#include <queue>

#include "mesh/dot/polygon.h"

namespace {

constexpr int kNone = -1;

bool samePoint(const double a[2], const double b[2]) { return a[0] == b[0] && a[1] == b[1]; }

// Points in a balanced tree of boxes. Each node counts the points below it that haven't been
// removed.
class PointTree {
 public:
  PointTree(const std::vector<dotPolygonCorner>& loop, std::vector<int> points)
      : loop_(loop), points_(std::move(points)), leafOf_(loop.size(), kNone) {
    size_t leaves = 1;
    while (leaves * kLeafSize < points_.size()) leaves *= 2;
    nodes_.resize(2 * leaves);
    if (!points_.empty()) build(1, 0, points_.size());
  }

  void remove(int point) {
    for (int node = leafOf_[point]; node > 0; node /= 2) nodes_[node].live--;
    leafOf_[point] = kNone;
  }
  bool contains(int point) const { return leafOf_[point] != kNone; }

  // Returns a point that lies in the triangle and for which `blocks` returns true, or kNone if
  // there is none.
  template <class Blocks>
  int find(const double* const triangle[3], Blocks blocks) const {
    return nodes_[1].live ? find(1, triangle, blocks) : kNone;
  }

 private:
  static constexpr size_t kLeafSize = 4;
  struct Node {
    double low[2], high[2];
    size_t begin, end;
    int live;
  };

  void build(size_t index, size_t begin, size_t end) {
    Node& node = nodes_[index];
    node = {{}, {}, begin, end, static_cast<int>(end - begin)};
    for (int axis = 0; axis < 2; axis++) {
      const auto at = [&](int i) { return loop_[i].point[axis]; };
      node.low[axis] = node.high[axis] = at(points_[begin]);
      for (size_t i = begin; i < end; i++) {
        node.low[axis] = std::min(node.low[axis], at(points_[i]));
        node.high[axis] = std::max(node.high[axis], at(points_[i]));
      }
    }
    if (isLeaf(index)) {
      for (size_t i = begin; i < end; i++) leafOf_[points_[i]] = static_cast<int>(index);
      return;
    }
    const int axis = node.high[0] - node.low[0] > node.high[1] - node.low[1] ? 0 : 1;
    const size_t middle = (begin + end) / 2;
    std::nth_element(points_.begin() + begin, points_.begin() + middle, points_.begin() + end,
                     [&](int a, int b) { return loop_[a].point[axis] < loop_[b].point[axis]; });
    build(2 * index, begin, middle);
    build(2 * index + 1, middle, end);
  }

  bool isLeaf(size_t index) const { return 2 * index >= nodes_.size(); }

  // Whether the whole box lies outside one side of a counter-clockwise triangle.
  static bool isOutside(const Node& node, const double* const triangle[3]) {
    for (int i = 0; i < 3; i++) {
      const double *a = triangle[i], *b = triangle[(i + 1) % 3];
      const double dx = b[0] - a[0], dy = b[1] - a[1];
      const double farthest[2] = {dy > 0 ? node.low[0] : node.high[0],
                                  dx > 0 ? node.high[1] : node.low[1]};
      if (dotOrient2d(a, b, farthest) == DOT_RIGHT) return true;
    }
    return false;
  }

  template <class Blocks>
  int find(size_t index, const double* const triangle[3], Blocks blocks) const {
    const Node& node = nodes_[index];
    if (!node.live || isOutside(node, triangle)) return kNone;
    if (!isLeaf(index)) {
      const int found = find(2 * index, triangle, blocks);
      return found != kNone ? found : find(2 * index + 1, triangle, blocks);
    }
    for (size_t i = node.begin; i < node.end; i++) {
      if (contains(points_[i]) && blocks(points_[i])) return points_[i];
    }
    return kNone;
  }

  const std::vector<dotPolygonCorner>& loop_;
  std::vector<int> points_;
  std::vector<int> leafOf_;
  std::vector<Node> nodes_;  // the children of node i are 2i and 2i + 1
};

class EarCutter {
 public:
  explicit EarCutter(const std::vector<dotPolygonCorner>& loop)
      : loop_(loop), corners_(loop.size()), left_(loop.size()), reflex_(loop, linkAndFindReflex()) {
    for (size_t i = 0; i < loop_.size(); i++) consider(static_cast<int>(i));
  }

  bool run(size_t rest, bool tolerant, const dotPolygonEmit& emit) {
    while (left_ > rest) {
      const int ear = nextEar();
      if (ear != kNone) {
        const Corner& corner = corners_[ear];
        if (!emit(loop_[corner.previous], loop_[ear], loop_[corner.next])) return false;
        remove(ear);
      } else {
        if (!tolerant) return false;
        remove(first_);
      }
    }
    return true;
  }

  std::vector<dotPolygonCorner> rest() const {
    std::vector<dotPolygonCorner> result;
    for (int i = first_; result.size() < left_; i = corners_[i].next) result.push_back(loop_[i]);
    return result;
  }

 private:
  struct Corner {
    int previous, next;
    int waiting = kNone;  // first index in waits_ of the list of ears that this corner blocks
    int version = 0;      // counts how often its neighbours have changed
    int cuts = 0;         // number of ears cut off next to this corner
  };
  struct Ear {
    double value;
    int corner;
    int version;
    bool operator<(const Ear& other) const { return value < other.value; }
  };
  struct Wait {
    Ear ear;
    int next;
  };

  const double* at(int corner) const { return loop_[corner].point; }
  int turn(int i) const {
    return dotOrient2d(at(corners_[i].previous), at(i), at(corners_[i].next));
  }

  std::vector<int> linkAndFindReflex() {
    const int count = static_cast<int>(loop_.size());
    for (int i = 0; i < count; i++) {
      corners_[i].previous = (i + count - 1) % count;
      corners_[i].next = (i + 1) % count;
    }
    std::vector<int> reflex;
    for (int i = 0; i < count; i++) {
      if (turn(i) != DOT_LEFT) reflex.push_back(i);
    }
    return reflex;
  }

  // Adds a corner to the queue of ears if it is convex. The thicker the triangle that would be cut
  // off, the earlier it comes.
  void consider(int i) {
    corners_[i].version++;
    if (turn(i) != DOT_LEFT) return;
    const double *a = at(corners_[i].previous), *b = at(i), *c = at(corners_[i].next);
    const double u[2] = {b[0] - a[0], b[1] - a[1]}, v[2] = {c[0] - b[0], c[1] - b[1]};
    const double w[2] = {a[0] - c[0], a[1] - c[1]};
    const double longest =
        std::max({std::hypot(u[0], u[1]), std::hypot(v[0], v[1]), std::hypot(w[0], w[1])});
    const double thickness = (u[0] * v[1] - u[1] * v[0]) / longest;
    // Corners come later the more triangles have been cut off beside them. This gives strips across
    // the loop instead of one large fan.
    const int cuts = corners_[corners_[i].previous].cuts + corners_[corners_[i].next].cuts;
    ears_.push({thickness / (8 + cuts), i, corners_[i].version});
  }

  int nextEar() {
    while (!ears_.empty()) {
      const Ear ear = ears_.top();
      ears_.pop();
      if (ear.version != corners_[ear.corner].version) continue;
      const int blocker = findBlocker(ear.corner);
      if (blocker == kNone) return ear.corner;
      waits_.push_back({ear, corners_[blocker].waiting});
      corners_[blocker].waiting = static_cast<int>(waits_.size()) - 1;
    }
    return kNone;
  }

  int findBlocker(int i) const {
    const double* triangle[3] = {at(corners_[i].previous), at(i), at(corners_[i].next)};
    return reflex_.find(triangle, [&](int other) {
      const double* p = at(other);
      return dotOrient2d(triangle[0], triangle[1], p) == DOT_LEFT &&
             dotOrient2d(triangle[1], triangle[2], p) == DOT_LEFT &&
             dotOrient2d(triangle[2], triangle[0], p) != DOT_RIGHT && !samePoint(p, triangle[0]) &&
             !samePoint(p, triangle[2]);
    });
  }

  void remove(int i) {
    const Corner corner = corners_[i];
    corners_[corner.previous].next = corner.next;
    corners_[corner.next].previous = corner.previous;
    corners_[i].version++;
    left_--;
    if (first_ == i) first_ = corner.next;
    release(i);
    corners_[corner.previous].cuts++;
    corners_[corner.next].cuts++;
    for (int neighbour : {corner.previous, corner.next}) {
      if (turn(neighbour) == DOT_LEFT) release(neighbour);
      consider(neighbour);
    }
  }

  // While a reflex corner lies in the triangle of an ear, the ear can't be cut off and waits for
  // that corner. This function is called when a reflex corner was cut off or has become convex. It
  // removes the corner from the tree of reflex corners, and queues the ears that waited for it.
  void release(int i) {
    if (reflex_.contains(i)) reflex_.remove(i);
    for (int wait = corners_[i].waiting; wait != kNone; wait = waits_[wait].next) {
      ears_.push(waits_[wait].ear);
    }
    corners_[i].waiting = kNone;
  }

  const std::vector<dotPolygonCorner>& loop_;
  std::vector<Corner> corners_;
  size_t left_;
  int first_ = 0;
  PointTree reflex_;
  std::priority_queue<Ear> ears_;
  std::vector<Wait> waits_;
};

}  // namespace

bool dotPolygonCutEars(std::vector<dotPolygonCorner>* loop, size_t rest, bool tolerant,
                       const dotPolygonEmit& emit) {
  EarCutter cutter(*loop);
  if (!cutter.run(rest, tolerant, emit)) return false;
  *loop = cutter.rest();
  return true;
}
