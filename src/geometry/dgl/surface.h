// Exact surfaces over a rectangle of parameters (u, v).
//
// References are counted as for curves (curve.h): a new surface has refCount 0, and whoever keeps
// it adds a reference and later releases it. Points and normals: surface_eval.h. Scaling and
// moving: transform.h.
#pragma once

#include <cstdint>

struct dglCurve;
struct dnrbSurface;

enum dglSurfaceType : uint8_t {
  DGL_SURFACE_CONE = 1,
  DGL_SURFACE_CYLINDER = 2,
  DGL_SURFACE_EXTRUSION = 3,
  DGL_SURFACE_NURB = 4,  // `data` is the dnrbSurface itself
  DGL_SURFACE_PLANE = 5,
  DGL_SURFACE_REVOLVE = 6,
  DGL_SURFACE_RULED = 7,
  DGL_SURFACE_SPHERE = 8,
  DGL_SURFACE_TORUS = 9,
};

enum dglSurfaceFlag : uint32_t {
  DGL_SURFACE_BACKWARD = 0x1,   // the face uses it with its normal reversed
  DGL_SURFACE_FRAMELESS = 0x2,  // a plane still to be fitted to the face's boundary
  DGL_SURFACE_OFFSET = 0x4,     // `offset` is in use
  DGL_SURFACE_NORMAL_REVERSED = 0x8,
  DGL_SURFACE_NATURAL_U = 0x10,
  DGL_SURFACE_TRIMMED_U = 0x20,
  DGL_SURFACE_NATURAL_V = 0x40,
  DGL_SURFACE_TRIMMED_V = 0x80,
  DGL_SURFACE_PLANAR = 0x100,
  DGL_SURFACE_CLOSED_U = 0x200,
  DGL_SURFACE_POLE_U_START = 0x400,  // the side at the start of u is one point
  DGL_SURFACE_POLE_U_END = 0x800,
  DGL_SURFACE_STRAIGHT_V = 0x1000,
  DGL_SURFACE_CLOSED_V = 0x2000,
  DGL_SURFACE_POLE_V_START = 0x4000,
  DGL_SURFACE_POLE_V_END = 0x8000,
  DGL_SURFACE_FITTED = 0x1000000,  // the ranges were fitted to the face's loops
  // Surfaces can also have the flags DGL_PASS_UNITS (converted to the file's units) and
  // DGL_PASS_PLACEMENT (placed with the model), which curve.h defines.
};

struct dglSurfaceFrame {  // cylinder, plane, sphere
  double point[3];
  double axisX[3];
  double axisY[3];
  double axisZ[3];
};

struct dglSurfaceCone {
  dglSurfaceFrame frame;
  double scaleZ;  // factor of the radius at v = 0
  double slope;   // change of that factor from v = 0 to v = 1
  double apexV;   // -3.4e38 without an apex
};

struct dglSurfaceExtrusion {
  dglCurve* curve;  // one reference, as on all curves of the kinds below
  double direction[3];
};

struct dglSurfaceRevolve {
  dglCurve* curve;
  double point[3];        // a point on the axis
  double axis[3];         // unit
  double planeNormal[3];  // normal of the plane in which the profile lies
  uint8_t crossesPlane;   // the profile lies on both sides of the axis
  uint8_t leavesPlane;    // the profile lies in no plane through the axis
};

struct dglSurfaceRuled {
  dglCurve* curve1;
  dglCurve* curve2;
};

struct dglSurfaceTorus {
  double point[3];
  double majorAxisX[3];  // its length is the major radius
  double majorAxisY[3];
  double majorAxisZ[3];  // unit
  double minorAxisX[3];  // its length is the minor radius
  double minorAxisY[3];
  double minorAxisZ[3];  // unit
  double unitMajorAxisX[3];
  double unitMajorAxisY[3];
  double axisCos;  // cosine of v where the tube meets the axis; 2 when it doesn't
};

// An exact surface. `data` points to the struct for this `type` of surface, such as
// dglSurfaceTorus, and no other surface shares it.
struct dglSurface {
  double rangeU[2];
  double rangeV[2];
  double offset;   // distance along the unit normal, if DGL_SURFACE_OFFSET is set
  void* data;      // dglSurfaceFrame, dglSurfaceCone, ...
  uint32_t flags;  // DGL_SURFACE_...
  uint8_t type;    // DGL_SURFACE_...
  int32_t refCount;
};

// ---- Constructors
//
// The functions below create surfaces whose ranges cover the whole geometry. One of the axes `x`,
// `y` and `z` may be null and is then computed from the other two. The given axes are multiplied by
// the scales or radii as they are, without being normalised.

// Creates a cone or cylinder. Its radius is radialScale * s0 at the origin (v = 0) and radialScale
// * s1 at origin + axialScale * z (v = 1).
dglSurface* dglSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                 const double z[3], double radialScale, double axialScale,
                                 double s0, double s1);
