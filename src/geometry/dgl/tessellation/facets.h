// Inside the library: cuts a trimmed face into triangles.
//
// The triangles are made in the parameter plane, where everything is decided exactly, and are added
// to the mesh of the shape when all are complete. A place is inside the face when an odd number of
// polygons surrounds it.
#pragma once

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

// The face's surface has been divided into squares. Cuts them along the polygons that bound the
// face, and adds the resulting triangles to context->group, the part of the mesh that belongs to
// the face. Also finds out which polygons are holes. Returns 0, or -1 after it has reported an
// error; the group is unchanged then.
int dglTrimFacets(dglTrimContext* context);
