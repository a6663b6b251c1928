/*
 * Builds the axis in a local buffer and writes `out` only at the end, so `out` may be the same
 * array as an input and stays unchanged when a given axis can't be normalised.
 */
#include "geometry/dgl/frame.h"

#include "geometry/dmd/vec3.h"

void dglFrameFromAxes(double out[3], const double axis[3], double scale, const double a[3],
                      const double b[3], uint32_t flags) {
  double factor = flags & DGL_FRAME_SCALE ? scale : 1;
  double result[3];
  if (axis) {
    vec3::copy(result, axis);
    if (!(flags & DGL_FRAME_KEEP) && !vec3::normalise(result)) return;
  } else if (!a || !b) {
    return;
  } else {
    vec3::cross(result, a, b);
    vec3::normalise(result);
    if (flags & DGL_FRAME_TIMES_A) factor *= vec3::length(a);
    if (flags & DGL_FRAME_TIMES_B) factor *= vec3::length(b);
  }
  vec3::scale(result, factor);
  vec3::copy(out, result);
}
