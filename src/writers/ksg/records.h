// Geometry files (.ksg): the layout that their writer and reader share.
//
// The binary form, little-endian:
//   10       "KS-KSG0100": the last four digits are the version
//   4        where the first section starts
//   2 2      number of sections, 0
//   1 1 1 4  of the section: 5, 1, a text's length (0), its size in the file
//            the section, a gzip member: one record SECTION
//
// A record:
//   2        bits 0 to 8 tag, 9 to 11 bytes of the size, 12 to 14 bytes of the flags, 15 has children
//   0 to 4   size of the data
//   0 to 4   flags, which say what data there is
//            data, in the order of the flags
//            with children: records, up to a word 0
//
// Sizes and numbers within data are varints: seven bits a byte, the lowest first, and bit 7 where
// more follow. Indices are runs: each is stored as its distance from the one before it less 1, in as
// many bytes as the largest index needs (Run).
//
//   SECTION
//     APPEARANCES: APPEARANCE ...    kMaterialFields
//     LAYER, NUMBERED_LAYER ...      a text or its number
//     LAYER_GROUP ...                count, layers in as many bytes as their number needs
//     POOL                           box, count, positions in 3 x 3 bytes: each the step from the one
//                                    before it in 2^24ths of the box; how many are plain vertices
//       VERTICES ...                 count, run of positions; packed normals, each XORed with the one
//                                    before it; colours in 4 x 2 bytes
//     BODY ...                       layer or layer group
//       MESH_GROUP                   list of vertices, appearance, layer, layer group
//         MESH, TRIANGLES, LINES     base (in the width of the list), width of its indices
//         FACE                       the same, and a run of edge lines
//           FANS, STRIPS, POLYLINES  count, then for each its triangles or lines and a run of vertices
//           SINGLE_TRIANGLES, SINGLE_LINES  count and a run
//       WIREFRAME                    the same without a mesh around
//       EDGE_LINE                    list of vertices, base, width, count and run of points
//
// The list 0 are the plain vertices, if there are any: the first positions of the pool. Runs go on
// through a whole record.
//
// The text form (text.cpp) has the same tree in XML. It can't be read back.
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
  TRIANGLES,  // nothing else
  LINES,
  FACE,  // the triangles of an exact face, with the edges around it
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
  // APPEARANCE
  BASE_COLOUR = 0x1,  // ambient, and 0.85 of it diffuse
  AMBIENT = 0x2,
  DIFFUSE = 0x4,
  EMISSIVE = 0x8,
  SPECULAR = 0x10,  // and shininess
  OPACITY = 0x20,
  // LAYER, NUMBERED_LAYER
  HIDDEN = 0x1,
  // POOL
  HAS_PLAIN_VERTICES = 0x1,
  // VERTICES
  HAS_NORMALS = 0x1,
  HAS_COLOURS = 0x2,
  // BODY
  IS_SOLID = 0x1,
  IS_DATUM = 0x2,
  IS_SINGLE_SIDED = 0x4,
  BODY_LAYER = 0x10,
  BODY_LAYER_GROUP = 0x20,
  // MESH_GROUP
  GROUP_LIST = 0x1,
  GROUP_APPEARANCE = 0x2,
  GROUP_LAYER = 0x4,
  GROUP_LAYER_GROUP = 0x8,
  // MESH, TRIANGLES, LINES, FACE
  MESH_BASE = 0x1,
  MESH_WIDTH = 0x2,
  FACE_EDGE_LINES = 0x4,
  // WIREFRAME, EDGE_LINE
  LINE_LIST = 0x1,
  LINE_BASE = 0x2,
  LINE_WIDTH = 0x4,
  LINE_POINTS = 0x8,
};

constexpr struct {
  Flag flag;
  const char* name;  // in the text form
  int count;
} kMaterialFields[] = {{BASE_COLOUR, "base_color", 3}, {AMBIENT, "ambient_color", 3},
                       {DIFFUSE, "diffuse_color", 3},  {EMISSIVE, "emissive_color", 3},
                       {SPECULAR, "specularity", 4},   {OPACITY, "opacity", 1}};

// What an appearance has whose fields are absent.
constexpr float kAmbient = 1, kDiffuse = 0.85f, kSpecular = 0.8f, kShininess = 32;

constexpr double kPoolSteps = 0xFFFFFF;  // positions lie on 2^24 places of each side of the box

// Bytes for each of `count` different indices.
constexpr int widthOf(uint64_t count) {
  return count <= 1u << 8 ? 1 : count <= 1u << 16 ? 2 : count <= 1u << 24 ? 3 : 4;
}

// Turns indices into what is stored, and back.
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
