// Quilts, which are faces without a solid, and sets of facets.
#ifndef ZEM_QUILTS_H
#define ZEM_QUILTS_H

#include "host/interface/common.h"

using ZemQuilt = struct ZemQuiltObject*;

using ZemQuiltFilter = int (*)(ZemQuilt quilt, void* data);
using ZemQuiltAction = int (*)(ZemQuilt quilt, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidQuiltVisit, (ZemMdl, model), (ZemQuiltAction, action),
             (ZemQuiltFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidFacetsetVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))

#endif
