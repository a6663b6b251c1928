// NURB forms of exact geometry. Each gives a new record, or null after a report.
//
// Not built yet: both fail.
#pragma once

struct dglCurve;
struct dglSurface;

// The part of the curve over `range`; null: all of it.
dglCurve* dglCurveToNurb(const dglCurve* curve, const double range[2]);

// With the same parameter rectangle, but not the same parameters within it.
dglSurface* dglSurfaceToNurb(const dglSurface* surface);
