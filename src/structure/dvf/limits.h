// Inside the library: the limits of the tessellation (dglLimits, geometry/dgl/settings.h) for a job
// or for a shape. 0 and below switch one off; the angle then returns to 75 degrees.
#pragma once

void dvfSetTolerance(double value);  // stored as a thousandth of it
void dvfSetMaxChordHeight(double value);
void dvfSetMaxEdgeAngle(double radians);
void dvfSetMaxEdgeLength(double value);

// A length in units of the chord height, as settings of mesh stages are. 0 when no chord height was
// set: without one there is no telling what is small.
float dvfChordHeights(float count);
