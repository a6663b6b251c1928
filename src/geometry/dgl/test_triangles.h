// The triangles of a face for tests: their area and volume, and whether they are closed.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "geometry/dgl/face.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

using Corners = std::array<dmdVector, 3>;

// Reads what tessellation stored in the face, so it must run first; without it the list is empty.
// Triangles of all levels of detail go into the same list.
inline std::vector<Corners> trianglesOf(const dglFace* face) {
  std::vector<Corners> triangles;
  const dotLodSet* set = face->tessellation;
  for (const dotLod* lod = set ? set->lods : nullptr; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) {
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        Corners corners;
        for (int i = 0; i < 3; i++) {
          const float* p = t->corners[i]->coord->pos;
          corners[i] = {p[0], p[1], p[2]};
        }
        triangles.push_back(corners);
      }
    }
  }
  return triangles;
}

inline double areaOf(const std::vector<Corners>& triangles) {
  double area = 0;
  // Half the length of the cross product of two sides is the triangle's area.
  for (const auto& [a, b, c] : triangles) area += 0.5 * length(cross(b - a, c - a));
  return area;
}

inline double volumeOf(const std::vector<Corners>& triangles) {
  double volume = 0;
  // Adds the signed volume of the tetrahedron between the origin and each triangle: corners
  // (1,0,0), (0,1,0), (0,0,1) give 1/6, and the reverse order gives -1/6. The origin's position
  // cancels out only if the mesh is closed.
  for (const auto& [a, b, c] : triangles) volume += dot(a, cross(b, c)) / 6;
  return volume;
}

// In a closed mesh, each side of a triangle is also a side of its neighbour. Returns how many sides
// have no such neighbour. Corners nearer than `tolerance` count as equal.
inline size_t countOpenSides(const std::vector<Corners>& triangles, double tolerance,
                             std::string* where) {
  std::vector<dmdVector> places;
  std::map<std::array<int64_t, 3>, std::vector<int>> cells;
  const auto find = [&](const dmdVector& p) {
    std::array<int64_t, 3> cell;
    const double at[3] = {p.x, p.y, p.z};
    // Cells are `tolerance` wide, so points nearer than that lie in the same cell or in adjoining
    // ones. `tolerance` must be above zero.
    for (int i = 0; i < 3; i++) cell[i] = std::llround(at[i] / tolerance);
    // k counts through the 3 x 3 x 3 block of cells: 0 gives offsets (-1,-1,-1), 13 the cell
    // itself and 26 (1,1,1).
    for (int k = 0; k < 27; k++) {
      const auto near =
          cells.find({cell[0] + k % 3 - 1, cell[1] + k / 3 % 3 - 1, cell[2] + k / 9 - 1});
      if (near == cells.end()) continue;
      for (const int known : near->second) {
        // The first known point within reach is taken, not the nearest.
        if (length(places[known] - p) <= tolerance) return known;
      }
    }
    places.push_back(p);
    cells[cell].push_back(static_cast<int>(places.size()) - 1);
    return static_cast<int>(places.size()) - 1;
  };
  std::map<std::pair<int, int>, int> sides;
  for (const Corners& corners : triangles) {
    const int a = find(corners[0]), b = find(corners[1]), c = find(corners[2]);
    // A triangle whose corners merge is left out. Its remaining sides run opposite to each other,
    // so the balance of its neighbours is kept.
    if (a == b || b == c || c == a) continue;
    // Sides are stored with their direction, because a neighbour with the same orientation runs
    // along the shared side backwards.
    sides[{a, b}]++;
    sides[{b, c}]++;
    sides[{c, a}]++;
  }
  size_t open = 0;
  for (const auto& [side, count] : sides) {
    const auto back = sides.find({side.second, side.first});
    // Both directions must occur equally often. If one occurs twice and the other once, both count
    // as open.
    if (back != sides.end() && back->second == count) continue;
    // The first six open sides are described in `where`; later ones are only counted.
    if (open++ > 5) continue;
    for (const dmdVector& p : {places[side.first], places[side.second]}) {
      *where +=
          "(" + std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z) + ") ";
    }
    *where += "\n";
  }
  return open;
}
