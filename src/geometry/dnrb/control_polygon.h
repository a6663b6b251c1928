// Control polygons of NURB curves.
//
// Points are homogeneous, (w * x, w * y, w * z, w). Transforms move the point in space and keep its
// weight; they happen in place, so a curve made of the polygon must forget its samples
// (dnrbCurveForgetSamples in curve.h).
//
// A frame (origin, x, y, z) maps the local point (a, b, c) to origin + a * x + b * y + c * z. Its
// axes may have any length and angle.
#pragma once

#include <cstdint>

struct dnrbKnotVector;

struct dnrbControlPolygon {
  int32_t controlPointCount;
  double (*controlPoints)[4];
};

dnrbControlPolygon* dnrbControlPolygonCreate(int32_t count);                    // points not set
dnrbControlPolygon* dnrbControlPolygonCopy(const dnrbControlPolygon* polygon);  // null for null
void dnrbControlPolygonDelete(dnrbControlPolygon* polygon);                     // null is ignored
int dnrbControlPolygonCheck(const dnrbControlPolygon* polygon);  // 0, or -1 without points

// Whether any weight is other than 1.
bool dnrbControlPolygonIsRational(int32_t count, const double (*points)[4]);

// From (x, y, z, w) with plain coordinates.
dnrbControlPolygon* dnrbControlPolygonFromWeightedPoints(int32_t count, const double (*points)[4]);

// Counter-clockwise from `startAngle`; an end that is smaller lies in the next turn. At most a full
// circle, in one to four segments of three points.
dnrbControlPolygon* dnrbControlPolygonCreateArc(double radius, double startAngle, double endAngle);
dnrbControlPolygon* dnrbControlPolygonCreateArcInFrame(const double centre[3],
                                                       const double xDirection[3],
                                                       const double yDirection[3], double radius,
                                                       double startAngle, double endAngle);

// Cubic Bezier segments through at least three points (E. Catmull and R. Rom, A Class of Local
// Interpolating Splines, 1974).
dnrbControlPolygon* dnrbControlPolygonFromCatmullRom(const dnrbKnotVector* vector, int32_t count,
                                                     const double (*points)[3]);

// The polygon whose curve passes through point k at parameters[k]. Null when there is none.
dnrbControlPolygon* dnrbControlPolygonInterpolate(const dnrbKnotVector* vector, int32_t count,
                                                  const double (*points)[3],
                                                  const double* parameters);

void dnrbControlPolygonTransformFromLocal(dnrbControlPolygon* polygon, const double origin[3],
                                          const double x[3], const double y[3], const double z[3]);

// These answer 0, or -1 with a report when the frame to leave is flat; nothing moves then.
int dnrbControlPolygonTransformToLocal(dnrbControlPolygon* polygon, const double origin[3],
                                       const double x[3], const double y[3], const double z[3]);
int dnrbControlPolygonTransform(dnrbControlPolygon* polygon, const double targetOrigin[3],
                                const double targetX[3], const double targetY[3],
                                const double targetZ[3], const double sourceOrigin[3],
                                const double sourceX[3], const double sourceY[3],
                                const double sourceZ[3]);

// Exchanges the two pointers unless one of them is null.
void dnrbPairSwap(void* pair[2]);
