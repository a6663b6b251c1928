// Inside the library: finds a vertex at a position that has many, such as the tip of a cone, where
// each triangle has a normal of its own.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <unordered_map>

struct dotCoord;
struct dotVertex;

class dotVertexIndex {
 public:
  // The newest vertex of the position that dotVertexMatches these data, or null. No data may be
  // null that the format has.
  dotVertex* find(const dotCoord* coord, uint8_t format, const float* normal, const float* colour,
                  const float* uv, const float* extra);

  void add(const dotCoord* coord, dotVertex* vertex);  // the newest one now
  void forget(const dotCoord* coord) { positions_.erase(coord); }

 private:
  struct Entry {
    dotVertex* vertex;
    size_t age;  // the later one has the greater number
  };
  using Position = std::multimap<double, Entry>;  // by keyOf

  static void add(Position* position, dotVertex* vertex);

  std::unordered_map<const dotCoord*, Position> positions_;
};
