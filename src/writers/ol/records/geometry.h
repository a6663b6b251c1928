// Records of exact geometry, in sections 3 and 4.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

// A curve as the file stores it. A record can contain two of these for the same curve, such as a
// circle and an equivalent NURB curve.
struct CurveForm {
  enum Type : uint8_t { NONE, CIRCLE, COMPOSITE, DEGENERATE, ELLIPSE, LINE, NURB, POLYLINE };
  enum { DEGREES = 0x1, CLOSED = 0x2, BACKWARD = 0x4, RANGE = 0x8, MAPPING = 0x10 };
  using Vector = std::array<double, 3>;

  uint8_t type = NONE;
  uint8_t flags = 0;
  Vector point = {};
  Vector axisX = {};
  Vector axisY = {};
  Vector direction = {};
  // The numbers of the curves of which a composite curve consists. They are lower than its own
  // number.
  std::vector<int32_t> members;
  uint8_t rational = 0;
  int32_t order = 0;
  std::vector<double> knots;
  std::vector<double> points;  // each followed by its weight in a NURB curve
  std::array<double, 2> range = {};
  std::array<double, 2> mapping = {};

  // Lists the fields for reading or writing. `place` is Tag::primary or Tag::secondary, since a
  // record can contain two forms of a curve. `flat` is set for a curve in the parameter plane of a
  // surface, whose points have two coordinates.
  void describe(Fields& fields, Tag place, bool flat) {
    static constexpr Tag kTypes[] = {Tag::none,    Tag::circle, Tag::composite, Tag::degenerate,
                                     Tag::ellipse, Tag::line,   Tag::nurb,      Tag::polyline};
    const int size = flat ? 2 : 3;
    const auto vector = [&](Tag tag, Vector& value) {
      if (!flat) return fields.value(tag, value);
      std::array<double, 2> uv = {value[0], value[1]};
      fields.value(tag, uv);
      value = {uv[0], uv[1], 0};
    };
    fields.choice(place, kTypes, type);
    if (type == NONE) return;
    fields.value(Tag::curveFlag, flags);
    switch (type) {
      case CIRCLE:
      case ELLIPSE:
        vector(Tag::point, point);
        vector(Tag::axisX, axisX);
        vector(Tag::axisY, axisY);
        break;
      case COMPOSITE:
        fields.list(flat ? Tag::pscurveCount : Tag::curveCount, flat ? Tag::pscurve : Tag::curve,
                    members);
        break;
      case DEGENERATE:
        vector(Tag::point, point);
        break;
      case LINE:
        vector(Tag::point, point);
        vector(Tag::direction, direction);
        break;
      case NURB:
        fields.value(Tag::rational, rational);
        fields.value(Tag::order, order);
        fields.list(Tag::knotCount, Tag::knot, knots);
        fields.list(Tag::controlPointCount, Tag::controlPoint, points, {.width = size + 1});
        break;
      case POLYLINE:
        fields.list(Tag::pointCount, Tag::point, points, {.width = size});
        break;
    }
    if (flags & RANGE) fields.value(Tag::range, range);
    if (flags & MAPPING) fields.value(Tag::mapping, mapping);
  }
};

struct CurveRecord {
  Tag tag = Tag::curve;  // or pscurve, for a curve in the parameter plane of a surface
  CurveForm primary;
  CurveForm secondary;

  void describe(Fields& fields) {
    primary.describe(fields, Tag::primary, tag == Tag::pscurve);
    secondary.describe(fields, Tag::secondary, tag == Tag::pscurve);
  }
};

struct NurbSurface {
  uint8_t rational = 0;
  int32_t orderU = 0;
  std::vector<double> knotsU;
  int32_t orderV = 0;
  std::vector<double> knotsV;
  int32_t countU = 0;
  int32_t countV = 0;
  std::vector<double> points;  // x, y, z and weight of each; the index of v changes fastest

  void describe(Fields& fields) {
    fields.value(Tag::rational, rational);
    fields.value(Tag::orderU, orderU);
    fields.list(Tag::knotCountU, Tag::knotU, knotsU);
    fields.value(Tag::orderV, orderV);
    fields.list(Tag::knotCountV, Tag::knotV, knotsV);
    fields.count(Tag::controlPointCountU, countU);
    fields.count(Tag::controlPointCountV, countV);
    fields.rows(Tag::controlPoint, points, int64_t{countU} * countV,
                {.width = 4, .numbered = false});
  }
};

