// Inside the library: finds vertices quickly at a position that has many, such as the tip of a
// cone, where each triangle has its own normal.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <unordered_map>

struct dotCoord;
struct dotVertex;

class dotVertexIndex {
 public:
  // Returns the newest vertex of the position for which dotVertexMatches is true, or null. Pointers
  // to data that `format` includes must not be null.
  dotVertex* find(const dotCoord* coord, uint8_t format, const float* normal, const float* colour,
                  const float* uv, const float* extra);

  // Adds a vertex to the index. It must have been added to its position after all others, because
  // find() returns the newest of several matching vertices.
  void add(const dotCoord* coord, dotVertex* vertex);
  void forget(const dotCoord* coord) { positions_.erase(coord); }

 private:
  struct Entry {
    dotVertex* vertex;
    size_t age;  // counts up: newer vertices have greater numbers
  };
  using Position = std::multimap<double, Entry>;  // sorted by keyOf

  static void add(Position* position, dotVertex* vertex);

  std::unordered_map<const dotCoord*, Position> positions_;
};
