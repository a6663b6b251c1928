/*
 * Builds, copies and takes apart the groups that hold triangles, lines, points and texts. Adding a
 * triangle or line also enters it in the records, as long as these are complete. That is judged
 * before the primitive is created, and a gap in a new chain drops the records of its kind as a
 * whole. dotGroupCopyContents makes triangles and lines without records. In array mode strips and
 * fans are bare vertex arrays, which are stored and copied on a path of their own.
 */
#include "mesh/dot/group.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dm/matrix.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

dotGroup* dotGroupCreate() { return dpgPoolNew<dotGroup>(); }

void dotGroupUnlink(dotGroup* group) {
  if (!group->lod) return;
  // `link` points to the pointer that leads to the group, so the head of the list needs no case of
  // its own.
  dotGroup** link = &group->lod->groups;
  while (*link && *link != group) link = &(*link)->next;
  if (*link) *link = group->next;
  group->next = nullptr;
  group->lod = nullptr;
}

void dotGroupEmpty(dotGroup* group) {
  // The records go first, since they point to triangles and lines that are about to be deleted.
  // The loops rely on each delete call taking the head off its list.
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES | DOT_RECORDS_LINES);
  while (group->triangles) dotTriangleDelete(group->triangles);
  while (group->lines) dotLineDelete(group->lines);
  while (group->points) dotPointDelete(group->points);
  while (group->texts) dotTextDelete(group->texts);
}

void dotGroupDelete(dotGroup* group) {
  dotGroupEmpty(group);
  dotGroupUnlink(group);
  dpgPoolDelete(group);
}

namespace {

void freeStrips(dotStrip** list) {
  while (dotStrip* strip = *list) {
    *list = strip->next;
    free(strip->vertices);
    dpgPoolDelete(strip);
  }
}

}  // namespace

// In array mode the strips and fans are the only form in which their shape is kept, so clearing
// the triangle records there discards the shape itself.
void dotGroupClearRecords(dotGroup* group, uint32_t kinds) {
  if (kinds & DOT_RECORDS_TRIANGLES) {
    freeStrips(&group->strips);
    freeStrips(&group->fans);
    group->singleTriangles = nullptr;
    group->flags &= ~DOT_GROUP_TRIANGLES_RECORDED;
  }
  if (kinds & DOT_RECORDS_LINES) {
    while (dotPolyline* polyline = group->polylines) {
      group->polylines = polyline->next;
      dpgPoolDelete(polyline);
    }
    group->singleLines = nullptr;
    group->flags &= ~DOT_GROUP_LINES_RECORDED;
  }
}

namespace {

// Whether every triangle of the group belongs to one of its strips and fans or to its list of
// single triangles (group.h). Only then may the next triangle be entered there too. Also true for a
// group without triangles. recordsLines does the same for lines.
bool recordsTriangles(const dotGroup* group) {
  return group->flags & DOT_GROUP_TRIANGLES_RECORDED || !group->triangles;
}

bool recordsLines(const dotGroup* group) {
  return group->flags & DOT_GROUP_LINES_RECORDED || !group->lines;
}

}  // namespace

dotTriangle* dotGroupAddTriangle(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b,
                                 dotVertex* c) {
  // Asked before the creation, because the new triangle itself would make group->triangles
  // non-null, and a group that was empty would look unrecorded.
  const bool record = recordsTriangles(group);
  dotTriangle* triangle = dotTriangleCreate(octree, group, a, b, c);
  if (triangle && record) {
    triangle->stripNext = group->singleTriangles;
    group->singleTriangles = triangle;
    group->flags |= DOT_GROUP_TRIANGLES_RECORDED;
  }
  return triangle;
}

