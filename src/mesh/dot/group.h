// Groups: the primitives of one level of detail that share appearance and vertex format.
//
// Beside the plain lists of its primitives a group keeps records of how they were made: strips,
// fans and single triangles, polylines and single lines. Writers read only the records. They are
// complete while every addition was recorded (DOT_GROUP_TRIANGLES_RECORDED, ..._LINES_...);
// otherwise dotGroupOptimise (strip.h) builds them. Whoever deletes or changes primitives drops the
// records first: dotGroupClearRecords.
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

// A strip or a fan: a chain of triangles or, in array mode, the vertices alone.
struct dotStrip {
  dotStrip* next;
  dotTriangle* first;    // chained by stripNext; null in array mode
  dotVertex** vertices;  // owned; null unless in array mode or kept by a reader
  uint32_t count;        // of `vertices`
};

struct dotPolyline {
  dotPolyline* next;
  dotLine* first;  // chained by chainNext
};

enum dotGroupFlag : uint8_t {
  DOT_GROUP_TRIANGLES_RECORDED = 0x1,
  DOT_GROUP_LINES_RECORDED = 0x2,
  DOT_GROUP_ARRAY_MODE = 0x4,  // strips and fans are kept as arrays, without triangles
};

enum dotRecordKind : uint32_t { DOT_RECORDS_TRIANGLES = 0x1, DOT_RECORDS_LINES = 0x2 };

struct dotGroup {
  dotGroup* next;
  dotLod* lod;  // null while unlinked
  dappAppearance* appearance;

  dotStrip* strips;  // records
  dotStrip* fans;
  dotTriangle* singleTriangles;  // chained by stripNext
  dotPolyline* polylines;
  dotLine* singleLines;  // chained by chainNext

  dotTriangle* triangles;  // everything, newest first
  dotLine* lines;
  dotPoint* points;
  dotText* texts;

  dotGroup* copy;  // the last one that dotGroupCopy made
  uint32_t triangleCount;
  uint8_t kind;        // DOT_VERTEX_... of the vertices in use
  int8_t decalOffset;  // drawing order of coplanar layers: 0 ordinary, 1 text, 2 arrows
  uint8_t flags;       // DOT_GROUP_...
};

dotGroup* dotGroupCreate();
void dotGroupDelete(dotGroup* group);
void dotGroupUnlink(dotGroup* group);  // from its LOD
void dotGroupEmpty(dotGroup* group);   // deletes its primitives; their vertices stay

// Triangles and lines that collapse to a position are refused and counted in the octree. The result
// of strips, fans and polylines is the record, so null can mean "added, but not recorded".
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

// Forgets the records (DOT_RECORDS_...). The primitives stay, and further ones aren't recorded.
void dotGroupClearRecords(dotGroup* group, uint32_t kinds);

// Copies share the vertices when the source is in the same octree and there is no matrix. Records
// aren't copied.
dotGroup* dotGroupCopy(dotOctree* octree, dotGroup* group, const float matrix[16]);
void dotGroupCopyContents(dotOctree* octree, dotGroup* target, const dotGroup* source,
                          const float matrix[16]);

int dotGroupGetBBox(const dotGroup* group, float box[6]);     // returns 0
int dotGroupExtendBBox(const dotGroup* group, float box[6]);  // returns 0
uint32_t dotGroupCountLines(const dotGroup* group);

void dotGroupClearTriangleMarks(dotGroup* group);
void dotGroupSetTriangleMarks(dotGroup* group, uint32_t value);
void dotGroupClearLineMarks(dotGroup* group);

// What the records hold, as vertices in order. The array is the caller's, free() it. -1 when a
// strip can't be walked as one: write its triangles singly.
int dotLineChainPolyline(const dotPolyline* polyline, dotVertex*** vertices);
int dotStripGetVertices(const dotStrip* strip, dotVertex*** vertices);
int dotTriangleChainGetVertices(const dotTriangle* first, bool isFan, dotVertex*** vertices);

// Reverses a singly linked list whose records begin with their successor.
void dotListReverse(void* head);
