// Geometry files (.ksg): the layout, which their writer and reader share.
//
// The binary form is little-endian. The first column gives the sizes of the fields in bytes:
//
//   10       "KS-KSG0100"; the last four digits are the version
//   4        offset of the first section
//   2 2      number of sections, 0
//   1 1 1 4  for the section: 5, 1, length of a text (0), size of the section in the file
//            the section: a gzip member that contains one record SECTION
//
// A record:
//
//   2        bits 0 to 8: tag; 9 to 11: how many bytes the size has; 12 to 14: how many bytes the
//            flags have; 15: the record has children
//   0 to 4   size of the data
//   0 to 4   flags, which say what the data contain
//            data, in the order of the flags
//            if it has children: their records, then a 16-bit 0
//
// Numbers within the data are varints: seven bits in each byte, the lowest first; bit 7 is set if
// another byte follows. Indices are stored as runs: each one as the difference from its
// predecessor, minus 1, in as many bytes as the largest index needs (class Run).
//
// The tree of records and their data:
//
//   SECTION
//     APPEARANCES: APPEARANCE ...    fields of the material, see kMaterialFields
//     LAYER, NUMBERED_LAYER ...      name of the layer, or its number
//     LAYER_GROUP ...                count, then the indices of its layers
//     POOL                           bounding box; number of positions; 3 x 3 bytes for each, the
//                                    difference from its predecessor in units of 1/2^24 of the box;
//                                    number of plain vertices
//       VERTICES ...                 count, run of positions; packed normals, each XORed with its
//                                    predecessor; colours in 4 x 2 bytes
//     BODY ...                       layer or layer group
//       MESH_GROUP                   list of vertices, appearance, layer, layer group
//         MESH, TRIANGLES, LINES     lowest index ("base"), number of bytes for each index
//         FACE                       the same as MESH, and a run of edge lines
//           FANS, STRIPS, POLYLINES  count; for each its number of triangles or lines and a run of
//                                    vertices
//           SINGLE_TRIANGLES, SINGLE_LINES  count and a run of vertices
//       WIREFRAME                    contains primitives like MESH, but belongs to no MESH_GROUP
//       EDGE_LINE                    list of vertices, base, bytes per index, count, run of points
//
// List 0 are the plain vertices, if there are any; they are the first positions of the pool. A run
// continues through all primitives of one record.
//
// The text form (text.cpp) has the same tree as XML. It can't be read back.
#pragma once

#include <cstddef>
#include <cstdint>

namespace ksg {

constexpr char kMagic[] = "KS-KSG0100";
constexpr uint8_t kSectionType = 5;

enum Tag : uint16_t {
  END = 0,
  SECTION = 5,
  APPEARANCES = 32,
  APPEARANCE,
  POOL,
  VERTICES,
  BODY,
  WIREFRAME,
  EDGE_LINE,
  LAYER,
  NUMBERED_LAYER,
  LAYER_GROUP,
  MESH_GROUP = 48,
  MESH,
  TRIANGLES,  // contains only triangles
  LINES,
  FACE,  // the triangles of an exact face, and the edges around it
  FANS = 64,
  STRIPS,
  SINGLE_TRIANGLES,
  POLYLINES,
  SINGLE_LINES,
};

enum TagWord : uint16_t {
  TAG_MASK = 0x1FF,
  SIZE_SHIFT = 9,
  FLAGS_SHIFT = 12,
  WIDTH_MASK = 7,
  HAS_CHILDREN = 0x8000,
};

enum Flag : uint32_t {
  NO_FLAGS = 0,
  // Flags of the record APPEARANCE. Most say that the record contains a value.
  BASE_COLOUR = 0x1,  // ambient colour; the diffuse colour is 0.85 times as bright
  AMBIENT = 0x2,
  DIFFUSE = 0x4,
  EMISSIVE = 0x8,
  SPECULAR = 0x10,  // specular colour and shininess
  OPACITY = 0x20,
  // Flag of the records LAYER and NUMBERED_LAYER, which contain the name or the number of a layer.
  // It means that the layer isn't visible.
  HIDDEN = 0x1,
  // Flags of the record POOL, which contains the positions of all vertices. Plain vertices are
  // those without a normal and colour.
  HAS_PLAIN_VERTICES = 0x1,
  // Flags of the record VERTICES, a list of vertices. They say what each vertex has in addition to
  // its position.
  HAS_NORMALS = 0x1,
  HAS_COLOURS = 0x2,
  // Flags of the record BODY, which contains the meshes of a body. With BODY_LAYER or
  // BODY_LAYER_GROUP, it also contains the index of the layer or group of layers to which the body
  // belongs.
  IS_SOLID = 0x1,
  IS_DATUM = 0x2,
  IS_SINGLE_SIDED = 0x4,
  BODY_LAYER = 0x10,
  BODY_LAYER_GROUP = 0x20,
  // Flags of the record MESH_GROUP, which contains meshes with the same appearance. They say which
  // numbers it begins with: those of a list of vertices, an appearance, a layer or a group of
  // layers.
  GROUP_LIST = 0x1,
  GROUP_APPEARANCE = 0x2,
  GROUP_LAYER = 0x4,
  GROUP_LAYER_GROUP = 0x8,
  // Flags of the records MESH, TRIANGLES, LINES and FACE, which contain triangles and lines. They
  // say which values come first: the lowest vertex index, the number of bytes for each index, and
  // the indices of the edges around a face.
  MESH_BASE = 0x1,
  MESH_WIDTH = 0x2,
  FACE_EDGE_LINES = 0x4,
  // Flags of the records WIREFRAME and EDGE_LINE, which contain edges. They say which values the
  // record contains: the number of a list of vertices, the lowest vertex index, the number of bytes
  // for each index, and the points of an edge.
  LINE_LIST = 0x1,
  LINE_BASE = 0x2,
  LINE_WIDTH = 0x4,
  LINE_POINTS = 0x8,
};

constexpr struct {
  Flag flag;
  const char* name;  // name in the text form
  int count;
} kMaterialFields[] = {{BASE_COLOUR, "base_color", 3}, {AMBIENT, "ambient_color", 3},
                       {DIFFUSE, "diffuse_color", 3},  {EMISSIVE, "emissive_color", 3},
                       {SPECULAR, "specularity", 4},   {OPACITY, "opacity", 1}};

// The colours and shininess of an appearance whose record doesn't contain them.
constexpr float kAmbient = 1, kDiffuse = 0.85f, kSpecular = 0.8f, kShininess = 32;

// Positions of vertices are rounded to one of 2^24 values along each side of the bounding box.
constexpr double kPoolSteps = 0xFFFFFF;

// Returns how many bytes are necessary for `count` different indices.
constexpr int widthOf(uint64_t count) {
  return count <= 1u << 8 ? 1 : count <= 1u << 16 ? 2 : count <= 1u << 24 ? 3 : 4;
}

// Converts a list of indices to the differences that the file contains, or back. Use one object for
// a whole list (run).
class Run {
 public:
  explicit Run(int width) : mask_(width >= 4 ? ~0u : (1u << 8 * width) - 1) {}
  uint32_t stored(uint32_t index) {
    const uint32_t step = index - next_;
    next_ = index + 1;
    return step & mask_;
  }
  uint32_t index(uint32_t stored) {
    const uint32_t index = (stored + next_) & mask_;
    next_ = index + 1;
    return index;
  }

 private:
  uint32_t mask_;
  uint32_t next_ = 0;
};

}  // namespace ksg
