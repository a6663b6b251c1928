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

// Whether any control point has a weight, its fourth coordinate, that differs from 1.
bool dnrbControlPolygonIsRational(int32_t count, const double (*points)[4]);

// Creates a polygon from points (x, y, z, w), whose coordinates aren't multiplied by the weight.
dnrbControlPolygon* dnrbControlPolygonFromWeightedPoints(int32_t count, const double (*points)[4]);

// Creates an arc that runs counter-clockwise from `startAngle`, in one to four segments of three
// points. An end angle below the start is increased by a full turn. The arc is at most a full
// circle.
dnrbControlPolygon* dnrbControlPolygonCreateArc(double radius, double startAngle, double endAngle);
dnrbControlPolygon* dnrbControlPolygonCreateArcInFrame(const double centre[3],
                                                       const double xDirection[3],
                                                       const double yDirection[3], double radius,
                                                       double startAngle, double endAngle);

// Creates the control points of cubic Bezier segments that pass through at least three given points
// (E. Catmull and R. Rom, A Class of Local Interpolating Splines, 1974). `vector` has the knots of
// the curve.
dnrbControlPolygon* dnrbControlPolygonFromCatmullRom(const dnrbKnotVector* vector, int32_t count,
                                                     const double (*points)[3]);

// Returns the control points of the curve with the knots `vector` that passes through points[k] at
// the parameter parameters[k]. Returns null when there is no such curve.
dnrbControlPolygon* dnrbControlPolygonInterpolate(const dnrbKnotVector* vector, int32_t count,
                                                  const double (*points)[3],
                                                  const double* parameters);

void dnrbControlPolygonTransformFromLocal(dnrbControlPolygon* polygon, const double origin[3],
                                          const double x[3], const double y[3], const double z[3]);

// dnrbControlPolygonTransformToLocal converts points from the world into a local frame.
// dnrbControlPolygonTransform moves points together with a frame, from the source frame to the
// target frame. Both return 0. When the axes of the local or source frame lie in one plane, they
// report an error, change nothing and return -1.
int dnrbControlPolygonTransformToLocal(dnrbControlPolygon* polygon, const double origin[3],
                                       const double x[3], const double y[3], const double z[3]);
int dnrbControlPolygonTransform(dnrbControlPolygon* polygon, const double targetOrigin[3],
                                const double targetX[3], const double targetY[3],
                                const double targetZ[3], const double sourceOrigin[3],
                                const double sourceX[3], const double sourceY[3],
                                const double sourceZ[3]);

// Exchanges the two pointers of a pair. Does nothing when one of them is null.
void dnrbPairSwap(void* pair[2]);
