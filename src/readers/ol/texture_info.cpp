// Adds separately stored texture coordinates to the meshes of a file
// (structure/dvf/shapes/texture_info.h).
#include "structure/dvf/shapes/texture_info.h"

#include <algorithm>
#include <cmath>

#include "readers/ol/context.h"
#include "writers/ol/records/mesh.h"

namespace ol {
namespace {

using Vertex = dvfTextureVertex;

double lengthOf(const float v[3]) { return std::hypot(v[0], v[1], v[2]); }

// Returns true when two positions or normals are equal, apart from rounding errors: they may differ
// by four steps of single precision.
bool isEqual(const float a[3], const float b[3]) {
  constexpr double kRounding = 1.0 / (1 << 21);
  const float gap[3] = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
  return lengthOf(gap) <= kRounding * std::max({1., lengthOf(a), lengthOf(b)});
}

// Finds vertices by position. They are sorted by their distance along a certain direction. That
// direction isn't perpendicular to any face of an ordinary part, so only a few vertices have the
// same distance.
class Places {
 public:
  explicit Places(std::vector<Vertex>* vertices) {
    for (Vertex& vertex : *vertices) {
      const double way = wayOf(vertex.position);
      if (!std::isfinite(way)) continue;
      byWay_.push_back({way, &vertex});
      longest_ = std::max(longest_, lengthOf(vertex.position));
    }
    std::sort(byWay_.begin(), byWay_.end());
  }

  // Returns the first vertex at this position that hasn't been used for another vertex of the mesh
  // yet, or null. Unless `normal` is null, the vertex must also have this normal.
  Vertex* find(const float position[3], const float* normal) const {
    constexpr double kReach = 1e-6;  // larger than the difference that isEqual() allows
    const double way = wayOf(position);
    if (!std::isfinite(way)) return nullptr;
    const double reach = kReach * std::max({1., longest_, lengthOf(position)});
    Vertex* found = nullptr;
    for (auto at = std::lower_bound(byWay_.begin(), byWay_.end(), Place{way - reach, nullptr});
         at != byWay_.end() && at->first <= way + reach; at++) {
      Vertex* vertex = at->second;
      if (vertex->isTaken || (found && found < vertex) || !isEqual(vertex->position, position) ||
          (normal && !isEqual(vertex->normal, normal))) {
        continue;
      }
      found = vertex;
    }
    return found;
  }

 private:
  using Place = std::pair<double, Vertex*>;

  static double wayOf(const float p[3]) { return 0.8017 * p[0] + 0.5345 * p[1] + 0.2673 * p[2]; }

  std::vector<Place> byWay_;
  double longest_ = 0;
};

dvfTextureMesh* find(const Reader* reader, const std::string& name, dpgAttrList* attributes) {
  auto& meshes = reader->file->textureInfo->meshes;
  const auto found = meshes.find(name);
  if (found == meshes.end()) return nullptr;
  const std::string& version = found->second.version;
  if (!version.empty()) dpgAttrListSetMappingVersion(attributes, version.c_str());
  return &found->second;
}

}  // namespace

dvfTextureMesh* findFaceTexture(const Reader* reader, dpgAttrList* attributes) {
  dvfTextureInfo* info = reader->file->textureInfo.get();
  if (!info) return nullptr;
  const int32_t number = info->faceCount++;
  const char* id = dpgAttrListGetId(attributes);
  return find(reader, id ? id : "!#F" + std::to_string(number), attributes);
}

dvfTextureMesh* findBodyTexture(const Reader* reader, dpgAttrList* attributes) {
  dvfTextureInfo* info = reader->file->textureInfo.get();
  return info ? find(reader, "!#P" + std::to_string(info->bodyCount++), attributes) : nullptr;
}

bool addTexture(PolyformRecord* record, dvfTextureMesh* texture) {
  const uint8_t type = record->vertexType;
  const size_t width = PolyformRecord::floatsPerVertex(type);
  const size_t count = record->vertices.size() / width;
  if (type & PolyformRecord::COLOUR || texture->vertices.size() != count) return false;
  // Each vertex of `texture` gives its texture coordinates to one vertex of the mesh and is then
  // marked as taken. Remove the marks that an earlier mesh with the same texture coordinates may
  // have left.
  for (Vertex& vertex : texture->vertices) vertex.isTaken = false;
  const Places places(&texture->vertices);
  const bool hasNormals = type & PolyformRecord::NORMAL;
  const bool comparesNormals = hasNormals && texture->vertexType & PolyformRecord::NORMAL;
  const size_t kept = hasNormals ? 6 : 3;
  std::vector<float> vertices;
  vertices.reserve(count * (kept + 2));
  bool found = false;
  for (size_t i = 0; i < count; i++) {
    const float* from = &record->vertices[i * width];
    Vertex* vertex = places.find(from, comparesNormals ? from + 3 : nullptr);
    const float* uv = type & PolyformRecord::TEXTURE ? from + kept : nullptr;
    if (vertex) {
      vertex->isTaken = found = true;
      uv = vertex->uv;
    }
    vertices.insert(vertices.end(), from, from + kept);
    vertices.push_back(uv ? uv[0] : 0);
    vertices.push_back(uv ? uv[1] : 0);
  }
  if (!found) return false;
  record->vertexType |= PolyformRecord::TEXTURE;
  record->vertices = std::move(vertices);
  return true;
}

}  // namespace ol
