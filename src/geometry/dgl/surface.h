// Exact surfaces over a rectangle of parameters (u, v).
//
// Counted like curves (curve.h): a new surface has no holder, and each holder releases once. Points
// and normals: surface_eval.h. Scaling and moving: transform.h.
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
  DGL_SURFACE_OFFSET = 0x4,     // `offset` counts
  DGL_SURFACE_NORMAL_REVERSED = 0x8,
  DGL_SURFACE_NATURAL_U = 0x10,
  DGL_SURFACE_TRIMMED_U = 0x20,
  DGL_SURFACE_NATURAL_V = 0x40,
  DGL_SURFACE_TRIMMED_V = 0x80,
  DGL_SURFACE_PLANAR = 0x100,
  DGL_SURFACE_CLOSED_U = 0x200,
  DGL_SURFACE_POLE_U_START = 0x400,  // the side is one point
  DGL_SURFACE_POLE_U_END = 0x800,
  DGL_SURFACE_STRAIGHT_V = 0x1000,
  DGL_SURFACE_CLOSED_V = 0x2000,
  DGL_SURFACE_POLE_V_START = 0x4000,
  DGL_SURFACE_POLE_V_END = 0x8000,
  DGL_SURFACE_FITTED = 0x1000000,  // the ranges were fitted to the face's loops
  // DGL_PASS_UNITS, DGL_PASS_PLACEMENT (curve.h)
};

struct dglSurfaceFrame {  // cylinder, plane, sphere
  double point[3];
  double axisX[3];
  double axisY[3];
  double axisZ[3];
};

struct dglSurfaceCone {
  dglSurfaceFrame frame;
  double scaleZ;  // radial factor at v = 0
  double slope;   // its change to v = 1
  double apexV;   // -3.4e38 without an apex
};

struct dglSurfaceExtrusion {
  dglCurve* curve;  // one reference, as in the following kinds
  double direction[3];
};

struct dglSurfaceRevolve {
  dglCurve* curve;
  double point[3];        // on the axis
  double axis[3];         // unit
  double planeNormal[3];  // of the profile
  uint8_t crossesPlane;   // the profile lies on both sides of the axis
  uint8_t leavesPlane;    // the profile lies in no plane through the axis
};

struct dglSurfaceRuled {
  dglCurve* curve1;
  dglCurve* curve2;
};

struct dglSurfaceTorus {
  double point[3];
  double majorAxisX[3];  // as long as the major radius
  double majorAxisY[3];
  double majorAxisZ[3];  // unit
  double minorAxisX[3];  // as long as the minor radius
  double minorAxisY[3];
  double minorAxisZ[3];  // unit
  double unitMajorAxisX[3];
  double unitMajorAxisY[3];
  double axisCos;  // cosine of v where the tube meets the axis; 2 when it doesn't
};

// Always: `data` fits `type` and belongs to this surface alone.
struct dglSurface {
  double rangeU[2];
  double rangeV[2];
  double offset;   // along the unit normal, with DGL_SURFACE_OFFSET
  void* data;      // dglSurfaceFrame, dglSurfaceCone, ...
  uint32_t flags;  // DGL_SURFACE_...
  uint8_t type;    // DGL_SURFACE_...
  int32_t refCount;
};

// ---- Constructors
//
// One of the three axes may be null and follows from the others. The given ones are scaled, not
// brought to length 1. The ranges are the natural ones.

// The radius is radialScale * s0 at the origin and radialScale * s1 at v = 1, axialScale * z
// further.
dglSurface* dglSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                 const double z[3], double radialScale, double axialScale,
                                 double s0, double s1);
dglSurface* dglSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radialScale, double axialScale);

// Without an origin the plane gets its frame from the face's boundary (dglFaceFitPlane).
dglSurface* dglSurfaceCreatePlane(const double origin[3], const double x[3], const double y[3],
                                  const double z[3]);
