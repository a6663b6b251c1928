// Positions and vertices of a mesh.
//
// A position exists once for each exact bit pattern of its coordinates (so 0.0 and -0.0 are two);
// on it hang the vertices that differ in format or in their data. Vertices are made by
// dotOctreeAddVertex and its kin (octree.h) and know every primitive that uses them.
#pragma once

#include <cstdint>

struct dmAttribute;
struct dotCoord;
struct dotOctree;
struct dpgHash;

enum dotVertexFormat : uint8_t {
  DOT_VERTEX_PLAIN = 0,
  DOT_VERTEX_NORMAL = 0x1,
  DOT_VERTEX_COLOUR = 0x2,
  DOT_VERTEX_UV = 0x4,
  DOT_VERTEX_EXTRA = 0x8,
};

enum dotReferenceTag : uint8_t {
  DOT_REF_TRIANGLE = 1,
  DOT_REF_LINE = 2,
  DOT_REF_POINT = 3,
  DOT_REF_TEXT = 4,
  DOT_REF_SHELF = 5,  // stands for others: stages/shelf.h
};

struct dotVertex {
  dotVertex* next;  // of the same position, older
  dotCoord* coord;
  dmAttribute* refs;    // DOT_REF_...: the primitives that use the vertex, newest first
  dpgHash* attributes;  // name to dotVertexAttribute; null until there is one
  union {               // the colour wins when the format has both
    float normal[3];
    float colour[4];
  };
  float uv[2];
  float extra[3];  // turned with the vertex like a direction
  int32_t degree;  // scratch
  uint8_t format;  // DOT_VERTEX_...
};

struct dotCoord {
  dotCoord* next;       // in its leaf
  dotVertex* vertices;  // newest first
  float pos[3];
  uint32_t corners;  // triangle corners here: tells where a search is short, nothing else
  uint64_t mark;     // scratch
};

// Named values of one vertex, such as results of an analysis.
struct dotVertexAttribute {
  uint32_t count;
  uint32_t components;  // below 5
  uint32_t type;        // 0 to 6, see dotVertexAttributeSize
  void* data;           // `count` values of the type
};

dotVertex* dotVertexCreate();  // on no position yet
dotCoord* dotCoordCreate();

// Nobody sees such a difference: 0.006 degrees of a normal, a fraction of a step of 8-bit colour,
// half a pixel of a texture that is 5,000 wide.
constexpr float kSameVertexValue = 0.0001f;

// Whether a vertex has this format and, for each of its data, values that differ by no more than
// kSameVertexValue. Null passes.
bool dotVertexMatches(const dotVertex* vertex, uint8_t format, const float normal[3],
                      const float colour[4], const float uv[2], const float extra[3]);

// The vertex that the octree holds for a copy of `vertex`, moved by `matrix` when given. Named
// values are copied only with a matrix.
dotVertex* dotVertexCopy(dotOctree* octree, const dotVertex* vertex, const float matrix[16]);

// Deletes every primitive that uses the vertex, too. The position stays.
void dotVertexDelete(dotOctree* octree, dotVertex* vertex);

// Takes the vertex off its position.
void dotVertexUnlink(dotVertex* vertex);

// Joins the vertices of a position that are alike and drops those that nothing uses. 0 when none is
// left and the position was removed, else 1. Triangles and lines that collapse are deleted.
int dotCoordMergeVertices(dotOctree* octree, dotCoord* coord);

// Deletes the vertices, then the position. It must be out of its leaf.
void dotCoordFree(dotOctree* octree, dotCoord* coord);

// A name that is there already keeps its values. Null for a null argument or 5 components and more.
dotVertexAttribute* dotVertexSetAttribute(dotVertex* vertex, const char* name, uint32_t count,
                                          uint32_t components, uint32_t type, const void* data);
dotVertexAttribute* dotVertexGetAttribute(const dotVertex* vertex, const char* name);

// Bytes of one value; 0 for an unknown type.
uint32_t dotVertexAttributeSize(uint32_t type);

// The tables behind them.
dpgHash* dotVertexDataTableCreate();
dotVertexAttribute* dotVertexDataAdd(dpgHash* table, const char* name, uint32_t count,
                                     uint32_t components, uint32_t type, const void* data);
void dotVertexDataTablePut(dpgHash* table, const char* name, dotVertexAttribute* entry);
dotVertexAttribute* dotVertexDataFind(const dpgHash* table, const char* name);
int dotVertexDataCopy(dotVertexAttribute* target, const dotVertexAttribute* source);  // 0 or -1
int dotVertexDataTableCopy(dpgHash* target, dpgHash* source);                         // 0 or -1
void dotVertexDataFree(dotVertexAttribute* entry);  // its values only
void dotVertexDataTableFree(dpgHash* table);