namespace {

dotStrip* pushStrip(dotStrip** list) {
  dotStrip* strip = dpgPoolNew<dotStrip>();
  strip->next = *list;
  *list = strip;
  return strip;
}

dotStrip* pushArray(dotStrip** list, int32_t count, dotVertex* const* vertices) {
  dotStrip* strip = pushStrip(list);
  strip->vertices = static_cast<dotVertex**>(dpgMalloc(count * sizeof(dotVertex*)));
  // With a count of 0 `vertices` may be null, which memcpy need not accept even for 0 bytes.
  if (count) memcpy(strip->vertices, vertices, count * sizeof(dotVertex*));
  strip->count = count;
  return strip;
}

// Adds the triangles of a strip or fan with `count` vertices. For each i from 2 to count - 1,
// `corners(i, out)` writes the three corners of a triangle to `out`. If all triangles could be
// made, one new strip or fan in `list` joins them, and is returned. Otherwise the result is null,
// and the triangles that could be made are in the group without a strip or fan. This also happens
// if other triangles of the group had none before.
template <class Corners>
dotStrip* addChain(dotOctree* octree, dotGroup* group, dotStrip** list, int32_t count,
                   Corners corners) {
  const bool record = recordsTriangles(group);
  dotTriangle* first = nullptr;
  dotTriangle** tail = &first;
  bool complete = true;
  for (int32_t i = 2; i < count; i++) {
    dotVertex* v[3];
    corners(i, v);
    if (dotTriangle* triangle = dotTriangleCreate(octree, group, v[0], v[1], v[2])) {
      *tail = triangle;
      // The tail moves only when a triangle was made, so the links have no gap. The next triangle
      // may then share no edge with the one before it, so an incomplete chain can't serve as a
      // strip.
      tail = &triangle->stripNext;
    } else {
      complete = false;
    }
  }
  if (!first || !record) return nullptr;
  if (!complete) {
    // The new triangles are in no record, so the older records are no longer complete and must go.
    // If the flag is off, the group had no triangles before, and leaving it off is enough.
    if (group->flags & DOT_GROUP_TRIANGLES_RECORDED) {
      dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
    }
    return nullptr;
  }
  group->flags |= DOT_GROUP_TRIANGLES_RECORDED;
  dotStrip* strip = pushStrip(list);
  strip->first = first;
  return strip;
}

}  // namespace

dotStrip* dotGroupAddTristrip(dotOctree* octree, dotGroup* group, int32_t count,
                              dotVertex* const* w) {
  if (group->flags & DOT_GROUP_ARRAY_MODE) {
    // Arrays of 0 to 2 vertices are stored here too, whereas a fan needs at least 3 in either
    // mode.
    return count < 0 ? nullptr : pushArray(&group->strips, count, w);
  }
  return addChain(octree, group, &group->strips, count, [w](int32_t i, dotVertex** v) {
    // Every second triangle swaps its last two corners so that all face the same way: vertices 0
    // to 4 give (0, 1, 2), (1, 3, 2) and (2, 3, 4).
    const bool odd = i & 1;
    v[0] = w[i - 2];
    v[1] = w[odd ? i : i - 1];
    v[2] = w[odd ? i - 1 : i];
  });
}

dotStrip* dotGroupAddTrifan(dotOctree* octree, dotGroup* group, int32_t count,
                            dotVertex* const* w) {
  if (count < 3) return nullptr;
  if (group->flags & DOT_GROUP_ARRAY_MODE) return pushArray(&group->fans, count, w);
  return addChain(octree, group, &group->fans, count, [w](int32_t i, dotVertex** v) {
    v[0] = w[0];
    v[1] = w[i - 1];
    v[2] = w[i];
  });
}

dotLine* dotGroupAddLine(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b) {
  const bool record = recordsLines(group);
  dotLine* line = dotLineCreate(octree, group, a, b);
  if (line && record) {
    line->chainNext = group->singleLines;
    group->singleLines = line;
    group->flags |= DOT_GROUP_LINES_RECORDED;
  }
  return line;
}

dotPolyline* dotGroupAddPolyline(dotOctree* octree, dotGroup* group, int32_t count,
                                 dotVertex* const* vertices) {
  const bool record = recordsLines(group);
  dotLine* first = nullptr;
  dotLine** tail = &first;
  bool complete = true;
  // Four vertices give three lines, each starting where the previous one ends. A count below 2
  // gives none, and the result is null.
  for (int32_t i = 1; i < count; i++) {
    if (dotLine* line = dotLineCreate(octree, group, vertices[i - 1], vertices[i])) {
      *tail = line;
      tail = &line->chainNext;
    } else {
      complete = false;
    }
  }
  if (!first || !record) return nullptr;
  if (!complete) {
    if (group->flags & DOT_GROUP_LINES_RECORDED) dotGroupClearRecords(group, DOT_RECORDS_LINES);
    return nullptr;
  }
  group->flags |= DOT_GROUP_LINES_RECORDED;
  dotPolyline* polyline = dpgPoolNew<dotPolyline>();
  polyline->first = first;
  polyline->next = group->polylines;
  group->polylines = polyline;
  return polyline;
}

