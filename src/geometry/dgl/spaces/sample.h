// Inside the library: converts curves by samples between model space and the parameters of
// surfaces, when they have no exact form (curve_space.h).
//
// The samples are first corrected at poles, seams and creases. Then curves are fitted through the
// samples between two breaks, with more samples wherever a curve leaves the tolerance.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;
struct dnrbCurve;

// What to convert: `curve` is in the parameters of `from`, or in space when `from` is null. The new
// curve is in the parameters of `to`, or in space when `to` is null.
struct dglSampleSource {
  const dglCurve* curve;
  const dglSurface* from;
  const dglSurface* to;
  double tolerance;
};

enum dglSampleFlag : uint32_t {
  DGL_SAMPLE_FIT = 0x1,    // the new curve passes through this sample
  DGL_SAMPLE_BREAK = 0x2,  // the new curve may have a corner at this sample
};

struct dglSampleNode {
  dglSampleNode* next;
  dglSampleNode* prev;
  double t;  // parameter of the curve
  double sourceUV[2];
  double point[3];  // point of the curve in space
  double uv[2];
  double targetPoint[3];  // point of `to` at `uv`; equals `point` without `to`
  int32_t result;         // DGL_FIND_... (find.h), or 0 before the search on `to`
  uint32_t flags;         // DGL_SAMPLE_...
};

// Creates a list of at least two samples, of which the first and the last are breaks. Returns flags
// for the new curve (DGL_CURVE_ON_SEAM, DGL_CURVE_POLE_...), or -1 without a list on failure.
int32_t dglCurveSample(const dglSampleSource& source, dglSampleNode** first);
void dglSampleFree(dglSampleNode* first);  // the whole list

// Inserts a sample after `after`, which may be null. The search on `to` begins at `guess`, which
// may be null and is ignored when there is a `from`. Returns null where there is no point.
dglSampleNode* dglSampleInsert(const dglSampleSource& source, dglSampleNode* after, double t,
                               const double guess[2]);

// These two functions do the work of dglSampleInsert in two steps, for samples that may not need
// the search on `to`. dglSampleLocate sets `uv` and `targetPoint`, or returns false where there is
// no point.
dglSampleNode* dglSampleInsertInSpace(const dglSampleSource& source, dglSampleNode* after,
                                      double t);
bool dglSampleLocate(const dglSampleSource& source, dglSampleNode* node, const double guess[2]);

// Moves the samples' parameters by whole periods until none jumps, and the list as a whole into the
// surface's ranges. Returns how many samples moved relative to their neighbours.
int32_t dglSampleUnwrap(const dglSurface* surface, dglSampleNode* first);

// Whether all samples are the same point in space.
bool dglSampleIsPoint(const dglSampleNode* first, const dglSampleNode* last);

// Returns a line when the samples lie on one, at distances proportional to their parameters.
// Otherwise returns null.
dglCurve* dglSampleToLine(const dglSampleSource& source, const dglSampleNode* first);

// Returns a curve through the samples, with parameters in proportion to those of the source.
// Returns null when no curve comes near enough.
dglCurve* dglSampleToNurb(const dglSampleSource& source, dglSampleNode* first);
