// Solids and curved surfaces for tests, and the distance between two surfaces.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>
#include <vector>

#include "geometry/dmd/vector.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/test_mesh.h"

using Patch = std::vector<std::array<dmdVector, 3>>;

inline std::array<dmdVector, 3> cornersOf(const dotTriangle* triangle) {
  std::array<dmdVector, 3> corners;
  for (int i = 0; i < 3; i++) corners[i] = dotCoordPosition(triangle->corners[i]->coord);
  return corners;
}

template <class Visit>
void forEachTriangle(const dotOctree* octree, Visit visit) {
  forEachGroup(octree, [&](const dotGroup* group) {
    for (const dotTriangle* t = group->triangles; t; t = t->next) visit(t);
  });
}

inline Patch patchOf(const dotOctree* octree) {
  Patch patch;
  forEachTriangle(octree, [&](const dotTriangle* t) { patch.push_back(cornersOf(t)); });
  return patch;
}

inline double volumeOf(const dotOctree* octree) {
  double volume = 0;
  for (const auto& [a, b, c] : patchOf(octree)) volume += dot(a, cross(b, c)) / 6;
  return volume;
}

// Counts the edges that don't have exactly one neighbour with the same orientation. A closed solid
// has none.
inline int countOpenEdges(dotOctree* octree) {
  dotOctreeLinkNeighbours(octree);
  int count = 0;
  forEachTriangle(octree, [&](const dotTriangle* t) {
    int sound[3] = {}, other[3] = {};
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) {
      (n->flags & DOT_NEIGHBOUR_REVERSED ? other : sound)[n->edge]++;
    }
    for (int i = 0; i < 3; i++) count += sound[i] != 1 || other[i] != 0;
  });
  return count;
}

// Adds a surface as a grid of triangles. `at(u, v)` returns the point for two parameters from 0 to
// 1. The surface may close on itself. If u runs to the right and v upward, the triangles face the
// viewer.
template <class Surface>
void addSurface(TestMesh* mesh, Surface at, int countU, int countV, bool withNormals) {
  constexpr double kStep = 1e-6;
  dotGroup* group = mesh->groupAt(0, withNormals ? DOT_VERTEX_NORMAL : DOT_VERTEX_PLAIN);
  const auto vertex = [&](int i, int j) {
    const double u = double(i) / countU, v = double(j) / countV;
    const dmdVector p = at(u, v);
    const dmdVector n =
        cross(at(u + kStep, v) - at(u - kStep, v), at(u, v + kStep) - at(u, v - kStep));
    const double size = length(n);
    // Round the coordinates, so that points on the two sides of a seam become the same position.
    const auto round = [](double x) { return std::round(float(x) * 1e6f) / 1e6f + 0.0f; };
    const float pos[3] = {round(p.x), round(p.y), round(p.z)};
    const float normal[3] = {float(n.x / size), float(n.y / size), float(n.z / size)};
    return dotOctreeAddVertex(mesh->octree, group->kind, pos, normal, nullptr, nullptr);
  };
  for (int i = 0; i < countU; i++) {
    for (int j = 0; j < countV; j++) {
      dotVertex *a = vertex(i, j), *b = vertex(i + 1, j);
      dotVertex *c = vertex(i + 1, j + 1), *d = vertex(i, j + 1);
      const bool other = (i + j) % 2;
      dotGroupAddTriangle(mesh->octree, group, a, b, other ? c : d);
      dotGroupAddTriangle(mesh->octree, group, other ? a : b, c, d);
    }
  }
}

inline dmdVector torus(double u, double v) {
  const double a = 2 * std::numbers::pi * u, b = 2 * std::numbers::pi * v;
  const double r = 2 + std::cos(b);
  return {r * std::cos(a), r * std::sin(a), std::sin(b)};
}

inline dmdVector saddle(double u, double v) {
  const double x = 2 * u - 1, y = 2 * v - 1;
  return {x, y, 0.5 * (x * x - y * y)};
}

// Adds a cube from (0, 0, 0) to (1, 1, 1) whose sides are grids. `warp` maps the regular coordinate
// of each grid line (0 to 1) to its actual one.
template <class Warp>
void addCube(TestMesh* mesh, int count, bool withNormals, Warp warp) {
  for (int axis = 0; axis < 3; axis++) {
    for (int end = 0; end < 2; end++) {
      const auto side = [=](double u, double v) {
        if (end == 0) std::swap(u, v);
        double p[3];
        p[axis] = end;
        p[(axis + 1) % 3] = warp(u);
        p[(axis + 2) % 3] = warp(v);
        return dmdVector(p);
      };
      addSurface(mesh, side, count, count, withNormals);
    }
  }
}
inline void addCube(TestMesh* mesh, int count, bool withNormals) {
  addCube(mesh, count, withNormals, [](double x) { return x; });
}

inline double distance(const dmdVector& p, const std::array<dmdVector, 3>& triangle) {
  double nearest = std::numeric_limits<double>::infinity();
  const dmdVector normal = cross(triangle[1] - triangle[0], triangle[2] - triangle[0]);
  bool isOver = true;
  for (int i = 0; i < 3; i++) {
    const dmdVector a = triangle[i], along = triangle[(i + 1) % 3] - a;
    const double t = std::clamp(dot(p - a, along) / squaredLength(along), 0.0, 1.0);
    nearest = std::min(nearest, length(p - a - t * along));
    isOver = isOver && dot(cross(along, p - a), normal) > 0;
  }
  return isOver ? std::fabs(dot(p - triangle[0], normal)) / length(normal) : nearest;
}

// Returns the greatest distance between a point of `from` and the surface `to`, measured at a grid
// of points on each triangle.
inline double distance(const Patch& from, const Patch& to, int steps) {
  double greatest = 0;
  for (const auto& [a, b, c] : from) {
    for (int i = 0; i <= steps; i++) {
      for (int k = 0; i + k <= steps; k++) {
        const dmdVector p = a + double(i) / steps * (b - a) + double(k) / steps * (c - a);
        double nearest = std::numeric_limits<double>::infinity();
        for (const auto& triangle : to) nearest = std::min(nearest, distance(p, triangle));
        greatest = std::max(greatest, nearest);
      }
    }
  }
  return greatest;
}
