#include "mesh/dot/stages/fan_cut.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "mesh/dot/stages/decimate.h"

namespace {

using Places = std::array<int32_t, 3>;

double turn(const dmdVector& a, const dmdVector& b) { return a.x * b.y - a.y * b.x; }

// The point at which an edge of the old surface, from the removed position to `outer`, crosses a
// new edge from a to b, as seen from above.
struct Crossing {
  double along;  // parameter on the old edge: 0 at the removed position, 1 at `outer`
  double gap;    // height of the old edge above the new one
};

bool findCrossing(const dmdVector& outer, const dmdVector& a, const dmdVector& b,
                  Crossing* crossing) {
  const double toA = turn(outer, a), toB = turn(outer, b);
  if (toA == toB) return false;
  const double s = toA / (toA - toB);
  if (!(s > 0 && s < 1)) return false;
  const dmdVector p = a + s * (b - a);
  const double along = (p.x * outer.x + p.y * outer.y) / (outer.x * outer.x + outer.y * outer.y);
  *crossing = {along, along * outer.z - p.z};
  return true;
}

// Compares the old and the new surface above the plane of the hole. Their distance is linear
// between the points at which an old edge crosses a new one. So it is greatest at such a point or
// at the removed position.
class Comparison {
 public:
  Comparison(const std::vector<dmdVector>& corners, const dotDecimateParameters& parameters)
      : corners_(corners), parameters_(parameters) {}

  bool isWithinTolerance(std::span<const Places> triangles) const {
    if (isFlat()) return true;
    if (corners_.size() > kLargest) return false;
    for (const Places& places : triangles) {
      if (!isNearCentre(places)) return false;
      for (int k = 0; k < 3; k++) {
        if (!isNearOldEdges(places[k], places[(k + 1) % 3])) return false;
      }
    }
    return true;
  }

 private:
  static constexpr size_t kLargest =
      256;  // greatest number of corners, since the comparison takes quadratic time

  bool isAllowed(double oldAboveNew) const {
    const double tolerance = oldAboveNew > 0 ? parameters_.above : parameters_.below;
    return tolerance < 0 || std::abs(oldAboveNew) <= tolerance;
  }

  // Whether the corners have nearly the same height above the plane of the hole. Then any surface
  // between them is within the tolerance, so nothing else has to be checked.
  bool isFlat() const {
    double low = 0, high = 0;
    for (const dmdVector& corner : corners_) {
      low = std::min(low, corner.z);
      high = std::max(high, corner.z);
    }
    return isAllowed(high - low) && isAllowed(low - high);
  }

  bool isNearCentre(const Places& places) const {
    double area = 0, sum = 0;
    for (int i = 0; i < 3; i++) {
      const double part = turn(corners_[places[(i + 1) % 3]], corners_[places[(i + 2) % 3]]);
      if (part < 0) return true;  // this triangle doesn't contain the centre
      area += part;
      sum += part * corners_[places[i]].z;
    }
    return !(area > 0) || isAllowed(-sum / area);
  }

  bool isNearOldEdges(int32_t from, int32_t to) const {
    // An edge between two successive corners of the hole's outline is also an edge of the old
    // surface, so it needn't be checked. Any other edge belongs to two new triangles, once in each
    // direction; it is enough to check one of them.
    if (from > to || to - from < 2) return true;
    for (size_t i = 0; i < corners_.size(); i++) {
      if (i == static_cast<size_t>(from) || i == static_cast<size_t>(to)) continue;
      Crossing crossing;
      if (!findCrossing(corners_[i], corners_[from], corners_[to], &crossing)) continue;
      const bool isOnEdge = crossing.along > 0 && crossing.along < 1;
      if (isOnEdge && !isAllowed(crossing.gap)) return false;
    }
    return true;
  }

