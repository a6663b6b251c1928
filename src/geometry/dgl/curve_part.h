// Inside the library: the members of a composite curve, cut to the part that a parameter range
// covers.
//
// A dglMemberPart shares the geometry of its member: keep it as a local variable and never release
// its curve.
#pragma once

#include <cstdint>

#include "geometry/dgl/curve.h"

// Indices of the first and last member that a range covers. `last` < `first` means none.
struct dglMemberSpan {
  int32_t first;
  int32_t last;
};
// `range` is in the parameters of the composite's geometry; for a backward composite, convert the
// range with dglCurveTurnRange first.
dglMemberSpan dglCompositeGetSpan(const dglCurve* composite, const double range[2]);

// Like dglCompositeGetSpan, for any `count` pieces of which piece i covers the parameters i to i +
// 1.
dglMemberSpan dglGetSpan(int32_t count, const double range[2]);

struct dglMemberPart {
  dglCurve curve;
  double shift;  // parameter on the member minus parameter on the part
};

// Sets `part` to member `index`, cut to the composite's `range`. False after it has reported that
// the member is missing.
bool dglCompositeGetPart(const dglCurve* composite, const double range[2], int32_t index,
                         dglMemberPart* part);

// Converts a parameter in the curve's direction into that of its geometry, or back. They differ
// only for backward curves.
inline double dglCurveOwnParameter(const dglCurve* curve, double t) {
  return curve->flags & DGL_CURVE_BACKWARD ? curve->range[0] + curve->range[1] - t : t;
}

// Converts both ends of a range like dglCurveOwnParameter and puts them in ascending order.
inline void dglCurveTurnRange(const dglCurve* curve, const double range[2], double turned[2]) {
  const double ends[2] = {dglCurveOwnParameter(curve, range[0]),
                          dglCurveOwnParameter(curve, range[1])};
  const bool backward = curve->flags & DGL_CURVE_BACKWARD;
  turned[0] = ends[backward];
  turned[1] = ends[!backward];
}
