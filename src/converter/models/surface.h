// Converts the host's exact surfaces into surfaces of the geometry kernel.
//
// The host describes curves on a face by parameters (u, v) of its own surface. The kernel's surface
// may be parametrised differently, so a mapping between the parameters is returned with it.
#pragma once

#include "host/interface/zem.h"

struct dglSurface;
struct dtarnFile;

// Converts the host's surface parameters to those of the kernel's surface. `byHost` is applied
// before `byMatrix`.
struct dtarnMapping {
  bool byHost = false;    // call ZemSurfaceUvReparameterize, which some surfaces need
  bool byMatrix = false;  // apply `matrix` to the point (u, v, 0)
  double matrix[16] = {};
};

// Creates a surface in the model's units, limited to the range of the face. Returns null after it
// has reported an error. If `data` is null, the host is asked for a NURB surface.
dglSurface* dtarnConvertSurface(dtarnFile* job, ZemSurface surface, const ZemSurfacedata* data,
                                dtarnMapping* mapping);

// Converts the host's parameters `uv` to those of the kernel's surface. Returns false if the result
// isn't finite.
bool dtarnMapParameters(ZemSurface surface, const dtarnMapping& mapping, const double uv[2],
                        double mapped[2]);
