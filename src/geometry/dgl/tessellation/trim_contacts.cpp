// A line sweeps over the polygons from left to right (Shamos and Hoey). As long as no sides meet,
// the sides that the line crosses keep their order, so each is compared only with its neighbours.

#include "geometry/dgl/tessellation/trim_contacts.h"

#include <algorithm>
#include <set>

#include "geometry/dgl/tessellation/trim.h"

namespace {

bool isBefore(const dglPlace& a, const dglPlace& b) {
  return a[0] != b[0] ? a[0] < b[0] : a[1] < b[1];
}

struct Side {
  dglPlace left, right;
};

// Whether two sides meet anywhere except in one common end.
bool sidesMeet(const Side& a, const Side& b) {
  const auto overlap = [](const dglPlace& common, const dglPlace& x, const dglPlace& y) {
    return dglTurn(common, x, y) == 0 && dglDot(x - common, y - common) > 0;
  };
  if (a.left == b.left) return overlap(a.left, a.right, b.right);
  if (a.right == b.right) return overlap(a.right, a.left, b.left);
  if (a.left == b.right || a.right == b.left) return false;
  if (isBefore(a.right, b.left) || isBefore(b.right, a.left)) return false;
  const auto passes = [](const Side& line, const Side& side) {
    return dglSign(dglTurn(line.left, line.right, side.left)) *
               dglSign(dglTurn(line.left, line.right, side.right)) <=
           0;
  };
  return passes(a, b) && passes(b, a);
}

class Sweep {
 public:
  explicit Sweep(const std::vector<dglTrimPolygon>& polygons) : active_(Below{&sides_}) {
    for (const dglTrimPolygon& polygon : polygons) {
      const std::vector<dglPlace>& points = polygon.points;
      const auto first = static_cast<int32_t>(sides_.size());
      const auto count = static_cast<int32_t>(points.size());
      for (int32_t i = 0; i < count; i++) {
        const dglPlace &a = points[i], &b = points[i + 1 < count ? i + 1 : 0];
        sides_.push_back(isBefore(a, b) ? Side{a, b} : Side{b, a});
        corners_.push_back({a, {first + (i > 0 ? i : count) - 1, first + i}});
      }
    }
    std::sort(corners_.begin(), corners_.end(),
              [](const Corner& a, const Corner& b) { return isBefore(a.place, b.place); });
    places_.resize(sides_.size());
  }

  bool findsContact() {
    for (size_t i = 0; i < corners_.size(); i++) {
      if (i > 0 && corners_[i].place == corners_[i - 1].place) return true;
      if (pass(corners_[i])) return true;
    }
    return false;
  }

 private:
  struct Corner {
    dglPlace place;
    int32_t sides[2];
  };
  struct Below {
    const std::vector<Side>* sides;

    bool operator()(int32_t a, int32_t b) const {
      const Side &x = (*sides)[a], &y = (*sides)[b];
      if (isBefore(y.left, x.left)) return dglTurn(y.left, y.right, x.left) < 0;
      const dglWide turn = dglTurn(x.left, x.right, y.left);
      return turn != 0 ? turn > 0 : dglTurn(x.left, x.right, y.right) > 0;
    }
  };
  using Order = std::set<int32_t, Below>;

  bool meet(Order::iterator a, Order::iterator b) const {
    return sidesMeet(sides_[*a], sides_[*b]);
  }
  bool meetsNeighbour(Order::iterator side) const {
    const auto next = std::next(side);
    return (side != active_.begin() && meet(std::prev(side), side)) ||
           (next != active_.end() && meet(side, next));
  }

  // Moves the sweep line to the next corner, where two sides begin or end. Returns true when sides
  // touch or cross there.
  bool pass(const Corner& corner) {
    const auto [a, b] = corner.sides;
    const bool endsA = sides_[a].right == corner.place, endsB = sides_[b].right == corner.place;
    if (endsA != endsB) {
      // A line sweeps over the polygons, and `active_` lists the sides that it crosses at the
      // moment, from the lowest to the highest. Here one side ends where another one begins. So the
      // new side takes the place of the old one in the list.
      const int32_t ended = endsA ? a : b, begun = endsA ? b : a;
      const auto hint = active_.erase(places_[ended]);
      places_[begun] = active_.insert(hint, begun);
      return meetsNeighbour(places_[begun]);
    }
    if (endsA) {
      active_.erase(places_[a]);
      const auto above = active_.erase(places_[b]);
      return above != active_.begin() && above != active_.end() && meet(std::prev(above), above);
    }
    for (const int32_t side : {a, b}) {
      const auto [place, isNew] = active_.insert(side);
      if (!isNew) return true;
      places_[side] = place;
    }
    return meetsNeighbour(places_[a]) || meetsNeighbour(places_[b]);
  }

  std::vector<Side> sides_;
  std::vector<Corner> corners_;
  Order active_;
  std::vector<Order::iterator> places_;  // places of the sides in `active_`
};

}  // namespace

bool dglTrimPolygonsMeet(const std::vector<dglTrimPolygon>& polygons) {
  return Sweep(polygons).findsContact();
}