dglSurface* dglSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radialScale, double axialScale);

// Creates a plane. When `origin` is null, the plane gets its origin and axes later, from the face's
// boundary (dglFaceFitPlane).
dglSurface* dglSurfaceCreatePlane(const double origin[3], const double x[3], const double y[3],
                                  const double z[3]);
dglSurface* dglSurfaceCreateSphere(const double centre[3], const double x[3], const double y[3],
                                   const double z[3], double radius);

// Creates a torus. The major axes span the circle round which the tube runs; the minor axes span
// the circle of the tube at u = 0. A major radius of 0 gives a sphere.
dglSurface* dglSurfaceCreateTorus(const double centre[3], const double majorX[3],
                                  const double majorY[3], const double majorZ[3],
                                  double majorRadius, const double minorX[3],
                                  const double minorY[3], const double minorZ[3],
                                  double minorRadius);

// The next functions create surfaces that arise when a curve is swept, or that connect two curves.
// The curves may be null and be set later (dglSurface...SetCurve).
dglSurface* dglSurfaceCreateExtrusion(dglCurve* curve, const double direction[3], double length);
dglSurface* dglSurfaceCreateRevolve(dglCurve* profile, const double point[3], const double axis[3]);
dglSurface* dglSurfaceCreateRuled(dglCurve* curve1, dglCurve* curve2);

// Creates a surface that takes ownership of `nurb`. Returns null when `nurb` is null.
dglSurface* dglSurfaceCreateNurb(dnrbSurface* nurb);

// Creates a NURB surface from its degrees, control points and knots. The description of
// dnrbSurfaceCreateFromDNM (geometry/dnrb/surface_create.h) explains the arguments.
dglSurface* dglSurfaceCreateNurbFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                        const int32_t counts[2], const double (*points)[4],
                                        const int32_t knotTypes[2],
                                        const int32_t knotValueCounts[2],
                                        const int32_t* multiplicitiesU,
                                        const int32_t* multiplicitiesV, const double* knotValuesU,
                                        const double* knotValuesV);

// Returns a deep copy, transformed by `matrix` unless that is null.
dglSurface* dglSurfaceCopy(const dglSurface* surface, const double matrix[16]);

void dglSurfaceRelease(dglSurface* surface);  // null is ignored

// ---- Ranges

enum dglRangeMode : uint32_t {
  DGL_RANGE_U = 0x1,
  DGL_RANGE_V = 0x2,
  DGL_RANGE_WIDEN = 0x4,  // ends snap outwards only
};

// Sets the surface's range in u, in v or in both, as the bits DGL_RANGE_... of `mode` say. Null
// stands for the range that covers the whole geometry (the natural range). Also sets the flags for
// closed directions and for poles, sides of the surface that are one point. Range ends that are
// close to a quarter turn or to an end of the natural range are moved exactly there, also in the
// given arrays.
void dglSurfaceCalculateInfo(dglSurface* surface, uint32_t mode, double rangeU[2],
                             double rangeV[2]);
void dglSurfaceSetRange(dglSurface* surface, double rangeU[2], double rangeV[2]);
void dglSurfaceSetRangeU(dglSurface* surface, double range[2]);
void dglSurfaceSetRangeV(dglSurface* surface, double range[2]);
void dglSurfaceGetRange(const dglSurface* surface, double rangeU[2], double rangeV[2]);

// dglSurfaceGetInfo and dglSurfaceSetInfo save and restore a surface's flags and ranges around a
// temporary change. They don't compute anything.
void dglSurfaceGetInfo(const dglSurface* surface, uint32_t* flags, double rangeU[2],
                       double rangeV[2]);
void dglSurfaceSetInfo(dglSurface* surface, uint32_t flags, const double rangeU[2],
                       const double rangeV[2]);

// ---- Changes

void dglSurfaceFlipSense(dglSurface* surface);
bool dglSurfaceIsForward(const dglSurface* surface);
void dglSurfaceSetOffset(dglSurface* surface, double distance);  // 0: none

// Sets the curves of a surface, which may be null, and the parameter ranges that follow from them.
// Returns 0, or -1 when the surface is of another kind.
int dglSurfaceExtrusionSetCurve(dglSurface* surface, dglCurve* curve);
int dglSurfaceRevolveSetCurve(dglSurface* surface, dglCurve* profile);
int dglSurfaceRuledSetCurve1(dglSurface* surface, dglCurve* curve);
int dglSurfaceRuledSetCurve2(dglSurface* surface, dglCurve* curve);
int dglSurfaceRuledSetCurves(dglSurface* surface, uint32_t mask, dglCurve* curve1,
                             dglCurve* curve2);  // mask 0x1: set curve1, 0x2: set curve2

// Finds out anew whether the profile of a surface of revolution lies in a plane through the axis.
// To be called after the profile curve was changed in place.
void dglSurfaceRevolveCalcPlane(dglSurface* surface);
