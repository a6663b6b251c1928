// One axis of a local frame, from the axis given or from the two others.
#pragma once

#include <cstdint>

enum dglFrameFlag : uint32_t {
  DGL_FRAME_SCALE = 0x1,    // times `scale`
  DGL_FRAME_KEEP = 0x2,     // a given axis keeps its length
  DGL_FRAME_TIMES_A = 0x4,  // a missing axis takes the length of a
  DGL_FRAME_TIMES_B = 0x8,  // ... of b
};

// `axis` is brought to length 1 unless kept. Null: the unit vector of a x b takes its place. When
// one of these is null too, `out` isn't written.
void dglFrameFromAxes(double out[3], const double axis[3], double scale, const double a[3],
                      const double b[3], uint32_t flags);

// Whether one of three axes is missing at most, so that it follows from the others.
inline bool dglFrameIsDefined(const double x[3], const double y[3], const double z[3]) {
  return (x && y) || (y && z) || (z && x);
}
