// Inside the library: the plane that lies nearest to a set of points.
#pragma once

#include <cstdint>

// `frame` becomes the first point and the unit axes x, y and z, with z across the plane. 0, or -1
// for points that give no plane.
int dglPlaneLeastSquares(const double (*points)[3], int32_t count, double frame[12]);
