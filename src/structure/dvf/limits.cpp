#include "structure/dvf/limits.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/dpg/monitor.h"
#include "geometry/dgl/settings.h"
#include "structure/dvf/module.h"

namespace {

constexpr double kDefaultEdgeAngle = 1.309;  // 75 degrees

void setWithSquare(double value, double* limit, double* square) {
  *limit = value > 0 ? value : kNoLimit;
  *square = value > 0 ? value * value : kNoLimit;
}

}  // namespace

void dvfSetTolerance(double value) {
  setWithSquare(value * 0.001, &dglLimits.tolerance, &dglLimits.toleranceSquared);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "Tolerance set to %g\n", dglLimits.tolerance);
}

void dvfSetMaxChordHeight(double value) {
  setWithSquare(value, &dglLimits.maxChordHeight, &dglLimits.maxChordHeightSquared);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxChordHeight set to %g\n", dglLimits.maxChordHeight);
}

void dvfSetMaxEdgeAngle(double radians) {
  // Beyond half a turn, the cosine would stand for a smaller angle.
  dglLimits.maxEdgeAngle = radians > 0 ? std::min(radians, std::numbers::pi) : kDefaultEdgeAngle;
  dglLimits.maxEdgeAngleCos = std::cos(dglLimits.maxEdgeAngle);
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxEdgeAngle set to %g\n", dglLimits.maxEdgeAngle);
}

void dvfSetMaxEdgeLength(double value) {
  dglLimits.maxEdgeLength = value;
  dpgMonitor(dvfModule, DVF_MONITOR_LIMITS, "MaxEdgeLength set to %g\n", value);
}

float dvfChordHeights(float count) {
  const double height = dglLimits.maxChordHeight;
  return height < kNoLimit ? static_cast<float>(height) * count : 0;
}
