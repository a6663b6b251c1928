// Inside the library: sets the limits of the tessellation, for a job or for a shape. 0 and below
// switch one off; the angle then returns to 75 degrees.
#pragma once

struct dglSettings;

void dvfSetTolerance(dglSettings* limits, double value);  // stored as a thousandth of it
void dvfSetMaxChordHeight(dglSettings* limits, double value);
void dvfSetMaxEdgeAngle(dglSettings* limits, double radians);
void dvfSetMaxEdgeLength(dglSettings* limits, double value);
