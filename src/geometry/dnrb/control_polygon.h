// Control polygons of NURB curves.
//
// Points are homogeneous, (w * x, w * y, w * z, w). Transforms move the point in space and keep its
// weight. They change the polygon in place, so call dnrbCurveForgetSamples (curve.h) for a curve
// that owns the polygon.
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

// Whether any weight differs from 1.
bool dnrbControlPolygonIsRational(int32_t count, const double (*points)[4]);

// Creates a polygon from points (x, y, z, w), whose coordinates aren't multiplied by the weight.
dnrbControlPolygon* dnrbControlPolygonFromWeightedPoints(int32_t count, const double (*points)[4]);

// Creates an arc that runs counter-clockwise from `startAngle`, in one to four segments of three
// points. An end angle below the start lies in the next turn. The arc is at most a full circle.
dnrbControlPolygon* dnrbControlPolygonCreateArc(double radius, double startAngle, double endAngle);
dnrbControlPolygon* dnrbControlPolygonCreateArcInFrame(const double centre[3],
                                                       const double xDirection[3],
                                                       const double yDirection[3], double radius,
                                                       double startAngle, double endAngle);

// Creates cubic Bezier segments through at least three points (E. Catmull and R. Rom, A Class of
// Local Interpolating Splines, 1974).
dnrbControlPolygon* dnrbControlPolygonFromCatmullRom(const dnrbKnotVector* vector, int32_t count,
                                                     const double (*points)[3]);

// Returns the polygon whose curve passes through point k at parameters[k], or null when there is
// none.
dnrbControlPolygon* dnrbControlPolygonInterpolate(const dnrbKnotVector* vector, int32_t count,
                                                  const double (*points)[3],
                                                  const double* parameters);

void dnrbControlPolygonTransformFromLocal(dnrbControlPolygon* polygon, const double origin[3],
                                          const double x[3], const double y[3], const double z[3]);

// The functions that leave a frame return 0, or -1 after they have reported that its axes lie in
// one plane; nothing changes then.
int dnrbControlPolygonTransformToLocal(dnrbControlPolygon* polygon, const double origin[3],
                                       const double x[3], const double y[3], const double z[3]);
int dnrbControlPolygonTransform(dnrbControlPolygon* polygon, const double targetOrigin[3],
                                const double targetX[3], const double targetY[3],
                                const double targetZ[3], const double sourceOrigin[3],
                                const double sourceX[3], const double sourceY[3],
                                const double sourceZ[3]);

// Exchanges the two pointers unless one of them is null.
void dnrbPairSwap(void* pair[2]);
