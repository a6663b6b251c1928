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

// A set of levels of detail, and the body to which it belongs.
struct MeshSet {
  const dotLodSet* levels;
  const dvfBody* body;
};

// Returns the mesh sets of a shape, each once: for every body its own set, then those of its curves
// and faces. Annotations aren't included.
std::vector<MeshSet> meshSetsOf(const dvfShape* shape);

template <class Action>
void forEachGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// Visits the groups in full detail. `set` may be null.
template <class Action>
void forEachFullGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set ? set->lods : nullptr; lod; lod = lod->next) {
    if (lod->nearDist != 0) continue;
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// Visits the corners of all triangles. Some vertices are visited more than once.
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

// Returns three corners for each triangle, in the order of the group's lists.
std::vector<dotVertex*> trianglesOf(const dotGroup* group);

// Returns three corners for each triangle of a strip or fan.
std::vector<dotVertex*> trianglesOf(const dotStrip* record, bool isFan);

// Returns three corners for each triangle that isn't in a strip or fan. If the group has no
// records, these are all its triangles.
std::vector<dotVertex*> singleTrianglesOf(const dotGroup* group);

// Returns the vertices in their order along the strip or fan. Returns none, with a warning, if the
// triangles don't form one; write them as single triangles then.
std::vector<dotVertex*> verticesOf(const dotStrip* record, bool isFan);

std::vector<dotVertex*> verticesOf(const dotPolyline* polyline);

// Returns the vertices of each polyline, then those of each single line.
std::vector<std::vector<dotVertex*>> linesOf(const dotGroup* group);

// Returns the layers of a body, a face or curves, the last one first. The texts are shared strings.
std::vector<const char*> layersOf(const dpgAttrList& attributes);

// Moves the meshes of a body to their place in the file. For formats in which bodies can't have a
// transformation.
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

// Appends the position of a vertex and those of its normal, colour and texture coordinates that
// `format` contains. Missing data are replaced by defaults.
void appendVertex(std::vector<float>* values, const dotVertex* vertex, uint8_t format);

}  // namespace writers
