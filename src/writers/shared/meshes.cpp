/*
 * Gives writers a simple view of the meshes in a shape, however they are stored. Triangles in
 * lists, strips or fans become flat lists with three corners each, and lines become lists of
 * vertices. The vertices in these lists still belong to the mesh, so a list must not outlive it.
 * Their positions are those before the body is placed: a caller applies `Placement` to the values
 * it has copied out.
 */
#include "writers/shared/meshes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <unordered_set>

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace writers {

std::vector<MeshSet> meshSetsOf(const dvfShape* shape) {
  std::vector<MeshSet> sets;
  // Keeps a mesh from being listed twice: an edge of a body can also be listed as a separate curve.
  std::unordered_set<const dotLodSet*> known;
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    const auto add = [&](const dotLodSet* set) {
      // A mesh that several bodies reach is listed with the first of them.
      if (known.insert(set).second) sets.push_back({set, body});
    };
    if (body->lodSet) add(body->lodSet);
    dvfForEachElementMesh(body, add);
  }
  return sets;
}

// A record holds either a chain of triangles or an array of vertices. The chain takes precedence,
// and its triangles are already oriented.
std::vector<dotVertex*> trianglesOf(const dotStrip* record, bool isFan) {
  std::vector<dotVertex*> corners;
  for (const dotTriangle* t = record->first; t; t = t->stripNext) {
    corners.insert(corners.end(), t->corners, t->corners + 3);
  }
  if (record->first) return corners;
  dotVertex** v = record->vertices;
  // The vertices a b c d give a b c and c b d as a strip, but a b c and a c d as a fan. Fewer than
  // three vertices give no triangle.
  for (uint32_t i = 2; i < record->count; i++) {
    // The triangles of a strip alternate between both orientations, so reverse every second one.
    const bool turned = !isFan && i % 2 == 1;
    dotVertex* first = isFan ? v[0] : v[i - 2];
    corners.insert(corners.end(), {turned ? v[i - 1] : first, turned ? first : v[i - 1], v[i]});
  }
  return corners;
}

std::vector<dotVertex*> verticesOf(const dotStrip* record, bool isFan) {
  if (!record->first) return {record->vertices, record->vertices + record->count};
  dotVertex** vertices = nullptr;
  const int count = dotTriangleChainGetVertices(record->first, isFan, &vertices);
  // Frees the array on every return, after the vertices have been copied into the result. The
  // vertices themselves stay with the mesh.
  const dpgOwned<dotVertex*> owned(vertices);
  if (count < 1 || std::find(vertices, vertices + count, nullptr) != vertices + count) {
    dpgWarning(2, "Failed to generate %s - falling back to triangle list representation.\n",
               isFan ? "trifan" : "tristrip");
    // The empty result tells the caller to write the triangles of this record one by one.
    return {};
  }
  return {vertices, vertices + count};
}

std::vector<dotVertex*> trianglesOf(const dotGroup* group) {
  std::vector<dotVertex*> corners;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    corners.insert(corners.end(), t->corners, t->corners + 3);
  }
  for (const bool isFan : {true, false}) {
    for (const dotStrip* s = isFan ? group->fans : group->strips; s; s = s->next) {
      // Without this they would appear twice, as the loop above has already added them.
      if (s->first) continue;  // its triangles are in the group's list
      const std::vector<dotVertex*> more = trianglesOf(s, isFan);
      corners.insert(corners.end(), more.begin(), more.end());
    }
  }
  return corners;
}

std::vector<dotVertex*> singleTrianglesOf(const dotGroup* group) {
  // Once a group is arranged, the triangles outside its strips and fans form a list of their own,
  // linked by `stripNext`. Otherwise all triangles count as single and are linked by `next`. The
  // start and the link must be chosen together.
  const bool isArranged = group->fans || group->strips || group->singleTriangles;
  const auto next = isArranged ? &dotTriangle::stripNext : &dotTriangle::next;
  std::vector<dotVertex*> corners;
  for (const dotTriangle* t = isArranged ? group->singleTriangles : group->triangles; t;
       t = t->*next) {
    corners.insert(corners.end(), t->corners, t->corners + 3);
  }
  return corners;
}

std::vector<dotVertex*> verticesOf(const dotPolyline* polyline) {
  dotVertex** vertices;
  const int count = dotLineChainPolyline(polyline, &vertices);
  const dpgOwned<dotVertex*> owned(vertices);
  return {vertices, vertices + count};
}

