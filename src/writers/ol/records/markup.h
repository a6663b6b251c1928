// Records of annotations. A floating annotation has its own kind of record. Other annotations are
// stored as faces (topology.h) that are marked by the attribute "!ksType" and contain texts,
// leaders and meshes.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

struct AnnotationRecord {
  Tag tag = Tag::note;  // or dimension, tolerance, surfaceFinish, datum...Label
  std::array<float, 3> point = {};
  uint8_t placement =
      5;  // which part of the text is at the point: 1 to 9, in columns from the left
  Text text;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    fields.value(Tag::placement, placement);
    fields.value(Tag::text, text);
  }
};

struct MarkupTextRecord {
  static constexpr Tag tag = Tag::markupText;
  std::array<float, 3> point = {};
  std::array<float, 3> axisX = {};  // direction of the line
  std::array<float, 3> axisY = {};  // upward direction
  float height = 0;
  float rotation = 0;
  int32_t appearance = -1;
  uint8_t placement = 5;
  Text text;

  void describe(Fields& fields) {
    fields.value(Tag::point, point);
    fields.value(Tag::axisX, axisX);
    fields.value(Tag::axisY, axisY);
    fields.value(Tag::textHeight, height);
    fields.value(Tag::rotationAngle, rotation);
    fields.value(Tag::appearance, appearance);
    fields.value(Tag::placement, placement);
    fields.value(Tag::text, text);
  }
};

struct PropertyRecord {
  static constexpr Tag tag = Tag::property;
  enum Type : uint8_t { TEXT, FLOAT, DOUBLE, BYTE, SHORT, INTEGER, BOOLEAN };
  SharedText name;
  uint8_t type = TEXT;
  SharedText text;    // the value if `type` is TEXT
  double number = 0;  // the value for all other types

  void describe(Fields& fields) {
    fields.value(Tag::name, name);
    fields.value(Tag::flags, type);
    switch (type) {
      case TEXT:
        return fields.value(Tag::value, text);
      case FLOAT:
        return describeNumber<float>(fields);
      case DOUBLE:
        return fields.value(Tag::value, number);
      case BYTE:
      case BOOLEAN:
        return describeNumber<uint8_t>(fields);
      case SHORT:
        return describeNumber<int16_t>(fields);
      case INTEGER:
        return describeNumber<int32_t>(fields);
    }
  }

 private:
  template <class T>
  void describeNumber(Fields& fields) {
    auto value = static_cast<T>(number);
    fields.value(Tag::value, value);
    number = value;
  }
};

// The component and the items in it, such as faces, to which an annotation refers.
struct ReferenceRecord {
  static constexpr Tag tag = Tag::reference;
  enum { PATH = 0x2, ID = 0x4 };
  uint8_t flags = 0;  // tells among other things which of the fields below exist
  SharedText path;    // path of the component
  SharedText ids;     // ids of items in this component, such as "F12,F13"

  void describe(Fields& fields) {
    fields.value(Tag::flags, flags);
    if (flags & PATH) fields.value(Tag::path, path);
    if (flags & ID) fields.value(Tag::id, ids);
  }
};

struct LeaderLineRecord {
  static constexpr Tag tag = Tag::leaderLine;
  enum { PATH = 0x2, ID = 0x4, ATTACHED = 0x8, APPEARANCE = 0x10, ARROWS = 0x40 };
  uint8_t startArrowStyle = 0;
  uint8_t endArrowStyle = 0;
  uint8_t weight = 1;
  uint8_t lineStyle = 1;
  std::vector<float> points;  // x, y and z of each

  // Files before version 9 don't have the fields below.
  uint8_t flags = 0;  // tells among other things which of the fields below exist
  SharedText path;    // path of the component to which the leader points
  SharedText id;      // id of the item to which it points
  std::array<float, 3> attachPoint = {};
  int32_t attachAppearance = -1;
  int32_t appearance = -1;
  // The meshes of the arrow heads at both ends, as indices in the annotation's level of detail; -1:
  // no arrow head.
  std::array<int32_t, 2> arrowMeshes = {-1, -1};

  void describe(Fields& fields) {
    fields.value(Tag::startArrowStyle, startArrowStyle);
    fields.value(Tag::endArrowStyle, endArrowStyle);
    fields.value(Tag::weight, weight);
    fields.value(Tag::lineStyle, lineStyle);
    fields.list(Tag::pointCount, Tag::point, points, {.width = 3});
    if (fields.version() < 9) return;
    fields.value(Tag::flags, flags);
    if (flags & PATH) fields.value(Tag::path, path);
    if (flags & ID) fields.value(Tag::id, id);
    if (flags & ATTACHED) {
      fields.value(Tag::point, attachPoint);
      fields.value(Tag::appearance, attachAppearance);
    }
    if (flags & APPEARANCE) fields.value(Tag::appearance, appearance);
    if (flags & ARROWS) fields.value(Tag::meshIndex, arrowMeshes);
  }
};

}  // namespace ol
