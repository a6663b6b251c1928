// Inside the library: the members of a composite curve, as far as a range covers them.
//
// A part shares the geometry of its member. It lives as a local variable and is never released.
#pragma once

#include <cstdint>

#include "geometry/dgl/curve.h"

// The members from `first` to `last`; none when last < first. `range` is in the composite's own
// parameter, against which a backward one runs.
struct dglMemberSpan {
  int32_t first;
  int32_t last;
};
dglMemberSpan dglCompositeGetSpan(const dglCurve* composite, const double range[2]);

// The same for any `count` pieces from one whole parameter to the next.
dglMemberSpan dglGetSpan(int32_t count, const double range[2]);

struct dglMemberPart {
  dglCurve curve;
  double shift;  // the member's parameter minus the part's
};

// False, after a report, for a member that is missing.
bool dglCompositeGetPart(const dglCurve* composite, const double range[2], int32_t index,
                         dglMemberPart* part);

// The parameter by which the geometry is described, and back.
inline double dglCurveOwnParameter(const dglCurve* curve, double t) {
  return curve->flags & DGL_CURVE_BACKWARD ? curve->range[0] + curve->range[1] - t : t;
}

// The same for a range of parameters.
inline void dglCurveTurnRange(const dglCurve* curve, const double range[2], double turned[2]) {
  const double ends[2] = {dglCurveOwnParameter(curve, range[0]),
                          dglCurveOwnParameter(curve, range[1])};
  const bool backward = curve->flags & DGL_CURVE_BACKWARD;
  turned[0] = ends[backward];
  turned[1] = ends[!backward];
}
