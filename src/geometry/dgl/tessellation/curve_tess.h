// Inside the library: polylines of exact curves within given limits.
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
// For a curve in the parameter plane of a surface set `onSurface`, `surface` and an empty `uvBox`
// (dglCTessClearBox): the limits then count on the surface. Curves of a chain go through
// dglCTessConvertCurve, one after another; a joint appears once.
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
  double height;           // how far the curve leaves the chord to `next`, as far as measured
  uint8_t keep;            // 0: a trial sample, gone when its piece is done
  uint8_t joint;           // here the shape changes its formula; 2: perhaps with a kink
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
  int32_t depth = 0;  // of composites at work
  int32_t made = 0;   // samples so far; a curve that wants a million of them fails
};

void dglCTessClearBox(double uvBox[4]);

// The whole curve. 0, or -1 after a report; what was appended before stays then.
int dglCTessConvert(dglCTessContext* context);
int dglCTessConvertCurve(dglCTessContext* context, uint8_t sense);

// The part between two parameters of the context's curve, from t0 to t1 with sense 1.
int dglCTessEvaluateCurve(dglCTessContext* context, double t0, double t1, uint8_t sense);

// Leaves out repeated samples and those on a straight line.
int dglCTessMerge(dglCTessContext* context);  // returns 0

// The samples as arrays for free(); each output may be null. Returns the number of entries. With
// `closed` the last one equals the first.
int32_t dglCTessGetPoints(const dglCTessContext* context, double** parameters, double (**uv)[2],
                          double (**points)[3]);

void dglCTessClear(dglCTessContext* context);  // frees the samples

// ---- Steps

// In the parameter plane a polyline keeps its corners from 75 degrees on, even where the surface
// shows nothing of them: as many as with the angle limit of a job that sets none.
constexpr double kTurnInParameters = 1.309;

// A new sample behind `after`, which may be null. Null, after a report, where the curve or the
// surface has no point.
dglCTessPoint* dglCTessPointCreate(dglCTessContext* context, dglCTessPoint* after, double t);

// Takes a chain of samples over; against its order with sense 0.
void dglCTessAppend(dglCTessContext* context, dglCTessPoint* chain, uint8_t sense);

// Marks the samples between a and b that the polyline needs. Trial samples that lie there already
// are used. -1 after a report.
int dglCTessRefine(dglCTessContext* context, dglCTessPoint* a, dglCTessPoint* b, int32_t depth);

// Cuts the span behind `a` into pieces no longer than the limit, when there is one. -1 after a
// report.
int dglCTessSplitLong(dglCTessContext* context, dglCTessPoint* a);

// Whether two samples lie within the tolerance of each other.
int dglCTessSamePoint(const dglCTessContext* context, const dglCTessPoint* p,
                      const dglCTessPoint* q);

// How the way from a over m to b turns, by the cosine of the greatest angle.
enum dglCTessTurn : int32_t {
  DGL_TURN_AT_BOTH = -1,  // all three are one point
  DGL_TURN_NEAR_B = -2,   // m is almost b
  DGL_TURN_NEAR_A = -3,   // m is almost a
  DGL_TURN_FLAT = 0,      // within the greatest angle
  DGL_TURN_SHARP = 1,
};
int32_t dglCTessTurnCheck(const double a[3], const double b[3], const double m[3],
                          double maxAngleCos);

// The unit vector in space of a direction in the parameters of a NURB surface. -1 where there is
// none. The output may be the input.
int dglCTessSurfaceTangent(const dglSurface* surface, const double uv[2], const double direction[2],
                           double tangent[3]);
