// Creates NURB surfaces from corners, curves and definitions by degree, and exact surfaces of
// revolution.
//
// Each function returns a new surface, or null after it has reported an error. Angles are in
// radians; an end angle below its start lies in the next turn.
#pragma once

#include <cstdint>

struct dnrbCurve;
struct dnrbSurface;

// The corners are those at the start of u and v, the end of u, the end of v, and the end of both.
dnrbSurface* dnrbSurfaceCreateBilinear(const double corners[12]);

// The curve runs along u. Along v it moves from d0 * direction to d1 * direction.
dnrbSurface* dnrbSurfaceCreateExtrusion(const dnrbCurve* curve, const double direction[3],
                                        double d0, double d1);

// Joins two curves with the same order, knots and number of control points by straight lines.
// Returns null when their orders or numbers differ.
dnrbSurface* dnrbSurfaceCreateRuled(const dnrbCurve* const curves[2]);
dnrbSurface* dnrbSurfaceCreateRuledAlongU(const dnrbCurve* const curves[2]);  // curves along v

// Creates a surface through curves that run along u and have the same order and number of control
// points. Writes the v of each curve to `vParameters`.
dnrbSurface* dnrbSurfaceCreateFromCurves(int32_t orderV, int32_t curveCount,
                                         const dnrbCurve* const* curves, double* vParameters);

// The arguments are those of dnrbCurveCreateFromDNM for both directions. In `points`, u runs
// fastest.
dnrbSurface* dnrbSurfaceCreateFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                      const int32_t counts[2], const double (*points)[4],
                                      const int32_t knotTypes[2], const int32_t knotValueCounts[2],
                                      const int32_t* multiplicitiesU,
                                      const int32_t* multiplicitiesV, const double* knotValuesU,
                                      const double* knotValuesV);

// Surfaces of revolution: u runs round the axis and v along the profile, both from 0 to 1. The
// surface is built round the z axis of the frame (control_polygon.h), whose axes may have any
// length.

// The radius is r0 at z = 0 and r1 at z = height. One of them may be 0.
dnrbSurface* dnrbSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                   const double z[3], double r0, double r1, double height,
                                   double a0, double a1);
dnrbSurface* dnrbSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                       const double z[3], double radius, double height, double a0,
                                       double a1);
dnrbSurface* dnrbSurfaceCreateSphere(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radius, double longitude0,
                                     double longitude1, double latitude0, double latitude1);

// `reference` is any direction that isn't parallel to the axis. In v, the surface has the knots of
// the profile.
dnrbSurface* dnrbSurfaceCreateRevolve(const double axisPoint[3], const double axis[3],
                                      const double reference[3], const dnrbCurve* profile,
                                      double a0, double a1);

// The centre of the tube moves along origin + majorScale * (cos(a) * major + sin(a) * xAxis); xAxis
// is as long as major. The circle of the tube has the axes tubeU and tubeV, in the plane of major
// and the unit vector revolutionAxis. tubeW is ignored.
dnrbSurface* dnrbSurfaceCreateTorus(const double origin[3], const double major[3],
                                    const double xAxis[3], const double revolutionAxis[3],
                                    const double tubeU[3], const double tubeV[3],
                                    const double tubeW[3], double majorScale, double tubeRadius,
                                    double a0, double a1, double b0, double b1);
