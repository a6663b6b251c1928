// Inside the library: the triangles of a level as they are seen from their vertices, for stages
// that look at each position many times. The octree's records lie all over the memory; here a
// neighbourhood takes a few cache lines.
//
//   dotLevelMesh mesh(octree, distance);
//   ... mesh.replace(...), mesh.make(...), mesh.remove(...) ...
//   mesh.apply();
//
// Everything has a number, its place in an array. The triangles themselves have no records: they
// are what lies between the outer vertices of the fans. Those of the octree go when one of their
// positions is removed. The degrees of the octree's vertices belong to the mesh as long as it
// lives.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct dotCoord;
struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

class dotLevelMesh {
 public:
  static constexpr int32_t kNone = -1;

  struct Vertex {
    float pos[3];
    float normal[3];
    int32_t coord;
    int32_t fan;  // the first one, or kNone
  };
  struct Coord {
    int32_t begin, end;  // vertices, newest first
    bool isRemoved;
    bool isSmooth, isTouched;  // at the disposal of the stage

    bool has(int32_t vertex) const { return vertex >= begin && vertex < end; }
  };

  // Triangles of one group that share a vertex. They follow one another counter-clockwise, each
  // from an outer vertex to the next, and in a closed fan from the last to the first.
  struct Fan {
    int32_t next;  // of the same vertex, or kNone
    int32_t group;
    int32_t count;   // outer vertices
    uint8_t format;  // DOT_VERTEX_... of the shared one
    bool isClosed;
    uint8_t size;  // of its room

    std::span<const int32_t> outer() const {  // they stand behind the record
      return {reinterpret_cast<const int32_t*>(this + 1), static_cast<size_t>(count)};
    }
  };
  struct Triangle {
    int32_t vertices[3];
    int32_t group;
  };
  // A triangle as seen from one of its vertices.
  struct Spoke {
    int32_t start, end;
    int32_t group;
    bool isTaken = false;

    bool operator==(const Spoke&) const = default;
  };

  // All triangles of the level, or only those that `coord` and its neighbours have: then `coord`
  // has the number 0.
  dotLevelMesh(dotOctree* octree, float distance, const dotCoord* coord = nullptr);
  dotLevelMesh(const dotLevelMesh&) = delete;

  const Fan& fan(int32_t number) const { return fans_[number]; }

  // Calls `visit` with the three vertices of every triangle.
  template <class Visit>
  void forEachTriangle(Visit visit) const;

  // In a fan of the group `removed` stands between `before` and `after`, which are kNone at the end
  // of an open one. Puts `others` there instead. False, with nothing changed, when there is no such
  // place or fans would have to be joined.
  bool replace(int32_t vertex, int32_t group, int32_t removed, int32_t before, int32_t after,
               std::span<const int32_t> others);

  // The same for any triangles: `old` ones go, `made` ones come.
  void exchange(int32_t vertex, std::span<const Spoke> old, std::span<const Spoke> made);

  // A new triangle for the octree. The fans don't change by that.
  void make(const Triangle& triangle);

  // Takes a position out, with all triangles there. The fans of its neighbours don't change by
  // that.
  void remove(int32_t coord);

  // Brings the octree up to date.
  void apply();

  std::vector<Vertex> vertices;
  std::vector<Coord> coords;

 private:
  static constexpr int32_t kSlot = 4;  // records: the smallest room for a fan
  static int32_t slotSize(int size) { return kSlot << size; }
  static int32_t capacityOf(int size) { return 4 * (slotSize(size) - 1); }

  int32_t* outerOf(int32_t fan) { return reinterpret_cast<int32_t*>(&fans_[fan] + 1); }
  bool isRemoved(int32_t vertex) const { return coords[vertices[vertex].coord].isRemoved; }
  bool isRemoved(const Triangle& triangle) const;

  bool isKnown(const dotVertex* record) const;
  int32_t numberOf(const dotVertex* record);
  void addAll();
  void addAround(const dotCoord* coord);
  void add(const dotTriangle* record, int32_t group);
  void linkFans(int32_t vertex);

  int32_t newFan(int32_t count);
  void freeFan(int32_t fan);
  int32_t* linkTo(int32_t vertex, int32_t fan);
  void unlinkFan(int32_t vertex, int32_t fan);
  int32_t grow(int32_t vertex, int32_t fan, int32_t count);
  void linkSpokes(int32_t vertex);
  bool hasOpenFan(int32_t vertex, int32_t group, int32_t outer, bool atEnd) const;

  void deleteRemoved(dotGroup* group);
  void deleteRemoved(const dotCoord* coord);

  dotOctree* octree_;
  float distance_;
  const dotCoord* centre_;  // null for the whole level
  bool isChanged_ = false;
  std::vector<Triangle> triangles_;  // at first those of the octree, then the new ones
  std::vector<dotVertex*> vertexRecords_;
  std::vector<dotGroup*> groups_;
  std::vector<Fan> fans_;  // with their outer vertices
  int32_t free_[32];       // room by size
  std::vector<Spoke> spokes_;
  std::vector<int32_t> ring_;
};

// The fan of its first vertex stands for a triangle.
template <class Visit>
void dotLevelMesh::forEachTriangle(Visit visit) const {
  for (int32_t first = 0; first < static_cast<int32_t>(vertices.size()); first++) {
    for (int32_t f = vertices[first].fan; f != kNone; f = fans_[f].next) {
      const std::span<const int32_t> outer = fans_[f].outer();
      int32_t before = fans_[f].isClosed ? outer.back() : kNone;
      for (int32_t vertex : outer) {
        if (first < before && first < vertex) visit(first, before, vertex);
        before = vertex;
      }
    }
  }
}
