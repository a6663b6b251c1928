#include "converter/annotations/gtol_attachment.h"

#include <algorithm>
#include <string>

#include "converter/annotations/item.h"
#include "converter/annotations/reference.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

bool isOnAnnotation(int type) {
  return type == ZEM_GTOL_ON_ANNOTATION || type == ZEM_GTOL_ON_ANNOTATION_2;
}

// The next functions only help dtarnAnnotationUsesXsecReference. So if the host fails in one of
// them, the log names that function as the caller.
constexpr char kSectionCaller[] = "dtarnAnnotationUsesXsecReference";

bool tagUsesSection(const ZemModelitem* tag) {
  dtarnOwnedSelection selection;
  ZemModelitem item = {};
  return ZemSetdatumtagAttachmentGet(tag, &selection.data) == 0 &&
         ZemSelectionModelitemGet(selection.data, &item) == 0 &&
         dtarnAnnotationUsesSection(&item, kSectionCaller);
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
           dtarnAnnotationUsesSection(&dimension, kSectionCaller);
  });
}

// A tolerance can be attached to another tolerance, and that one to a third. The search ends after
// this number of tolerances, because in a damaged model they can form a circle.
constexpr int kMaxDepth = 50;

bool toleranceUsesSection(const ZemModelitem* gtol, int depth) {
  const dtarnGtolAttachment attachment(gtol);
  if (attachment.type == ZEM_GTOL_ON_LEADERS) return leadersUseSection(attachment.handle.data);
  ZemModelitem annotation = {};
  if (!isOnAnnotation(attachment.type) ||
      ZemGtolAttachOnAnnotationGet(attachment.handle.data, &annotation) != 0) {
    return false;
  }
  return dtarnAnnotationUsesSection(&annotation, kSectionCaller) ||
         (annotation.type == ZEM_ITEM_GTOL && depth < kMaxDepth &&
          toleranceUsesSection(&annotation, depth + 1));
}

// Returns the datum or the annotation to which a tolerance is attached. Its id is -1 when the host
// can't tell.
ZemModelitem carrierOf(const dtarnGtolAttachment& attachment) {
  ZemModelitem carrier = {};
  const auto get =
      attachment.type == ZEM_GTOL_ON_DATUM ? ZemGtolAttachOnDatumGet : ZemGtolAttachOnAnnotationGet;
  if (get(attachment.handle.data, &carrier) != 0) carrier.id = -1;
  return carrier;
}

// ---- Places. These functions return a status of the host

int findPlace(const dtarnFile* job, const ZemModelitem* gtol, const dtarnGtolAttachment& attachment,
              dtarnGtolPlace* place, int depth);

// Finds the plane of a note. Returns 0 or the host's status. If the note has no plane, returns 0
// and sets the id of `plane` to -1.
int findPlaneOfNote(const ZemModelitem* note, ZemAnnotationPlane* plane) {
  dtarnOwnedPlacement placement;
  if (ZemNotePlacementGet(note, &placement.data) != 0) {
    dpgWarning(3, "ZemNotePlacementGet failed in dtarnGtolAttachAnnotPlaneGet\n");
    return ZEM_TK_GENERAL_ERROR;
  }
  if (ZemNoteAttachPlaneGet(placement.data, plane) != 0) plane->id = -1;
  return 0;
}

// Finds the plane of an annotation to which a tolerance is attached and, if it is known, the point
// at which the annotation stands. Stores them in `place`. Returns 0 or the host's status. The
// annotation can be attached to another one, so the function calls itself; `depth` counts these
// calls.
int dtarnGtolAttachAnnotPlaneGet(const dtarnFile* job, const ZemModelitem* annotation,
                                 dtarnGtolPlace* place, int depth) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "dtarnGtolAttachAnnotPlaneGet Annotation type [%d], id [%d] \n", annotation->type,
             annotation->id);
  switch (annotation->type) {
    case ZEM_ITEM_DIMENSION:
    case ZEM_ITEM_REF_DIMENSION:
      return ZemDimensionPlaneGet(annotation, &place->plane);
    case ZEM_ITEM_NOTE:
      return findPlaneOfNote(annotation, &place->plane);
    case ZEM_ITEM_GTOL: {
      const dtarnGtolAttachment attachment(annotation);
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
                 "dtarnGtolAttachAnnotPlaneGet : GTol %d: Attach type %d \n", annotation->id,
                 attachment.type);
      dtarnGtolPlace around;
      if (attachment.type < 0 || depth >= kMaxDepth) return ZEM_TK_GENERAL_ERROR;
      const int status = findPlace(job, annotation, attachment, &around, depth + 1);
      place->plane = around.plane;
      place->hasPoint = around.hasPoint;
      std::copy_n(around.point, 3, place->point);
      return status;
    }
    default:
      dpgWarning(
          1, "Unkown annotation element type in dtarnGtolAttachAnnotPlaneGet Annot %d: type %d \n",
          annotation->id, annotation->type);
      return ZEM_TK_GENERAL_ERROR;
  }
}