dglSurface* dglSurfaceCreateSphere(const double centre[3], const double x[3], const double y[3],
                                   const double z[3], double radius);

// The minor axes span the tube's circle at u = 0. A major radius of 0 gives a sphere.
dglSurface* dglSurfaceCreateTorus(const double centre[3], const double majorX[3],
                                  const double majorY[3], const double majorZ[3],
                                  double majorRadius, const double minorX[3],
                                  const double minorY[3], const double minorZ[3],
                                  double minorRadius);

// Curves may be null and come later (dglSurface...SetCurve).
dglSurface* dglSurfaceCreateExtrusion(dglCurve* curve, const double direction[3], double length);
dglSurface* dglSurfaceCreateRevolve(dglCurve* profile, const double point[3], const double axis[3]);
dglSurface* dglSurfaceCreateRuled(dglCurve* curve1, dglCurve* curve2);

// Takes the NURB surface over. Null for null.
dglSurface* dglSurfaceCreateNurb(dnrbSurface* nurb);

// As dnrbSurfaceCreateFromDNM (geometry/dnrb/surface_create.h), which says what the arguments are.
dglSurface* dglSurfaceCreateNurbFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                        const int32_t counts[2], const double (*points)[4],
                                        const int32_t knotTypes[2],
                                        const int32_t knotValueCounts[2],
                                        const int32_t* multiplicitiesU,
                                        const int32_t* multiplicitiesV, const double* knotValuesU,
                                        const double* knotValuesV);

// A deep copy, moved by `matrix` when given.
dglSurface* dglSurfaceCopy(const dglSurface* surface, const double matrix[16]);

void dglSurfaceRelease(dglSurface* surface);  // null is ignored

// ---- Ranges

enum dglRangeMode : uint32_t {
  DGL_RANGE_U = 0x1,
  DGL_RANGE_V = 0x2,
  DGL_RANGE_WIDEN = 0x4,  // ends snap outwards only
};

// Sets the chosen ranges (null: the natural one) with the flags for closed directions and poles.
// Ends next to a quarter turn or to the natural range snap to it, in the given arrays too.
void dglSurfaceCalculateInfo(dglSurface* surface, uint32_t mode, double rangeU[2],
                             double rangeV[2]);
void dglSurfaceSetRange(dglSurface* surface, double rangeU[2], double rangeV[2]);
void dglSurfaceSetRangeU(dglSurface* surface, double range[2]);
void dglSurfaceSetRangeV(dglSurface* surface, double range[2]);
void dglSurfaceGetRange(const dglSurface* surface, double rangeU[2], double rangeV[2]);

// The pair saves and restores a surface around a change of its ranges; nothing is computed.
void dglSurfaceGetInfo(const dglSurface* surface, uint32_t* flags, double rangeU[2],
                       double rangeV[2]);
void dglSurfaceSetInfo(dglSurface* surface, uint32_t flags, const double rangeU[2],
                       const double rangeV[2]);

// ---- Changes

void dglSurfaceFlipSense(dglSurface* surface);
bool dglSurfaceIsForward(const dglSurface* surface);
void dglSurfaceSetOffset(dglSurface* surface, double distance);  // 0: none

// New curves, which may be null, with the natural ranges that follow. -1 for a surface of another
// kind.
int dglSurfaceExtrusionSetCurve(dglSurface* surface, dglCurve* curve);
int dglSurfaceRevolveSetCurve(dglSurface* surface, dglCurve* profile);
int dglSurfaceRuledSetCurve1(dglSurface* surface, dglCurve* curve);
int dglSurfaceRuledSetCurve2(dglSurface* surface, dglCurve* curve);
int dglSurfaceRuledSetCurves(dglSurface* surface, uint32_t mask, dglCurve* curve1,
                             dglCurve* curve2);  // 0x1: the first one, 0x2: the second

// To be called when the profile has changed in place.
void dglSurfaceRevolveCalcPlane(dglSurface* surface);
