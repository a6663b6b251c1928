#include "structure/dvf/limits.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/dpg/monitor.h"
#include "geometry/dgl/settings.h"
#include "structure/dvf/module.h"

namespace {

constexpr double kDefaultEdgeAngle = 1.309;  // 75 degrees

double limitOf(double value) { return value > 0 ? value : kNoLimit; }

}  // namespace

void dvfSetTolerance(dglSettings* limits, double value) {
  limits->tolerance = limitOf(value * 0.001);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "Tolerance set to %g\n", limits->tolerance);
}

void dvfSetMaxChordHeight(dglSettings* limits, double value) {
  limits->maxChordHeight = limitOf(value);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxChordHeight set to %g\n", limits->maxChordHeight);
}

void dvfSetMaxEdgeAngle(dglSettings* limits, double radians) {
  // Angles are compared with this limit by their cosines. The cosine of 190 degrees is that of 170,
  // so a limit above 180 degrees would be stricter than 180. It is reduced to 180 degrees.
  limits->maxEdgeAngle = radians > 0 ? std::min(radians, std::numbers::pi) : kDefaultEdgeAngle;
  limits->maxEdgeAngleCos = std::cos(limits->maxEdgeAngle);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxEdgeAngle set to %g\n", limits->maxEdgeAngle);
}

void dvfSetMaxEdgeLength(dglSettings* limits, double value) {
  limits->maxEdgeLength = value;
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxEdgeLength set to %g\n", value);
}
