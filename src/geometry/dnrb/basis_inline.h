// Inside the library: basis functions for hot loops.
//
// dnrbWithDegree calls `work`, a function of the caller, with the degree of the knot vector. A
// common degree is passed as a compile-time constant, so that the compiler unrolls every loop over
// it, and any other as a plain number.
#pragma once

#include <cassert>
#include <cstdint>
#include <type_traits>

#include "geometry/dnrb/knot_vector.h"

template <class Work>
inline void dnrbWithDegree(const dnrbKnotVector* vector, const Work& work) {
  switch (vector->order) {
    case 2:
      return work(std::integral_constant<int32_t, 1>());
    case 3:
      return work(std::integral_constant<int32_t, 2>());
    case 4:
      return work(std::integral_constant<int32_t, 3>());
    default:
      return work(static_cast<int32_t>(vector->order) - 1);
  }
}

// Length of local tables with one entry for each basis function: degree + 1 for a degree known at
// compile time, else the largest order.
template <class Degree>
constexpr int32_t dnrbTableSize = DNRB_MAX_ORDER;
template <int32_t degree>
constexpr int32_t dnrbTableSize<std::integral_constant<int32_t, degree>> = degree + 1;

// Whether an interval between two knots is a plain Bezier piece, whose basis functions need no
// divisions: the neighbouring knots on each side are equal to the interval's ends. This is mostly
// the case.
template <class Degree>
inline bool dnrbIsBezier(Degree degree, const double* knots) {
  return knots[1 - degree] == knots[0] && knots[degree] == knots[1];
}

// Computes the basis functions by the triangular scheme of C. de Boor and M. Cox (1972). `knots`
// points to the first knot of u's interval.
template <class Degree>
inline void dnrbBasis(Degree degree, const double* knots, double u, double* values) {
  values[0] = 1;
  if (degree == 0) return;
  if (dnrbIsBezier(degree, knots)) {
    const double span = knots[1] - knots[0];
    const double right = (knots[1] - u) / span, left = (u - knots[0]) / span;
    for (int32_t j = 1; j <= degree; j++) {
      double saved = 0;
      for (int32_t r = 0; r < j; r++) {
        const double part = values[r];
        values[r] = saved + right * part;
        saved = left * part;
      }
      values[j] = saved;
    }
    return;
  }
  for (int32_t j = 1; j <= degree; j++) {
    double saved = 0;
    for (int32_t r = 0; r < j; r++) {
      const double right = knots[r + 1] - u;
      const double left = u - knots[r + 1 - j];
      const double part = values[r] * (1 / (right + left));
      values[r] = saved + right * part;
      saved = left * part;
    }
    values[j] = saved;
  }
}

// Computes the basis functions and their first derivatives. The derivative for degree j is j times
// the difference of two functions of degree j - 1, each divided by the length that it spans. The
// last step of the triangular scheme computes these quotients anyway.
template <class Degree>
inline void dnrbBasisAndSlopes(Degree degree, const double* knots, double u, double* values,
                               double* slopes) {
  dnrbBasis(degree - 1, knots, u, values);
  const bool isBezier = dnrbIsBezier(degree, knots);
  const double inverse = isBezier ? 1 / (knots[1] - knots[0]) : 0;
  double saved = 0, previous = 0;
  for (int32_t r = 0; r < degree; r++) {
    const double right = knots[r + 1] - u;
    const double left = u - knots[r + 1 - degree];
    const double part = isBezier ? values[r] * inverse : values[r] / (right + left);
    values[r] = saved + right * part;
    saved = left * part;
    slopes[r] = degree * (previous - part);
    previous = part;
  }
  values[degree] = saved;
  slopes[degree] = degree * previous;
}

// Computes values[k][j], the k-th derivative of basis function j at `u`. k runs from 0 to `count`,
// which must not exceed the degree. Row k begins with the basis functions of degree `degree - k`.
// Each of k steps then takes a derivative and raises the degree by one.
template <class Degree, int32_t size>
inline void dnrbBasisDerivatives(Degree degree, const double* knots, double u, int32_t count,
                                 double (*values)[size]) {
  assert(count <= degree);
  for (int32_t k = 0; k <= count; k++) {
    double* row = values[k];
    dnrbBasis(degree - k, knots, u, row);
    for (int32_t j = degree - k + 1; j <= degree; j++) {
      double previous = 0;
      for (int32_t r = 0; r < j; r++) {
        const double part = row[r] / (knots[r + 1] - knots[r + 1 - j]);
        row[r] = j * (previous - part);
        previous = part;
      }
      row[j] = j * previous;
    }
  }
}

// Returns the parameter `u`, limited to the range of a clamped knot vector. Returns the start of
// the range for NaN.
inline double dnrbLimit(const dnrbKnotVector* vector, double u) {
  const double first = vector->knots[0], last = vector->knots[vector->knotCount - 1];
  return u > first ? (u < last ? u : last) : first;
}
