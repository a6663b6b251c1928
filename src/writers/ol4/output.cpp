/*
 * Encodes keywords and values in one of two forms, fixed at construction by `isText_`, and gathers
 * the result in `content_`. In the text form a keyword becomes its name from a table and numbers
 * become decimals; in the binary form a keyword is one byte and a number four. The caller emits a
 * keyword and then its values; their order isn't checked here. Nothing reaches the disk from here:
 * the caller takes the finished content.
 */
#include "writers/ol4/output.h"

#include <bit>

#include "writers/shared/output_file.h"

namespace ol4 {
namespace {

// Names that begin with a space are details of a record, which the text form indents under its
// keyword.
struct Name {
  Token token;
  const char* name;
} constexpr kNames[] = {{SOLID, "Solid"},
                        {END_SOLID, "EndSolid"},
                        {COLOUR, "color"},
                        {LINE, "Line"},
                        {ARC, "Arc"},
                        {ELLIPSE, "Ellipse"},
                        {END1, " End1"},
                        {END2, " End2"},
                        {DIRECTION, " Direction"},
                        {SIZE, " Size"},
                        {MEASURE_UNIT, "Measure_Unit"},
                        {FACE_SET, "FaceSet"},
                        {VERTEX_ARRAY, "Vertex_Array"},
                        {NORMAL_ARRAY, "Normal_Array"},
                        {POLYGON_ARRAY, "Polygon_Array"},
                        {END_FACE_SET, "EndFaceSet"},
                        {NURB_CURVE, "Nurb_Curve"},
                        {END_NURB_CURVE, "EndNurb_Curve"},
                        {FACE, "Face"},
                        {END_FACE, "EndFace"},
                        {NURB_SURFACE, "Nurb_Surface"},
                        {END_NURB_SURFACE, "EndNurb_Surface"},
                        {LOOP, "Loop2D"},
                        {END_LOOP, "EndLoop2D"},
                        {PLANE, "Plane"},
                        {CYLINDER, "Cylinder"},
                        {CONE, "Cone"},
                        {SPHERE, "Sphere"},
                        {PS_NURB_CURVE, "PS_Nurbc"},
                        {END_PS_NURB_CURVE, "EndPS_Nurbc"},
                        {POLYLINE, "Polyline"},
                        {END_POLYLINE, "EndPolyline"},
                        {END_LINE, "EndLine"},
                        {END_ARC, "EndArc"},
                        {END_ELLIPSE, "EndEllipse"},
                        {END_PLANE, "EndPlane"},
                        {END_CYLINDER, "EndCylinder"},
                        {END_CONE, "EndCone"},
                        {END_SPHERE, "EndSphere"},
                        {QUILT, "Quilt"},
                        {END_QUILT, "EndQuilt"},
                        {OUTER_LOOP, "OuterLoop2D"},
                        {LAYER, "LAYERDEF"},
                        {LAYER_INDEX, "LAYERINDEX"},
                        {DATUM, "DATUMOBJ"},
                        {END_DATUM, "ENDDATUM"},
                        {CONTROL_POINTS, " Control_Points"},
                        {DEGREE, " Degree"},
                        {DEGREE_U, " Degree_U"},
                        {DEGREE_V, " Degree_V"},
                        {NON_RATIONAL, " Non_Rational"},
                        {RATIONAL, " Rational"},
                        {KNOTS, " Knots"},
                        {KNOTS_U, " Knots_U"},
                        {KNOTS_V, " Knots_V"},
                        {BOUNDS, " Bounds"},
                        {UV_MIN, " UVmin"},
                        {UV_MAX, " UVmax"}};

// A token without an entry gives an empty name, so a new keyword needs an entry above before the
// text form can show it.
const char* nameOf(Token token) {
  for (const Name& entry : kNames) {
    if (entry.token == token) return entry.name;
  }
  return "";
}

}  // namespace

// Shifting puts the lowest byte first whatever the byte order of the machine, as the mark 0xFF
// promises: 4 becomes 04 00 00 00.
void Output::putBytes(uint32_t value) {
  for (int i = 0; i < 4; i++) putByte(static_cast<uint8_t>(value >> 8 * i));
}

void Output::put(Token token, char after) { isText_ ? putInText(token, after) : putByte(token); }

// With '\0' nothing follows the name. That suits keywords with values in the same line, because
// each number brings its own leading space.
void Output::putInText(Token token, char after) {
  if (!isText_) return;
  content_ += nameOf(token);
  if (after) content_ += after;
}

// The binary form has no keyword here, so a reader can tell the value only by its position.
void Output::putValue(Token token, int32_t value) {
  putInText(token);
  putIntegers({value});
}

// A vertex array of 3 becomes "Vertex_Array" and " Size 3" in two lines, or the byte 21 and 03 00
// 00 00. The size must fit into 32 bits with a sign.
void Output::putSized(Token token, size_t size) {
  put(token);
  putInText(SIZE);
  putIntegers({static_cast<int32_t>(size)});
}

void Output::putNumbers(std::span<const double> numbers) {
  for (const double number : numbers) {
    if (isText_) {
      content_ += ' ' + writers::fixed(number);
    } else {
      // Narrowing to float must come first, since the bits of a double would fill eight bytes
      // instead of four.
      putBytes(std::bit_cast<uint32_t>(static_cast<float>(number)));
    }
  }
  if (isText_) content_ += '\n';
}

void Output::putIntegers(std::initializer_list<int32_t> numbers) {
  for (const int32_t number : numbers) {
    if (isText_) {
      content_ += ' ' + std::to_string(number);
    } else {
      putBytes(static_cast<uint32_t>(number));
    }
  }
  if (isText_) content_ += '\n';
}

void Output::putText(const std::string& text) {
  if (isText_) {
    content_ += text + '\n';
    return;
  }
  // The length includes the final zero byte: "top_view" has eight characters, so 9 is written,
  // then the characters and the zero.
  putBytes(static_cast<uint32_t>(text.size() + 1));
  content_.append(text).append(1, '\0');
}

}  // namespace ol4
