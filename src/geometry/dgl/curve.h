// Exact curves: the record, its constructors and its release.
//
// Curves in space and, as (u, v, 0), in the parameter plane of a surface. A new curve has no holder
// (refCount 0). Whoever keeps it raises the count and lets go with dglCurveRelease; one that nobody
// ever held is freed by one release. Points and tangents: curve_eval.h. Scaling and moving:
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

// Composites in composites. Deeper ones, and those that contain themselves, fail.
constexpr int32_t DGL_MAX_NESTING = 16;

enum dglCurveFlag : uint32_t {
  DGL_CURVE_BACKWARD = 0x1,  // runs against its own parameter
  DGL_CURVE_POINT = 0x2,     // no length
  DGL_CURVE_NATURAL = 0x4,   // the range is the natural one
  DGL_CURVE_TRIMMED = 0x8,
  DGL_CURVE_STRAIGHT = 0x10,
  DGL_CURVE_CLOSED = 0x20,
  // In a parameter plane:
  DGL_CURVE_POLE = 0x40,  // along a side that is one point in space
  DGL_CURVE_ON_SEAM = 0x80,
  DGL_CURVE_POLE_U_START = 0x200,
  DGL_CURVE_POLE_U_END = 0x400,
  DGL_CURVE_POLE_V_START = 0x2000,
  DGL_CURVE_POLE_V_END = 0x4000,
  DGL_PASS_UNITS = 0x10000000,      // has been brought to the file's units and axes
  DGL_PASS_PLACEMENT = 0x20000000,  // has been placed with its model (transform.h)
};

struct dglCurveEllipse {  // circles too
  double point[3];        // centre
  double axisX[3];        // as long as the radius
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
  double point[3];      // parameter 0
  double direction[3];  // to parameter 1
};

struct dglCurvePolyline {
  int32_t pointCount;
  double (*points)[3];  // owned; the index is the parameter
};

// Always: `data` fits `type` and belongs to this curve alone.
struct dglCurve {
  double range[2];  // parameter interval in use
  void* data;       // dglCurveEllipse, dglCurveComposite, ...
  uint32_t flags;   // DGL_CURVE_...
  uint8_t type;     // DGL_CURVE_...
  int32_t refCount;
};

// One of the three axes may be null and follows from the others. The given axes are scaled, not
// brought to length 1.
dglCurve* dglCurveCreateEllipse(const double centre[3], const double axisX[3],
                                const double axisY[3], const double normal[3], double radiusX,
                                double radiusY);
dglCurve* dglCurveCreateCircle(const double centre[3], const double axisX[3], const double axisY[3],
                               const double normal[3], double radius);

// Members in order, each from parameter i to i + 1 whatever its own range. The array is copied; the
// composite holds a reference on each member. Null for no members.
dglCurve* dglCurveCreateComposite(int32_t count, dglCurve* const* curves);

dglCurve* dglCurveCreateDegenerate(const double point[3]);

// A direction of exactly zero gives a degenerate curve instead.
dglCurve* dglCurveCreateLine(const double point[3], const double direction[3]);

// The points are copied. Null without any.
dglCurve* dglCurveCreatePolyline(int32_t count, const double (*points)[3]);
dglCurve* dglCurveCreatePSList(int32_t count, const double (*points)[3]);

// Takes the NURB curve over. Null for null.
dglCurve* dglCurveCreateNurb(dnrbCurve* nurb);

// As dnrbCurveCreateFromDNM (geometry/dnrb/curve_create.h), which says what the arguments are.
dglCurve* dglCurveCreateNurbFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                    const double (*points)[4], int32_t knotType, int32_t valueCount,
                                    const int32_t* multiplicities, const double* values);

// Sets the range (null: the natural one) and the flags that follow from it.
void dglCurveCalculateInfo(dglCurve* curve, const double range[2]);

// A deep copy, moved by `matrix` when given. Null when it can't be made.
dglCurve* dglCurveCopy(const dglCurve* curve, const double matrix[16]);

void dglCurveRelease(dglCurve* curve);  // null is ignored

// For a field that owns a reference: lets go of the old curve and holds the new one. Both may be
// null.
void dglCurveReplace(dglCurve** field, dglCurve* curve);

// The pair saves and restores a curve around a change of its range; nothing is computed.
void dglCurveGetRange(const dglCurve* curve, uint32_t* flags, double range[2]);
void dglCurveSetRange(dglCurve* curve, uint32_t flags, const double range[2]);

void dglCurveFlipSense(dglCurve* curve);
bool dglCurveIsForward(const dglCurve* curve);
