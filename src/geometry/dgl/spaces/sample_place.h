// Inside the library: the second step of dglCurveSample.
#pragma once

#include <cstdint>

struct dglSampleNode;
struct dglSampleSource;

// Gives samples at poles the parameters that the curve comes there with, and adds samples where it
// crosses a crease of its surfaces. Returns marks for the new curve, or -1. The list's head may
// change.
int32_t dglSamplePlace(const dglSampleSource& source, dglSampleNode** first);
