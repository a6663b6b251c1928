#include "geometry/dgl/forms/plane_fit.h"

#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dmd/vector.h"

namespace {

// Finds the unit normal of the plane nearest to the points, by linear regression: the coordinate
// that the two others determine best is expressed as a function of them. False when the points lie
// on a line.
bool findNormal(const double (*points)[3], int32_t count, dmdVector* normal) {
  // Smallest squared ratio of the points' width to their length. Below it, they are points on a
  // line that were rounded to floats.
  constexpr double kStraight = 1e-14;
  dmdVector mean(0, 0, 0);
  for (int32_t i = 0; i < count; i++) mean = mean + 1.0 / count * dmdVector(points[i]);
  double xx = 0, yy = 0, zz = 0, xy = 0, yz = 0, zx = 0;
  for (int32_t i = 0; i < count; i++) {
    const dmdVector p = dmdVector(points[i]) - mean;
    xx += p.x * p.x;
    yy += p.y * p.y;
    zz += p.z * p.z;
    xy += p.x * p.y;
    yz += p.y * p.z;
    zx += p.z * p.x;
  }
  const double byX = yy * zz - yz * yz, byY = zz * xx - zx * zx, byZ = xx * yy - xy * xy;
  if (byZ >= byX && byZ >= byY) {
    *normal = {xy * yz - zx * yy, xy * zx - yz * xx, byZ};
  } else if (byY >= byX) {
    *normal = {yz * zx - xy * zz, byY, xy * zx - yz * xx};
  } else {
    *normal = {byX, yz * zx - xy * zz, xy * yz - zx * yy};
  }
  const double size = xx + yy + zz;
  const double area = length(*normal);
  if (!(area > kStraight * size * size)) return false;
  *normal = 1 / area * *normal;
  return true;
}

}  // namespace

int dglPlaneLeastSquares(const double (*points)[3], int32_t count, double frame[12]) {
  if (!points || count < 3 || !frame) {
    return dpgError(9008, 1, "Invalid input to dglPlaneLeastSquares\n");
  }
  dmdVector z;
  if (!findNormal(points, count, &z)) return -1;

  // The plane's x axis is the coordinate axis that is most nearly parallel to the plane, projected
  // onto the plane.
  const double a = std::fabs(z.x), b = std::fabs(z.y), c = std::fabs(z.z);
  const int flattest = a <= b && a <= c ? 0 : b <= c ? 1 : 2;
  const dmdVector axis(flattest == 0, flattest == 1, flattest == 2);
  dmdVector x = axis - dot(axis, z) * z;
  x = 1 / length(x) * x;
  dmdVector(points[0]).store(frame);
  x.store(frame + 3);
  cross(z, x).store(frame + 6);
  z.store(frame + 9);
  return 0;
}
