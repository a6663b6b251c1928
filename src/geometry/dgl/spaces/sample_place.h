// Inside the library: corrects the samples of a curve at poles and creases of a surface. This is
// the second step of dglCurveSample (sample.h).
#pragma once

#include <cstdint>

struct dglSampleNode;
struct dglSampleSource;

// Corrects the samples of a curve that is converted to or from the parameters of a surface. At a
// pole, where a whole side of the surface is one point, samples get the parameters with which the
// curve arrives there. Further samples are added where the curve crosses a crease of a surface.
// Returns flags for the converted curve, or -1 on failure. `*first`, the head of the list, may
// change.
int32_t dglSamplePlace(const dglSampleSource& source, dglSampleNode** first);
