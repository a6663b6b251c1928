// Named views. The screen is 1000 wide and 843.75 high; its origin is at the lower left.
#ifndef ZEM_VIEWS_H
#define ZEM_VIEWS_H

#include "host/interface/common.h"

using ZemView = struct ZemViewObject*;  // null: the current view
using ZemLine = char16_t[ZEM_LINE_SIZE];

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemViewNamesGet, (ZemMdl, model), (ZemLine**, names), (int, unused), (int*, count))
ZEM_FUNCTION(ZemViewNameToView, (ZemMdl, model), (const char16_t*, name), (ZemView*, view))
ZEM_FUNCTION(ZemViewIdFromNameGet, (ZemMdl, model), (const char16_t*, name), (int*, id))
ZEM_FUNCTION(ZemViewFromModelitemGet, (const ZemModelitem*, item), (ZemView*, view))
ZEM_FUNCTION(ZemViewNameGet, (ZemView, view), (char16_t*, name))
ZEM_FUNCTION(ZemViewMatrixGet, (ZemMdl, model), (ZemView, view), (double*, matrix))
ZEM_FUNCTION(ZemViewPanzoomMatrixGet, (ZemMdl, model), (ZemView, view), (double*, matrix))
ZEM_FUNCTION(ZemViewStandardOrientationMatrixGet, (ZemMdl, model), (double*, matrix))

#endif
