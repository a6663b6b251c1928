#include "geometry/dnrb/polyline.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <functional>
#include <queue>
#include <vector>

#include "foundation/dpg/memory.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_edit.h"

namespace {

// Repeatedly removes the point that is nearest to the straight line between its neighbours. The
// errors that each removal causes at points removed earlier are added up, so the remaining polyline
// stays within the tolerance of all points.
class Thinning {
 public:
  Thinning(int32_t count, const double (*points)[3], int32_t stride, uint32_t* flags,
           double tolerance)
      : count_(count),
        stride_(stride),
        points_(points),
        flags_(flags),
        tolerance_(tolerance),
        nodes_(count) {
    double total = 0;
    for (int32_t i = 0; i < count; i++) {
      if (i > 0) total += length(point(i) - point(i - 1));
      nodes_[i] = {total, 0, 0, i - 1, i + 1};
    }
    for (Node& node : nodes_) node.t /= total > 0 ? total : 1;
    nodes_[count - 1].t = 1;
  }

  void run(double maxAngle, double maxLength);

 private:
  struct Node {
    double t;      // relative position on the polyline, 0 to 1
    double cost;   // distance from the chord between the neighbours; negative when decided
    double error;  // sum of the errors that removals have caused here
    int32_t previous;
    int32_t next;
  };
  struct Entry {
    double cost;
    int32_t index;
    bool operator>(const Entry& other) const {
      return cost != other.cost ? cost > other.cost : index > other.index;
    }
  };

  dmdVector point(int32_t i) const { return points_[static_cast<ptrdiff_t>(i) * stride_]; }

  void price(int32_t i);
  bool turnsOrStretches(int32_t i, double cosine, double maxLength) const;
  bool remove(int32_t i);

  int32_t count_;
  int32_t stride_;
  const double (*points_)[3];
  uint32_t* flags_;
  double tolerance_;
  std::vector<Node> nodes_;
  // The points in the order in which they should be removed. An entry is out of date, and ignored,
  // when the cost of removing its point has changed since.
  std::priority_queue<Entry, std::vector<Entry>, std::greater<Entry>> queue_;
};

void Thinning::price(int32_t i) {
  Node& node = nodes_[i];
  if (i == 0 || i == count_ - 1 || flags_[i] == DNRB_POINT_FIXED || node.cost < 0) return;
  const Node& a = nodes_[node.previous];
  const Node& b = nodes_[node.next];
  const double share = b.t == a.t ? 0 : (node.t - a.t) / (b.t - a.t);
  const dmdVector onChord = (1 - share) * point(node.previous) + share * point(node.next);
  node.cost = length(point(i) - onChord);
  if (node.cost <= tolerance_) queue_.push({node.cost, i});
}

bool Thinning::turnsOrStretches(int32_t i, double cosine, double maxLength) const {
  const dmdVector a = point(nodes_[i].previous);
  const dmdVector b = point(nodes_[i].next);
  if (maxLength > 0 && length(b - a) > maxLength) return true;
  const dmdVector u = point(i) - a;
  const dmdVector v = b - point(i);
  return cosine * length(u) * length(v) > dot(u, v);
}

// Removes point `i` from the polyline, which then runs straight from the point before it to the
// next one. This moves the polyline away from point `i` and, by less, from points nearby that were
// removed earlier. Returns false, and removes nothing, when a point would be further away than the
// tolerance.
bool Thinning::remove(int32_t i) {
  const Node& node = nodes_[i];
  const double cost = node.cost;
  const int32_t a = node.previous;
  const int32_t b = node.next;
  if (cost > 0) {
    const auto errorAt = [&](int32_t j) {
      const double t = nodes_[j].t;
      const int32_t end = j <= i ? a : b;
      const double whole = node.t - nodes_[end].t;
      return whole == 0 ? 0 : cost * (t - nodes_[end].t) / whole;
    };
    for (int32_t j = a + 1; j < b; j++) {
      if (errorAt(j) + nodes_[j].error > tolerance_) return false;
    }
    for (int32_t j = a + 1; j < b; j++) nodes_[j].error += errorAt(j);
  }
  flags_[i] = DNRB_POINT_REMOVED;
  nodes_[a].next = b;
  nodes_[b].previous = a;
  return true;
}

void Thinning::run(double maxAngle, double maxLength) {
  const double cosine = maxAngle > 0 ? std::cos(maxAngle) : -2;
  for (int32_t i = 1; i < count_ - 1; i++) price(i);
  while (!queue_.empty()) {
    const auto [cost, i] = queue_.top();
    queue_.pop();
    Node& node = nodes_[i];
    if (cost != node.cost) continue;
    const bool removed = !turnsOrStretches(i, cosine, maxLength) && remove(i);
    node.cost = -1;
    if (!removed) continue;
    price(node.previous);
    price(node.next);
  }
}

}  // namespace

