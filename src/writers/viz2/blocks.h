// The blocks of geometry files (.bgf) and material files (.bmf), which their writer and reader
// share.
//
//   8   "KVR-BIZ2"
//       blocks; the last one is END
//
// A block is little-endian:
//
//   2   token; its two highest bits tell whether the length has 1, 2 or 4 bytes
//   1-4 length of the content
//       the content: values or further blocks
//
//   HEADER    VERSION, then UNIT or, in a material file, FILE_TYPE
//   BOUNDARY  SPHERE (centre, radius), BOX (minimum, maximum, three zeros)
//   OBJECT    LEVELs, or only GEO_GROUPs if the shape has a single level
//   LEVEL     DISTANCE (near, far or -1), CENTRE if all meshes have the same one, GEO_GROUPs
//   GEO_GROUP FRONT_MATERIAL, BACK_MATERIAL if both sides are visible, VERTEX_FORMAT,
//             then a MESH, LINEs and POINTS
//   MESH      vertices, then STRIPs and TRIANGLES, which refer to the vertices by index
//   TEXTURE, MATERIAL  the blocks whose names begin with TEXTURE_ and MATERIAL_
//
// Texts have a terminating zero. The text form (.vgf, .vmf) has the same content: text_output.cpp.
#pragma once

#include <cstdint>

namespace viz2 {

constexpr char kMagic[] = "KVR-BIZ2";
constexpr char kTextMagic[] = "KVR-VIZ2";
constexpr uint8_t kMajorVersion = 2, kMinorVersion = 8;

enum Token : uint16_t {
  HEADER = 0x3,
  END = 0x5,
  TEXTURE = 0x10,
  TEXTURE_IMAGE = 0x11,
  TEXTURE_MINIFY = 0x12,
  TEXTURE_MAGNIFY = 0x13,
  TEXTURE_WRAP_U = 0x15,
  TEXTURE_WRAP_V = 0x16,
  TEXTURE_DETAIL = 0x17,
  MATERIAL = 0x20,
  MATERIAL_TEXTURE = 0x21,
  MATERIAL_ENVIRONMENT = 0x22,
  MATERIAL_AMBIENT = 0x23,
  MATERIAL_DIFFUSE = 0x24,
  MATERIAL_SPECULAR = 0x25,
  MATERIAL_EMISSIVE = 0x26,
  MATERIAL_OPACITY = 0x27,
  OBJECT = 0x40,
  LEVEL = 0x41,
  GEO_GROUP = 0x42,
  MESH = 0x46,
  TRIANGLES = 0x47,
  LINE = 0x4A,
  STRIP = 0x4E,
  POINTS = 0x50,
  BOUNDARY = 0x70,
  BOX = 0x71,
  SPHERE = 0x72,
  VERTICES = 0x80,  // plus the flags of VertexFlag
  VERSION = 0x2002,
  FILE_TYPE = 0x2007,
  NAME = 0x2008,
  UNIT = 0x2009,
  FRONT_MATERIAL = 0x2030,
  BACK_MATERIAL = 0x2031,
  VERTEX_FORMAT = 0x2036,
  DISTANCE = 0x2046,
  CENTRE = 0x2047,
};

// Says which data a vertex has in addition to its position. They are stored in this order.
enum VertexFlag : uint8_t { NORMAL = 0x1, COLOUR = 0x2, UV = 0x8 };

enum Value : uint8_t {
  UNIT_METRES = 1,
  TYPE_MATERIALS = 1,
  MATERIAL_BY_NAME = 1,  // precedes the name of a material
  BACK_AS_FRONT = 3,
  STRIP_OF_INDICES = 3,
  WRAP_CLAMP = 1,
  DETAIL_MODULATE = 2,
  TEXTURE_BY_NAME = 2,
  ENVIRONMENT_STANDARD = 1,
};

}  // namespace viz2
