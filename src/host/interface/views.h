// Named views.
#ifndef ZEM_VIEWS_H
#define ZEM_VIEWS_H

#include "host/interface/common.h"

using ZemView = struct ZemViewObject*;  // null: the current view

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemViewNameToView, (ZemMdl, model), (const char16_t*, name), (ZemView*, view))
ZEM_FUNCTION(ZemViewMatrixGet, (ZemMdl, model), (ZemView, view), (double*, matrix))

#endif
