// Inside the library: control points from points on a curve.
#pragma once

#include <cstdint>
#include <vector>

struct dnrbKnotVector;

// The banded system "basis functions at the parameters times control points = points", factored
// once for all coordinates.
class dnrbInterpolation {
 public:
  dnrbInterpolation(const dnrbKnotVector* vector, int32_t count, const double* parameters);
  dnrbInterpolation(const dnrbInterpolation&) = delete;
  ~dnrbInterpolation();

  bool solvable() const { return solvable_; }
  void solve(double* coordinates) const;  // of the points; become those of the control points

 private:
  int32_t degree_;
  bool solvable_;
  double** matrix_;
  std::vector<int32_t> pivots_;
};
