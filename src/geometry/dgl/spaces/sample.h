// Inside the library: curves carried from one space to another by samples.
//
// This is the long way between model space and a surface's parameters (curve_space.h). The list of
// samples is put in order at poles, seams and creases first. Then curves are laid through the
// samples between two breaks, with more of them wherever a curve leaves the tolerance.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;
struct dnrbCurve;

// `curve` is in the parameters of `from`, or in space when that is null. Wanted is the curve in the
// parameters of `to`, or in space when that is null.
struct dglSampleSource {
  const dglCurve* curve;
  const dglSurface* from;
  const dglSurface* to;
  double tolerance;
};

enum dglSampleFlag : uint32_t {
  DGL_SAMPLE_FIT = 0x1,    // the new curve passes through this sample
  DGL_SAMPLE_BREAK = 0x2,  // ... and may have a corner there
};

struct dglSampleNode {
  dglSampleNode* next;
  dglSampleNode* prev;
  double t;  // of the curve
  double sourceUV[2];
  double point[3];  // of the curve, in space
  double uv[2];
  double targetPoint[3];  // of `to` at `uv`; the same as `point` without `to`
  int32_t result;         // DGL_FIND_... (find.h), or 0 before the search on `to`
  uint32_t flags;         // DGL_SAMPLE_...
};

// At least two samples, the first and the last being breaks. Returns marks for the new curve
// (DGL_CURVE_ON_SEAM, DGL_CURVE_POLE_...), or -1 without a list.
int32_t dglCurveSample(const dglSampleSource& source, dglSampleNode** first);
void dglSampleFree(dglSampleNode* first);  // the whole list

// Behind `after`, which may be null. The search on `to` begins at `guess`, which may be null too
// and doesn't count with `from`. Null where there is no point.
dglSampleNode* dglSampleInsert(const dglSampleSource& source, dglSampleNode* after, double t,
                               const double guess[2]);

// The same in two steps, for samples that may do without the search: `uv` and `targetPoint` are set
// by the second one. It answers false where there is no point.
dglSampleNode* dglSampleInsertInSpace(const dglSampleSource& source, dglSampleNode* after,
                                      double t);
bool dglSampleLocate(const dglSampleSource& source, dglSampleNode* node, const double guess[2]);

// Moves parameters by whole periods until none jumps, and the list as a whole into the surface's
// ranges. Returns how many samples moved against their neighbours.
int32_t dglSampleUnwrap(const dglSurface* surface, dglSampleNode* first);

// Whether all lie on one point of space.
bool dglSampleIsPoint(const dglSampleNode* first, const dglSampleNode* last);

// The line that the samples lie on at even steps, or null.
dglCurve* dglSampleToLine(const dglSampleSource& source, const dglSampleNode* first);

// The curve through the samples, with parameters that keep step with those of the source. Null when
// it doesn't come near enough.
dglCurve* dglSampleToNurb(const dglSampleSource& source, dglSampleNode* first);
