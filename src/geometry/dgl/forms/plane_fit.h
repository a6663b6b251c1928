// Inside the library: the plane that lies nearest to a set of points.
#pragma once

#include <cstdint>

// Sets `frame` to the first point and the unit axes x, y and z, with z normal to the plane. Returns
// 0, or -1 when the points don't define a plane.
int dglPlaneLeastSquares(const double (*points)[3], int32_t count, double frame[12]);
