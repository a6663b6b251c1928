// Inside the library: NURB forms of exact geometry. Each gives a new record, or null when there is
// none.
#pragma once

struct dglCurve;
struct dglSurface;

// The part of the curve over `range`, in the curve's direction; null: all of it. Null for a curve
// that is one point.
dglCurve* dglCurveToNurb(const dglCurve* curve, const double range[2]);

// ... of one kind.
dglCurve* dglEllipseToNurb(const dglCurve* curve, const double range[2]);  // circles too
dglCurve* dglCompositeToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglLineToNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglNurbToTrimmedNurb(const dglCurve* curve, const double range[2]);
dglCurve* dglPolylineToNurb(const dglCurve* curve, const double range[2]);

// The same shape over the whole of the surface's ranges, but not the same parameters: curves in its
// parameter plane go through dglPSCurveToSurface (curve_space.h). Sense and offset are kept. Null
// for a surface that is one already.
dglSurface* dglSurfaceToNurb(const dglSurface* surface);

// ... of one kind, always forward and without the offset.
dglSurface* dglSurfaceConeToNurb(const dglSurface* surface);
dglSurface* dglSurfaceCylinderToNurb(const dglSurface* surface);
dglSurface* dglSurfaceExtrusionToNurb(const dglSurface* surface);
dglSurface* dglSurfacePlaneToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRevolveToNurb(const dglSurface* surface);
dglSurface* dglSurfaceRuledToNurb(const dglSurface* surface);
dglSurface* dglSurfaceSphereToNurb(const dglSurface* surface);
dglSurface* dglSurfaceTorusToNurb(const dglSurface* surface);
