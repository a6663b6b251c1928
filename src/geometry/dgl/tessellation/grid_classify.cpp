// A lattice divides the surface of a face into squares. Cuts these squares until none contains a
// whole polygon (a boundary of the face) and something else. Then every part of the face in a
// square reaches the square's border, except for a polygon that lies alone in it.

#include <algorithm>
#include <vector>

#include "geometry/dgl/tessellation/grid.h"
#include "geometry/dgl/tessellation/trim.h"

namespace {

struct Box {
  dglPlace low, high;
};

// One of the squares into which the surface is divided, with the polygons whose bounding boxes
// overlap it.
struct Candidate {
  dglGridSquare* square;
  std::vector<int32_t> polygons;
};

bool overlaps(const Box& a, const Box& b) {
  return a.low[0] < b.high[0] && b.low[0] < a.high[0] && a.low[1] < b.high[1] &&
         b.low[1] < a.high[1];
}

bool isInside(const Box& inner, const Box& outer) {
  return outer.low[0] < inner.low[0] && inner.high[0] < outer.high[0] &&
         outer.low[1] < inner.low[1] && inner.high[1] < outer.high[1];
}

Box boxOf(const dglGridSquare* square) {
  return {square->corners[0]->place, square->corners[2]->place};
}

constexpr double kShare = 0.3;  // position of a cut in the room that it has; any would do

struct Cut {
  int direction;
  int64_t value;
};

class Classifier {
 public:
  explicit Classifier(dglTrimContext* context) : context_(context) {
    for (const dglTrimPolygon& polygon : context->polygons) {
      boxes_.push_back({polygon.low, polygon.high});
    }
  }

  std::vector<Candidate> listCandidates() const;
  bool classify(Candidate candidate);

 private:
  bool findGap(const std::vector<int32_t>& inside, Cut* cut) const;
  Cut chooseCut(const std::vector<int32_t>& inside) const;

