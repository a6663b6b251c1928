// Solids for tests, tessellated face by face. The positions along a seam differ on its two sides,
// so every seam is a crack about as wide as the chord height.
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "mesh/dot/test_surface.h"

// Returns the number of segments that an arc needs so that none is farther than `chord` from it.
// `angle` is in radians.
inline int arcSegments(double radius, double angle, double chord) {
  return std::max(1, int(std::ceil(angle / (2 * std::acos(1 - chord / radius)))));
}

// Adds a cylinder of radius 1 from z = 0 to `height`, made of triangles. No edge is farther than
// `chord` from the true circle. Side and lids get a random number of segments more than that
// requires. Returns the exact volume.
inline double addCylinder(TestMesh* mesh, double height, double chord, std::mt19937* random) {
  const auto segments = [&] {
    return arcSegments(1, 2 * std::numbers::pi, chord) + int((*random)() % 9);
  };
  const auto onRim = [](double u, double z) {
    const double angle = 2 * std::numbers::pi * u;
    return dmdVector(std::cos(angle), std::sin(angle), z);
  };
  addSurface(
      mesh, [&](double u, double v) { return onRim(u, height * v); }, segments(), 1, false);
  for (int end = 0; end < 2; end++) {
    const int count = segments();
    const auto vertex = [&](int i) {
      const dmdVector p = onRim((i + 0.3) / count, end * height);
      return mesh->plain(p.x, p.y, p.z);
    };
    for (int i = 0; i < count; i++) {
      dotVertex *a = vertex(i), *b = vertex(i == count - 1 ? 0 : i + 1);
      if (end == 0) std::swap(a, b);
      dotGroupAddTriangle(mesh->octree, mesh->group, mesh->plain(0, 0, end * height), a, b);
    }
  }
  return std::numbers::pi * height;
}

// Half the sizes of the box that addRoundedBox adds, and the radius of its rounded edges. The sizes
// include the rounding.
constexpr double kBox[] = {1, 1.5, 2};
constexpr double kRounding = 0.3;

// Adds a box with rounded edges, made of planes, quarter cylinders and eighths of spheres. Returns
// the exact volume.
inline double addRoundedBox(TestMesh* mesh, double chord, std::mt19937* random) {
  constexpr double kQuarter = std::numbers::pi / 2;
  const auto few = [&] { return 1 + int((*random)() % 5); };
  const auto arc = [&] { return arcSegments(kRounding, kQuarter, chord) + int((*random)() % 3); };
  const auto core = [](int axis) { return kBox[axis] - kRounding; };

  for (int k = 0; k < 3; k++) {
    const int i = (k + 1) % 3, j = (k + 2) % 3;
    for (int sign : {-1, 1}) {
      const auto plane = [=](double u, double v) {
        double p[3];
        p[k] = sign * kBox[k];
        p[i] = core(i) * (2 * u - 1);
        p[j] = core(j) * (2 * v - 1) * sign;
        return dmdVector(p);
      };
      addSurface(mesh, plane, few(), few(), false);
    }
    for (int quadrant = 0; quadrant < 4; quadrant++) {
      const int signI = quadrant % 3 ? -1 : 1, signJ = quadrant < 2 ? 1 : -1;
      const auto fillet = [=](double u, double v) {
        const double angle = kQuarter * (quadrant + u);
        double p[3];
        p[k] = core(k) * (2 * v - 1);
        p[i] = signI * core(i) + kRounding * std::cos(angle);
        p[j] = signJ * core(j) + kRounding * std::sin(angle);
        return dmdVector(p);
      };
      addSurface(mesh, fillet, arc(), few(), false);
    }
  }
  for (int octant = 0; octant < 8; octant++) {
    const int sign[3] = {octant & 1 ? -1 : 1, octant & 2 ? -1 : 1, octant & 4 ? -1 : 1};
    const auto corner = [=](double u, double v) {
      if (sign[0] * sign[1] * sign[2] < 0) u = 1 - u;
      const double ring = std::cos(kQuarter * v);
      const double p[3] = {std::cos(kQuarter * u) * ring, std::sin(kQuarter * u) * ring,
                           std::sin(kQuarter * v)};
      double result[3];
      for (int n = 0; n < 3; n++) result[n] = sign[n] * (core(n) + kRounding * p[n]);
      return dmdVector(result);
    };
    addSurface(mesh, corner, arc(), arc(), false);
  }
  const double a = 2 * core(0), b = 2 * core(1), c = 2 * core(2), r = kRounding;
  return a * b * c + 2 * r * (a * b + b * c + c * a) + std::numbers::pi * r * r * (a + b + c) +
         4.0 / 3 * std::numbers::pi * r * r * r;
}

// These functions return the outward direction at a point on the surface of one of the solids
// above.
inline dmdVector outOfCylinder(const dmdVector& p, double height, double chord) {
  if (p.z < 2 * chord) return {0, 0, -1};
  if (p.z > height - 2 * chord) return {0, 0, 1};
  return {p.x, p.y, 0};
}
inline dmdVector outOfRoundedBox(const dmdVector& p) {
  const auto beyond = [](double x, double core) { return x - std::clamp(x, -core, core); };
  return {beyond(p.x, kBox[0] - kRounding), beyond(p.y, kBox[1] - kRounding),
          beyond(p.z, kBox[2] - kRounding)};
}
