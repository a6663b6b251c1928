#include "mesh/dot/stages/normals.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "geometry/dmd/vector.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/vertex_data.h"
#include "mesh/dot/visit.h"
#include "mesh/dot/walk.h"

namespace {

enum Mark : uint32_t { FREE = 0, TAKEN = 1 };  // marks of triangles: whether they are in a fan

constinit thread_local float smoothCosine = 0.34202f;

bool needsNormal(const dotVertex* vertex) {
  return !(vertex->format & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR));
}

// Returns the next triangle of a smooth fan around `coord`, or null if the fan ends at `triangle`.
// With `forward` this is the neighbour at the edge that starts at `coord`, otherwise the neighbour
// at the edge that ends there.
dotTriangle* nextInFan(const dotTriangle* triangle, const dotCoord* coord, bool forward) {
  const int edge = (dotTriangleCornerAt(triangle, coord) + (forward ? 0 : 2)) % 3;
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    if (n->edge != edge || n->flags & (DOT_NEIGHBOUR_REVERSED | DOT_NEIGHBOUR_GROUP)) continue;
    if (n->neighbour->mark != FREE) continue;
    const float *a = dotTriangleNormal(triangle), *b = dotTriangleNormal(n->neighbour);
    if (a[0] * b[0] + a[1] * b[1] + a[2] * b[2] >= smoothCosine) return n->neighbour;
  }
  return nullptr;
}

void calcFanNormal(const dotTriangle* fan, const dotCoord* coord, float normal[3]) {
  const dmdVector centre = dotCoordPosition(coord);
  dmdVector sum = {0, 0, 0};
  for (const dotTriangle* t = fan; t; t = t->stripNext) {
    const int corner = dotTriangleCornerAt(t, coord);
    const dmdVector a = dotCoordPosition(t->corners[(corner + 1) % 3]->coord) - centre;
    const dmdVector b = dotCoordPosition(t->corners[(corner + 2) % 3]->coord) - centre;
    const double angle = std::atan2(length(cross(a, b)), dot(a, b));
    const float* n = dotTriangleNormal(t);
    sum = sum + angle * dmdVector(n[0], n[1], n[2]);
  }
  const double size = length(sum);
  if (size > 0) {
    sum = (1 / size) * sum;
  } else {
    sum = {0, 0, 1};
  }
  normal[0] = static_cast<float>(sum.x);
  normal[1] = static_cast<float>(sum.y);
  normal[2] = static_cast<float>(sum.z);
}

// Whether only triangles of the current fan use the vertex, in LODs with this near distance. These
// triangles are marked as TAKEN. Those of earlier fans are, too, but each fan has got vertices of
// its own, so they don't use this one any more.
bool belongsToFan(const dotVertex* vertex, float distance) {
  for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
    if (ref->tag != DOT_REF_TRIANGLE) return false;
    const auto* triangle = static_cast<const dotTriangle*>(ref->value);
    if (triangle->mark != TAKEN || !dotGroupIsSelected(triangle->group, distance)) return false;
  }
  return true;
}

// Returns a vertex that has the data of `plain` and this normal, and creates it if necessary. Only
// the newest vertices are searched, since a position with many creases has one vertex for each.
dotVertex* addVertexWithNormal(dotOctree* octree, const dotVertex* plain, const float normal[3]) {
  const uint8_t format = plain->format | DOT_VERTEX_NORMAL;
  const auto same = [](const float* a, const float* b, int count) {
    return std::equal(a, a + count, b);
  };
  int searched = 16;
  for (dotVertex* v = plain->coord->vertices; v && searched > 0; v = v->next, searched--) {
    if (v->format == format && same(v->normal, normal, 3) && same(v->uv, plain->uv, 2) &&
        same(v->extra, plain->extra, 3)) {
      return v;
    }
  }
  dotOctreeForgetVertices(octree, plain->coord);
  dotVertex* vertex = dotVertexCreate();
  vertex->coord = plain->coord;
  vertex->format = format;
  std::copy_n(normal, 3, vertex->normal);
  std::copy_n(plain->uv, 2, vertex->uv);
  std::copy_n(plain->extra, 3, vertex->extra);
  dotVertexCopyAttributes(vertex, plain);
  vertex->next = plain->coord->vertices;
  plain->coord->vertices = vertex;
  octree->vertexCount++;
  return vertex;
}

