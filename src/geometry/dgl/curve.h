// Exact curves: their data, and functions that create and release them.
//
// A curve lies in space or, with points (u, v, 0), in the parameter plane of a surface. A new curve
// has refCount 0. Whoever keeps it raises the count and later calls dglCurveRelease; one call also
// frees a curve that nobody has kept. Points and tangents: curve_eval.h. Scaling and moving:
// transform.h. Polylines: ms_curve.h.
#pragma once

#include <cstdint>

struct dglCurve;
struct dnrbCurve;

enum dglCurveType : uint8_t {
  DGL_CURVE_CIRCLE = 1,
  DGL_CURVE_ELLIPSE = 2,
  DGL_CURVE_COMPOSITE = 3,
  DGL_CURVE_DEGENERATE = 4,
  DGL_CURVE_LINE = 5,
  DGL_CURVE_NURB = 6,  // `data` is the dnrbCurve itself
  DGL_CURVE_POLYLINE = 7,
  DGL_CURVE_PSLIST = 8,  // a polyline in a parameter plane
};

// How deeply composite curves may contain one another. Functions fail for curves that are nested
// more deeply or contain themselves.
constexpr int32_t DGL_MAX_NESTING = 16;

enum dglCurveFlag : uint32_t {
  DGL_CURVE_BACKWARD = 0x1,  // runs from the end of its range to the start
  DGL_CURVE_POINT = 0x2,     // has no length
  DGL_CURVE_NATURAL = 0x4,   // `range` covers the whole geometry
  DGL_CURVE_TRIMMED = 0x8,
  DGL_CURVE_STRAIGHT = 0x10,
  DGL_CURVE_CLOSED = 0x20,
  // The next six flags are for curves in a parameter plane.
  DGL_CURVE_POLE = 0x40,  // runs along a side of the surface that is one point in space
  DGL_CURVE_ON_SEAM = 0x80,
  DGL_CURVE_POLE_U_START = 0x200,
  DGL_CURVE_POLE_U_END = 0x400,
  DGL_CURVE_POLE_V_START = 0x2000,
  DGL_CURVE_POLE_V_END = 0x4000,
  DGL_PASS_UNITS = 0x10000000,      // already converted to the file's units and axes
  DGL_PASS_PLACEMENT = 0x20000000,  // already placed with its model (transform.h)
};

struct dglCurveEllipse {  // circles too
  double point[3];        // centre
  double axisX[3];        // its length is the radius
  double axisY[3];
  double axisZ[3];  // unit normal
};

struct dglCurveComposite {
  int32_t curveCount;
  dglCurve** curves;  // owned array; one reference on each
};

struct dglCurvePoint {
  double point[3];
};

struct dglCurveLine {
  double point[3];      // at parameter 0
  double direction[3];  // from `point` to parameter 1
};

struct dglCurvePolyline {
  int32_t pointCount;
  double (*points)[3];  // owned; the index of a point is its parameter
};

// An exact curve. `data` points to the struct for this `type` of curve, such as dglCurveEllipse,
// and no other curve shares it.
struct dglCurve {
  double range[2];  // parameter interval in use
  void* data;       // dglCurveEllipse, dglCurveComposite, ...
  uint32_t flags;   // DGL_CURVE_...
  uint8_t type;     // DGL_CURVE_...
  int32_t refCount;
};

// Creates an ellipse. One of `axisX`, `axisY` and `normal` may be null and is then computed from
// the other two. The given axes are multiplied by the radii as they are, without being normalised.
dglCurve* dglCurveCreateEllipse(const double centre[3], const double axisX[3],
                                const double axisY[3], const double normal[3], double radiusX,
                                double radiusY);
dglCurve* dglCurveCreateCircle(const double centre[3], const double axisX[3], const double axisY[3],
                               const double normal[3], double radius);

// Creates a composite curve, which joins other curves end to end. Member i (counted from 0) covers
// the parameters i to i + 1, whatever its own range. The array is copied, and the new curve holds a
// reference on each member. Returns null when `count` is less than 1.
dglCurve* dglCurveCreateComposite(int32_t count, dglCurve* const* curves);

dglCurve* dglCurveCreateDegenerate(const double point[3]);

// Creates the line from `point` (parameter 0) to `point` + `direction` (parameter 1). When
// `direction` is exactly zero, creates a degenerate curve instead, which is a single point.
dglCurve* dglCurveCreateLine(const double point[3], const double direction[3]);

// Creates a polyline with a copy of the points. Returns null when `count` is less than 1.
dglCurve* dglCurveCreatePolyline(int32_t count, const double (*points)[3]);
dglCurve* dglCurveCreatePSList(int32_t count, const double (*points)[3]);

// Creates a curve that takes ownership of `nurb`. Returns null when `nurb` is null.
dglCurve* dglCurveCreateNurb(dnrbCurve* nurb);

// Creates a NURB curve from its degree, control points and knots. The description of
// dnrbCurveCreateFromDNM (geometry/dnrb/curve_create.h) explains the arguments.
dglCurve* dglCurveCreateNurbFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                    const double (*points)[4], int32_t knotType, int32_t valueCount,
                                    const int32_t* multiplicities, const double* values);

// Sets the curve's range, or the range of its whole geometry when `range` is null. Also computes
// the flags that depend on the range: whether it covers the whole geometry, and whether the curve
// is closed or a single point.
void dglCurveCalculateInfo(dglCurve* curve, const double range[2]);

// Returns a deep copy, transformed by `matrix` unless that is null. Returns null when the copy
// fails.
dglCurve* dglCurveCopy(const dglCurve* curve, const double matrix[16]);

void dglCurveRelease(dglCurve* curve);  // null is ignored

// Replaces the curve in a field that owns a reference: adds a reference on `curve` and releases the
// old one. The old curve and `curve` may be null.
void dglCurveReplace(dglCurve** field, dglCurve* curve);

// dglCurveGetRange and dglCurveSetRange save and restore a curve's range and flags around a
// temporary change. They don't compute anything.
void dglCurveGetRange(const dglCurve* curve, uint32_t* flags, double range[2]);
void dglCurveSetRange(dglCurve* curve, uint32_t flags, const double range[2]);

void dglCurveFlipSense(dglCurve* curve);
bool dglCurveIsForward(const dglCurve* curve);
