#include "mesh/dot/stages/level_mesh.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <utility>

#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

dotLevelMesh::dotLevelMesh(dotOctree* octree, float distance, const dotCoord* coord)
    : octree_(octree), distance_(distance), centre_(coord) {
  std::fill_n(free_, std::size(free_), kNone);
  coord ? addAround(coord) : addAll();
  for (size_t i = 0; i < vertices.size(); i++) linkFans(static_cast<int32_t>(i));
  triangles_.clear();
}

// ---- Numbers

// Whether this mesh has already given the vertex an index. The index is stored in the vertex's
// field `degree`, which may also hold an old value of something else. So it counts only if
// vertexRecords_ contains this vertex at that index.
bool dotLevelMesh::isKnown(const dotVertex* record) const {
  const auto known = static_cast<uint32_t>(record->degree);
  return known < vertexRecords_.size() && vertexRecords_[known] == record;
}

int32_t dotLevelMesh::numberOf(const dotVertex* record) {
  if (isKnown(record)) return record->degree;
  const dotCoord* coord = record->coord;
  const auto number = static_cast<int32_t>(coords.size());
  const auto begin = static_cast<int32_t>(vertices.size());
  for (dotVertex* v = coord->vertices; v; v = v->next) {
    v->degree = static_cast<int32_t>(vertices.size());
    vertexRecords_.push_back(v);
    Vertex& vertex = vertices.emplace_back();
    std::copy_n(coord->pos, 3, vertex.pos);
    std::copy_n(v->normal, 3, vertex.normal);
    vertex.coord = number;
    vertex.fan = kNone;
  }
  coords.push_back({begin, static_cast<int32_t>(vertices.size()), false, false, false});
  return record->degree;
}

// ---- Triangles of the octree
//
// The functions below fill the mesh with triangles. Meanwhile the fan of a vertex doesn't hold its
// outer vertices yet, but a list of triangle corners. Each entry is 4 times the index of the
// triangle plus the number of the corner.

void dotLevelMesh::add(const dotTriangle* record, int32_t group) {
  Triangle triangle;
  triangle.group = group;
  for (int i = 0; i < 3; i++) {
    const int32_t vertex = triangle.vertices[i] = numberOf(record->corners[i]);
    int32_t fan = vertices[vertex].fan;
    if (fan == kNone) {
      fan = vertices[vertex].fan = newFan(1);
      fans_[fan].next = kNone;
      fans_[fan].count = 0;
    } else if (fans_[fan].count == capacityOf(fans_[fan].size)) {
      fan = grow(vertex, fan, fans_[fan].count + 1);
    }
    outerOf(fan)[fans_[fan].count++] = static_cast<int32_t>(4 * triangles_.size() + i);
  }
  triangles_.push_back(triangle);
}

namespace {

// Calls `visit` for every triangle of a group; `visit` may delete the triangle. The triangles are
// scattered over the memory, and waiting for them would take most of the time. So the memory of
// later triangles is prefetched.
template <class Visit>
void forEachRecord(dotGroup* group, Visit visit) {
  constexpr int kAhead = 8;
  const dotTriangle* ahead = group->triangles;
  for (int i = 0; i < kAhead && ahead; i++) ahead = ahead->next;
  for (dotTriangle *triangle = group->triangles, *next; triangle; triangle = next) {
    next = triangle->next;
    if (ahead) {
      for (const dotVertex* corner : ahead->corners) __builtin_prefetch(&corner->degree);
      for (const dmAttribute& ref : ahead->refs) __builtin_prefetch(&ref);
      ahead = ahead->next;
    }
    visit(triangle);
  }
}

}  // namespace

void dotLevelMesh::addAll() {
  triangles_.reserve(dotOctreeCountTriangles(octree_, distance_));
  vertices.reserve(octree_->vertexCount);
  vertexRecords_.reserve(octree_->vertexCount);
  coords.reserve(octree_->coordCount);
  // Reserve half as much memory again for fans that grow.
  fans_.reserve(size_t{kSlot} * octree_->vertexCount * 3 / 2);
  dotForEachGroup(octree_, distance_, [&](dotGroup* group) {
    const auto number = static_cast<int32_t>(groups_.size());
    groups_.push_back(group);
    forEachRecord(group, [&](const dotTriangle* triangle) { add(triangle, number); });
  });
}

