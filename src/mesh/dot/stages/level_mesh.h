// Inside the library: a compact copy of the triangles of one level, for stages that visit each
// position many times. The octree's own records are scattered over the memory; here the neighbours
// of a position fit into a few cache lines.
//
//   dotLevelMesh mesh(octree, distance);
//   ... mesh.replace(...), mesh.make(...), mesh.remove(...) ...
//   mesh.apply();
//
// Positions, vertices, groups and fans are identified by their index. Triangles have no records of
// their own: a triangle is two neighbouring outer vertices in the fan of the third vertex. While
// the mesh exists, it uses the field `degree` of the octree's vertices. apply() deletes the
// octree's triangles at removed positions and adds the new ones.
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
    int32_t fan;  // first fan of the vertex, or kNone
  };
  struct Coord {
    int32_t begin, end;  // range of its vertices, newest first
    bool isRemoved;
    bool isSmooth, isTouched;  // for use by the stage

    bool has(int32_t vertex) const { return vertex >= begin && vertex < end; }
  };

  // A fan: triangles of one group around a common vertex, in counter-clockwise order. Each triangle
  // lies between two successive outer vertices; in a closed fan there is also one between the last
  // and the first.
  struct Fan {
    int32_t next;  // next fan of the same vertex, or kNone
    int32_t group;
    int32_t count;   // number of outer vertices
    uint8_t format;  // DOT_VERTEX_... of the shared vertex
    bool isClosed;
    uint8_t size;  // size class of its memory, see slotSize

    std::span<const int32_t> outer() const {  // stored directly after the record
      return {reinterpret_cast<const int32_t*>(this + 1), static_cast<size_t>(count)};
    }
  };
  struct Triangle {
    int32_t vertices[3];
    int32_t group;
  };
  // A triangle as seen from one of its vertices: the other two vertices (`start` and `end`),
  // counter-clockwise.
  struct Spoke {
    int32_t start, end;
    int32_t group;
    bool isTaken = false;

    bool operator==(const Spoke&) const = default;
  };

  // Reads all triangles of the LODs with this near distance. If `coord` isn't null, reads only the
  // triangles at this position and its neighbours, and `coord` gets the index 0.
  dotLevelMesh(dotOctree* octree, float distance, const dotCoord* coord = nullptr);
  dotLevelMesh(const dotLevelMesh&) = delete;

  const Fan& fan(int32_t number) const { return fans_[number]; }

  // Calls `visit` with the three vertices of every triangle, once for each triangle.
  template <class Visit>
  void forEachTriangle(Visit visit) const;

  // Changes a fan, which consists of neighbouring triangles around `vertex`; their other corners
  // are the outer vertices. Replaces the outer vertex `removed` by `others` in a fan that belongs
  // to `group`. `before` and `after` are its neighbours in the fan, or kNone at the end of an open
  // fan. Returns false and changes nothing if there is no such fan or if fans would have to be
  // joined.
  bool replace(int32_t vertex, int32_t group, int32_t removed, int32_t before, int32_t after,
               std::span<const int32_t> others);

  // Replaces triangles around `vertex`: removes those in `old`, which must exist, and adds those in
  // `made`. Then joins all triangles there to new fans (chains of neighbouring triangles).
  void exchange(int32_t vertex, std::span<const Spoke> old, std::span<const Spoke> made);

  // Stores a new triangle, which apply() will add to the octree. Doesn't enter it in the fans, the
  // chains of neighbouring triangles around each vertex.
  void make(const Triangle& triangle);

  // Removes a position with all its triangles. Doesn't change the fans of its neighbours, the
  // chains of triangles around them.
  void remove(int32_t coord);

  // Changes the octree, too: deletes the triangles at removed positions and adds the new triangles.
  void apply();

  std::vector<Vertex> vertices;
  std::vector<Coord> coords;

 private:
  static constexpr int32_t kSlot = 4;  // size of the smallest memory for a fan, counted in records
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
  const dotCoord* centre_;  // null if the mesh contains the whole level
  bool isChanged_ = false;
  // In the constructor, all triangles that were read from the octree. Afterwards, the new triangles
  // that apply() will add to the octree.
  std::vector<Triangle> triangles_;
  std::vector<dotVertex*> vertexRecords_;
  std::vector<dotGroup*> groups_;
  std::vector<Fan> fans_;  // each followed by its outer vertices
  int32_t free_[32];       // first free memory of each size class
  std::vector<Spoke> spokes_;
  std::vector<int32_t> ring_;
};

// Calls `visit` with the three vertices of every triangle. Each triangle is in the fans of all
// three; it is reported for the vertex with the lowest index.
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
