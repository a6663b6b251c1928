// Inside the library: planes, cylinders, cones, spheres and tori in the place of swept surfaces
// that have their shape.
//
// Each gives a new surface with the same points at the same side, or null when there is no simpler
// form. Curves in the parameter plane don't always fit the new one: they are to be made anew.
#pragma once

struct dglSurface;

dglSurface* dglSurfaceFromSurface(const dglSurface* surface);

dglSurface* dglSurfaceFromExtrusion(const dglSurface* surface);
dglSurface* dglSurfaceFromRevolve(const dglSurface* surface);
dglSurface* dglSurfaceFromRuled(const dglSurface* surface);
