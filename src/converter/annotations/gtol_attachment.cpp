#include "converter/annotations/gtol_attachment.h"

#include <algorithm>

#include "converter/annotations/item.h"
#include "converter/entry/host_array.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/markup.h"

namespace {

bool isOnAnnotation(int type) {
  return type == ZEM_GTOL_ON_ANNOTATION || type == ZEM_GTOL_ON_ANNOTATION_2;
}

bool tagUsesSection(const ZemModelitem* tag) {
  dtarnOwnedSelection selection;
  ZemModelitem item = {};
  return ZemSetdatumtagAttachmentGet(tag, &selection.data) == 0 &&
         ZemSelectionModelitemGet(selection.data, &item) == 0 && dtarnAnnotationUsesSection(&item);
}

bool leadersUseSection(ZemGtolAttachment attachment) {
  ZemAnnotationPlane plane = {};
  int kind = 0;
  double point[3];
  dtarnHostArray<ZemGtolLeader> leaders;
  if (ZemGtolAttachLeadersGet(attachment, &plane, &kind, &leaders.data, point) != 0 ||
      !leaders.measure()) {
    return false;
  }
  return std::any_of(leaders.data, leaders.data + leaders.count, [](ZemGtolLeader leader) {
    int arrow = 0, witnessLine = 0;
    ZemSelection selection = nullptr;
    ZemModelitem dimension = {};
    return ZemGtolleaderGet(leader, &arrow, &selection) == 0 && selection &&
           ZemSelectionDimWitnessLineGet(selection, &dimension, &witnessLine) == 0 &&
           dtarnAnnotationUsesSection(&dimension);
  });
}

// Tolerances may hang on one another, in a damaged model even in a circle.
bool toleranceUsesSection(const ZemModelitem* gtol, int depth) {
  constexpr int kMaxDepth = 50;
  const dtarnGtolAttachment attachment(gtol);
  if (attachment.type == ZEM_GTOL_ON_LEADERS) return leadersUseSection(attachment.handle.data);
  ZemModelitem annotation = {};
  if (!isOnAnnotation(attachment.type) ||
      ZemGtolAttachOnAnnotationGet(attachment.handle.data, &annotation) != 0) {
    return false;
  }
  return dtarnAnnotationUsesSection(&annotation) ||
         (annotation.type == ZEM_ITEM_GTOL && depth < kMaxDepth &&
          toleranceUsesSection(&annotation, depth + 1));
}

}  // namespace

dtarnGtolAttachment::dtarnGtolAttachment(const ZemModelitem* gtol) {
  if (ZemGtolAttachGet(gtol, &handle.data) != 0 || ZemGtolAttachTypeGet(handle.data, &type) != 0) {
    type = -1;
  }
}

bool dtarnGtolAttachIsListed(const ZemModelitem* gtol, const ZemModelitem* items, int32_t count) {
  const dtarnGtolAttachment attachment(gtol);
  if (attachment.type < 0) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "GTol %d: Attach type %d \n", gtol->id,
             attachment.type);
  ZemModelitem carrier = {};
  if (attachment.type == ZEM_GTOL_ON_DATUM) {
    ZemGtolAttachOnDatumGet(attachment.handle.data, &carrier);
  } else if (isOnAnnotation(attachment.type)) {
    ZemGtolAttachOnAnnotationGet(attachment.handle.data, &carrier);
  }
  return carrier.type != ZEM_ITEM_DIMENSION ||
         std::any_of(items, items + count, [&](const ZemModelitem& item) {
           return item.type == ZEM_ITEM_DIMENSION && item.id == carrier.id;
         });
}

bool dtarnAnnotationUsesXsecReference(const ZemModelitem* annotation, uint32_t markupType) {
  if (markupType == DVF_MARKUP_SET_DATUM) return tagUsesSection(annotation);
  return markupType == DVF_MARKUP_TOLERANCE && toleranceUsesSection(annotation, 0);
}

uint32_t dtarnGtolAttributesGet(const ZemModelitem* gtol) {
  dtarnHostArray<int> attributes;
  if (ZemGtolAttributesGet(gtol, &attributes.data) != 0 || !attributes.measure()) return 0;
  uint32_t flags = 0;
  for (int i = 0; i < attributes.count; i++) {
    const int attribute = attributes.data[i];
    if (attribute == 0 || attribute == 1) {
      flags |= attribute == 0 ? DTARN_GTOL_DRAWING_ONLY : DTARN_GTOL_SECOND;
    } else {
      dpgWarning(2, "Unexpected attribute [%d] for Gtol [%d]\n", attribute, gtol->id);
    }
  }
  return flags;
}
