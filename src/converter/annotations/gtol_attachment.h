// How geometric tolerances and datum tags are attached to the model and to other annotations.
#pragma once

#include <cstdint>

#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"

struct dtarnFile;

struct dtarnGtolAttachment {
  explicit dtarnGtolAttachment(const ZemModelitem* gtol);

  dtarnHostHandle<ZemGtolAttachment, ZemGtolAttachFree> handle;
  int type = -1;   // ZEM_GTOL_...; -1 when the host can't tell
  int status = 0;  // the host's status when `type` is -1
};

// The place of a tolerance, which follows from its attachment.
struct dtarnGtolPlace {
  ZemAnnotationPlane plane = {ZEM_ITEM_ANNOTATION_PLANE, -1, nullptr};  // id -1: none
  bool hasPoint = false;
  double point[3] = {};  // where the tolerance's leaders end
  // The item on which the tolerance hangs, or from which it keeps its distance. The id is -1 for
  // none.
  ZemModelitem carrier = {-1, -1, nullptr};
  dtarnHostArray<ZemGtolLeader> leaders;  // with its count
};

// Finds the place of a tolerance. Returns false after it has reported an error.
bool dtarnGtolFindPlace(const dtarnFile* job, const ZemModelitem* gtol,
                        const dtarnGtolAttachment& attachment, dtarnGtolPlace* place);

// Whether the type of an attachment (ZEM_GTOL_...) means that the tolerance hangs on a datum or an
// annotation.
bool dtarnGtolHangsOn(int attachmentType);

// Notes in the annotation on which a tolerance hangs that the tolerance belongs to it. Viewers use
// that. Does nothing unless both are in the model's node.
void dtarnGtolAssociate(const dtarnFile* job, const ZemModelitem* gtol);

// Returns false for a tolerance that hangs on a dimension which isn't among the items.
bool dtarnGtolAttachIsListed(const ZemModelitem* gtol, const ZemModelitem* items, int32_t count);

// Whether another annotation, on which the given one hangs or at which it points, refers to a cross
// section. Only examines tolerances and datum tags, which `markupType` tells, and returns false for
// others.
bool dtarnAnnotationUsesXsecReference(const ZemModelitem* annotation, uint32_t markupType);

enum dtarnGtolFlag : uint32_t {
  DTARN_GTOL_DRAWING_ONLY = 0x1,
  DTARN_GTOL_SECOND = 0x2,  // the host's attribute 1
};
uint32_t dtarnGtolAttributesGet(const ZemModelitem* gtol);  // DTARN_GTOL_...
