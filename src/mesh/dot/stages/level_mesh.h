// Inside the library: the triangles of a level in arrays, for stages that look at each position many
// times. Their records lie all over the memory; here a neighbourhood takes a few cache lines.
//
//   dotLevelMesh mesh(octree, distance);
//   dotForEachCoord(octree->root, [&](dotCoord* coord) { mesh.add(coord); });
//   ... mesh.create(...), mesh.remove(...) ...
//   mesh.apply();
//
// Everything has a number, its place in an array. The marks of triangles and positions and the
// degrees of vertices belong to the mesh as long as it lives; then the marks are 0.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

struct dotCoord;
struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

class dotLevelMesh {
 public:
  static constexpr int32_t kNone = -1;

  // Corner i of triangle t has the number 4 t + i.
  static int32_t cornerOf(int32_t triangle, int i) { return 4 * triangle + i; }
  static int32_t triangleOf(int32_t corner) { return corner >> 2; }
  static int placeOf(int32_t corner) { return corner & 3; }

  struct Triangle {
    int32_t vertices[3];
    int32_t next[3];      // corners at the same vertex, newest first
    int32_t previous[3];  // kNone for the first one
    int32_t group;
    uint32_t age;   // the later one has the greater number; 0 for those of the octree
    bool isMarked;  // at the disposal of the stage
  };
  struct Vertex {
    float pos[3];
    float normal[3];
    int32_t coord;
    int32_t corners;  // the first one, or kNone
    uint32_t format;  // DOT_VERTEX_...
  };
  struct Coord {
    int32_t begin, end;  // vertices, newest first
    int32_t corners;     // how many
    bool isSmooth;       // the same

    bool has(int32_t vertex) const { return vertex >= begin && vertex < end; }
  };

  dotLevelMesh(dotOctree* octree, float distance);
  ~dotLevelMesh();
  dotLevelMesh(const dotLevelMesh&) = delete;

  void reserveAll();  // before the whole level is added

  // A position with all its triangles. Returns its number. The other corners of these triangles get
  // numbers, too, but their lists are complete only when they are added themselves.
  int32_t add(dotCoord* coord);

  int32_t create(int32_t group, const int32_t vertices[3]);
  void link(int32_t triangle);  // enters it at its vertices, first in their lists
  void unlink(int32_t triangle);
  void remove(int32_t triangle);  // an unlinked one

  // Brings the octree up to date.
  void apply();

  // Calls `visit` with each corner at a position.
  template <class Visit>
  void forEachCorner(int32_t coord, Visit visit) const {
    for (int32_t v = coords[coord].begin; v < coords[coord].end; v++) {
      for (int32_t c = vertices[v].corners; c != kNone;) {
        visit(c);
        c = triangles[triangleOf(c)].next[placeOf(c)];
      }
    }
  }

  // The vertex of the corner that comes `steps` (1 or 2) after this one in its triangle.
  int32_t after(int32_t corner, int steps) const {
    const int place = placeOf(corner) + steps;
    return triangles[triangleOf(corner)].vertices[place < 3 ? place : place - 3];
  }

  std::vector<Triangle> triangles;
  std::vector<Vertex> vertices;
  std::vector<Coord> coords;
  dotCoord* recordOf(int32_t coord) const { return coordRecords_[coord]; }

 private:
  int32_t numberOf(dotCoord* coord);
  int32_t numberOf(dotTriangle* triangle);
  int32_t numberOf(dotGroup* group);

  dotOctree* octree_;
  float distance_;
  std::vector<dotCoord*> coordRecords_;
  std::vector<dotVertex*> vertexRecords_;
  std::vector<dotTriangle*> triangleRecords_;  // null for those that came later
  std::vector<dotGroup*> groups_;
  std::unordered_map<dotGroup*, int32_t> groupNumbers_;
  int32_t lastGroup_ = 0;
  std::vector<int32_t> free_;           // triangles
  std::vector<dotTriangle*> replaced_;  // records of removed triangles
  uint32_t age_ = 0;
};
