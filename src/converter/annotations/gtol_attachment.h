// What geometric tolerances and datum tags hang on.
#pragma once

#include <cstdint>

#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"

struct dtarnFile;

struct dtarnGtolAttachment {
  explicit dtarnGtolAttachment(const ZemModelitem* gtol);

  dtarnHostHandle<ZemGtolAttachment, ZemGtolAttachFree> handle;
  int type = -1;   // ZEM_GTOL_...; -1 when the host can't say
  int status = 0;  // of the host, then
};

// What follows from it for the tolerance.
struct dtarnGtolPlace {
  ZemAnnotationPlane plane = {ZEM_ITEM_ANNOTATION_PLANE, -1, nullptr};  // id -1: none
  bool hasPoint = false;
  double point[3] = {};  // where its leaders meet it
  ZemModelitem carrier = {-1, -1,
                          nullptr};  // what it hangs on or keeps its distance from; id -1: nothing
  dtarnHostArray<ZemGtolLeader> leaders;  // measured
};

// False after a report.
bool dtarnGtolFindPlace(const dtarnFile* job, const ZemModelitem* gtol,
                        const dtarnGtolAttachment& attachment, dtarnGtolPlace* place);

// On a datum tag or another annotation.
bool dtarnGtolHangsOn(int attachmentType);

// For viewers: the annotation that it hangs on and the tolerance name each other. Both have to be in
// the node.
void dtarnGtolAssociate(const dtarnFile* job, const ZemModelitem* gtol);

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
