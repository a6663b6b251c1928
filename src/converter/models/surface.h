// The host's exact surfaces as surfaces of the geometry kernel.
//
// The host hands over curves on a face as points (u, v) of its own surface. Where the kernel's
// surface runs with other parameters, the map that comes with it takes them there.
#pragma once

#include "host/interface/zem.h"

struct dglSurface;
struct dtarnFile;

// From the host's parameters to those of the surface, in this order.
struct dtarnMapping {
  bool byHost = false;    // the host itself knows better ones: ZemSurfaceUvReparameterize
  bool byMatrix = false;  // for (u, v, 0)
  double matrix[16] = {};
};

// A new surface in the units of the model, over the range of the face. Null, after a report, when
// there is none. `data` may be null: the surface is asked for as a NURB surface then.
dglSurface* dtarnConvertSurface(dtarnFile* job, ZemSurface surface, const ZemSurfacedata* data,
                                dtarnMapping* mapping);

// The host's point `uv` as one of the surface's. False when it is no number.
bool dtarnMapParameters(ZemSurface surface, const dtarnMapping& mapping, const double uv[2],
                        double mapped[2]);