void dotLevelMesh::addAround(const dotCoord* coord) {
  if (!coord->vertices) return;
  numberOf(coord->vertices);
  size_t around = 1;
  for (size_t i = 0; i < around; i++) {
    const dotVertex* record = vertexRecords_[coords[i].begin];
    for (const dotTriangle* t : dotTrianglesAt(record->coord, distance_)) {
      const bool isThere = std::any_of(t->corners, t->corners + 3, [&](const dotVertex* corner) {
        return isKnown(corner) && vertices[corner->degree].coord < static_cast<int32_t>(i);
      });
      if (isThere) continue;
      const auto group = std::find(groups_.begin(), groups_.end(), t->group);
      const auto number = static_cast<int32_t>(group - groups_.begin());
      if (group == groups_.end()) groups_.push_back(t->group);
      add(t, number);
    }
    if (i == 0) around = coords.size();
  }
}

void dotLevelMesh::linkFans(int32_t vertex) {
  const int32_t list = vertices[vertex].fan;
  if (list == kNone) return;
  spokes_.clear();
  for (int32_t corner : fans_[list].outer()) {
    const Triangle& t = triangles_[corner >> 2];
    const int place = corner & 3;
    spokes_.push_back({t.vertices[(place + 1) % 3], t.vertices[(place + 2) % 3], t.group});
  }
  freeFan(list);
  vertices[vertex].fan = kNone;
  linkSpokes(vertex);
}

// ---- Fans

int32_t dotLevelMesh::newFan(int32_t count) {
  int size = 0;
  while (capacityOf(size) < count) size++;
  int32_t fan = free_[size];
  if (fan != kNone) {
    free_[size] = fans_[fan].next;
  } else {
    fan = static_cast<int32_t>(fans_.size());
    fans_.resize(fans_.size() + slotSize(size));
  }
  fans_[fan].size = static_cast<uint8_t>(size);
  return fan;
}

void dotLevelMesh::freeFan(int32_t fan) {
  int32_t& first = free_[fans_[fan].size];
  fans_[fan].next = first;
  first = fan;
}

int32_t* dotLevelMesh::linkTo(int32_t vertex, int32_t fan) {
  int32_t* link = &vertices[vertex].fan;
  while (*link != fan) link = &fans_[*link].next;
  return link;
}

void dotLevelMesh::unlinkFan(int32_t vertex, int32_t fan) {
  *linkTo(vertex, fan) = fans_[fan].next;
  freeFan(fan);
}

// A fan consists of neighbouring triangles around a vertex; their other corners are its outer
// vertices. When there is no room for more of them, this function moves the fan to a larger piece
// of memory, with room for `count` outer vertices. Returns the fan's new index.
int32_t dotLevelMesh::grow(int32_t vertex, int32_t fan, int32_t count) {
  const int32_t grown = newFan(count);
  const uint8_t size = fans_[grown].size;
  fans_[grown] = fans_[fan];
  fans_[grown].size = size;
  std::copy_n(outerOf(fan), fans_[fan].count, outerOf(grown));
  *linkTo(vertex, fan) = grown;
  freeFan(fan);
  return grown;
}

namespace {

using Spoke = dotLevelMesh::Spoke;

// Finds triangles around a vertex by one of their two other vertices.
class Spokes {
 public:
  explicit Spokes(std::vector<Spoke>* spokes) : spokes_(*spokes) {
    if (spokes_.size() <= kFew) return;
    for (int32_t Spoke::*side : {&Spoke::start, &Spoke::end}) {
      std::vector<Place>& order = orders_[side == &Spoke::end];
      for (size_t i = 0; i < spokes_.size(); i++) order.emplace_back(spokes_[i].*side, i);
      std::sort(order.begin(), order.end());
    }
  }

