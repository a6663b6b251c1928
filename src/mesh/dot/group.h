// Groups: the primitives of one level of detail that share appearance and vertex format.
//
// A group also keeps records of how its primitives were made: strips, fans and single triangles,
// polylines and single lines. Writers read only these records. They are complete while every
// primitive was recorded when it was added (DOT_GROUP_TRIANGLES_RECORDED,
// DOT_GROUP_LINES_RECORDED); otherwise dotGroupOptimise (strip.h) builds them. Before you delete or
// change primitives, drop the records with dotGroupClearRecords.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dotLine;
struct dotLod;
struct dotOctree;
struct dotPoint;
struct dotText;
struct dotTriangle;
struct dotVertex;

// A strip or a fan: a chain of triangles or, in a group with DOT_GROUP_ARRAY_MODE, only an array of
// vertices.
struct dotStrip {
  dotStrip* next;
  dotTriangle* first;    // linked through stripNext; null in array mode
  dotVertex** vertices;  // owned; null unless in array mode or set by a reader
  uint32_t count;        // length of `vertices`
};

struct dotPolyline {
  dotPolyline* next;
  dotLine* first;  // linked through chainNext
};

enum dotGroupFlag : uint8_t {
  DOT_GROUP_TRIANGLES_RECORDED = 0x1,
  DOT_GROUP_LINES_RECORDED = 0x2,
  DOT_GROUP_ARRAY_MODE = 0x4,  // strips and fans are kept as arrays, without triangles
};

enum dotRecordKind : uint32_t { DOT_RECORDS_TRIANGLES = 0x1, DOT_RECORDS_LINES = 0x2 };

struct dotGroup {
  dotGroup* next;
  dotLod* lod;  // null while the group belongs to no LOD
  dappAppearance* appearance;

  // The next five fields are the records: how the triangles and lines are arranged in strips, fans
  // and polylines.
  dotStrip* strips;
  dotStrip* fans;
  dotTriangle* singleTriangles;  // linked through stripNext
  dotPolyline* polylines;
  dotLine* singleLines;  // linked through chainNext

  dotTriangle* triangles;  // all triangles, the newest first
  dotLine* lines;
  dotPoint* points;
  dotText* texts;

  dotGroup* copy;  // the copy that dotGroupCopy made last
  uint32_t triangleCount;
  uint8_t kind;        // DOT_VERTEX_... bits that all vertices of the group have
  int8_t decalOffset;  // drawing order of coplanar layers: 0 ordinary, 1 text, 2 arrows
  uint8_t flags;       // DOT_GROUP_...
};

dotGroup* dotGroupCreate();
void dotGroupDelete(dotGroup* group);
void dotGroupUnlink(dotGroup* group);  // removes the group from its LOD
void dotGroupEmpty(dotGroup* group);   // deletes the primitives but not their vertices

// The dotGroupAdd... functions add primitives to the group. A triangle or line with two corners at
// one position isn't added but counted in octree->droppedTriangles or droppedLines. For strips,
// fans and polylines the result is the new dotStrip or dotPolyline. Null doesn't always mean that
// nothing was added: the triangles or lines may be in the group without a strip, fan or polyline
// that joins them.
dotTriangle* dotGroupAddTriangle(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b,
                                 dotVertex* c);
dotStrip* dotGroupAddTristrip(dotOctree* octree, dotGroup* group, int32_t count,
                              dotVertex* const* vertices);
dotStrip* dotGroupAddTrifan(dotOctree* octree, dotGroup* group, int32_t count,
                            dotVertex* const* vertices);
dotLine* dotGroupAddLine(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b);
dotPolyline* dotGroupAddPolyline(dotOctree* octree, dotGroup* group, int32_t count,
                                 dotVertex* const* vertices);
dotPoint* dotGroupAddPoint(dotOctree* octree, dotGroup* group, dotVertex* vertex);
dotText* dotGroupAddText(dotOctree* octree, dotGroup* group, dotVertex* vertex,
                         const float axis1[3], const float axis2[3], const char* text);

// Deletes the strips, fans and polylines (`kinds`: DOT_RECORDS_...) in which primitives are
// arranged. The primitives themselves stay, and those that are added later get no strip, fan or
// polyline either.
void dotGroupClearRecords(dotGroup* group, uint32_t kinds);

// Copies a group. The copy shares the vertices of the source if both are in the same octree and
// `matrix` is null. `matrix` transforms the copy; null leaves the positions unchanged. Only strips
// and fans without triangles (DOT_GROUP_ARRAY_MODE) are copied as such, others as triangles.
dotGroup* dotGroupCopy(dotOctree* octree, dotGroup* group, const float matrix[16]);
void dotGroupCopyContents(dotOctree* octree, dotGroup* target, const dotGroup* source,
                          const float matrix[16]);

int dotGroupGetBBox(const dotGroup* group, float box[6]);     // always returns 0
int dotGroupExtendBBox(const dotGroup* group, float box[6]);  // always returns 0
uint32_t dotGroupCountLines(const dotGroup* group);

void dotGroupClearTriangleMarks(dotGroup* group);
void dotGroupSetTriangleMarks(dotGroup* group, uint32_t value);
void dotGroupClearLineMarks(dotGroup* group);

// These functions write the vertices of a polyline, strip or fan, in order, to a new array, which
// the caller releases with free(), and return their number. They return -1 when the triangles don't
// form one strip or fan; the caller then writes them as single triangles.
int dotLineChainPolyline(const dotPolyline* polyline, dotVertex*** vertices);
int dotStripGetVertices(const dotStrip* strip, dotVertex*** vertices);
int dotTriangleChainGetVertices(const dotTriangle* first, bool isFan, dotVertex*** vertices);

// Reverses a singly linked list. `head` is the address of the pointer to the first element. In each
// element, the first field must be the pointer to the next one.
void dotListReverse(void* head);
