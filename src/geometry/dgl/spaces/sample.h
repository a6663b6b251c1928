// Inside the library: converts curves by samples between model space and the parameters of
// surfaces, when they have no exact form (curve_space.h).
//
// The samples are first corrected at poles, seams and creases. Then curves are fitted through the
// samples between two breaks (places where the new curve may have a corner), with more samples
// wherever a curve leaves the tolerance.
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

// To convert a curve, samples are taken of it and a new curve is fitted to them. This function sets
// `first` to a list of at least two samples. Samples at which the new curve may have a corner are
// marked as breaks, and so are the first and the last one. Returns flags for the new curve
// (DGL_CURVE_ON_SEAM, DGL_CURVE_POLE_...), or -1 without a list on failure.
int32_t dglCurveSample(const dglSampleSource& source, dglSampleNode** first);
void dglSampleFree(dglSampleNode* first);  // the whole list

// Inserts a sample of the curve at the parameter `t`, after the sample `after`, which may be null.
// If the curve is converted to the parameters of a surface, also searches for the nearest point on
// that surface. The search begins at `guess`, which may be null; it is ignored for a curve that is
// given in the parameters of another surface. Returns null where there is no point.
dglSampleNode* dglSampleInsert(const dglSampleSource& source, dglSampleNode* after, double t,
                               const double guess[2]);

// dglSampleInsert adds a sample of the curve and finds the nearest point on the surface `to`. These
// two functions do that in two steps, for samples that may not need the search. The first step adds
// the sample with its point in space. The second step searches, and sets `uv` and `targetPoint`; it
// returns false where there is no point.
dglSampleNode* dglSampleInsertInSpace(const dglSampleSource& source, dglSampleNode* after,
                                      double t);
bool dglSampleLocate(const dglSampleSource& source, dglSampleNode* node, const double guess[2]);

// Moves the samples' parameters by whole periods so that there are no jumps between neighbours, and
// then all samples together into the surface's ranges. Returns how many samples moved relative to
// their neighbours.
int32_t dglSampleUnwrap(const dglSurface* surface, dglSampleNode* first);

// Whether all samples are the same point in space.
bool dglSampleIsPoint(const dglSampleNode* first, const dglSampleNode* last);

// Returns a line when the samples lie on one, at distances proportional to their parameters.
// Otherwise returns null.
dglCurve* dglSampleToLine(const dglSampleSource& source, const dglSampleNode* first);

// Returns a NURB curve through the samples. Its parameters are proportional to those of the curve
// from which the samples were taken. Returns null when no curve comes near enough to the samples.
dglCurve* dglSampleToNurb(const dglSampleSource& source, dglSampleNode* first);
