// What geometric tolerances and datum tags hang on.
#pragma once

#include <cstdint>

#include "converter/annotations/host_handle.h"

struct dtarnGtolAttachment {
  explicit dtarnGtolAttachment(const ZemModelitem* gtol);

  dtarnHostHandle<ZemGtolAttachment, ZemGtolAttachFree> handle;
  int type = -1;  // ZEM_GTOL_...; -1 when the host can't say
};

// False for a tolerance on a dimension that isn't among the items.
bool dtarnGtolAttachIsListed(const ZemModelitem* gtol, const ZemModelitem* items, int32_t count);

// Whether one of those that it hangs on or points at speaks of a cross section. For types other than
// DVF_MARKUP_TOLERANCE and DVF_MARKUP_SET_DATUM, no.
bool dtarnAnnotationUsesXsecReference(const ZemModelitem* annotation, uint32_t markupType);

enum dtarnGtolFlag : uint32_t {
  DTARN_GTOL_DRAWING_ONLY = 0x1,
  DTARN_GTOL_SECOND = 0x2,  // the host's attribute 1
};
uint32_t dtarnGtolAttributesGet(const ZemModelitem* gtol);  // DTARN_GTOL_...