// Finds the point of a tolerance that is placed at a fixed distance from an item, and stores the
// point in `place`. The item is stored too, unless its model isn't loaded. Such a tolerance has no
// plane. Returns 0 or the host's status.
int findOffsetPoint(const dtarnFile* job, ZemGtolAttachment handle, dtarnGtolPlace* place) {
  ZemSelection selection = nullptr;
  double offset[3] = {};
  const int status = ZemGtolAttachOffsetItemGet(handle, &selection, offset);
  if (status != 0) return status;
  ZemModelitem item = {};
  if (ZemSelectionModelitemGet(selection, &item) == 0) place->carrier = item;
  place->hasPoint = dtarnSelectionGetModelPoint(job, selection, place->point);
  for (int i = 0; i < 3; i++) place->point[i] += offset[i];
  return 0;
}

int findPlace(const dtarnFile* job, const ZemModelitem* gtol, const dtarnGtolAttachment& attachment,
              dtarnGtolPlace* place, int depth) {
  const ZemGtolAttachment handle = attachment.handle.data;
  int kind = 0, status = 0;
  switch (attachment.type) {
    case ZEM_GTOL_ON_DATUM:
      status = ZemGtolAttachOnDatumGet(handle, &place->carrier);
      if (status != 0 || place->carrier.type != ZEM_ITEM_SET_DATUM_TAG) return status;
      return ZemSetdatumtagPlaneGet(&place->carrier, &place->plane);
    case ZEM_GTOL_ON_ANNOTATION:
    case ZEM_GTOL_ON_ANNOTATION_2:
      status = ZemGtolAttachOnAnnotationGet(handle, &place->carrier);
      return status != 0 ? status
                         : dtarnGtolAttachAnnotPlaneGet(job, &place->carrier, place, depth);
    case ZEM_GTOL_FREE:
      place->hasPoint = true;
      return ZemGtolAttachFreeGet(handle, &place->plane, place->point);
    case ZEM_GTOL_ON_LEADERS:
      place->hasPoint = true;
      status =
          ZemGtolAttachLeadersGet(handle, &place->plane, &kind, &place->leaders.data, place->point);
      if (!place->leaders.measure()) place->leaders.count = 0;
      return status;
    case ZEM_GTOL_OFFSET:
      return findOffsetPoint(job, handle, place);
    default:
      dpgWarning(1, "ZemGtolAttachType [%d] not supprted for gtol %d (error %d)\n", attachment.type,
                 gtol->id, 0);
      return ZEM_TK_GENERAL_ERROR;
  }
}

}  // namespace

dtarnGtolAttachment::dtarnGtolAttachment(const ZemModelitem* gtol) {
  status = ZemGtolAttachGet(gtol, &handle.data);
  if (status == 0) status = ZemGtolAttachTypeGet(handle.data, &type);
  if (status != 0) type = -1;
}

bool dtarnGtolHangsOn(int attachmentType) {
  return attachmentType == ZEM_GTOL_ON_DATUM || isOnAnnotation(attachmentType);
}

bool dtarnGtolFindPlace(const dtarnFile* job, const ZemModelitem* gtol,
                        const dtarnGtolAttachment& attachment, dtarnGtolPlace* place) {
  const int status = findPlace(job, gtol, attachment, place, 0);
  if (status == 0) return true;
  dpgWarning(1, "Failed to get additonal infro ZemGtolAttach for gtol %d (error %d)\n", gtol->id,
             status);
  return false;
}

void dtarnGtolAssociate(const dtarnFile* job, const ZemModelitem* gtol) {
  const dtarnGtolAttachment attachment(gtol);
  if (!dtarnGtolHangsOn(attachment.type)) return;
  const ZemModelitem carrier = carrierOf(attachment);
  if (carrier.id < 0 || !dtarnItemIsAnnotation(&carrier)) return;
  std::string ids[2];
  dtarnAnnotationGetIdString(gtol, &ids[0], nullptr);
  dtarnAnnotationGetIdString(&carrier, &ids[1], nullptr);
  const dvfAssembly* node = job->model->node;
  const dvfMarkup* child = dvfAssemblyFindAnnotationById(node, ids[0].c_str());
  dvfMarkup* parent = dvfAssemblyFindAnnotationById(node, ids[1].c_str());
  if (!child || !parent) return;
  dpgAttrListSetAnnotationRelationship(&parent->attributes, "Postional");
  dpgAttrListAddAnnotationChild(&parent->attributes, ids[0].c_str());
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
