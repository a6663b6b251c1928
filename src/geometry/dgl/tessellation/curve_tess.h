// Inside the library: turns exact curves into polylines within given limits.
//
// A context collects the samples of one curve or of a chain of curves:
//
//   dglCTessContext context = {limits};
//   context.curve = curve;
//   context.sense = 1;
//   if (dglCTessConvert(&context) == 0) {
//     dglCTessMerge(&context);
//     count = dglCTessGetPoints(&context, nullptr, nullptr, &points);
//   }
//   dglCTessClear(&context);
//
// For a curve in the parameter plane of a surface, set `onSurface`, `surface` and an empty `uvBox`
// (dglCTessClearBox); the limits then apply to the curve on the surface. For a chain, call
// dglCTessConvertCurve for one curve after another; a point where two curves meet appears once.
#pragma once

#include <cstdint>

#include "geometry/dgl/settings.h"

struct dglCurve;
struct dglSurface;

struct dglCTessPoint {
  dglCTessPoint* next;
  double t;                // the curve's parameter
  double point[3];         // in space, or (u, v, 0)
  double surfacePoint[3];  // only with `onSurface`
  double height;           // largest measured distance of the curve from the chord to `next`
  uint8_t keep;            // 0: a trial sample, which is removed in the end
  uint8_t joint;           // 1: the formula changes here, 2: perhaps with a kink
};

struct dglCTessContext {
  const dglSettings& limits;
  dglCurve* curve = nullptr;
  uint8_t sense = 0;   // 1: along the curve, 0: against it
  uint8_t closed = 0;  // the points describe a closed polyline
  uint8_t onSurface = 0;
  double uvBox[4] = {};  // minimum u, v, maximum u, v of all samples with `onSurface`
  dglSurface* surface = nullptr;
  int32_t count = 0;
  dglCTessPoint* head = nullptr;
  dglCTessPoint* tail = nullptr;
  int32_t depth = 0;  // how deeply the current curve is nested in composites
  int32_t made = 0;   // number of samples so far; a curve that needs a million fails
};

void dglCTessClearBox(double uvBox[4]);

// Appends samples along the whole curve that is set in the context. Returns 0, or -1 after it has
// reported an error; samples that were appended before remain.
int dglCTessConvert(dglCTessContext* context);
int dglCTessConvertCurve(dglCTessContext* context, uint8_t sense);

// Appends samples along a part of the curve that is set in `context`: from t0 to t1 when `sense` is
// 1, from t1 to t0 when it is 0. Returns 0, or -1 after it has reported an error.
int dglCTessEvaluateCurve(dglCTessContext* context, double t0, double t1, uint8_t sense);

// Removes the samples that the polyline doesn't need: repeated ones and those on a nearly straight
// line.
int dglCTessMerge(dglCTessContext* context);  // always returns 0

// Copies the samples to arrays, which the caller releases with free(). Each output may be null.
// Returns the number of entries. With `closed`, the last entry equals the first.
int32_t dglCTessGetPoints(const dglCTessContext* context, double** parameters, double (**uv)[2],
                          double (**points)[3]);

void dglCTessClear(dglCTessContext* context);  // frees the samples

// ---- Steps

// In the parameter plane, a polyline keeps corners that turn by more than this angle (75 degrees),
// even where the surface shows no corner. Jobs that set no limit for angles use the same value.
constexpr double kTurnInParameters = 1.309;

// Creates a sample and inserts it after `after`, which may be null. Returns null after it has
// reported that the curve or the surface has no point there.
dglCTessPoint* dglCTessPointCreate(dglCTessContext* context, dglCTessPoint* after, double t);

// Appends a chain of samples to those in `context` and takes ownership of it. The order is reversed
// when `sense` is 0, and kept when it is 1.
void dglCTessAppend(dglCTessContext* context, dglCTessPoint* chain, uint8_t sense);

// Marks the samples between `a` and `b` that a polyline needs to stay within the job's limits. Uses
// the samples that are there already, and adds others. Returns 0, or -1 after it has reported an
// error. `depth` tells how often this part of the curve has been halved.
int dglCTessRefine(dglCTessContext* context, dglCTessPoint* a, dglCTessPoint* b, int32_t depth);

// Cuts the part of the curve between the sample `a` and the next one into pieces no longer than the
// job's length limit, if there is one. Returns 0, or -1 after it has reported an error.
int dglCTessSplitLong(dglCTessContext* context, dglCTessPoint* a);

// Returns 1 when the two samples are at most the job's tolerance apart in space, else 0.
int dglCTessSamePoint(const dglCTessContext* context, const dglCTessPoint* p,
                      const dglCTessPoint* q);

// Results of dglCTessTurnCheck. It looks at a path from the point a over the point m to the point
// b, and compares the angle by which the path turns at m with the largest angle allowed.
enum dglCTessTurn : int32_t {
  DGL_TURN_AT_BOTH = -1,  // all three are one point
  DGL_TURN_NEAR_B = -2,   // m is almost b
  DGL_TURN_NEAR_A = -3,   // m is almost a
  DGL_TURN_FLAT = 0,      // turns by no more than the largest angle
  DGL_TURN_SHARP = 1,
};
int32_t dglCTessTurnCheck(const double a[3], const double b[3], const double m[3],
                          double maxAngleCos);

// Computes the unit vector in space of a direction in the parameters of a NURB surface. Returns 0,
// or -1 when there is none. `tangent` and `direction` may be the same array.
int dglCTessSurfaceTangent(const dglSurface* surface, const double uv[2], const double direction[2],
                           double tangent[3]);
