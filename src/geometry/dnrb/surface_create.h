// Creates NURB surfaces: from corners, from curves, from given control points, and exact surfaces
// of revolution.
//
// Each function returns a new surface, or null after it has reported an error. Angles are in
// radians; an end angle below its start is increased by a full turn.
#pragma once

#include <cstdint>

struct dnrbCurve;
struct dnrbSurface;

// Creates a surface between four corners, whose sides are straight. `corners` are the points at the
// start of u and v, the end of u, the end of v, and the end of both.
dnrbSurface* dnrbSurfaceCreateBilinear(const double corners[12]);

// Creates the surface that a curve sweeps when it moves from d0 * direction to d1 * direction. The
// curve runs along u, and v follows the movement.
dnrbSurface* dnrbSurfaceCreateExtrusion(const dnrbCurve* curve, const double direction[3],
                                        double d0, double d1);

// Joins two curves with the same order, knots and number of control points by straight lines.
// Returns null when their orders or numbers differ.
dnrbSurface* dnrbSurfaceCreateRuled(const dnrbCurve* const curves[2]);
dnrbSurface* dnrbSurfaceCreateRuledAlongU(const dnrbCurve* const curves[2]);  // curves along v

// Creates a surface through curves that run along u and have the same order and number of control
// points. Writes the v of each curve to `vParameters`. When there is no such surface, as when two
// successive curves are the same, returns null without a report.
dnrbSurface* dnrbSurfaceCreateFromCurves(int32_t orderV, int32_t curveCount,
                                         const dnrbCurve* const* curves, double* vParameters);

// Creates a surface from degrees, control points and definitions of its knots, which
// dnrbKnotVectorCreateFromDNM explains. `rationalMode` is 0 to ignore the weights, 1 to use them,
// and -1 to use them only if any weight differs from 1. In `points`, all points of the first v come
// first, in the order of u.
dnrbSurface* dnrbSurfaceCreateFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                      const int32_t counts[2], const double (*points)[4],
                                      const int32_t knotTypes[2], const int32_t knotValueCounts[2],
                                      const int32_t* multiplicitiesU,
                                      const int32_t* multiplicitiesV, const double* knotValuesU,
                                      const double* knotValuesV);

// The functions below create surfaces of revolution: u runs round the axis and v along the profile,
// both from 0 to 1. The axis is the z axis of a local frame, in which the point (a, b, c) stands
// for origin + a * x + b * y + c * z. The axes x, y and z may have any length.

// Creates a cone with the radius r0 at z = 0 and r1 at z = height. One of the radii may be 0.
dnrbSurface* dnrbSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                   const double z[3], double r0, double r1, double height,
                                   double a0, double a1);
dnrbSurface* dnrbSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                       const double z[3], double radius, double height, double a0,
                                       double a1);
dnrbSurface* dnrbSurfaceCreateSphere(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radius, double longitude0,
                                     double longitude1, double latitude0, double latitude1);

// Turns a profile curve round an axis. `reference` is any direction that isn't parallel to the
// axis. In v, the surface has the knots of the profile.
dnrbSurface* dnrbSurfaceCreateRevolve(const double axisPoint[3], const double axis[3],
                                      const double reference[3], const dnrbCurve* profile,
                                      double a0, double a1);

// Creates a torus. The centre of the tube moves along origin + majorScale * (cos(a) * major +
// sin(a) * xAxis); xAxis is as long as major. The circle of the tube has the axes tubeU and tubeV,
// in the plane of major and the unit vector revolutionAxis. tubeW is ignored.
dnrbSurface* dnrbSurfaceCreateTorus(const double origin[3], const double major[3],
                                    const double xAxis[3], const double revolutionAxis[3],
                                    const double tubeU[3], const double tubeV[3],
                                    const double tubeW[3], double majorScale, double tubeRadius,
                                    double a0, double a1, double b0, double b1);
