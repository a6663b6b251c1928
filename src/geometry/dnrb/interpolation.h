// Inside the library: computes control points from points on a curve.
#pragma once

#include <cstdint>
#include <vector>

struct dnrbKnotVector;

// Computes the control points of a curve through given points, by solving the equations "basis
// functions at the parameters times control points = points". The banded matrix is factored once
// and used for each coordinate.
class dnrbInterpolation {
 public:
  dnrbInterpolation(const dnrbKnotVector* vector, int32_t count, const double* parameters);
  dnrbInterpolation(const dnrbInterpolation&) = delete;
  ~dnrbInterpolation();

  bool solvable() const { return solvable_; }
  void solve(double* coordinates) const;  // in: of the points, out: of the control points

 private:
  int32_t degree_;
  bool solvable_;
  double** matrix_;
  std::vector<int32_t> pivots_;
};
