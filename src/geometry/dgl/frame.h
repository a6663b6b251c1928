// Computes one axis of a local frame from the axis given or, when it is null, from the two others.
#pragma once

#include <cstdint>

enum dglFrameFlag : uint32_t {
  DGL_FRAME_SCALE = 0x1,    // multiply the axis by `scale`
  DGL_FRAME_KEEP = 0x2,     // don't normalise a given axis
  DGL_FRAME_TIMES_A = 0x4,  // a missing axis gets the length of `a`
  DGL_FRAME_TIMES_B = 0x8,  // a missing axis gets the length of `b`
};

// Computes one axis of a frame. Copies `axis` to `out`, normalised unless `flags` has
// DGL_FRAME_KEEP, and then multiplied by `scale` if it has DGL_FRAME_SCALE. When `axis` is null,
// the unit vector of the cross product a x b takes its place; when `a` or `b` is null too, `out` is
// unchanged.
void dglFrameFromAxes(double out[3], const double axis[3], double scale, const double a[3],
                      const double b[3], uint32_t flags);

// Whether at most one of the three axes is null, so that it can be computed from the others.
inline bool dglFrameIsDefined(const double x[3], const double y[3], const double z[3]) {
  return (x && y) || (y && z) || (z && x);
}