  const std::vector<dmdVector>& corners_;
  const dotDecimateParameters& parameters_;
};

// Returns twice the area of a triangle projected onto the plane. Negative if the triangle is turned
// over.
double turn(const dmdVector& a, const dmdVector& b, const dmdVector& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Whether a triangle is tilted by more than 60 degrees against the plane or turned over. A thin
// triangle may be so within the tolerance, but it would be visible.
bool isSteep(const dmdVector& a, const dmdVector& b, const dmdVector& c) {
  const dmdVector normal = cross(b - a, c - a);
  return !(normal.z > 0 && 4 * normal.z * normal.z >= squaredLength(normal));
}

// Cuts ears off a small polygon, always the one with the best diagonal: a short diagonal close to
// the old surface. This gives thick triangles where the surface is curved like a sphere, and long
// ones along a cylinder, so that later steps can remove more triangles.
class EarCutter {
 public:
  static constexpr size_t kMost = 32;  // greatest number of corners

  EarCutter(const std::vector<dmdVector>& points, const dotDecimateParameters& parameters)
      : points_(points), parameters_(parameters), count_(static_cast<int>(points.size())) {
    std::iota(order_, order_ + count_, 0);
  }

  // Whether the polygon certainly doesn't intersect itself: it runs around the removed position in
  // one direction and, if the fan is open, lies to the left of the line from its last corner to the
  // first.
  bool isSimple(bool isClosed) const {
    const dmdVector centre = {0, 0, 0}, &first = points_.front(), &last = points_.back();
    for (int i = 1; i < count_; i++) {
      if (!(turn(centre, points_[i - 1], points_[i]) > 0)) return false;
      if (!isClosed && i < count_ - 1 && !(turn(last, first, points_[i]) > 0)) return false;
    }
    return !isClosed || turn(centre, last, first) > 0;
  }

  // Cuts off one ear after the other and adds their triangles. Returns false if no ear is found. It
  // may overlook one, since a corner is examined again only after a neighbour was cut off.
  bool run(std::vector<Places>* triangles) {
    for (int i = 0; i < count_; i++) diagonals_[i] = measure(i);
    while (count_ > 3) {
      const auto ear =
          static_cast<int>(std::min_element(diagonals_, diagonals_ + count_) - diagonals_);
      if (diagonals_[ear] == kNoEar) return false;
      triangles->push_back({order_[wrap(ear - 1)], order_[ear], order_[wrap(ear + 1)]});
      std::copy(order_ + ear + 1, order_ + count_, order_ + ear);
      std::copy(diagonals_ + ear + 1, diagonals_ + count_, diagonals_ + ear);
      count_--;
      for (int i : {wrap(ear - 1), wrap(ear)}) diagonals_[i] = measure(i);
    }
    triangles->push_back({order_[0], order_[1], order_[2]});
    return !isSteep(at(0), at(1), at(2));
  }

 private:
  static constexpr double kNoEar = std::numeric_limits<double>::infinity();

  int wrap(int i) const { return i < 0 ? i + count_ : i >= count_ ? i - count_ : i; }
  const dmdVector& at(int i) const { return points_[order_[wrap(i)]]; }

  // Rates the diagonal that would cut off a corner; lower is better. The result is the squared
  // length of the diagonal, multiplied by up to 17 for a distance from the old surface up to the
  // tolerance. kNoEar if the corner can't be cut off.
  double measure(int corner) const {
    const dmdVector &a = at(corner - 1), &b = at(corner), &c = at(corner + 1);
    if (isSteep(a, b, c)) return kNoEar;
    for (int i = 2; i < count_ - 1; i++) {
      const dmdVector& p = at(corner + i);
      if (turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0) return kNoEar;
    }
    const double square = (c.x - a.x) * (c.x - a.x) + (c.y - a.y) * (c.y - a.y);
    Crossing crossing;
    if (!findCrossing(b, a, c, &crossing)) return square;
    const double tolerance = crossing.gap > 0 ? parameters_.above : parameters_.below;
    const double error = tolerance > 0 ? crossing.gap / tolerance : 0;
    return square * (1 + 16 * error * error);
  }

  const std::vector<dmdVector>& points_;
  const dotDecimateParameters& parameters_;
  int count_;
  int32_t order_[kMost];     // indices of the corners that are left
  double diagonals_[kMost];  // result of measure() for each of them
};

}  // namespace

bool dotFanCutEars(const std::vector<dmdVector>& corners, bool isClosed,
                   const dotDecimateParameters& parameters, std::vector<Places>* triangles) {
  if (corners.size() > EarCutter::kMost) return false;
  EarCutter cutter(corners, parameters);
  return cutter.isSimple(isClosed) && cutter.run(triangles);
}

bool dotFanStaysNear(const std::vector<dmdVector>& corners, std::span<const Places> triangles,
                     const dotDecimateParameters& parameters) {
  return Comparison(corners, parameters).isWithinTolerance(triangles);
}