std::vector<std::vector<dotVertex*>> linesOf(const dotGroup* group) {
  std::vector<std::vector<dotVertex*>> lines;
  for (const dotPolyline* p = group->polylines; p; p = p->next) lines.push_back(verticesOf(p));
  // Follows the same scheme as single triangles: lines outside the polylines have their own list
  // and link, and without any arrangement all lines are taken. Each becomes a list of two
  // vertices.
  const bool isArranged = group->polylines || group->singleLines;
  const auto next = isArranged ? &dotLine::chainNext : &dotLine::next;
  for (const dotLine* l = isArranged ? group->singleLines : group->lines; l; l = l->*next) {
    lines.push_back({l->ends[0], l->ends[1]});
  }
  return lines;
}

std::vector<const char*> layersOf(const dpgAttrList& attributes) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(&attributes, dpgLayerKey->name);
  if (!entry) return {};
  const char* const* first = entry->values;
  // Returns the values from last to first, so a, b becomes b, a. The strings aren't copied, which
  // lets callers compare layers by address.
  return {std::reverse_iterator(first + entry->count), std::reverse_iterator(first)};
}

// ---- Placement

namespace {

bool isIdentity(const float m[16]) {
  for (int i = 0; i < 16; i++) {
    // The ones of a 4 x 4 identity are at 0, 5, 10 and 15, the multiples of 5. The comparison is
    // exact, so even a tiny deviation counts as a move.
    if (m[i] != (i % 5 == 0 ? 1.f : 0.f)) return false;
  }
  return true;
}

// Returns the determinant of the part of a matrix that rotates and scales. It is negative for a
// mirror image.
float determinant(const float m[16]) {
  return m[0] * (m[5] * m[10] - m[6] * m[9]) - m[1] * (m[4] * m[10] - m[6] * m[8]) +
         m[2] * (m[4] * m[9] - m[5] * m[8]);
}

}  // namespace

// A null `matrix_` stands for a body that isn't moved, and turns the methods below into no-ops.
// Otherwise it points into the body, which must outlive the placement. `mirror_` reads `matrix_`,
// so the class must declare `matrix_` first.
Placement::Placement(const dvfBody* body)
    : matrix_(isIdentity(body->transform) ? nullptr : body->transform),
      mirror_(matrix_ && determinant(matrix_) < 0) {
  if (matrix_) dmMatrixInvert(inverse_, matrix_);
}

void Placement::movePoint(float point[3]) const {
  if (matrix_) dmMatrixTransformPoint(point, point, matrix_);
}

void Placement::turnNormal(float normal[3]) const {
  if (!matrix_) return;
  // The transposed inverse keeps a normal perpendicular to its surface, also when the body is
  // stretched in one direction.
  float turned[3];
  // If x is stretched by 2, the first row of the inverse is 0.5 0 0, and the normal direction (1,
  // 1, 0) becomes (0.5, 1, 0) before it is scaled to length 1.
  for (int k = 0; k < 3; k++) {
    const float* row = inverse_ + 4 * k;
    turned[k] = normal[0] * row[0] + normal[1] * row[1] + normal[2] * row[2];
  }
  const float length = std::hypot(turned[0], turned[1], turned[2]);
  // Written as a negation so that it also catches NaN. The normal then stays as it was.
  if (!(length > 0) || !std::isfinite(length)) return;  // a flattened body
  for (int k = 0; k < 3; k++) normal[k] = turned[k] / length;
}

// ---- Vertices

void appendVertex(std::vector<float>* values, const dotVertex* vertex, uint8_t format) {
  constexpr float kNormal[3] = {0, 0, 1};
  constexpr float kColour[4] = {0, 0, 0, 1};
  constexpr float kUv[2] = {0, 0};
  // Data that the format asks for but the vertex lacks is filled with a default, so each vertex
  // yields the same number of values. With normals and texture coordinates that is 3 + 3 + 2 = 8.
  // The order is fixed: position, normal, colour, texture coordinates.
  const auto append = [&](uint8_t data, const float* own, const float* otherwise, int count) {
    if (!(format & data)) return;
    const float* from = vertex->format & data ? own : otherwise;
    values->insert(values->end(), from, from + count);
  };
  values->insert(values->end(), vertex->coord->pos, vertex->coord->pos + 3);
  append(DOT_VERTEX_NORMAL, vertex->normal, kNormal, 3);
  append(DOT_VERTEX_COLOUR, vertex->colour, kColour, 4);
  append(DOT_VERTEX_UV, vertex->uv, kUv, 2);
}

}  // namespace writers
