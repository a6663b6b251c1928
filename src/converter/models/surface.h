// Converts the host's exact surfaces into surfaces of the geometry kernel.
//
// The host describes curves on a face by parameters (u, v) of its own surface. The kernel's surface
// may be parametrised differently, so a mapping between the parameters is returned with it.
#pragma once

#include "host/interface/zem.h"

struct dglSurface;
struct dtarnFile;

// How the host's surface parameters (u, v) are converted to those of the geometry kernel's surface:
// by a function of the host, by a matrix, or by both in this order. If both members are false, the
// parameters are the same.
struct dtarnMapping {
  bool byHost = false;    // call ZemSurfaceUvReparameterize, which some surfaces need
  bool byMatrix = false;  // apply `matrix` to the point (u, v, 0)
  double matrix[16] = {};
};

// Converts a surface of the host, limited to the range of the face, in the model's units. `data` is
// the host's description of the surface. If it is null, the host is asked for a NURB surface.
// `mapping` receives the conversion of the surface's parameters. Returns null after it has reported
// an error.
dglSurface* dtarnConvertSurface(dtarnFile* job, ZemSurface surface, const ZemSurfacedata* data,
                                dtarnMapping* mapping);

// Converts the host's parameters `uv` to those of the kernel's surface. Returns false if the result
// isn't finite.
bool dtarnMapParameters(ZemSurface surface, const dtarnMapping& mapping, const double uv[2],
                        double mapped[2]);
