/*
 * Treats points as row vectors that are multiplied by the matrix from the left, so the axes are
 * rows 0 to 2 and the origin is row 3. The frame functions all start from this layout.
 */
#include "geometry/dnrb/homogeneous.h"

#include <algorithm>

void dnrbPointsTransform(int32_t count, double (*points)[4], const double matrix[16]) {
  for (int32_t i = 0; i < count; i++) {
    // A copy, because each new coordinate needs all the old ones.
    const double p[4] = {points[i][0], points[i][1], points[i][2], points[i][3]};
    // The weight stays as it is, so the last column of the matrix must be 0, 0, 0, 1.
    for (int k = 0; k < 3; k++) {
      points[i][k] =
          p[0] * matrix[k] + p[1] * matrix[4 + k] + p[2] * matrix[8 + k] + p[3] * matrix[12 + k];
    }
  }
}

void dnrbFrameFromLocal(double matrix[16], const double origin[3], const double x[3],
                        const double y[3], const double z[3]) {
  const double* rows[] = {x, y, z, origin};
  for (int i = 0; i < 4; i++) {
    std::copy_n(rows[i], 3, matrix + 4 * i);
    matrix[4 * i + 3] = i == 3;
  }
}

bool dnrbFrameToLocal(double matrix[16], const double origin[3], const double x[3],
                      const double y[3], const double z[3]) {
  dnrbFrameFromLocal(matrix, origin, x, y, z);
  return dmdMatrixInvert(matrix, matrix) == 1;
}

bool dnrbFrameChange(double matrix[16], const double targetOrigin[3], const double targetX[3],
                     const double targetY[3], const double targetZ[3], const double sourceOrigin[3],
                     const double sourceX[3], const double sourceY[3], const double sourceZ[3]) {
  double target[16];
  if (!dnrbFrameToLocal(matrix, sourceOrigin, sourceX, sourceY, sourceZ)) return false;
  dnrbFrameFromLocal(target, targetOrigin, targetX, targetY, targetZ);
  // The step applied first stands on the left: world to source frame, then target frame to world.
  // Only the source axes are inverted.
  dmdMatrixMultiplyGeneral(matrix, matrix, target);
  return true;
}
