// Inside the library: sets the limits of the tessellation, for a job or for a shape. A value of 0
// or less switches a limit off, but sets the angle to its default of 75 degrees.
#pragma once

struct dglSettings;

void dvfSetTolerance(dglSettings* limits, double value);  // stores value / 1000
void dvfSetMaxChordHeight(dglSettings* limits, double value);
void dvfSetMaxEdgeAngle(dglSettings* limits, double radians);
void dvfSetMaxEdgeLength(dglSettings* limits, double value);
