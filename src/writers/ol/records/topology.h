// Records of faces, loops and edges. They refer to appearances, surfaces, loops, curves and edges
// by number; -1 means none.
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
  Tag tag = Tag::edgeList;  // or curveList in old files, which refers to curves instead of edges
  int32_t appearance = -1;
  std::vector<int32_t> edges;

  void describe(Fields& fields) {
    const bool curves = tag == Tag::curveList;
    fields.value(Tag::appearance, appearance);
    fields.list(curves ? Tag::curveCount : Tag::edgeCount, curves ? Tag::curve : Tag::edge, edges);
  }
};

struct EdgeRecord {
  static constexpr Tag tag = Tag::edge;
  int32_t curve = -1;
  std::array<double, 2> range = {};  // range of the curve's parameter

  void describe(Fields& fields) {
    fields.value(Tag::curve, curve);
    fields.value(fields.doubles() ? Tag::curveRangeDouble : Tag::curveRange, range);
  }
};

struct WireframeRecord {
  static constexpr Tag tag = Tag::wireframe;
  std::vector<int32_t> edges;

  void describe(Fields& fields) { fields.list(Tag::edgeCount, Tag::edge, edges); }
};

struct LoopRecord {
  enum : int32_t { UNKNOWN = -1, OUTER = -2 };

  static constexpr Tag tag = Tag::loop;
  int32_t outerLoop = UNKNOWN;  // for an inner loop: the number of the outer loop

  void describe(Fields& fields) { fields.value(Tag::outerLoop, outerLoop); }
};

// An edge as a part of a loop, the closed border of a face.
struct CoedgeRecord {
  static constexpr Tag tag = Tag::coedge;
  int32_t edge = -1;
  uint8_t edgeSense = 0;  // 1: the loop has the same direction as the edge
  int32_t primaryPSCurve = -1;
  int32_t secondaryPSCurve = -1;

  void describe(Fields& fields) {
    fields.value(Tag::edge, edge);
    fields.value(Tag::edgeSense, edgeSense);
    fields.value(Tag::primaryPSCurve, primaryPSCurve);
    fields.value(Tag::secondaryPSCurve, secondaryPSCurve);
  }
};

}  // namespace ol
