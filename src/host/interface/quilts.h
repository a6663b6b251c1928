// Quilts, which are faces without a solid, and sets of facets.
#ifndef ZEM_QUILTS_H
#define ZEM_QUILTS_H

#include "host/interface/common.h"
#include "host/interface/surfaces.h"

using ZemQuilt = struct ZemQuiltObject*;
using ZemFacet = struct ZemFacetObject*;
using ZemFacetVertex = struct ZemFacetVertexObject*;

using ZemQuiltFilter = int (*)(ZemQuilt quilt, void* data);
using ZemQuiltAction = int (*)(ZemQuilt quilt, int status, void* data);
using ZemFacetFilter = int (*)(ZemFacet facet, void* data);
using ZemFacetAction = int (*)(ZemFacet facet, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

// This list stands outside the include guard, so it expands again at each inclusion that has
// ZEM_FUNCTION defined. Quilts and facet sets are walked in the same way: a visit function passes
// handles to the action, with `data` as the callback's last argument. A ZemQuilt is passed
// together with its model to ZemQuiltToGeomitem and ZemQuiltIsZone, so an action that calls them
// must get the model through `data`. For facets the path is facet set, facet, vertices, point; the
// vertex array from ZemFacetVerticesGet goes back through ZemFacetverticesFree.
ZEM_FUNCTION(ZemSolidQuiltVisit, (ZemMdl, model), (ZemQuiltAction, action),
             (ZemQuiltFilter, filter), (void*, data))
ZEM_FUNCTION(ZemQuiltToGeomitem, (ZemMdl, model), (ZemQuilt, quilt), (ZemModelitem*, item))
ZEM_FUNCTION(ZemQuiltIsBackupgeometry, (ZemQuilt, quilt), (int*, flag))
ZEM_FUNCTION(ZemQuiltIsZone, (ZemMdl, model), (ZemQuilt, quilt), (int*, flag))
ZEM_FUNCTION(ZemQuiltSurfaceVisit, (ZemQuilt, quilt), (ZemSurfaceAction, action),
             (ZemSurfaceFilter, filter), (void*, data))

ZEM_FUNCTION(ZemSolidFacetsetVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemFacetsetFacetVisit, (const ZemModelitem*, facetSet), (ZemFacetAction, action),
             (ZemFacetFilter, filter), (void*, data))
// Gives the three vertices of a triangle. They run counter-clockwise when seen from the side to
// which the triangle's normal points.
ZEM_FUNCTION(ZemFacetVerticesGet, (ZemFacet, facet), (ZemFacetVertex**, vertices))
ZEM_FUNCTION(ZemFacetNormalGet, (ZemFacet, facet), (double*, normal))
ZEM_FUNCTION(ZemFacetvertexPointGet, (ZemFacetVertex, vertex), (double*, point))
ZEM_FUNCTION(ZemFacetverticesFree, (ZemFacetVertex**, vertices))

#endif