dotPoint* dotGroupAddPoint(dotOctree*, dotGroup* group, dotVertex* vertex) {
  dotPoint* point = dpgPoolNew<dotPoint>();
  point->group = group;
  point->vertex = vertex;
  point->next = group->points;
  if (group->points) group->points->prev = point;
  group->points = point;
  dotPointLinkVertex(point);
  return point;
}

dotText* dotGroupAddText(dotOctree*, dotGroup* group, dotVertex* vertex, const float axis1[3],
                         const float axis2[3], const char* string) {
  dotText* text = dpgPoolNew<dotText>();
  text->group = group;
  text->vertex = vertex;
  memcpy(text->axis1, axis1, sizeof text->axis1);
  memcpy(text->axis2, axis2, sizeof text->axis2);
  // The text holds a duplicate, so a text made by dotGroupCopyContents doesn't share the string of
  // its source.
  text->text = dpgStrdup(string);
  text->next = group->texts;
  if (group->texts) group->texts->prev = text;
  group->texts = text;
  dotTextRegister(text);
  return text;
}

dotGroup* dotGroupCopy(dotOctree* octree, dotGroup* group, const float matrix[16]) {
  dotGroup* copy = dotGroupCreate();
  copy->appearance = group->appearance;
  copy->kind = group->kind;
  // Array mode must be set before the contents are copied, since it decides how
  // dotGroupAddTristrip and dotGroupAddTrifan store them. The recorded flags aren't taken over,
  // because the copied triangles and lines get no records.
  copy->flags = group->flags & DOT_GROUP_ARRAY_MODE;
  dotGroupCopyContents(octree, copy, group, matrix);
  group->copy = copy;
  return copy;
}

namespace {

// Copies strips and fans that are only arrays of vertices. `counterpart` returns the copy of a
// vertex. With `isMirror`, the triangles are turned over.
template <class Counterpart>
void copyArrays(dotOctree* octree, dotGroup* target, const dotGroup* source, bool isMirror,
                Counterpart counterpart) {
  std::vector<dotVertex*> vertices;
  const auto take = [&](const dotStrip* strip) {
    vertices.clear();
    for (uint32_t i = 0; i < strip->count; i++) vertices.push_back(counterpart(strip->vertices[i]));
  };
  for (const dotStrip* strip = source->strips; strip; strip = strip->next) {
    take(strip);
    // A strip's triangles run alternately one way and the other, so one more vertex turns all over.
    if (isMirror && !vertices.empty()) vertices.insert(vertices.begin(), vertices[0]);
    // For w0 w1 w2 the mirrored array is w0 w0 w1 w2: its first triangle has no area, and its
    // second is (w0, w2, w1), the old one turned over. A target without array mode gets the
    // triangles but no strip, since that first one isn't made.
    dotGroupAddTristrip(octree, target, static_cast<int32_t>(vertices.size()), vertices.data());
  }
  for (const dotStrip* fan = source->fans; fan; fan = fan->next) {
    take(fan);
    // The hub stays in front and the rim runs backwards: w0 w1 w2 w3 becomes w0 w3 w2 w1, so (w0,
    // w1, w2) turns into (w0, w2, w1).
    if (isMirror && !vertices.empty()) std::reverse(vertices.begin() + 1, vertices.end());
    dotGroupAddTrifan(octree, target, static_cast<int32_t>(vertices.size()), vertices.data());
  }
}

}  // namespace

