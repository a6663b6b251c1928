// The meshes of a shape, as the writers of all formats with triangles need them: in a fixed order
// and with complete vertex data.
#pragma once

#include <cstdint>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/triangle.h"

struct dotVertex;
struct dpgAttrList;
struct dvfBody;
struct dvfShape;

namespace writers {

// The mesh of a body, face or curve in several levels of detail, and the body to which it belongs.
struct MeshSet {
  const dotLodSet* levels;
  const dvfBody* body;
};

// Returns all meshes of a shape, each once: for every body its own mesh, then those of its curves
// and faces. The meshes of annotations aren't included.
std::vector<MeshSet> meshSetsOf(const dvfShape* shape);

template <class Action>
void forEachGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// Calls `action` for the groups (triangles and lines with the same appearance) in the most detailed
// level. `set` may be null.
template <class Action>
void forEachFullGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set ? set->lods : nullptr; lod; lod = lod->next) {
    if (lod->nearDist != 0) continue;
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// Calls `action` for the corners of all triangles in a group. Most vertices belong to several
// triangles and are visited more than once.
template <class Action>
void forEachCorner(const dotGroup* group, Action action) {
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    for (dotVertex* corner : t->corners) action(corner);
  }
  for (const dotStrip* first : {group->fans, group->strips}) {
    for (const dotStrip* strip = first; strip; strip = strip->next) {
      for (uint32_t i = 0; i < strip->count; i++) action(strip->vertices[i]);
    }
  }
}

// Returns the corners of all triangles in a group, three for each, in the order of the group's
// lists.
std::vector<dotVertex*> trianglesOf(const dotGroup* group);

// Returns the corners of the triangles in a strip or fan, three for each.
std::vector<dotVertex*> trianglesOf(const dotStrip* record, bool isFan);

// Returns the corners of the triangles that aren't in a strip or fan, three for each. If the group
// has no strips and fans, these are all its triangles.
std::vector<dotVertex*> singleTrianglesOf(const dotGroup* group);

// Returns the vertices of a strip or fan in their order. If the triangles don't form one, prints a
// warning and returns none; then write them one by one.
std::vector<dotVertex*> verticesOf(const dotStrip* record, bool isFan);

std::vector<dotVertex*> verticesOf(const dotPolyline* polyline);

// Returns lists of connected vertices: one for each polyline of a group, then one for each single
// line.
std::vector<std::vector<dotVertex*>> linesOf(const dotGroup* group);

// Returns the names of the layers to which a body, face or curve belongs, the last one first. The
// caller doesn't free the texts.
std::vector<const char*> layersOf(const dpgAttrList& attributes);

// Moves the vertices of a body to where the body lies in the product. This is for file formats in
// which a body can't have a transformation of its own.
class Placement {
 public:
  explicit Placement(const dvfBody* body);
  bool isMirror() const { return mirror_; }        // if true, reverse the corners of triangles
  const float* matrix() const { return matrix_; }  // null if the body isn't moved
  void movePoint(float point[3]) const;
  void turnNormal(float normal[3]) const;

 private:
  const float* matrix_;
  float inverse_[16];  // of `matrix_`, unless that is null
  bool mirror_;
};

// Appends the position of a vertex to `values`, then its normal, colour and texture coordinates.
// `format` (a combination of DOT_VERTEX_NORMAL, DOT_VERTEX_COLOUR and DOT_VERTEX_UV) says which of
// these are appended. If the vertex lacks one of them, a default takes its place.
void appendVertex(std::vector<float>* values, const dotVertex* vertex, uint8_t format);

}  // namespace writers
