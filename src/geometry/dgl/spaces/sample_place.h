// Inside the library: the second step of dglCurveSample.
#pragma once

#include <cstdint>

struct dglSampleNode;
struct dglSampleSource;

// Gives samples at poles the parameters with which the curve arrives there, and adds samples where
// it crosses a crease of its surfaces. Returns flags for the new curve, or -1 on failure. The head
// of the list may change.
int32_t dglSamplePlace(const dglSampleSource& source, dglSampleNode** first);
