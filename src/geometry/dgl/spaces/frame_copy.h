// Inside the library: copies curves from one frame into another.
#pragma once

#include <cstdint>

struct dglCurve;

// Returns a curve whose coordinates in the frame `to` are those of the old curve in the frame
// `from`. A frame is an origin and three axes of any length and angle. Unless `mode` is
// DGL_PS_TO_MS (curve_space.h), the copy is flattened into the plane z = 0.
//
// Returns null after it has reported an error when the axes of `from` lie in one plane, and null
// without a report when a circle would be flattened to a line.
dglCurve* dglCurveTransformCopy(int32_t mode, const dglCurve* curve, const double toOrigin[3],
                                const double toX[3], const double toY[3], const double toZ[3],
                                const double fromOrigin[3], const double fromX[3],
                                const double fromY[3], const double fromZ[3]);