void dnrbPolylineThin(int32_t count, const double (*points)[3], uint32_t* flags, double tolerance,
                      double maxAngle, double maxLength, int32_t stride) {
  for (int32_t i = 0; i < count; i++) {
    if (flags[i] != DNRB_POINT_FIXED) flags[i] = 0;
  }
  if (count < 3) return;
  Thinning(count, points, std::max(stride, 1), flags, tolerance).run(maxAngle, maxLength);
}

void dnrbCurveGetPolygonLengths(int32_t count, const double (*controlPoints)[4], double* lengths) {
  double total = 0;
  for (int32_t i = 1; i < count; i++) {
    total += length(dnrbCartesian(controlPoints[i]) - dnrbCartesian(controlPoints[i - 1]));
    lengths[i] += total;
  }
}

void dnrbKnotVectorSampleParameters(uint32_t order, int32_t knotCount, const double* knots,
                                    const double* lengths, uint32_t* count, double* parameters) {
  const int32_t degree = static_cast<int32_t>(order) - 1;
  double* next = parameters;
  *next++ = knots[degree];
  for (int32_t i = degree; i < knotCount - degree - 1; i++) {
    if (knots[i] == knots[i + 1]) continue;
    const double start = lengths[i - degree];
    const double whole = lengths[i] - start;
    for (int32_t s = 1; s < degree; s++) {
      // When control points coincide, their distances give no spacing for the parameters, so these
      // are evenly spaced.
      const double share =
          whole > 0 ? (lengths[i - degree + s] - start) / whole : static_cast<double>(s) / degree;
      *next++ = knots[i] + share * (knots[i + 1] - knots[i]);
    }
    *next++ = knots[i + 1];
  }
  *count = static_cast<uint32_t>(next - parameters);
  assert(next - parameters <= (knotCount - 2 * degree - 1) * degree + 1);
}

void dnrbSampleMarkBreakpoints(uint32_t order, int32_t knotCount, const double* knots,
                               uint32_t sampleCount, const double* parameters, uint32_t* flags) {
  const double* end = parameters + sampleCount;
  const double* from = parameters;
  dnrbForEachBreakpoint(order, knotCount, knots, [&](double knot) {
    const double* sample = std::find(from, end, knot);
    if (sample == end) return;
    flags[sample - parameters] = DNRB_POINT_FIXED;
    from = sample + 1;
  });
}

void dnrbCurveGetSampleParameters(const dnrbCurve* curve, double tolerance, uint32_t* count,
                                  double** parameters) {
  const dnrbKnotVector* vector = curve->knotVector;
  const dnrbControlPolygon* polygon = curve->polygon;
  const auto order = static_cast<int32_t>(vector->order);
  std::vector<double> lengths(polygon->controlPointCount);
  dnrbCurveGetPolygonLengths(polygon->controlPointCount, polygon->controlPoints, lengths.data());
  const int32_t room = (polygon->controlPointCount - order + 1) * (order - 1) + 1;
  *parameters = static_cast<double*>(dpgMalloc(sizeof(double) * room));
  dnrbKnotVectorSampleParameters(vector->order, vector->knotCount, vector->knots, lengths.data(),
                                 count, *parameters);

  std::vector<double> points(3 * *count);
  std::vector<uint32_t> flags(*count);
  auto* samples = reinterpret_cast<double(*)[3]>(points.data());
  for (uint32_t i = 0; i < *count; i++) dnrbCurveGetPoint(curve, (*parameters)[i], samples[i]);
  dnrbSampleMarkBreakpoints(vector->order, vector->knotCount, vector->knots, *count, *parameters,
                            flags.data());
  dnrbPolylineThin(static_cast<int32_t>(*count), samples, flags.data(), tolerance, -1, -1, 1);
  uint32_t kept = 0;
  for (uint32_t i = 0; i < *count; i++) {
    if (flags[i] != DNRB_POINT_REMOVED) (*parameters)[kept++] = (*parameters)[i];
  }
  *count = kept;
}
