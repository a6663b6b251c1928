// Inside the library: converts exact geometry into NURB form. Each function returns a new curve or
// surface, or null when there is no such form.
#pragma once

struct dglCurve;
struct dglSurface;

// Converts a curve of any type into a NURB curve: the part within `range` (null: the whole curve),
// in the curve's direction. Returns null for a curve that is a single point.
dglCurve* dglCurveToNurb(const dglCurve* curve, const double range[2]);

// Each of the functions below converts one type of curve to a NURB curve, for dglCurveToNurb. They
// convert the part within `range` (null: the whole curve), in the curve's direction.
dglCurve* dglEllipseToNurb(const dglCurve* curve, const double range[2]);  // circles too
dglCurve* dglCompositeToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglLineToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglNurbToTrimmedNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglPolylineToNurb(const dglCurve* curve, const double range[2]);

// Converts a surface of any type, within its ranges, into a NURB surface. The shape and the
// direction of the normals are kept, and also the offset, the constant distance by which a surface
// can be moved along its normals. But the parameters change: dglPSCurveToSurface (curve_space.h)
// converts curves in the parameter plane. Returns null when the surface is NURB already.
dglSurface* dglSurfaceToNurb(const dglSurface* surface);

// Each of the functions below converts one type of surface to a NURB surface. They ignore that a
// surface can be marked as backward, and that it can have an offset, a constant distance along its
// normals. The caller has to set both on the new surface.
dglSurface* dglSurfaceConeToNurb(const dglSurface* surface);
dglSurface* dglSurfaceCylinderToNurb(const dglSurface* surface);
dglSurface* dglSurfaceExtrusionToNurb(const dglSurface* surface);
dglSurface* dglSurfacePlaneToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRevolveToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRuledToNurb(const dglSurface* surface);
dglSurface* dglSurfaceSphereToNurb(const dglSurface* surface);
dglSurface* dglSurfaceTorusToNurb(const dglSurface* surface);
