/*
 * Describes the fields of the vertex record for reading and writing, and expands normals that were
 * read in packed form, so that the rest of the program finds three numbers for each normal.
 */
#include "writers/ol/records/mesh.h"

#include <bit>

#include "writers/ol/records/packed_normal.h"

namespace ol {

// In some files, the normal of a vertex is packed into one number instead of three, which saves two
// numbers for each vertex.
constexpr int kSavedFloats = 2;

void PolyformRecord::describe(Fields& fields) {
  fields.value(Tag::vertexType, vertexType);
  const int width = floatsPerVertex(vertexType), packedWidth = width - kSavedFloats;
  auto count = static_cast<int32_t>(vertices.size() / width);
  fields.count(Tag::vertexCount, count);
  // Nothing in the record states the packing, so it is inferred from the size: with normals only,
  // 10 vertices take 240 bytes, or 160 if packed.
  const bool packed =
      vertexType & NORMAL && count > 0 && fields.bytesLeft() == int64_t{4} * packedWidth * count;
  fields.rows(Tag::vertex, vertices, count, {.width = packed ? packedWidth : width});
  if (packed) unpackNormals(count);
}

void PolyformRecord::unpackNormals(size_t count) {
  constexpr int kPosition = 3;
  const std::vector<float> packed = std::move(vertices);
  const size_t width = packed.size() / count;
  vertices.clear();
  vertices.reserve(packed.size() + kSavedFloats * count);
  for (size_t at = 0; at < packed.size(); at += width) {
    const float* vertex = &packed[at];
    // The float only carries the bits of the packed normal, so its numeric value must not be used.
    const std::array<float, 3> normal = unpackedNormal(std::bit_cast<uint32_t>(vertex[kPosition]));
    vertices.insert(vertices.end(), vertex, vertex + kPosition);
    vertices.insert(vertices.end(), normal.begin(), normal.end());
    vertices.insert(vertices.end(), vertex + kPosition + 1, vertex + width);
  }
}

}  // namespace ol
