// Positions and vertices of a mesh.
//
// A position exists only once for each exact bit pattern of its coordinates (so 0.0 and -0.0
// differ). It owns one vertex for each combination of format and data that is used there. Vertices
// are created by dotOctreeAddVertex and similar functions (octree.h) and list all primitives that
// use them.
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
  DOT_REF_SHELF = 5,  // a group of references that were set aside: stages/shelf.h
};

struct dotVertex {
  dotVertex* next;  // next older vertex at the same position
  dotCoord* coord;
  dmAttribute* refs;    // the primitives that use the vertex (DOT_REF_...), newest first
  dpgHash* attributes;  // maps names to dotVertexAttribute; null if there are none
  union {               // if the format has both, only the colour is stored
    float normal[3];
    float colour[4];
  };
  float uv[2];
  float extra[3];  // a direction: rotated when the vertex is transformed
  int32_t degree;  // for temporary use by any algorithm
  uint8_t format;  // DOT_VERTEX_...
};

struct dotCoord {
  dotCoord* next;       // in the same leaf of the octree
  dotVertex* vertices;  // newest first
  float pos[3];
  uint32_t corners;  // number of triangle corners here; used only to choose the shorter search
  uint64_t mark;     // for temporary use by any algorithm
};

// Named values of one vertex, such as results of an analysis. The name is the key in the vertex's
// table.
struct dotVertexAttribute {
  uint32_t count;
  uint32_t components;  // at most 4
  uint32_t type;        // 0 to 6, see dotVertexAttributeSize
  void* data;           // `count` values of the type
};

dotVertex* dotVertexCreate();  // not yet at any position
dotCoord* dotCoordCreate();

// The greatest difference of two values that count as equal. It is invisible: 0.006 degrees of a
// normal, less than a step of an 8-bit colour, half a pixel of a texture that is 5,000 pixels wide.
constexpr float kSameVertexValue = 0.0001f;

// Whether a vertex has this format and its data differ from the given ones by at most
// kSameVertexValue. Data given as null aren't compared.
bool dotVertexMatches(const dotVertex* vertex, uint8_t format, const float normal[3],
                      const float colour[4], const float uv[2], const float extra[3]);

// Copies a vertex into `octree`, transformed by `matrix` unless that is null, and returns the copy.
// If `octree` has an equal vertex already, returns that one instead. The vertex's named values,
// such as results of an analysis, are copied, too.
dotVertex* dotVertexCopy(dotOctree* octree, const dotVertex* vertex, const float matrix[16]);

// Deletes the vertex and all primitives that use it, but not its position.
void dotVertexDelete(dotOctree* octree, dotVertex* vertex);

// Removes the vertex from its position.
void dotVertexUnlink(dotVertex* vertex);

// Merges equal vertices of a position and deletes unused ones, as well as triangles and lines that
// collapse. Returns 1, or 0 if no vertex was left and the position was deleted too.
int dotCoordMergeVertices(dotOctree* octree, dotCoord* coord);

// Deletes a position and its vertices. The position must already have been removed from its leaf.
void dotCoordFree(dotOctree* octree, dotCoord* coord);

// Gives a vertex further values under a name, such as results of an analysis. If it already has
// values with this name, these stay, and the new ones are ignored. Returns null if an argument is
// null, the type is unknown or there are more than 4 components.
dotVertexAttribute* dotVertexSetAttribute(dotVertex* vertex, const char* name, uint32_t count,
                                          uint32_t components, uint32_t type, const void* data);
dotVertexAttribute* dotVertexGetAttribute(const dotVertex* vertex, const char* name);

// A vertex may have further values, such as results of an analysis. Returns the size in bytes of
// one such value of the given type, or 0 for an unknown type.
uint32_t dotVertexAttributeSize(uint32_t type);

// A vertex may have further values, such as results of an analysis. They are stored under names in
// a table of the vertex (dotVertex::attributes). These functions work on such tables.
dpgHash* dotVertexDataTableCreate();
dotVertexAttribute* dotVertexDataAdd(dpgHash* table, const char* name, uint32_t count,
                                     uint32_t components, uint32_t type, const void* data);
void dotVertexDataTablePut(dpgHash* table, const char* name, dotVertexAttribute* entry);
dotVertexAttribute* dotVertexDataFind(const dpgHash* table, const char* name);
// A vertex may have further data beside its normal, colour and texture coordinates: sets of values,
// each with a name. Copies one of these sets to `target`, whose old contents aren't freed. Returns
// 0 on success, -1 if an argument is null.
int dotVertexDataCopy(dotVertexAttribute* target, const dotVertexAttribute* source);
// Copies all further values of a vertex, such as results of an analysis, from its table to that of
// another vertex. Returns 0 on success, -1 if an argument is null.
int dotVertexDataTableCopy(dpgHash* target, dpgHash* source);
void dotVertexDataFree(dotVertexAttribute* entry);  // frees the values, not the entry
void dotVertexDataTableFree(dpgHash* table);
