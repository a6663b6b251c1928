// Inside the library: the members of a composite curve, cut to the part that a parameter range
// covers.
//
// A dglMemberPart shares the geometry of its member: keep it as a local variable and never release
// its curve.
#pragma once

#include <cstdint>

#include "geometry/dgl/curve.h"

// The members of a composite curve that a range covers: the indices of the first and the last one.
// When `last` is less than `first`, the range covers none.
struct dglMemberSpan {
  int32_t first;
  int32_t last;
};
// A composite curve joins other curves, its members, end to end. Returns which members a range
// covers. `range` is in the parameters of the curve's geometry. If the curve is marked as backward,
// it runs against these, so convert the range with dglCurveTurnRange first.
dglMemberSpan dglCompositeGetSpan(const dglCurve* composite, const double range[2]);

// Returns which of `count` pieces a range covers, as the indices of the first and the last one.
// Piece i (from 0) covers the parameters i to i + 1.
dglMemberSpan dglGetSpan(int32_t count, const double range[2]);

struct dglMemberPart {
  dglCurve curve;
  double shift;  // parameter on the member minus parameter on the part
};

// Sets `part` to the member number `index` (from 0) of a composite curve, cut down to what `range`
// covers of it. False after it has reported that the member is missing.
bool dglCompositeGetPart(const dglCurve* composite, const double range[2], int32_t index,
                         dglMemberPart* part);

// A backward curve runs against the parameters of its own geometry. Converts a parameter that rises
// in the direction of the curve into the parameter of the geometry, or back. For all other curves
// both are the same.
inline double dglCurveOwnParameter(const dglCurve* curve, double t) {
  return curve->flags & DGL_CURVE_BACKWARD ? curve->range[0] + curve->range[1] - t : t;
}

// A curve can be marked as backward: it then runs against the parameters of its own geometry.
// Converts a range of the curve into the parameters of the geometry. For a backward curve the two
// ends are exchanged, so that the range stays in ascending order.
inline void dglCurveTurnRange(const dglCurve* curve, const double range[2], double turned[2]) {
  const double ends[2] = {dglCurveOwnParameter(curve, range[0]),
                          dglCurveOwnParameter(curve, range[1])};
  const bool backward = curve->flags & DGL_CURVE_BACKWARD;
  turned[0] = ends[backward];
  turned[1] = ends[!backward];
}
