// Records of sections 1 and 2. They refer to appearances, surfaces, loops, curves and edges by
// number; -1: none.
#pragma once

#include "writers/ol/records/fields.h"

namespace ol {

struct RegionRecord {
  static constexpr Tag tag = Tag::region;
  void describe(Fields&) {}
};

struct ShellRecord {
  static constexpr Tag tag = Tag::shell;
  std::vector<int32_t> wireframes;

  void describe(Fields& fields) {
    fields.list(Tag::wireframeCount, Tag::wireframe, wireframes, {.numbered = false});
  }
};

struct FaceRecord {
  static constexpr Tag tag = Tag::face;
  int32_t appearance = -1;
  int32_t surface = -1;
  uint8_t surfaceSense = 0;
  std::vector<int32_t> loops;

  void describe(Fields& fields) {
    fields.value(Tag::appearance, appearance);
    fields.value(Tag::surface, surface);
    fields.value(Tag::surfaceSense, surfaceSense);
    fields.list(Tag::loopCount, Tag::loop, loops, {.numbered = false});
  }
};

struct EdgeListRecord {
  static constexpr Tag tag = Tag::edgeList;
  int32_t appearance = -1;
  std::vector<int32_t> edges;

  void describe(Fields& fields) {
    fields.value(Tag::appearance, appearance);
    fields.list(Tag::edgeCount, Tag::edge, edges);
  }
};

struct EdgeRecord {
  static constexpr Tag tag = Tag::edge;
  int32_t curve = -1;
  std::array<double, 2> range = {};  // of the curve's parameter

  void describe(Fields& fields) {
    fields.value(Tag::curve, curve);
    fields.value(fields.doubles() ? Tag::curveRangeDouble : Tag::curveRange, range);
  }
};

}  // namespace ol
