// Triangles of faces.
#ifndef ZEM_TESSELLATION_H
#define ZEM_TESSELLATION_H

#include "host/interface/common.h"

using ZemTessellation = struct ZemTessellationObject*;
using ZemTessellationInput = struct ZemTessellationInputObject*;

using ZemTriangle = int32_t[3];  // places of vertices, clockwise when one looks against the normals

#endif
#ifdef ZEM_FUNCTION

// To get triangles, allocate an input, set its limits and pass it with a surface to
// ZemSurfaceTessellationGet. The getters for vertices, normals, parameters and facets then read
// the tessellation. A facet holds three places in the array of vertices, so {0, 1, 2} joins the
// first three, and the facets mean nothing without that array. The input and the tessellation are
// separate handles with a free function each. ZemSolidTessellationTextureinfoGet gives whole
// arrays instead, and the tessellations, images and placements have array functions to free them,
// which take the address of the caller's pointer.
ZEM_FUNCTION(ZemSurfacetessellationinputAlloc, (ZemTessellationInput*, input))
ZEM_FUNCTION(ZemSurfacetessellationinputAnglecontrolSet, (ZemTessellationInput, input),
             (double, radians))
ZEM_FUNCTION(ZemSurfacetessellationinputChordheightSet, (ZemTessellationInput, input),
             (double, height))
ZEM_FUNCTION(ZemSurfacetessellationinputStepsizeSet, (ZemTessellationInput, input), (double, size))
ZEM_FUNCTION(ZemSurfacetessellationinputUvprojectionSet, (ZemTessellationInput, input),
             (int, projection), (const double*, values))
ZEM_FUNCTION(ZemSurfacetessellationinputFree, (ZemTessellationInput, input))
ZEM_FUNCTION(ZemSurfaceTessellationGet, (ZemSurface, surface), (ZemTessellationInput, input),
             (ZemTessellation*, tessellation))
ZEM_FUNCTION(ZemTessellationVerticesGet, (ZemTessellation, tessellation), (ZemPoint3d**, vertices))
ZEM_FUNCTION(ZemTessellationNormalsGet, (ZemTessellation, tessellation), (ZemPoint3d**, normals))
ZEM_FUNCTION(ZemTessellationParamsGet, (ZemTessellation, tessellation), (ZemPoint2d**, parameters))
ZEM_FUNCTION(ZemTessellationFacetsGet, (ZemTessellation, tessellation), (ZemTriangle**, facets))
ZEM_FUNCTION(ZemTessellationFree, (ZemTessellation, tessellation))
ZEM_FUNCTION(ZemSolidTessellationTextureinfoGet, (int, unused), (const int*, componentIds),
             (int**, surfaceIds), (ZemTessellation**, tessellations), (ZemImage**, images),
             (void**, unknown), (ZemTexturePlacement**, placements))
ZEM_FUNCTION(ZemTessellationArrayFree, (ZemTessellation**, tessellations))
ZEM_FUNCTION(ZemImageArrayFree, (ZemImage**, images))
ZEM_FUNCTION(ZemTextureplacementArrayFree, (ZemTexturePlacement**, placements))

#endif