// A surface as the file stores it. A record can contain two of these for the same surface, such as
// a cylinder and an equivalent NURB surface.
struct SurfaceForm {
  enum Type : uint8_t { NONE, CONE, CYLINDER, EXTRUDE, NURB, PLANE, REVOLVE, RULED, SPHERE, TORUS };
  enum {
    DEGREES = 0x1,  // ranges of angles are in degrees
    // For a cone, cylinder, sphere and the like: the normal is reversed. For a NURB surface: u and
    // v are exchanged.
    TURNED = 0x2,
    OFFSET = 0x4,
    WHOLE_U = 0x8,  // closed along u: a shorter range is extended to the whole surface
    WHOLE_V = 0x10,
    REVERSED_U = 0x20,
    REVERSED_V = 0x40,
    RANGE_U = 0x80,
    RANGE_V = 0x100,
    MAPPING_U = 0x200,
    MAPPING_V = 0x400
  };
  using Vector = std::array<double, 3>;

  uint8_t type = NONE;
  uint16_t flags = 0;
  Vector point = {};
  Vector axisX = {};  // for a torus: the axes of the large circle
  Vector axisY = {};
  Vector axisZ = {};
  std::array<double, 2> scaleZ = {};  // used by cones
  Vector minorAxisX = {};             // used by a torus, like the next two
  Vector minorAxisY = {};
  Vector minorAxisZ = {};
  Vector direction = {};                     // direction of an extrusion, or the axis of rotation
  std::array<int32_t, 2> curves = {-1, -1};  // the second one is used by ruled surfaces
  NurbSurface nurb;
  double offset = 0;
  std::array<double, 2> rangeU = {};
  std::array<double, 2> rangeV = {};
  std::array<double, 2> mappingU = {};
  std::array<double, 2> mappingV = {};

  void describe(Fields& fields, Tag place) {
    static constexpr Tag kTypes[] = {Tag::none,   Tag::cone,  Tag::cylinder, Tag::extrude,
                                     Tag::nurb,   Tag::plane, Tag::revolve,  Tag::ruled,
                                     Tag::sphere, Tag::torus};
    fields.choice(place, kTypes, type);
    if (type == NONE) return;
    fields.value(Tag::surfaceFlag, flags);
    switch (type) {
      case CONE:
      case CYLINDER:
      case PLANE:
      case SPHERE:
        fields.value(Tag::point, point);
        fields.value(Tag::axisX, axisX);
        fields.value(Tag::axisY, axisY);
        fields.value(Tag::axisZ, axisZ);
        if (type == CONE) fields.value(Tag::scaleZ, scaleZ);
        break;
      case EXTRUDE:
        fields.value(Tag::direction, direction);
        fields.value(Tag::curve, curves[0]);
        break;
      case NURB:
        nurb.describe(fields);
        break;
      case REVOLVE:
        fields.value(Tag::point, point);
        fields.value(Tag::axis, direction);
        fields.value(Tag::curve, curves[0]);
        break;
      case RULED:
        fields.value(Tag::curve1, curves[0]);
        fields.value(Tag::curve2, curves[1]);
        break;
      case TORUS:
        fields.value(Tag::point, point);
        fields.value(Tag::majorAxisX, axisX);
        fields.value(Tag::majorAxisY, axisY);
        fields.value(Tag::majorAxisZ, axisZ);
        fields.value(Tag::minorAxisX, minorAxisX);
        fields.value(Tag::minorAxisY, minorAxisY);
        fields.value(Tag::minorAxisZ, minorAxisZ);
        break;
    }
    if (flags & OFFSET) fields.value(Tag::offset, offset);
    if (flags & RANGE_U) fields.value(Tag::rangeU, rangeU);
    if (flags & RANGE_V) fields.value(Tag::rangeV, rangeV);
    if (flags & MAPPING_U) fields.value(Tag::mappingU, mappingU);
    if (flags & MAPPING_V) fields.value(Tag::mappingV, mappingV);
  }
};

struct SurfaceRecord {
  static constexpr Tag tag = Tag::surface;
  SurfaceForm primary;
  SurfaceForm secondary;

  void describe(Fields& fields) {
    primary.describe(fields, Tag::primary);
    secondary.describe(fields, Tag::secondary);
  }
};

}  // namespace ol
