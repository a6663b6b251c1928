// Records of meshes: the vertices of all levels of detail, the levels, and their triangles, lines
// and points as indices into the list of vertices.
#pragma once

#include <algorithm>

#include "writers/ol/records/fields.h"

namespace ol {

struct PolyformRecord {
  static constexpr Tag tag = Tag::polyform;
  enum { NORMAL = 1, COLOUR = 2, TEXTURE = 4 };
  uint8_t vertexType = 0;
  std::vector<float> vertices;  // for each vertex the position, then the data according to the type

  static int floatsPerVertex(uint8_t type) {
    return 3 + (type & NORMAL ? 3 : 0) + (type & COLOUR ? 4 : 0) + (type & TEXTURE ? 2 : 0);
  }

  void describe(Fields& fields);

 private:
  void unpackNormals(size_t count);
};

struct LodRecord {
  static constexpr Tag tag = Tag::lod;
  float switchIn = 0;    // distance from which the level is shown
  float switchOut = -1;  // distance up to which it is shown; -1: no limit
  uint8_t transition = 0;
  std::optional<std::array<float, 3>> centre;  // point from which distances are measured

  void describe(Fields& fields) {
    fields.value(Tag::switchIn, switchIn);
    fields.value(Tag::switchOut, switchOut);
    fields.value(Tag::transition, transition);
    fields.optional(Tag::referenceSet, Tag::reference, centre);
  }
};

struct MeshRecord {
  static constexpr Tag tag = Tag::mesh;
  int32_t decalOffset = 0;
  int32_t appearance = -1;  // -2: no appearance, drawn as wireframe
  uint8_t appearanceLock = 0;
  uint8_t renderPlane = 0;
  uint8_t vertexType = 0;

  void describe(Fields& fields) {
    fields.value(Tag::decalOffset, decalOffset);
    fields.value(Tag::appearance, appearance);
    fields.value(Tag::appearanceLock, appearanceLock);
    fields.value(Tag::renderPlane, renderPlane);
    fields.value(Tag::vertexType, vertexType);
  }
};

// Results of an analysis, such as stresses: one or more numbers for each vertex.
struct VertexAttributeRecord {
  static constexpr Tag tag = Tag::vertexAttribute;
  enum { MINIMUM = 1, MAXIMUM = 2 };
  uint8_t flags = 0;  // tells whether `minimum` and `maximum` exist
  Text name;
  int32_t type = 0;
  int32_t dataType = 0;  // 0: single precision
  int32_t stride = 0;    // numbers for each vertex
  int32_t vertexCount = 0;
  std::vector<float> values;
  std::vector<float> minimum;  // numbers of the vertex with the smallest length
  std::vector<float> maximum;

  void describe(Fields& fields) {
    fields.value(Tag::flags, flags);
    fields.value(Tag::id, name);
    fields.value(Tag::type, type);
    fields.value(Tag::dataType, dataType);
    fields.count(Tag::stride, stride);
    fields.count(Tag::vertexCount, vertexCount);
    const int64_t size = std::min<int64_t>(int64_t{stride} * vertexCount, INT32_MAX);
    fields.rows(Tag::value, values, 1, {.width = static_cast<int>(size), .numbered = false});
    const Layout one = {.width = stride, .numbered = false};
    if (flags & MINIMUM) fields.rows(Tag::minimum, minimum, 1, one);
    if (flags & MAXIMUM) fields.rows(Tag::maximum, maximum, 1, one);
  }
};

struct IndicesRecord {
  Tag tag = Tag::triangle;  // or tristrip, trifan, line, polyline, point
  std::vector<uint32_t> indices;

  void describe(Fields& fields) {
    const int perLine = tag == Tag::triangle ? 3 : tag == Tag::line ? 2 : tag == Tag::point ? 1 : 0;
    fields.rest(indices, perLine);
  }
};

}  // namespace ol