  dglTrimContext* context_;
  std::vector<Box> boxes_;
};

// Lists for each square the polygons whose bounding boxes overlap it. The squares are gone through
// in ascending u, and each is compared only with boxes that reach its range of u.
std::vector<Candidate> Classifier::listCandidates() const {
  std::vector<Candidate> candidates;
  for (dglGridSquare* square = context_->grid.squares; square; square = square->next) {
    candidates.push_back({square, {}});
  }
  std::stable_sort(candidates.begin(), candidates.end(),
                   [](const Candidate& a, const Candidate& b) {
                     return boxOf(a.square).low[0] < boxOf(b.square).low[0];
                   });
  std::vector<int32_t> order(boxes_.size()), active;
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int32_t>(i);
  std::sort(order.begin(), order.end(),
            [this](int32_t a, int32_t b) { return boxes_[a].low[0] < boxes_[b].low[0]; });
  // The squares are visited in ascending order of u. `active` holds the polygons whose bounding
  // boxes may overlap the current square. A polygon is added as soon as any square so far reaches
  // its box. That may be too early for the current square, so the overlap is still tested below.
  auto upcoming = order.begin();
  int64_t reach = INT64_MIN;
  for (Candidate& candidate : candidates) {
    const Box box = boxOf(candidate.square);
    reach = std::max(reach, box.high[0]);
    for (; upcoming != order.end() && boxes_[*upcoming].low[0] < reach; upcoming++) {
      active.push_back(*upcoming);
    }
    std::erase_if(active, [&](int32_t polygon) { return boxes_[polygon].high[0] <= box.low[0]; });
    for (int32_t polygon : active) {
      if (overlaps(boxes_[polygon], box)) candidate.polygons.push_back(polygon);
    }
    std::sort(candidate.polygons.begin(), candidate.polygons.end());
  }
  return candidates;
}

// Several polygons lie within one square of the surface. Finds a line that separates one of them
// from all the others, so that the square can be cut there. The line is close to that polygon.
// False when there is none.
bool Classifier::findGap(const std::vector<int32_t>& inside, Cut* cut) const {
  // An extreme value of the polygons' bounding boxes, such as the smallest u: `first` is the value,
  // `holder` the polygon that has it, and `second` the extreme value of all other polygons.
  struct Extreme {
    int64_t first, second;
    int32_t holder;
  };
  Extreme lowest[2], highest[2];
  for (int k = 0; k < 2; k++) {
    lowest[k] = {INT64_MAX, INT64_MAX, -1};
    highest[k] = {INT64_MIN, INT64_MIN, -1};
    for (int32_t polygon : inside) {
      const int64_t low = boxes_[polygon].low[k], high = boxes_[polygon].high[k];
      if (low < lowest[k].first) {
        lowest[k] = {low, lowest[k].first, polygon};
      } else {
        lowest[k].second = std::min(lowest[k].second, low);
      }
      if (high > highest[k].first) {
        highest[k] = {high, highest[k].first, polygon};
      } else {
        highest[k].second = std::max(highest[k].second, high);
      }
    }
  }
  for (int32_t polygon : inside) {
    const auto ofOthers = [polygon](const Extreme& extreme) {
      return extreme.holder == polygon ? extreme.second : extreme.first;
    };
    for (int k = 0; k < 2; k++) {
      const int64_t low = boxes_[polygon].low[k], high = boxes_[polygon].high[k];
      const int64_t othersLow = ofOthers(lowest[k]), othersHigh = ofOthers(highest[k]);
      if (othersLow > high) {
        *cut = {k, high + static_cast<int64_t>(kShare * (othersLow - high))};
        return true;
      }
      if (othersHigh < low) {
        *cut = {k, low - static_cast<int64_t>(kShare * (low - othersHigh))};
        return true;
      }
    }
  }
  return false;
}

// `inside` lists polygons that lie completely within one square. Returns a line for cutting the
// square that passes through the first of them and through as many of the others as possible. Each
// polygon that is cut then reaches the border of a square.
Cut Classifier::chooseCut(const std::vector<int32_t>& inside) const {
  const Box& first = boxes_[inside[0]];
  dglPlace low = first.low, high = first.high;
  int met[2] = {};
  for (size_t i = inside.size() - 1; i > 0; i--) {
    const Box& other = boxes_[inside[i]];
    for (int k = 0; k < 2; k++) {
      const int64_t from = std::max(low[k], other.low[k]), to = std::min(high[k], other.high[k]);
      if (to - from < 4) continue;  // too narrow for a cut that really enters both
      low[k] = from;
      high[k] = to;
      met[k]++;
    }
  }
  const int64_t extent[2] = {high[0] - low[0], high[1] - low[1]};
  const int direction = met[0] != met[1] ? met[0] < met[1] : extent[0] <= extent[1];
  return {direction, low[direction] + std::max<int64_t>(1, kShare * extent[direction])};
}

bool Classifier::classify(Candidate candidate) {
  std::vector<Candidate> left;
  left.push_back(std::move(candidate));
  while (!left.empty()) {
    candidate = std::move(left.back());
    left.pop_back();
    dglGridSquare* square = candidate.square;
    const Box box = boxOf(square);
    std::vector<int32_t> inside;
    for (int32_t polygon : candidate.polygons) {
      if (isInside(boxes_[polygon], box)) inside.push_back(polygon);
    }
    square->polygon = inside.size() == 1 && candidate.polygons.size() == 1 ? inside[0] : -1;
    square->done = candidate.polygons.empty();
    if (inside.empty() || square->polygon >= 0) continue;

    Cut cut;
    if (inside.size() < candidate.polygons.size() || !findGap(inside, &cut)) {
      cut = chooseCut(inside);
    }
    dglGridSquare* upper = dglGridSquareSubDivide(context_, square, cut.direction, cut.value);
    if (!upper) return false;
    for (dglGridSquare* part : {square, upper}) {
      Candidate next = {part, {}};
      for (int32_t polygon : candidate.polygons) {
        if (overlaps(boxes_[polygon], boxOf(part))) next.polygons.push_back(polygon);
      }
      left.push_back(std::move(next));
    }
  }
  return true;
}

}  // namespace

int dglGridSquareClassify(dglTrimContext* context) {
  Classifier classifier(context);
  for (Candidate& candidate : classifier.listCandidates()) {
    if (!classifier.classify(std::move(candidate))) return -1;
  }
  return 0;
}
