// Writes meshes. All levels of detail of a mesh share one numbered list of vertices, to which their
// triangles, lines and points refer by index.
#include <algorithm>
#include <cmath>

#include "foundation/dpg/error.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "writers/ol/context.h"
#include "writers/ol/records/mesh.h"
#include "writers/shared/meshes.h"

namespace ol {
namespace {

using writers::forEachGroup;

// Calls `action` for the vertices of a group of triangles and lines. Their order is that in which
// the file numbers them. With `points`, also calls it for those of single points.
template <class Action>
void forEachVertex(const dotGroup* group, bool points, Action action) {
  writers::forEachCorner(group, action);
  for (const dotLine* line = group->lines; line; line = line->next) {
    for (dotVertex* end : line->ends) action(end);
  }
  if (!points) return;
  for (const dotPoint* point = group->points; point; point = point->next) action(point->vertex);
}

// Numbers the vertices in all levels of detail from 1, and returns them in this order. The number
// is stored in the vertex's member `degree` and in the `mark` of its position. A vertex that has
// only a position, without a normal or colour, gets the number of another vertex at the same
// position, if there is one.
std::vector<const dotVertex*> numberVertices(const dotLodSet* set, bool points) {
  size_t triangles = 0;
  forEachGroup(set, [&](const dotGroup* group) {
    triangles += group->triangleCount;
    forEachVertex(group, points, [](dotVertex* vertex) {
      vertex->degree = 0;
      vertex->coord->mark = 0;
    });
  });
  std::vector<const dotVertex*> numbered;
  numbered.reserve(triangles);  // usually there are fewer vertices than triangles
  for (const bool plain : {false, true}) {
    forEachGroup(set, [&](const dotGroup* group) {
      if ((group->kind == 0) != plain) return;
      forEachVertex(group, points, [&](dotVertex* vertex) {
        if (vertex->degree != 0) return;
        if (!plain || vertex->coord->mark == 0) {
          numbered.push_back(vertex);
          vertex->coord->mark = numbered.size();
        }
        vertex->degree = static_cast<int32_t>(plain ? vertex->coord->mark : numbered.size());
      });
    });
  }
  return numbered;
}

uint32_t index(const dotVertex* vertex) { return static_cast<uint32_t>(vertex->degree - 1); }

// Returns the coordinates and other values of all vertices as one list of numbers. `type`
// (DOT_VERTEX_...) tells which values each vertex has.
std::vector<float> valuesOf(const std::vector<const dotVertex*>& vertices, uint8_t type) {
  std::vector<float> values;
  values.reserve(vertices.size() * PolyformRecord::floatsPerVertex(type));
  for (const dotVertex* vertex : vertices) writers::appendVertex(&values, vertex, type);
  return values;
}

bool has(const dotTriangle* triangle, const dotVertex* vertex) {
  return std::find(triangle->corners, triangle->corners + 3, vertex) != triangle->corners + 3;
}

void writeIndices(Output* output, Tag tag, std::vector<uint32_t> indices) {
  if (!indices.empty()) write(output, IndicesRecord{tag, std::move(indices)});
}

// Writes the triangles of a linked list. `next` is the member that points to the next one. `most`
// is the greatest possible number of triangles, or 0 if unknown.
void writeTriangles(Output* output, const dotTriangle* first, dotTriangle* dotTriangle::*next,
                    size_t most = 0) {
  if (!first) return;
  std::vector<uint32_t> indices;
  indices.reserve(3 * most);
  for (const dotTriangle* t = first; t; t = t->*next) {
    for (const dotVertex* corner : t->corners) indices.push_back(index(corner));
  }
  writeIndices(output, Tag::triangle, std::move(indices));
}

// Finds out with which corner of its first triangle a strip or fan begins; `tag` says which of the
// two it is. Returns the index of that corner, from 0 to 2. Returns -1, after a warning, if the
// triangles don't form a strip or fan; the caller then writes them one by one.
int startCorner(const dotTriangle* first, Tag tag) {
  const dotTriangle* second = first->stripNext;
  const dotTriangle* third = second->stripNext;
  constexpr char kFallback[] = "falling back to triangle list representation.\n";

  int start = 0;
  while (start < 3 && has(second, first->corners[start])) start++;
  if (start == 3) {  // two triangles with the same three vertices
    if (!third) return 0;
    const auto shared = std::count_if(first->corners, first->corners + 3,
                                      [&](const dotVertex* v) { return has(third, v); });
    if (shared > 1) {
      dpgWarning(2, "Found three triangle shareing two vertices in tristrip/fan - %s", kFallback);
      return -1;
    }
    start = 0;
  } else if (tag == Tag::trifan) {
    start = (start + 2) % 3;
  }
  if (tag == Tag::trifan || !third) return start;

  const bool secondTurns = has(third, first->corners[(start + 1) % 3]);
  const bool thirdTurns = has(third, first->corners[(start + 2) % 3]);
  if (thirdTurns && !secondTurns) return start;
  if (thirdTurns) {
    dpgWarning(2, "Found duplicate turning vertex in tristrip - %s", kFallback);
  } else if (secondTurns) {
    dpgWarning(2, "Found lefthanded tristrip - %s", kFallback);
  } else {
    dpgWarning(2, "Failed to find turning vertex in tristrip - %s", kFallback);
  }
  return -1;
}

void writeStrip(Output* output, const dotTriangle* first, Tag tag) {
  const int start = first->stripNext ? startCorner(first, tag) : -1;
  if (start < 0) {
    writeTriangles(output, first, &dotTriangle::stripNext);
    return;
  }
  const dotVertex* window[3];  // vertices of the last triangle; in a fan the first one always stays
  std::vector<uint32_t> indices;
  for (int i = 0; i < 3; i++) {
    window[i] = first->corners[(start + i) % 3];
    indices.push_back(index(window[i]));
  }
  for (const dotTriangle* t = first->stripNext; t; t = t->stripNext) {
    if (tag == Tag::tristrip) window[0] = window[1];
    window[1] = window[2];
    window[2] = dotTriangleOtherVertex(t, window[0], window[1]);
    if (!window[2]) {
      dpgWarning(2,
                 "Failed to find turning vertex in tristrip - falling back to triangle list "
                 "representation.\n");
      writeTriangles(output, first, &dotTriangle::stripNext);
      return;
    }
    indices.push_back(index(window[2]));
  }
  writeIndices(output, tag, std::move(indices));
}

void writeStrips(Output* output, const dotStrip* first, Tag tag) {
  for (const dotStrip* strip = first; strip; strip = strip->next) {
    if (strip->first) {
      writeStrip(output, strip->first, tag);
      continue;
    }
    std::vector<uint32_t> indices;
    for (uint32_t i = 0; i < strip->count; i++) indices.push_back(index(strip->vertices[i]));
    writeIndices(output, tag, std::move(indices));
  }
}

void writePolyline(Output* output, const dotPolyline* polyline) {
  std::vector<uint32_t> indices;
  for (const dotVertex* vertex : writers::verticesOf(polyline)) indices.push_back(index(vertex));
  writeIndices(output, Tag::polyline, std::move(indices));
}

void writeLines(Output* output, const dotLine* first, dotLine* dotLine::*next) {
  std::vector<uint32_t> indices;
  for (const dotLine* line = first; line; line = line->*next) {
    for (const dotVertex* end : line->ends) indices.push_back(index(end));
  }
  writeIndices(output, Tag::line, std::move(indices));
}

void writeGroup(Context* context, const dotGroup* group) {
  Output* output = &context->output;
  MeshRecord mesh;
  mesh.decalOffset = group->decalOffset;
  mesh.appearance = reference(context, group->appearance);
  mesh.vertexType = context->thumbnail ? 0 : group->kind;
  open(output, mesh);

  // The function dotGroupOptimise arranges triangles in strips and fans, and lines in polylines.
  // Without it, a group has only the lists of its triangles and lines.
  if (group->fans || group->strips || group->singleTriangles) {
    writeStrips(output, group->fans, Tag::trifan);
    writeStrips(output, group->strips, Tag::tristrip);
    writeTriangles(output, group->singleTriangles, &dotTriangle::stripNext, group->triangleCount);
  } else {
    writeTriangles(output, group->triangles, &dotTriangle::next, group->triangleCount);
  }
  if (group->polylines || group->singleLines) {
    for (const dotPolyline* p = group->polylines; p; p = p->next) writePolyline(output, p);
    writeLines(output, group->singleLines, &dotLine::chainNext);
  } else {
    writeLines(output, group->lines, &dotLine::next);
  }
  if (context->mode >= MODE_V7A) {
    std::vector<uint32_t> indices;
    for (const dotPoint* p = group->points; p; p = p->next) indices.push_back(index(p->vertex));
    writeIndices(output, Tag::point, std::move(indices));
  }
  close(output);
}

// ---- Results of an analysis

// Returns the analysis results called `name`, such as stresses, for each vertex number. Vertices
// that aren't in a triangle have null. If a vertex of a triangle has no such result, prints a
// warning and returns an empty list.
std::vector<const dotVertexAttribute*> findResults(const dotLodSet* set, const char* name,
                                                   size_t vertexCount) {
  std::vector<const dotVertexAttribute*> results(vertexCount);
  const dotVertexAttribute* first = nullptr;
  bool complete = true;
  const auto find = [&](const dotVertex* vertex) {
    if (!complete) return;
    const dotVertexAttribute* found = dotVertexGetAttribute(vertex, name);
    if (!first) first = found;
    complete = found && found->count == first->count && found->type == first->type;
    if (complete) {
      results[index(vertex)] = found;
    } else {
      dpgWarning(1, "Missing simulation attribute [%s] for vertex [%d]\n", name, vertex->degree);
    }
  };
  forEachGroup(set, [&](const dotGroup* group) { writers::forEachCorner(group, find); });
  if (!first || !complete) return {};
  if (first->type != 0) {
    dpgWarning(1, "Can not write generic vertex attribute of type other than float\n");
    return {};
  }
  return results;
}

void writeResults(Context* context, const dotLodSet* set, const dvfAttributeGroup* loadCase,
                  size_t vertexCount) {
  const std::vector<const dotVertexAttribute*> results =
      findResults(set, loadCase->name, vertexCount);
  const auto first = std::find_if(results.begin(), results.end(),
                                  [](const dotVertexAttribute* result) { return result; });
  if (first == results.end() || (*first)->count == 0) return;
  const uint32_t stride = (*first)->count;
  VertexAttributeRecord record;
  record.flags = VertexAttributeRecord::MINIMUM | VertexAttributeRecord::MAXIMUM;
  record.name = text(loadCase->name);
  record.type = static_cast<int32_t>((*first)->components);
  record.stride = static_cast<int32_t>(stride);
  record.vertexCount = static_cast<int32_t>(vertexCount);
  record.values.resize(stride * vertexCount);
  double smallest = INFINITY, largest = -INFINITY;
  for (size_t i = 0; i < vertexCount; i++) {
    if (!results[i]) continue;
    const std::span values(static_cast<const float*>(results[i]->data), stride);
    std::copy(values.begin(), values.end(), record.values.begin() + i * stride);
    double size = values[0];
    if (stride > 1) {
      size = 0;
      for (const float value : values) size = std::hypot(size, value);
    }
    if (size < smallest) record.minimum.assign(values.begin(), values.end());
    if (size > largest) record.maximum.assign(values.begin(), values.end());
    smallest = std::min(smallest, size);
    largest = std::max(largest, size);
  }
  open(&context->output, std::move(record));
  context->attributes.writeUses(&context->output, loadCase->attributes);
  close(&context->output);
}

}  // namespace

void writeMeshes(Context* context, const dotLodSet* set) {
  if (!set) return;
  Output* output = &context->output;
  uint8_t type = 0;
  forEachGroup(set, [&](const dotGroup* group) { type |= group->kind; });
  if (type & DOT_VERTEX_NORMAL) type &= ~DOT_VERTEX_COLOUR;
  if (context->compact || context->thumbnail) type = 0;

  const std::vector<const dotVertex*> vertices = numberVertices(set, context->mode >= MODE_V7A);
  open(output, PolyformRecord{type, valuesOf(vertices, type)});
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    LodRecord level{lod->nearDist, lod->farDist, lod->lodType, {}};
    if (lod->hasCentre) level.centre = std::to_array(lod->centre);
    open(output, level);
    for (const dotGroup* group = lod->groups; group; group = group->next) {
      writeGroup(context, group);
    }
    close(output);
  }
  for (const dvfAttributeGroup* group = context->node->attributeGroups; group;
       group = group->next) {
    if (dvfIsLoadCaseName(group)) writeResults(context, set, group, vertices.size());
  }
  close(output);
}

}  // namespace ol