  // Each triangle around the vertex is given by its two other vertices, `start` and `end`. Returns
  // a triangle of the group in which `outer` is the one that `side` chooses, or null. Only
  // considers triangles that aren't in a fan yet, and marks the result as taken.
  const Spoke* take(int32_t group, int32_t Spoke::*side, int32_t outer) {
    const auto isNext = [=](const Spoke& s) {
      return s.*side == outer && !s.isTaken && s.group == group;
    };
    Spoke* found = nullptr;
    if (spokes_.size() <= kFew) {
      for (size_t i = 0; i < spokes_.size() && !found; i++) {
        if (isNext(spokes_[i])) found = &spokes_[i];
      }
    } else {
      const std::vector<Place>& order = orders_[side == &Spoke::end];
      auto place = std::lower_bound(order.begin(), order.end(), Place(outer, 0));
      for (; place != order.end() && place->first == outer && !found; place++) {
        if (isNext(spokes_[place->second])) found = &spokes_[place->second];
      }
    }
    if (found) found->isTaken = true;
    return found;
  }

 private:
  using Place = std::pair<int32_t, size_t>;
  static constexpr size_t kFew = 16;

  std::vector<Spoke>& spokes_;
  std::vector<Place> orders_[2];  // sorted by start and by end; empty if there are few
};

}  // namespace

// Joins the triangles around a vertex to fans that are as long as possible: each fan grows in both
// directions from a triangle that isn't in a fan yet.
void dotLevelMesh::linkSpokes(int32_t vertex) {
  Spokes spokes(&spokes_);
  for (Spoke& first : spokes_) {
    if (first.isTaken) continue;
    first.isTaken = true;
    ring_.assign(1, first.start);
    int32_t end = first.end;
    while (end != first.start) {
      const Spoke* next = spokes.take(first.group, &Spoke::start, end);
      if (!next) break;
      ring_.push_back(end);
      end = next->end;
    }
    const bool isClosed = end == first.start;
    if (!isClosed) {
      ring_.push_back(end);
      const size_t forward = ring_.size();
      int32_t start = first.start;
      while (const Spoke* before = spokes.take(first.group, &Spoke::end, start)) {
        start = before->start;
        ring_.push_back(start);
      }
      // The search went forwards first and then backwards from the first triangle. The vertices
      // that were found backwards belong in front, in reverse order.
      std::rotate(ring_.begin(), ring_.begin() + forward, ring_.end());
      std::reverse(ring_.begin(), ring_.end() - forward);
    }
    const auto count = static_cast<int32_t>(ring_.size());
    const int32_t fan = newFan(count);
    const uint8_t size = fans_[fan].size, format = vertexRecords_[vertex]->format;
    fans_[fan] = {vertices[vertex].fan, first.group, count, format, isClosed, size};
    std::copy(ring_.begin(), ring_.end(), outerOf(fan));
    vertices[vertex].fan = fan;
  }
}

// ---- Changes

namespace {

// A fan consists of neighbouring triangles around a vertex; their other corners are its outer
// vertices. Returns the index of the outer vertex `removed` if its neighbours in the fan are
// `before` and `after`, otherwise kNone.
int32_t findPlace(const dotLevelMesh::Fan& fan, int32_t removed, int32_t before, int32_t after) {
  constexpr int32_t kNone = dotLevelMesh::kNone;
  const std::span<const int32_t> outer = fan.outer();
  const auto place =
      static_cast<int32_t>(std::find(outer.begin(), outer.end(), removed) - outer.begin());
  if (place == fan.count) return kNone;
  const auto end = [&](int32_t last) { return fan.isClosed ? last : kNone; };
  const bool isThere = (place > 0 ? outer[place - 1] : end(outer.back())) == before &&
                       (place < fan.count - 1 ? outer[place + 1] : end(outer.front())) == after;
  return isThere ? place : kNone;
}

}  // namespace

// A fan is a chain of neighbouring triangles around a vertex; it is open if it doesn't go all the
// way round. Returns whether the vertex has an open fan in this group that begins or, if `atEnd` is
// set, ends at the vertex `outer`.
bool dotLevelMesh::hasOpenFan(int32_t vertex, int32_t group, int32_t outer, bool atEnd) const {
  for (int32_t f = vertices[vertex].fan; f != kNone; f = fans_[f].next) {
    const Fan& fan = fans_[f];
    if (fan.group != group || fan.isClosed) continue;
    if (outer == (atEnd ? fan.outer().back() : fan.outer().front())) return true;
  }
  return false;
}

