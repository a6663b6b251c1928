// For tests: random curves and surfaces from a seed, smart pointers to them, and slow but simple
// formulas to compare results with.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"
#include "geometry/dnrb/owned.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"

using Curve = dnrbOwned<dnrbCurve>;
using Surface = dnrbOwned<dnrbSurface>;
using Knots = dnrbOwned<dnrbKnotVector>;

inline std::vector<double> list(const dnrbKnotVector* vector) {
  return {vector->knots, vector->knots + vector->knotCount};
}

inline dmdVector at(const dnrbCurve* curve, double u) {
  double point[3];
  dnrbCurveGetPoint(curve, u, point);
  return point;
}

inline dmdVector at(const dnrbSurface* surface, double u, double v) {
  double point[3];
  dnrbSurfaceGetPoint(surface, u, v, point);
  return point;
}

inline void expectNear(const dmdVector& found, const dmdVector& expected, double tolerance) {
  EXPECT_LE(length(found - expected), tolerance)
      << "found " << found.x << " " << found.y << " " << found.z << ", expected " << expected.x
      << " " << expected.y << " " << expected.z;
}

// Computes basis function i by the recursion that defines it, where 0 / 0 counts as 0.
inline double basisByDefinition(const dnrbKnotVector* vector, int32_t i, int32_t degree, double u) {
  const double* k = vector->knots;
  if (degree == 0) {
    const bool last = k[i + 1] == k[vector->knotCount - 1] && u == k[i + 1];
    return k[i] < k[i + 1] && ((k[i] <= u && u < k[i + 1]) || last);
  }
  const double left = k[i + degree] - k[i];
  const double right = k[i + degree + 1] - k[i + 1];
  return (left ? (u - k[i]) / left * basisByDefinition(vector, i, degree - 1, u) : 0) +
         (right ? (k[i + degree + 1] - u) / right * basisByDefinition(vector, i + 1, degree - 1, u)
                : 0);
}

class Random {
 public:
  explicit Random(uint32_t seed) : generator_(seed) {}

  double number(double low = -1, double high = 1) {
    return std::uniform_real_distribution<double>(low, high)(generator_);
  }
  int32_t whole(int32_t low, int32_t high) {
    return std::uniform_int_distribution<int32_t>(low, high)(generator_);
  }
  dmdVector vector() { return {number(), number(), number()}; }

  // Creates a random knot vector: clamped, uneven, with knots that occur once or several times.
  std::vector<double> knots(int32_t order, int32_t count) {
    std::vector<double> values(order, number(-2, 2));
    while (static_cast<int32_t>(values.size()) < count) {
      const double next = values.back() + number(0.1, 1);
      const int32_t room = count - static_cast<int32_t>(values.size());
      values.insert(values.end(), whole(1, std::min(order - 1, room)), next);
    }
    values.insert(values.end(), order, values.back() + number(0.1, 1));
    return values;
  }

  void controlPoint(bool rational, double point[4]) {
    point[3] = rational ? number(0.3, 3) : 1;
    for (int k = 0; k < 3; k++) point[k] = point[3] * number();
  }

  Curve curve(int32_t order, int32_t count, bool rational) {
    const std::vector<double> values = knots(order, count);
    std::vector<double> points(4 * count);
    auto* p = reinterpret_cast<double(*)[4]>(points.data());
    for (int32_t i = 0; i < count; i++) controlPoint(rational, p[i]);
    return Curve(dnrbCurveCreate(order, count + order, values.data(), count, p, rational, 0));
  }

  // Creates a random surface, which is only gently curved when `bend` is small.
  Surface surface(int32_t orderU, int32_t countU, int32_t orderV, int32_t countV, bool rational,
                  double bend = 1) {
    const std::vector<double> u = knots(orderU, countU);
    const std::vector<double> v = knots(orderV, countV);
    std::vector<double> points(4 * countU * countV);
    auto* p = reinterpret_cast<double(*)[4]>(points.data());
    for (int32_t j = 0; j < countV; j++) {
      for (int32_t i = 0; i < countU; i++) {
        double* point = p[j * countU + i];
        controlPoint(rational, point);
        for (int k = 0; k < 3; k++) point[k] *= bend;
        point[0] += point[3] * i;
        point[1] += point[3] * j;
      }
    }
    return Surface(dnrbSurfaceCreate(orderU, countU + orderU, u.data(), orderV, countV + orderV,
                                     v.data(), countU, countV, p, rational, 0));
  }

  // Returns a random parameter within the knots, now and then exactly on a knot.
  double parameter(const dnrbKnotVector* vector) {
    if (whole(0, 5) == 0) return vector->knots[whole(0, vector->knotCount - 1)];
    return number(vector->knots[0], vector->knots[vector->knotCount - 1]);
  }

 private:
  std::mt19937 generator_;
};
