// Inside the library: converts exact geometry into NURB form. Each function returns a new record,
// or null when there is no such form.
#pragma once

struct dglCurve;
struct dglSurface;

// Converts the part of the curve within `range` (null: the whole curve), in the curve's direction.
// Returns null for a curve that is a single point.
dglCurve* dglCurveToNurb(const dglCurve* curve, const double range[2]);

// Each of these converts one kind of curve like dglCurveToNurb.
dglCurve* dglEllipseToNurb(const dglCurve* curve, const double range[2]);  // circles too
dglCurve* dglCompositeToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglLineToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglNurbToTrimmedNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglPolylineToNurb(const dglCurve* curve, const double range[2]);

// Converts the whole surface within its ranges. Shape, sense and offset are kept, but the
// parameters change: dglPSCurveToSurface (curve_space.h) converts curves in the parameter plane.
// Returns null when the surface is NURB already.
dglSurface* dglSurfaceToNurb(const dglSurface* surface);

// Each of these converts one kind of surface. The result is always forward and has no offset.
dglSurface* dglSurfaceConeToNurb(const dglSurface* surface);
dglSurface* dglSurfaceCylinderToNurb(const dglSurface* surface);
dglSurface* dglSurfaceExtrusionToNurb(const dglSurface* surface);
dglSurface* dglSurfacePlaneToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRevolveToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRuledToNurb(const dglSurface* surface);
dglSurface* dglSurfaceSphereToNurb(const dglSurface* surface);
dglSurface* dglSurfaceTorusToNurb(const dglSurface* surface);