bool dotLevelMesh::replace(int32_t vertex, int32_t group, int32_t removed, int32_t before,
                           int32_t after, std::span<const int32_t> others) {
  const auto added = static_cast<int32_t>(others.size());
  for (int32_t number = vertices[vertex].fan; number != kNone; number = fans_[number].next) {
    const Fan& fan = fans_[number];
    if (fan.group != group) continue;
    const int32_t place = findPlace(fan, removed, before, after);
    if (place == kNone) continue;
    if (added > 0 && before == kNone && hasOpenFan(vertex, group, others.front(), true)) {
      return false;
    }
    if (added > 0 && after == kNone && hasOpenFan(vertex, group, others.back(), false)) {
      return false;
    }

    const int32_t count = fan.count - 1 + added;
    if (count < 2) {
      unlinkFan(vertex, number);
      return true;
    }
    if (count > capacityOf(fan.size)) number = grow(vertex, number, count);
    int32_t* first = outerOf(number) + place;
    std::memmove(first + added, first + 1, sizeof(int32_t) * (fans_[number].count - 1 - place));
    std::copy(others.begin(), others.end(), first);
    fans_[number].count = count;
    return true;
  }
  return false;
}

void dotLevelMesh::exchange(int32_t vertex, std::span<const Spoke> old,
                            std::span<const Spoke> made) {
  spokes_.clear();
  while (vertices[vertex].fan != kNone) {
    const int32_t number = vertices[vertex].fan;
    const std::span<const int32_t> outer = fans_[number].outer();
    for (size_t i = 1; i < outer.size(); i++) {
      spokes_.push_back({outer[i - 1], outer[i], fans_[number].group});
    }
    if (fans_[number].isClosed) {
      spokes_.push_back({outer.back(), outer.front(), fans_[number].group});
    }
    unlinkFan(vertex, number);
  }
  for (const Spoke& gone : old) {
    const auto place = std::find(spokes_.begin(), spokes_.end(), gone);
    assert(place != spokes_.end());
    spokes_.erase(place);
  }
  spokes_.insert(spokes_.end(), made.begin(), made.end());
  linkSpokes(vertex);
}

// Adds a new triangle to the list of those that apply() will add to the octree. Most new triangles
// are soon removed again, so those are dropped from the list before it grows.
void dotLevelMesh::make(const Triangle& triangle) {
  if (triangles_.size() == triangles_.capacity()) {
    std::erase_if(triangles_, [this](const Triangle& t) { return isRemoved(t); });
    triangles_.reserve(std::max<size_t>(64, 2 * triangles_.size()));
  }
  triangles_.push_back(triangle);
}

void dotLevelMesh::remove(int32_t coord) {
  isChanged_ = true;
  coords[coord].isRemoved = true;
  for (int32_t v = coords[coord].begin; v < coords[coord].end; v++) {
    while (vertices[v].fan != kNone) unlinkFan(v, vertices[v].fan);
  }
}

bool dotLevelMesh::isRemoved(const Triangle& triangle) const {
  return std::any_of(triangle.vertices, triangle.vertices + 3,
                     [this](int32_t vertex) { return isRemoved(vertex); });
}

void dotLevelMesh::deleteRemoved(dotGroup* group) {
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
  forEachRecord(group, [&](dotTriangle* triangle) {
    const bool isGone =
        std::any_of(triangle->corners, triangle->corners + 3,
                    [this](const dotVertex* corner) { return isRemoved(corner->degree); });
    if (isGone) dotTriangleDelete(triangle);
  });
}

void dotLevelMesh::deleteRemoved(const dotCoord* coord) {
  for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    for (dmAttribute *ref = vertex->refs, *next; ref; ref = next) {
      next = ref->next;
      if (ref->tag != DOT_REF_TRIANGLE) continue;
      auto* triangle = static_cast<dotTriangle*>(ref->value);
      if (!dotGroupIsSelected(triangle->group, distance_)) continue;
      dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
      dotTriangleDelete(triangle);
    }
  }
}

void dotLevelMesh::apply() {
  if (!isChanged_) return;
  isChanged_ = false;
  if (centre_) {
    deleteRemoved(centre_);
  } else {
    for (dotGroup* group : groups_) deleteRemoved(group);
  }
  for (const Triangle& triangle : triangles_) {
    if (isRemoved(triangle)) continue;
    const auto record = [&](int i) { return vertexRecords_[triangle.vertices[i]]; };
    dotTriangleCreate(octree_, groups_[triangle.group], record(0), record(1), record(2));
  }
  triangles_.clear();
}