// Moves the triangles and other primitives of a group to another group with the same appearance,
// whose vertices have no normals. That group is created if it is missing.
void stripNormals(dotOctree* octree, dotGroup* group) {
  const uint8_t kind = group->kind & ~DOT_VERTEX_NORMAL;
  dotGroup* target = dotLodGetGroup(group->lod, group->appearance, kind);
  const auto strip = [=](const dotVertex* v) {
    dotVertex* plain =
        dotCoordAddVertex(octree, v->coord, kind, nullptr, v->colour, v->uv, v->extra);
    dotVertexCopyAttributes(plain, v);
    return plain;
  };
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
  if (group->triangles) dotGroupClearRecords(target, DOT_RECORDS_TRIANGLES);
  while (dotTriangle* triangle = group->triangles) {
    dotVertex* corners[3];
    std::transform(triangle->corners, triangle->corners + 3, corners, strip);
    dotTriangleDelete(triangle);
    dotTriangleCreate(octree, target, corners[0], corners[1], corners[2]);
  }
  if (group->lines) dotGroupClearRecords(target, DOT_RECORDS_LINES);
  for (const dotLine* line = group->lines; line; line = line->next) {
    dotLineCreate(octree, target, strip(line->ends[0]), strip(line->ends[1]));
  }
  for (const dotPoint* point = group->points; point; point = point->next) {
    dotGroupAddPoint(octree, target, strip(point->vertex));
  }
  for (const dotText* text = group->texts; text; text = text->next) {
    dotGroupAddText(octree, target, strip(text->vertex), text->axis1, text->axis2, text->text)
        ->style = text->style;
  }
  dotGroupDelete(group);
}

}  // namespace

void dotGroupSetNormaliseAngle(float cosine) { smoothCosine = cosine; }

void dotTriangleGrowNormalFan(dotOctree* octree, float distance, dotTriangle* triangle,
                              dotCoord* coord) {
  triangle->mark = TAKEN;
  triangle->stripNext = nullptr;
  dotTriangle* fan = triangle;
  for (const bool forward : {true, false}) {
    for (dotTriangle* t = triangle; (t = nextInFan(t, coord, forward));) {
      t->mark = TAKEN;
      t->stripNext = fan;
      fan = t;
    }
  }

  float normal[3];
  calcFanNormal(fan, coord, normal);
  const dotVertex* shared = nullptr;  // last vertex found to be used outside the fan too
  for (dotTriangle* t = fan; t; t = t->stripNext) {
    dotVertex*& corner = t->corners[dotTriangleCornerAt(t, coord)];
    if (!needsNormal(corner)) continue;
    if (corner != shared && belongsToFan(corner, distance)) {
      dotOctreeForgetVertices(octree, coord);
      corner->format |= DOT_VERTEX_NORMAL;
      std::copy_n(normal, 3, corner->normal);
    } else {
      shared = corner;
      dotTriangleUnlink(t);
      corner = addVertexWithNormal(octree, corner, normal);
      dotTriangleCalcNormal(t);
    }
  }
}

int dotCoordNormalise(dotOctree* octree, float distance, dotCoord* coord) {
  const dotVertex* plain = coord->vertices;
  while (plain && !needsNormal(plain)) plain = plain->next;
  if (!plain) return 0;
  dotOctreeLinkNeighbours(octree);
  std::vector<dotTriangle*> triangles;
  triangles.reserve(coord->corners);
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    assert(!(triangle->group->flags & DOT_GROUP_TRIANGLES_RECORDED));
    if (!needsNormal(triangle->corners[dotTriangleCornerAt(triangle, coord)])) continue;
    triangle->mark = FREE;
    triangles.push_back(triangle);
  }
  int fans = 0;
  for (dotTriangle* triangle : triangles) {
    if (triangle->mark != FREE) continue;
    dotTriangleGrowNormalFan(octree, distance, triangle, coord);
    fans++;
  }
  return fans > 0 ? fans - 1 : 0;
}

void dotGroupNormalise(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_NORMALS);
  dotStageReport("dotGroupNormalise with %d points - ", octree->coordCount);
  dotOctreeDiscardStrips(octree, distance, DOT_RECORDS_TRIANGLES);
  dotOctreeSetTriangleMarks(octree, distance, TAKEN);
  dotStageProgress progress;
  int breakAways = 0;
  dotForEachCoord(octree->root, [&](dotCoord* coord) {
    progress.step();
    breakAways += dotCoordNormalise(octree, distance, coord);
  });
  dotForEachGroup(octree, distance, [](dotGroup* group) {
    const bool isPlain = !(group->kind & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR));
    if (isPlain && group->triangles) group->kind |= DOT_VERTEX_NORMAL;
  });
  dotStageReport("%d Break-aways\n", breakAways);
}

void doGroupRemoveTriangleNormals(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_NORMALS);
  dotStageReport("doGroupRemoveTriangleNormals with %d points - ", octree->coordCount);
  dotForEachGroup(octree, distance, [&](dotGroup* group) {
    if (group->kind & DOT_VERTEX_NORMAL) stripNormals(octree, group);
  });
  dotStageReport("COMPLETE\n");
}
