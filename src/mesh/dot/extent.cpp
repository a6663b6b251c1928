/*
 * Measures how far the positions of an octree reach, along the axes or along their own principal
 * directions. dotOctreePrincipalBox runs the whole chain: the mean position feeds the covariance,
 * dotJacobiEigen finds the eigenvectors of that matrix, and their inverse becomes the frame in
 * which dotOctreeBoxInFrame measures. The functions keep no state between calls, so the principal
 * box takes three walks over the positions.
 */
#include "mesh/dot/extent.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "foundation/dpg/error.h"
#include "geometry/dm/matrix.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/visit.h"

void dotOctreeCheckBox(const dotOctree* octree, float box[6]) {
  dotBoxClear(box);
  dotOctreeNodeExtendBBox(octree->root, box);
  if (!std::equal(box, box + 6, octree->bbox)) {
    dpgError(7000, 1, "Calced BBox differs from stored\n");
  }
}

void dotOctreeGetCentre(const dotOctree* octree, float centre[3]) {
  dmdVector sum = {0, 0, 0};
  dotForEachCoord(octree->root,
                  [&](const dotCoord* coord) { sum = sum + dotCoordPosition(coord); });
  // With a count of 0 the sum is divided by 1, so the centre of an empty octree is the origin
  // rather than NaN.
  const double count = std::max(octree->coordCount, 1u);
  centre[0] = static_cast<float>(sum.x / count);
  centre[1] = static_cast<float>(sum.y / count);
  centre[2] = static_cast<float>(sum.z / count);
}

void dotOctreePrincipalFrame(const dotOctree* octree, float matrix[16], const float centre[3]) {
  double covariance[3][3] = {};
  dotForEachCoord(octree->root, [&](const dotCoord* coord) {
    double d[3];
    for (int i = 0; i < 3; i++) d[i] = double{coord->pos[i]} - centre[i];
    for (int i = 0; i < 3; i++) {
      for (int k = 0; k < 3; k++) covariance[i][k] += d[i] * d[k];
    }
  });
  // The covariance of the positions may be too large for a float, so it is divided by its largest
  // element. This doesn't change its principal directions.
  const double size = std::max({covariance[0][0], covariance[1][1], covariance[2][2]});
  // No element of such a matrix is larger in size than its largest diagonal element, so the scaled
  // values lie between -1 and 1. If all positions coincide with `centre`, size is 0, and the zero
  // matrix makes dotJacobiEigen return the identity.
  float symmetric[9];
  for (int i = 0; i < 9; i++) {
    symmetric[i] = size > 0 ? static_cast<float>(covariance[i / 3][i % 3] / size) : 0;
  }
  dotJacobiEigen(matrix, symmetric);
  // The eigenvectors are rows here, but point * matrix needs them as columns. For a rotation the
  // inverse is the transpose, which swaps the two.
  dmMatrixInvert(matrix, matrix);
}

void dotOctreePrincipalBox(const dotOctree* octree, float matrix[16], float box[6]) {
  float centre[3];
  dotOctreeGetCentre(octree, centre);
  dotOctreePrincipalFrame(octree, matrix, centre);
  dotOctreeBoxInFrame(octree, matrix, box);
}

void dotOctreeBoxInFrame(const dotOctree* octree, const float matrix[16], float box[6]) {
  float rotation[4];
  dmMatrixDecompose(nullptr, rotation, nullptr, matrix);
  dotBoxClear(box);
  dotForEachCoord(octree->root, [&](const dotCoord* coord) {
    float turned[3];
    dmQuaternionRotatePoint(turned, coord->pos, rotation);
    dotBoxExtend(box, turned);
  });
}

// Finds the eigenvectors by cyclic Jacobi rotations (Rutishauser, 1966): each rotation makes one
// off-diagonal element zero, and a sweep treats all of them once. The changes of the diagonal are
// also summed up and, at the end of a sweep, added to the values from its start, which loses less
// to rounding.
void dotJacobiEigen(float out[16], const float symmetric[9]) {
  constexpr int kMostSweeps = 50, kCautiousSweeps = 3, kFirstSkip = 4;
  constexpr std::pair<int, int> kPairs[] = {{0, 1}, {0, 2}, {1, 2}};
  float a[3][3], v[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int i = 0; i < 9; i++) a[i / 3][i % 3] = symmetric[i];
  float diagonal[3] = {a[0][0], a[1][1], a[2][2]};
  float start[3] = {a[0][0], a[1][1], a[2][2]};

  // Set before the sweeps, so a matrix that doesn't converge, such as one with a NaN off the
  // diagonal, leaves the identity in `out`.
  for (int i = 0; i < 16; i++) out[i] = i % 5 == 0 ? 1.0f : 0.0f;
  for (int sweep = 0; sweep < kMostSweeps; sweep++) {
    const float sum = std::fabs(a[0][1]) + std::fabs(a[0][2]) + std::fabs(a[1][2]);
    if (sum == 0) {
      for (int i = 0; i < 9; i++) out[i / 3 * 4 + i % 3] = v[i % 3][i / 3];
      return;
    }
    const float threshold = sweep < kCautiousSweeps ? 0.2f * sum / 9 : 0;
    float change[3] = {};
    for (const auto& [p, q] : kPairs) {
      const float g = 100 * std::fabs(a[p][q]);
      // True if a hundred times the element still vanishes in the rounding of x; then the element
      // itself can't matter there.
      const auto isTinyBeside = [g](float x) { return std::fabs(x) + g == std::fabs(x); };
      if (sweep >= kFirstSkip && isTinyBeside(diagonal[p]) && isTinyBeside(diagonal[q])) {
        a[p][q] = 0;
        continue;
      }
      if (std::fabs(a[p][q]) <= threshold) continue;

      const float h = diagonal[q] - diagonal[p];
      float t;
      if (isTinyBeside(h)) {
        t = a[p][q] / h;
      } else {
        // Of the two possible rotations this takes the smaller one, at most 45 degrees. With 2 and
        // 2 on the diagonal and 2 beside them, h and theta are 0, t is 1, and the diagonal becomes
        // 0 and 4.
        const float theta = 0.5f * h / a[p][q];
        t = 1 / (std::fabs(theta) + std::sqrt(theta * theta + 1));
        if (theta < 0) t = -t;
      }
      const float c = 1 / std::sqrt(t * t + 1);
      const float s = t * c;
      const float tau = s / (1 + c);
      const float shift = t * a[p][q];
      change[p] -= shift;
      change[q] += shift;
      diagonal[p] -= shift;
      diagonal[q] += shift;
      a[p][q] = 0;

      const auto rotate = [=](float& x, float& y) {
        const float oldX = x, oldY = y;
        x = oldX - s * (oldY + oldX * tau);
        y = oldY + s * (oldX - oldY * tau);
      };
      // The index outside the pair: 1 for the pair (0, 2). Only the upper triangle of `a` is kept
      // up to date, so min and max pick the element that is stored there.
      const int r = 3 - p - q;
      rotate(a[std::min(p, r)][std::max(p, r)], a[std::min(q, r)][std::max(q, r)]);
      for (int i = 0; i < 3; i++) rotate(v[i][p], v[i][q]);
    }
    for (int i = 0; i < 3; i++) diagonal[i] = start[i] += change[i];
  }
  fputs("eigen: too many iterations in Jacobi transform.\n", stderr);
}
