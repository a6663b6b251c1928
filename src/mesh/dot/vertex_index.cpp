#include "mesh/dot/vertex_index.h"

#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

namespace {

// Vertices are sorted by a key that combines all their data into one number. The weights are
// unrelated numbers, so different vertices rarely get the same key. The keys of matching vertices
// differ at most by the sum of the weights times kSameVertexValue.
constexpr double kShade[] = {0.836, 0.523, 0.698, 0.271}, kUv[] = {0.917, 0.389};
constexpr double kExtra[] = {0.467, 0.758, 0.611};
constexpr double kMostApart = 6 * kSameVertexValue;

double weigh(const float* values, const double* weights, int count) {
  double sum = 0;
  for (int i = 0; i < count; i++) sum += weights[i] * values[i];
  return sum;
}

double keyOf(uint8_t format, const float* normal, const float* colour, const float* uv,
             const float* extra) {
  double key = 0;
  if (format & DOT_VERTEX_COLOUR) {
    key += weigh(colour, kShade, 4);
  } else if (format & DOT_VERTEX_NORMAL) {
    key += weigh(normal, kShade, 3);
  }
  if (format & DOT_VERTEX_UV) key += weigh(uv, kUv, 2);
  if (format & DOT_VERTEX_EXTRA) key += weigh(extra, kExtra, 3);
  return key == key ? key : 0;  // NaN can't be a key of a map
}

}  // namespace

void dotVertexIndex::add(Position* position, dotVertex* vertex) {
  const double key =
      keyOf(vertex->format, vertex->normal, vertex->colour, vertex->uv, vertex->extra);
  position->emplace(key, Entry{vertex, position->size()});
}

void dotVertexIndex::add(const dotCoord* coord, dotVertex* vertex) {
  const auto position = positions_.find(coord);
  if (position != positions_.end()) add(&position->second, vertex);
}

dotVertex* dotVertexIndex::find(const dotCoord* coord, uint8_t format, const float* normal,
                                const float* colour, const float* uv, const float* extra) {
  const auto [place, isNew] = positions_.try_emplace(coord);
  Position& position = place->second;
  if (isNew) {
    std::vector<dotVertex*> vertices;
    for (dotVertex* v = coord->vertices; v; v = v->next) vertices.push_back(v);
    for (auto v = vertices.rbegin(); v != vertices.rend(); v++) add(&position, *v);
  }
  const double key = keyOf(format, normal, colour, uv, extra);
  const Entry* newest = nullptr;
  const auto end = position.upper_bound(key + kMostApart);
  for (auto entry = position.lower_bound(key - kMostApart); entry != end; entry++) {
    const Entry& found = entry->second;
    if (newest && found.age < newest->age) continue;
    if (dotVertexMatches(found.vertex, format, normal, colour, uv, extra)) newest = &found;
  }
  return newest ? newest->vertex : nullptr;
}
