// Inside the library: copies of curves between two frames.
#pragma once

#include <cstdint>

struct dglCurve;

// The curve whose coordinates in the frame `to` are those that the old one has in the frame `from`.
// A frame is an origin and three axes of any length and angle. Unless `mode` is DGL_PS_TO_MS
// (curve_space.h), the copy is flattened into the plane z = 0.
//
// Null, after a report, when the axes of `from` lie in one plane; without one when a flattened
// circle would be seen edge-on.
dglCurve* dglCurveTransformCopy(int32_t mode, const dglCurve* curve, const double toOrigin[3],
                                const double toX[3], const double toY[3], const double toZ[3],
                                const double fromOrigin[3], const double fromX[3],
                                const double fromY[3], const double fromZ[3]);