void dotGroupCopyContents(dotOctree* octree, dotGroup* target, const dotGroup* source,
                          const float matrix[16]) {
  const dotLodSet* set = source->lod ? source->lod->set : nullptr;
  // The octree of the source is known only through its LOD. A group outside any LOD therefore gets
  // its vertices copied, even with a null matrix.
  const bool shared = !matrix && set && set->octree == octree;
  const auto counterpart = [&](dotVertex* vertex) {
    return shared ? vertex : dotVertexCopy(octree, vertex, matrix);
  };

  // A matrix that mirrors would turn the triangles over, so two of their corners are swapped.
  double transform[16];
  if (matrix) std::copy_n(matrix, 16, transform);
  const bool isMirror = matrix && dmdMatrixIsMirror(transform);
  for (const dotTriangle* triangle = source->triangles; triangle; triangle = triangle->next) {
    // C++ leaves the order of evaluating arguments open, so two corners are taken beforehand to
    // fix the order in which vertices are copied.
    dotVertex* const a = counterpart(triangle->corners[0]);
    dotVertex* const b = counterpart(triangle->corners[isMirror ? 2 : 1]);
    dotTriangleCreate(octree, target, a, b, counterpart(triangle->corners[isMirror ? 1 : 2]));
  }
  // dotTriangleCreate is called without making records, so those of the target are no longer
  // complete. This has to come before copyArrays, whose arrays go into the same lists and would be
  // freed.
  if (target->flags & DOT_GROUP_TRIANGLES_RECORDED) {
    dotGroupClearRecords(target, DOT_RECORDS_TRIANGLES);
  }
  if (source->flags & DOT_GROUP_ARRAY_MODE) {
    copyArrays(octree, target, source, isMirror, counterpart);
  }

  for (const dotLine* line = source->lines; line; line = line->next) {
    dotVertex* const a = counterpart(line->ends[0]);
    dotLineCreate(octree, target, a, counterpart(line->ends[1]));
  }
  if (target->flags & DOT_GROUP_LINES_RECORDED) dotGroupClearRecords(target, DOT_RECORDS_LINES);

  for (const dotPoint* point = source->points; point; point = point->next) {
    dotGroupAddPoint(octree, target, counterpart(point->vertex));
  }
  for (const dotText* text = source->texts; text; text = text->next) {
    dotText* copy = dotGroupAddText(octree, target, counterpart(text->vertex), text->axis1,
                                    text->axis2, text->text);
    copy->style = text->style;
    if (!matrix) continue;
    // The matrix has reached the position through the copied vertex, but the two axes are stored
    // in the text itself and have to be transformed separately.
    dmMatrixTransformDirection(copy->axis1, copy->axis1, matrix);
    dmMatrixTransformDirection(copy->axis2, copy->axis2, matrix);
  }
}

int dotGroupGetBBox(const dotGroup* group, float box[6]) {
  dotBoxClear(box);
  return dotGroupExtendBBox(group, box);
}

// The box is widened, not cleared, so one call per group gathers several groups in one box. Start
// with dotBoxClear, as dotGroupGetBBox does.
int dotGroupExtendBBox(const dotGroup* group, float box[6]) {
  for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    for (const dotVertex* corner : triangle->corners) dotBoxExtend(box, corner->coord->pos);
  }
  for (const dotLine* line = group->lines; line; line = line->next) {
    for (const dotVertex* end : line->ends) dotBoxExtend(box, end->coord->pos);
  }
  for (const dotPoint* point = group->points; point; point = point->next) {
    dotBoxExtend(box, point->vertex->coord->pos);
  }
  for (const dotText* text = group->texts; text; text = text->next) {
    dotBoxExtend(box, text->vertex->coord->pos);
  }
  return 0;
}

uint32_t dotGroupCountLines(const dotGroup* group) {
  uint32_t count = 0;
  for (const dotLine* line = group->lines; line; line = line->next) count++;
  return count;
}

void dotGroupClearTriangleMarks(dotGroup* group) { dotGroupSetTriangleMarks(group, 0); }

void dotGroupSetTriangleMarks(dotGroup* group, uint32_t value) {
  for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    triangle->mark = value;
  }
}

void dotGroupClearLineMarks(dotGroup* group) {
  for (dotLine* line = group->lines; line; line = line->next) line->mark = 0;
}

// Each record moves from the front of the list to the front of `reversed`: A B C becomes C B A,
// and an empty list stays empty. Only the first field of a record changes, so in a list that also
// has prev pointers these would keep their old values.
void dotListReverse(void* head) {
  struct Record {
    Record* next;
  };
  Record** list = static_cast<Record**>(head);
  Record* reversed = nullptr;
  while (Record* record = *list) {
    *list = record->next;
    record->next = reversed;
    reversed = record;
  }
  *list = reversed;
}
