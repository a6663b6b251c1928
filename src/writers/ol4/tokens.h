// Shape files (.ol) of version 4: the keywords, which their writer and reader share.
//
// The file is a sequence of records: a keyword and its values. In the text form a keyword is
// written as its name, followed by the values. In the binary form, a gzip stream, it is one byte
// (Token), and each value has four bytes: integers, single-precision numbers, and texts preceded by
// their length.
//
//   0xFF                   binary, little-endian; 0xFE: big-endian, no longer written
//   Measure_Unit           4: metres
//   LAYERDEF ...           name of a layer
//   Solid, Quilt or DATUMOBJ
//     color                three numbers; applies to everything that follows
//     Face                 an exact face: LAYERINDEX, then one or two forms of its surface
//       Plane, Cylinder, Cone, Sphere      z axis, x axis, origin; radius, half angle; range
//       Nurb_Surface       degrees, 1 if rational, knots, control points, range
//       OuterLoop2D, Loop2D                number of curves, in parameters of the preceding surface
//         PS_Nurbc         like Nurb_Curve in two dimensions, with its range instead of the ends
//       FaceSet            triangles: LAYERINDEX, Vertex_Array, Normal_Array, Polygon_Array
//     Line, Arc, Ellipse, Nurb_Curve       an edge; then Direction and both ends
//     Polyline             count, points
//
// Each of these has a keyword for its end: EndFace, EndLine ... A range consists of a direction (-1
// for a surface with reversed normal), the smallest u and v, and the largest u and v. The corners
// of triangles are in reverse order. NURB control points are multiplied by their weights.
#pragma once

#include <cstdint>

namespace ol4 {

enum Token : uint8_t {
  SOLID = 1,
  END_SOLID = 9,
  COLOUR = 10,
  LINE = 11,
  ARC = 12,
  ELLIPSE = 13,
  END1 = 15,
  END2 = 16,
  DIRECTION = 17,
  SIZE = 18,
  MEASURE_UNIT = 19,
  FACE_SET = 20,
  VERTEX_ARRAY = 21,
  NORMAL_ARRAY = 22,
  POLYGON_ARRAY = 23,
  END_FACE_SET = 24,
  SERVER_ERROR = 25,
  NURB_CURVE = 26,
  END_NURB_CURVE = 27,
  FACE = 28,
  END_FACE = 29,
  NURB_SURFACE = 30,
  END_NURB_SURFACE = 31,
  LOOP = 32,
  END_LOOP = 33,
  PLANE = 34,
  CYLINDER = 35,
  CONE = 36,
  SPHERE = 37,
  TORUS = 38,
  PS_NURB_CURVE = 39,
  END_PS_NURB_CURVE = 40,
  PS_POLYLINE = 41,
  END_PS_POLYLINE = 42,
  POLYLINE = 43,
  END_POLYLINE = 44,
  END_LINE = 45,
  END_ARC = 46,
  END_ELLIPSE = 47,
  END_PLANE = 48,
  END_CYLINDER = 49,
  END_CONE = 50,
  END_SPHERE = 51,
  END_TORUS = 52,
  QUILT = 53,
  END_QUILT = 54,
  OUTER_LOOP = 57,
  LAYER = 60,
  LAYER_INDEX = 61,
  DATUM = 62,
  END_DATUM = 68,
  CONTROL_POINTS = 69,
  DEGREE = 70,
  DEGREE_U = 71,
  DEGREE_V = 72,
  NON_RATIONAL = 73,
  RATIONAL = 74,
  KNOTS = 75,
  KNOTS_U = 76,
  KNOTS_V = 77,
  BOUNDS = 78,
  UV_MIN = 79,
  UV_MAX = 80,
};

constexpr uint8_t kLittleEndian = 0xFF, kBigEndian = 0xFE;
constexpr int32_t kMetres = 4;

}  // namespace ol4
