// What annotations of all kinds have in common.
#ifndef ZEM_ANNOTATIONS_H
#define ZEM_ANNOTATIONS_H

#include "host/interface/common.h"

using ZemAnnotationPlane = struct ZemAnnotationPlaneObject*;

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemAnnotationUsesXsecReference, (const ZemModelitem*, annotation), (int*, flag))

#endif
