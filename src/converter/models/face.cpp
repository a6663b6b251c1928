#include "converter/models/face.h"

#include "converter/client/host.h"
#include "converter/client/host_data.h"
#include "converter/client/visit_action.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/board.h"
#include "converter/models/contours.h"
#include "converter/models/feature.h"
#include "converter/models/passes.h"
#include "converter/models/surface.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/shapes/body.h"

namespace {

// Returns whether the feature that owns the current quilt (a set of faces without a solid) is
// shown. Also asks the host for the feature's own status, because the lists of items on hidden
// layers don't contain everything that is hidden.
bool isQuiltFeatureShown(dtarnFile* job) {
  const ZemModelitem* feature = job->model->quiltFeature;
  if (!dtarnFileLayerAttrAddItem(job, feature, feature->id, ZEM_ITEM_FEATURE)) return false;
  ZemLayerItem item = {};
  int status = 1;
  if (ZemLayerItemInit(ZEM_ITEM_FEATURE, feature->id, feature->owner, &item) != 0 ||
      ZemLayeritemStatusGet(&item, nullptr, &status) != 0 || status != 0) {
    return true;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "%d (%d) is hidden at layer level.\n",
             feature->id, feature->type);
  dtarnFileAddLayer(job, "Hidden Items", DTARN_MARK_HIDDEN_ITEMS);
  return false;
}

// Returns whether the layers of the current face show it. Also puts what is converted next on these
// layers. A face of a solid has the layers of the whole solid. A face of a quilt (a set of faces
// without a solid) has those of the quilt and of its feature.
bool isShown(dtarnFile* job) {
  const dtarnModel* model = job->model;
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  if (job->file->context.bodyKind == DVF_BODY_SOLID) {
    return dtarnFileLayerAttrAddItem(job, nullptr, -1, ZEM_ITEM_SOLID_GEOMETRY);
  }
  bool shown = true;
  if (!model->layers.empty() && model->runningFeatureId >= 0) {
    shown = dtarnFileLayerAttrAddItem(job, nullptr, model->runningFeatureId, ZEM_ITEM_FEATURE);
  }
  const ZemModelitem* quilt = model->quiltItem;
  if (quilt) shown &= dtarnFileLayerAttrAddItem(job, quilt, quilt->id, ZEM_ITEM_QUILT);
  if (model->quiltFeature) shown &= isQuiltFeatureShown(job);
  return shown;
}

bool convertSurface(dtarnFile* job, ZemSurface surface) {
  ZemModelitem item = {};
  if (ZemSurfaceToGeomitem(job->model->model, surface, &item) != 0) {
    dpgError(DTARN_ERROR_GEOMETRY, 1, "A face of %s can't be identified and is missing\n",
             job->model->fileName.c_str());
    return true;
  }
  int inactive = 0;
  if (ZemGeomitemIsInactive(&item, &inactive) != 0) {
    dpgWarning(1, "ZemGeomitemIsInactive failed in dtarnFileConvertQuiltSurface\n");
  } else if (inactive == 1) {
    return true;
  }
  ZemFeature feature = {};
  const bool hasFeature = ZemGeomitemFeatureGet(&item, &feature) == 0;
  dtarnFileSetLayerAttribute(job, hasFeature ? &feature : nullptr, false);

  if (!dtarnFileTakesItem(job, isShown(job))) return true;
  return dtarnFileConvertFace(job, surface, item.id) == 0;
}

// ---- The exact form

// Creates the exact face: its surface and its boundaries. Returns null if one of them can't be
// converted.
dglFace* createExactFace(dtarnFile* job, ZemSurface surface, int32_t faceId,
                         const ZemGeomitemdata* data) {
  const dtarnModel* model = job->model;
  dtarnMapping mapping;
  dglSurface* exact = dtarnConvertSurface(job, surface, data->surface, &mapping);
  if (!exact) return nullptr;
  dglFace* face = dglFaceCreate();
  dglFaceSetSurface(face, exact);
  if (model->featureIdString) dpgAttrListSetFId(&face->attributes, model->featureIdString);
  if (model->ecadBoard) dtarnFileAddBoardAttributes(job, surface, faceId);
  if (dtarnFileConvertFaceContours(job, surface, data, face, mapping)) return face;
  dglFaceDelete(face);
  return nullptr;
}

// Returns whether the face has a boundary of which the host didn't say if it is an outer or an
// inner one.
bool hasOddLoop(const dglFace* face) {
  const dglLoop* loop = face->loops;
  while (loop && loop->type != DGL_LOOP_UNKNOWN) loop = loop->next;
  return loop;
}

struct Wanted {
  bool exact;
  bool edges;
};

Wanted wantedOf(const dtarnFile* job) {
  const uint32_t outputs = job->file->outputFlags;
  if (job->model->currentFeatureType == ZEM_FEAT_DATUM_PLANE) return {true, false};
  return {(outputs & DVF_OUTPUT_ANALYTICAL) ||
              ((outputs & DVF_OUTPUT_TESSELLATION) && job->useTarnTess == 0),
          (outputs & DVF_OUTPUT_WIREFRAME) != 0};
}

// Returns the face with its exact surface, or null if the recipe doesn't ask for exact faces or the
// conversion fails. Also adds the face's edges as lines if the recipe asks for them.
dglFace* convertExactForm(dtarnFile* job, ZemSurface surface, int32_t faceId) {
  const Wanted wanted = wantedOf(job);
  if (!wanted.exact && !wanted.edges) return nullptr;
  dtarnHostData<ZemGeomitemdata> data;
  const int status = ZemSurfaceDataGet(surface, &data.record);
  const bool hasData = status == 0 && data.record && data.record->type == ZEM_ITEM_SURFACE;
  dglFace* face = nullptr;
  if (!hasData) {
    dpgWarning(1, "Call to ZemSurfaceDataGet failed for face %d (err %d)\n", faceId, status);
  } else if (wanted.exact) {
    face = createExactFace(job, surface, faceId, data.record);
  }
  if (hasData && !face && wanted.edges) {
    dtarnFileConvertFaceContours(job, surface, data.record, nullptr, {});
  }
  if (wanted.exact && !face) {
    const bool hasTriangles = (job->file->outputFlags & DVF_OUTPUT_TESSELLATION) &&
                              job->model->currentFeatureType != ZEM_FEAT_DATUM_PLANE;
    dpgError(hasTriangles ? DTARN_ERROR_SURFACE : DTARN_ERROR_GEOMETRY, 1,
             "Face %d of %s has no exact form%s\n", faceId, job->model->fileName.c_str(),
             hasTriangles ? ", only triangles" : " and is missing");
  }
  return face;
}

}  // namespace

