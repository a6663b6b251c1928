// Inside the library: the triangles of a trimmed face.
//
// The facets are made in the parameter plane, where everything is decided exactly, and go into the
// mesh of the shape when they are complete. Inside is what an odd number of polygons surrounds.
#pragma once

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

// Cuts the lattice along the polygons and fills the context's group. Polygons learn whether they
// are holes. 0, or -1 after a report: then the group stays as it was.
int dglTrimFacets(dglTrimContext* context);
