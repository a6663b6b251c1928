// Inside the library: replaces swept surfaces by planes, cylinders, cones, spheres and tori of the
// same shape.
//
// Each function returns a new surface with the same points and the same side, or null when there is
// no simpler form. Its parameters may differ, so curves in the parameter plane must be computed
// anew.
#pragma once

struct dglSurface;

dglSurface* dglSurfaceFromSurface(const dglSurface* surface);

dglSurface* dglSurfaceFromExtrusion(const dglSurface* surface);
dglSurface* dglSurfaceFromRevolve(const dglSurface* surface);
dglSurface* dglSurfaceFromRuled(const dglSurface* surface);
