// Finds out what geometric tolerances and datum tags are attached to: items of the model, or other
// annotations.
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

// The position of a tolerance. It follows from the item to which the tolerance is attached.
struct dtarnGtolPlace {
  ZemAnnotationPlane plane = {ZEM_ITEM_ANNOTATION_PLANE, -1, nullptr};  // id -1: none
  bool hasPoint = false;
  double point[3] = {};  // where the tolerance's leaders end
  // The item to which the tolerance is attached, or from which it has a fixed distance. The id is
  // -1 for none.
  ZemModelitem carrier = {-1, -1, nullptr};
  dtarnHostArray<ZemGtolLeader> leaders;  // with its count
};

// Finds out where a tolerance stands. Returns false after it has reported an error.
bool dtarnGtolFindPlace(const dtarnFile* job, const ZemModelitem* gtol,
                        const dtarnGtolAttachment& attachment, dtarnGtolPlace* place);

// Returns whether a tolerance with this type of attachment (ZEM_GTOL_...) is attached to a datum or
// to another annotation.
bool dtarnGtolHangsOn(int attachmentType);

// If the tolerance is attached to another annotation, lists it in the attributes of that annotation
// as its child, for viewers. Does nothing unless both annotations have already been added to the
// output.
void dtarnGtolAssociate(const dtarnFile* job, const ZemModelitem* gtol);

// Decides whether a state shows a tolerance. `items` are the `count` annotations that are listed
// with the state. Returns false if the tolerance is attached to a dimension that isn't among them,
// because the dimension is then hidden. Returns true in all other cases.
bool dtarnGtolAttachIsListed(const ZemModelitem* gtol, const ZemModelitem* items, int32_t count);

// Returns whether an annotation refers to a cross section through another annotation, one to which
// it is attached or at which it points. `markupType` is the annotation's kind (DVF_MARKUP_...). The
// result is false for all kinds except geometric tolerances and datum tags.
bool dtarnAnnotationUsesXsecReference(const ZemModelitem* annotation, uint32_t markupType);

enum dtarnGtolFlag : uint32_t {
  DTARN_GTOL_DRAWING_ONLY = 0x1,
  DTARN_GTOL_SECOND = 0x2,  // the host's attribute 1
};
uint32_t dtarnGtolAttributesGet(const ZemModelitem* gtol);  // DTARN_GTOL_...
