// The meshes of a shape as every format with triangles sees them: in which order they come and what
// their vertices hold.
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

// Levels of detail, and the body that moves them.
struct MeshSet {
  const dotLodSet* levels;
  const dvfBody* body;
};

// Each set once: body by body its own, then those of its curves and faces. Annotations have theirs
// for themselves.
std::vector<MeshSet> meshSetsOf(const dvfShape* shape);

template <class Action>
void forEachGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// Those in full detail. `set` may be null.
template <class Action>
void forEachFullGroup(const dotLodSet* set, Action action) {
  for (const dotLod* lod = set ? set->lods : nullptr; lod; lod = lod->next) {
    if (lod->nearDist != 0) continue;
    for (const dotGroup* group = lod->groups; group; group = group->next) action(group);
  }
}

// The corners of all triangles, of some more than once.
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

// Three corners for each triangle, in the order of the group's lists.
std::vector<dotVertex*> trianglesOf(const dotGroup* group);

// The same for a single strip or fan.
std::vector<dotVertex*> trianglesOf(const dotStrip* record, bool isFan);

// The same for what stands beside strips and fans: all triangles when nobody arranged them.
std::vector<dotVertex*> singleTrianglesOf(const dotGroup* group);

// In their order along the strip or fan. None, with a warning, when its triangles don't hang
// together as one: they have to be written singly.
std::vector<dotVertex*> verticesOf(const dotStrip* record, bool isFan);

std::vector<dotVertex*> verticesOf(const dotPolyline* polyline);

// The vertices of each polyline, then of each single line.
std::vector<std::vector<dotVertex*>> linesOf(const dotGroup* group);

// The layers of a body, a face or curves, the last one first. Shared strings.
std::vector<const char*> layersOf(const dpgAttrList& attributes);

// How the meshes of a body lie in the file, for formats in which bodies have no place of their own.
class Placement {
 public:
  explicit Placement(const dvfBody* body);
  bool isMirror() const { return mirror_; }        // triangles have to be turned round
  const float* matrix() const { return matrix_; }  // null when the body stays where it is
  void movePoint(float point[3]) const;
  void turnNormal(float normal[3]) const;

 private:
  const float* matrix_;
  bool mirror_;
};

// Appends position, normal, colour and texture coordinates, as far as they are in `format`. What a
// vertex lacks gets a default.
void appendVertex(std::vector<float>* values, const dotVertex* vertex, uint8_t format);

}  // namespace writers