int dtarnModelConvertFaces(dtarnFile* job) {
  if (!(job->file->outputFlags & DVF_OUTPUT_SOLID)) return 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converting solid faces\n");
  job->file->context.bodyKind = DVF_BODY_SOLID;
  const int status =
      ZemSolidSurfaceVisit(job->model->model, dtarnFileConvertQuiltSurface, nullptr, job);
  if (status == ZEM_TK_GENERAL_ERROR) {
    if (dpgErrors.jobFailed) return -1;  // the reason has been reported
    return dpgError(56233, 2, "ZemSolidSurfaceVisit returned a general error\n");
  }
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND && dtarnModelIsPart(job->model)) {
    dpgError(DTARN_ERROR_GEOMETRY, 1, "The faces of %s are missing (err = %d)\n",
             job->model->fileName.c_str(), status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converted solid faces\n");
  return 0;
}

int dtarnFileConvertQuiltSurface(ZemSurface surface, int, void* data) {
  return dtarnVisitAnswer([=] { return convertSurface(static_cast<dtarnFile*>(data), surface); });
}

int dtarnFileConvertFace(dtarnFile* job, ZemSurface surface, int32_t faceId) {
  const dtarnModel* model = job->model;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE,
             "dtarnFileConvertFace feature id %d face id %d\n", model->runningFeatureId, faceId);

  dtarnItemAppearancePtr appearance;
  if (model->currentFeatureType != ZEM_FEAT_DATUM_PLANE) appearance = dtarnFaceLook(job, faceId);
  dglFace* face = convertExactForm(job, surface, faceId);
  const bool isOdd = face && hasOddLoop(face);
  const int result = dtarnFileTessellateFace(job, faceId, surface, face, appearance);
  if (isOdd) dglFaceDump(face, job->file->limits, 4);
  return result;
}
