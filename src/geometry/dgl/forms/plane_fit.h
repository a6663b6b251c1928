// Inside the library: the plane that lies nearest to a set of points.
#pragma once

#include <cstdint>

// Computes a plane through the first of `count` points, in the direction that fits all of them
// best. Sets `frame` to the first point and the plane's unit axes x, y and z, with z normal to the
// plane. Returns 0, or -1 when the points don't define a plane, for example because they lie on a
// line.
int dglPlaneLeastSquares(const double (*points)[3], int32_t count, double frame[12]);
