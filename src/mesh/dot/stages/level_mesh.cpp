#include "mesh/dot/stages/level_mesh.h"

#include <algorithm>

#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

dotLevelMesh::dotLevelMesh(dotOctree* octree, float distance)
    : octree_(octree), distance_(distance) {}

dotLevelMesh::~dotLevelMesh() {
  for (dotCoord* coord : coordRecords_) coord->mark = 0;
  for (dotTriangle* triangle : triangleRecords_) {
    if (triangle) triangle->mark = 0;
  }
}

void dotLevelMesh::reserveAll() {
  const size_t count = dotOctreeCountTriangles(octree_, distance_) + 64;
  triangles.reserve(count);
  triangleRecords_.reserve(count);
  vertices.reserve(octree_->vertexCount);
  vertexRecords_.reserve(octree_->vertexCount);
  coords.reserve(octree_->coordCount);
  coordRecords_.reserve(octree_->coordCount);
}

// Marks and degrees may hold anything before: a number counts when the record stands there.
int32_t dotLevelMesh::numberOf(dotCoord* coord) {
  const uint64_t known = coord->mark;
  if (known < coordRecords_.size() && coordRecords_[known] == coord) {
    return static_cast<int32_t>(known);
  }
  const auto number = static_cast<int32_t>(coords.size());
  const auto begin = static_cast<int32_t>(vertices.size());
  for (dotVertex* v = coord->vertices; v; v = v->next) {
    v->degree = static_cast<int32_t>(vertices.size());
    vertexRecords_.push_back(v);
    Vertex& vertex = vertices.emplace_back();
    std::copy_n(coord->pos, 3, vertex.pos);
    std::copy_n(v->normal, 3, vertex.normal);
    vertex.coord = number;
    vertex.corners = kNone;
    vertex.format = v->format;
  }
  coord->mark = number;
  coordRecords_.push_back(coord);
  coords.push_back({begin, static_cast<int32_t>(vertices.size()), 0, false});
  return number;
}

int32_t dotLevelMesh::numberOf(dotGroup* group) {
  if (!groups_.empty() && groups_[lastGroup_] == group) return lastGroup_;
  const auto [place, isNew] = groupNumbers_.emplace(group, static_cast<int32_t>(groups_.size()));
  if (isNew) groups_.push_back(group);
  return lastGroup_ = place->second;
}

int32_t dotLevelMesh::numberOf(dotTriangle* record) {
  const uint32_t known = record->mark;
  if (known < triangleRecords_.size() && triangleRecords_[known] == record) {
    return static_cast<int32_t>(known);
  }
  record->mark = static_cast<uint32_t>(triangles.size());
  triangleRecords_.push_back(record);
  Triangle triangle = {};
  for (int i = 0; i < 3; i++) {
    numberOf(record->corners[i]->coord);
    triangle.vertices[i] = record->corners[i]->degree;
    triangle.next[i] = triangle.previous[i] = kNone;
  }
  triangle.group = numberOf(record->group);
  triangles.push_back(triangle);
  return static_cast<int32_t>(record->mark);
}

int32_t dotLevelMesh::add(dotCoord* coord) {
  const int32_t number = numberOf(coord);
  for (int32_t v = coords[number].begin; v < coords[number].end; v++) {
    int32_t last = kNone;
    for (const dmAttribute* ref = vertexRecords_[v]->refs; ref; ref = ref->next) {
      if (ref->tag != DOT_REF_TRIANGLE) continue;
      auto* record = static_cast<dotTriangle*>(ref->value);
      if (!dotGroupIsSelected(record->group, distance_)) continue;
      const int32_t t = numberOf(record);
      const int32_t corner = cornerOf(t, static_cast<int>(ref - record->refs));
      triangles[t].previous[placeOf(corner)] = last;
      (last == kNone ? vertices[v].corners : triangles[triangleOf(last)].next[placeOf(last)]) =
          corner;
      last = corner;
      coords[number].corners++;
    }
  }
  return number;
}

void dotLevelMesh::link(int32_t t) {
  Triangle& triangle = triangles[t];
  for (int i = 0; i < 3; i++) {
    Vertex& vertex = vertices[triangle.vertices[i]];
    const int32_t corner = cornerOf(t, i), next = vertex.corners;
    triangle.next[i] = next;
    triangle.previous[i] = kNone;
    if (next != kNone) triangles[triangleOf(next)].previous[placeOf(next)] = corner;
    vertex.corners = corner;
    coords[vertex.coord].corners++;
  }
}

void dotLevelMesh::unlink(int32_t t) {
  Triangle& triangle = triangles[t];
  for (int i = 0; i < 3; i++) {
    Vertex& vertex = vertices[triangle.vertices[i]];
    const int32_t next = triangle.next[i], previous = triangle.previous[i];
    if (previous != kNone) {
      triangles[triangleOf(previous)].next[placeOf(previous)] = next;
    } else if (vertex.corners == cornerOf(t, i)) {
      vertex.corners = next;
    } else {
      continue;  // a position that wasn't added
    }
    if (next != kNone) triangles[triangleOf(next)].previous[placeOf(next)] = previous;
    coords[vertex.coord].corners--;
  }
}

int32_t dotLevelMesh::create(int32_t group, const int32_t corners[3]) {
  int32_t t;
  if (free_.empty()) {
    t = static_cast<int32_t>(triangles.size());
    triangles.emplace_back();
    triangleRecords_.push_back(nullptr);
  } else {
    t = free_.back();
    free_.pop_back();
  }
  Triangle& triangle = triangles[t];
  std::copy_n(corners, 3, triangle.vertices);
  triangle.group = group;
  triangle.age = ++age_;
  triangle.isMarked = false;
  link(t);
  return t;
}

void dotLevelMesh::remove(int32_t t) {
  if (dotTriangle*& record = triangleRecords_[t]) {
    replaced_.push_back(record);
    record = nullptr;
  }
  triangles[t].age = 0;
  free_.push_back(t);
}

void dotLevelMesh::apply() {
  for (dotTriangle* record : replaced_) {
    dotGroupClearRecords(record->group, DOT_RECORDS_TRIANGLES);
    dotTriangleDelete(record);
  }
  replaced_.clear();
  std::vector<int32_t> made;
  for (size_t t = 0; t < triangles.size(); t++) {
    if (triangles[t].age > 0) made.push_back(static_cast<int32_t>(t));
  }
  std::sort(made.begin(), made.end(),
            [this](int32_t a, int32_t b) { return triangles[a].age < triangles[b].age; });
  for (int32_t t : made) {
    Triangle& triangle = triangles[t];
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) corners[i] = vertexRecords_[triangle.vertices[i]];
    dotGroup* group = groups_[triangle.group];
    triangleRecords_[t] = dotTriangleCreate(octree_, group, corners[0], corners[1], corners[2]);
    triangle.age = 0;
  }
}
