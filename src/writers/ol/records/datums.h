// Records of datum points, axes and coordinate systems.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

// A datum point, which is a reference point in the model. Only files before version 8 have this
// record.
struct GeomPointRecord {
  static constexpr Tag tag = Tag::geompoint;
  std::array<float, 3> point = {};
  uint8_t style = 0;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    fields.value(Tag::pointStyle, style);
  }
};

// How a datum (a reference point, axis or coordinate system) is drawn: its colour, and whether it
// is as long as its direction vectors.
struct DatumLook {
  enum { COLOUR = 0x1, HAS_LENGTH = 0x2 };  // HAS_LENGTH: the vectors are as long as the datum
  uint8_t flags = 0;
  std::array<uint8_t, 3> colour = {};

  void describe(Fields& fields) {
    fields.value(Tag::flags, flags);
    fields.value(Tag::color, colour);
  }
};

struct DatumPointRecord {
  Tag tag = Tag::datumPoint;  // or datumPointDouble; the records below have such a second tag too
  std::array<double, 3> point = {};
  DatumLook look;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    look.describe(fields);
  }
};

struct DatumAxisRecord {
  Tag tag = Tag::datumAxis;
  std::array<double, 3> point = {};
  std::array<double, 3> axis = {};
  DatumLook look;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    fields.value(Tag::axis, axis);
    look.describe(fields);
  }
};

struct DatumCsysRecord {
  Tag tag = Tag::datumCsys;
  std::array<double, 3> point = {};
  std::array<double, 3> axisX = {};
  std::array<double, 3> axisZ = {};
  DatumLook look;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    fields.value(Tag::axisX, axisX);
    fields.value(Tag::axisZ, axisZ);
    look.describe(fields);
  }
};

}  // namespace ol
