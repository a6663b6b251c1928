// Records of annotations.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

struct LeaderLineRecord {
  static constexpr Tag tag = Tag::leaderLine;
  enum { PATH = 0x2, ID = 0x4, ATTACHED = 0x8, APPEARANCE = 0x10, ARROWS = 0x40 };
  uint8_t startArrowStyle = 0;
  uint8_t endArrowStyle = 0;
  uint8_t weight = 1;
  uint8_t lineStyle = 1;
  std::vector<float> points;  // x, y and z of each

  // From version 9 on.
  uint8_t flags = 0;  // which of the fields below there are, among others
  SharedText path;    // of the component that it points at
  SharedText id;      // of the item there
  std::array<float, 3> attachPoint = {};
  int32_t attachAppearance = -1;
  int32_t appearance = -1;
  std::array<int32_t, 2> arrowMeshes = {-1, -1};  // places in the level of detail; -1: none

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
