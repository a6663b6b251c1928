/*
 * Composes maps for row vectors: the new u is u times element 0 plus v times element 4 plus
 * element 12, and the next column gives the new v. Each step rewrites columns of the matrix in
 * place, so the order of calls matters.
 */
#include "geometry/dgl/spaces/parameter_map.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace {

[[maybe_unused]] bool isMap(const double matrix[16]) {
  for (const int i : {2, 3, 6, 7, 8, 9, 10, 11, 14}) {
    if (matrix[i] != 0) return false;
  }
  return matrix[15] == 1;
}

void mapRange(double matrix[16], int column, const double from[2], const double to[2]) {
  assert(isMap(matrix));
  const double length = from[1] - from[0];
  const double scale = length == 0 ? 0 : (to[1] - to[0]) / length;
  // The old offset is scaled too, so this step follows the earlier ones. From [2, 4] to [10, 16],
  // the scale is 3 and 4 is added: 3 becomes 13.
  for (const int row : {0, 4, 12}) matrix[row + column] *= scale;
  matrix[12 + column] += to[0] - from[0] * scale;
}

}  // namespace

// Sets the map to one that changes neither u nor v. Element 10 is 0, so the third coordinate
// becomes 0.
void dglMatrixSetIdentity(double matrix[16]) {
  std::fill_n(matrix, 16, 0);
  for (const int i : {0, 5, 15}) matrix[i] = 1;
}

void dglSurfaceMapRangeU(double matrix[16], const double from[2], const double to[2]) {
  mapRange(matrix, 0, from, to);
}

void dglSurfaceMapRangeV(double matrix[16], const double from[2], const double to[2]) {
  mapRange(matrix, 1, from, to);
}

void dglMatrixSwapUV(double matrix[16]) {
  assert(isMap(matrix));
  for (const int row : {0, 4, 12}) std::swap(matrix[row], matrix[row + 1]);
}
