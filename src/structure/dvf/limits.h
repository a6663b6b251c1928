// Sets the limits of the tessellation (dglLimits, geometry/dgl/settings.h) for a job or for a
// shape. 0 and below switch a limit off; the angle then returns to 75 degrees.
#pragma once

void dvfSetTolerance(double value);  // stored as a thousandth of it
void dvfSetMaxChordHeight(double value);
void dvfSetMaxEdgeAngle(double radians);
void dvfSetMaxEdgeLength(double value);
