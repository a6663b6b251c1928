#include "converter/models/face.h"

#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/host.h"
#include "converter/entry/host_array.h"
#include "converter/entry/monitor.h"
#include "converter/models/feature.h"
#include "converter/models/passes.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "geometry/dgl/settings.h"
#include "structure/dvf/body.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/shape_add.h"
#include "structure/dvf/tolerance.h"

namespace {

// Radians, when only the chord height is limited: even the smallest hole keeps 13 sides.
constexpr double kDefaultAngle = 0.5;

struct Mesh {
  dtarnHostArray<ZemPoint3d> vertices;
  dtarnHostArray<ZemPoint3d> normals;
  dtarnHostArray<ZemTriangle> triangles;
};

// False when the host fails. A face without area may come without any array.
template <class T>
bool getArray(int (*get)(ZemTessellation, T**), ZemTessellation tessellation,
              dtarnHostArray<T>* array) {
  return get(tessellation, &array->data) == 0 && array->measure();
}

// How finely to tessellate: the largest distance between face and triangles in units of the model,
// 0 for any, and the largest angle at an edge.
void getLimits(const dvfFile* file, double* chordHeight, double* angle) {
  const bool limited =
      (file->toleranceFlags & DVF_TOLERANCE_CHORD_HEIGHT) && dglLimits.maxChordHeight < kNoLimit;
  *chordHeight = limited ? dvfFileGetChordHeight(file) : 0;
  *angle = dglLimits.maxEdgeAngle;
  if (*angle == 0 && *chordHeight > 0) *angle = kDefaultAngle;
}

bool tessellate(const dvfFile* file, int32_t faceId, ZemSurface surface, Mesh* mesh) {
  ZemTessellationInput input = nullptr;
  int status = ZemSurfacetessellationinputAlloc(&input);
  if (status != 0) {
    dpgWarning(1, "Failed to Allocate input data for Tessellation for surface id %d: [err=%d]\n",
               faceId, status);
    return false;
  }
  double chordHeight, angle;
  getLimits(file, &chordHeight, &angle);
  ZemSurfacetessellationinputAnglecontrolSet(input, angle);
  ZemSurfacetessellationinputChordheightSet(input, chordHeight);
  ZemSurfacetessellationinputStepsizeSet(input, -1.0);
  ZemTessellation tessellation = nullptr;
  status = ZemSurfaceTessellationGet(surface, input, &tessellation);
  ZemSurfacetessellationinputFree(input);
  if (status != 0) {
    dpgWarning(1, "Failed to compute tesselation for %d: [err=%d]\n", faceId, status);
    return false;
  }
  const bool complete = getArray(ZemTessellationVerticesGet, tessellation, &mesh->vertices) &&
                        getArray(ZemTessellationNormalsGet, tessellation, &mesh->normals) &&
                        getArray(ZemTessellationFacetsGet, tessellation, &mesh->triangles);
  ZemTessellationFree(tessellation);
  return complete && mesh->normals.count >= mesh->vertices.count;
}

const char* modelName(const dtarnFile* job) { return job->model->fileName.c_str(); }

int convertSurface(dtarnFile* job, ZemSurface surface) {
  ZemModelitem item = {};
  if (ZemSurfaceToGeomitem(job->model->model, surface, &item) != 0) {
    dpgError(DTARN_ERROR_GEOMETRY, 1, "A face of %s can't be identified and is missing\n",
             modelName(job));
    return 0;
  }
  int inactive = 0;
  if (ZemGeomitemIsInactive(&item, &inactive) != 0) {
    dpgWarning(1, "ZemGeomitemIsInactive failed in dtarnFileConvertQuiltSurface\n");
  } else if (inactive == 1) {
    return 0;
  }
  ZemFeature feature = {};
  const bool hasFeature = ZemGeomitemFeatureGet(&item, &feature) == 0;
  dtarnFileSetLayerAttribute(job, hasFeature ? &feature : nullptr, false);

  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  const bool shown = dtarnFileLayerAttrAddItem(job, nullptr, -1, ZEM_ITEM_SOLID_GEOMETRY);
  if (!shown && !job->convInvisibleLayer) return 0;
  return dtarnFileConvertFace(job, surface, item.id) == 0 ? 0 : -1;
}

}  // namespace

int dtarnModelConvertFaces(dtarnFile* job) {
  if (!(job->file->outputFlags & DVF_OUTPUT_SOLID)) return 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converting solid faces\n");
  job->file->context.bodyKind = DVF_BODY_SOLID;
  if (ZemSolidSurfaceVisit(job->model->model, dtarnFileConvertQuiltSurface, nullptr, job) ==
      ZEM_TK_GENERAL_ERROR) {
    if (dpgErrors.jobFailed) return -1;  // with a better reason
    return dpgError(56233, 2, "ZemSolidSurfaceVisit returned a general error\n");
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converted solid faces\n");
  return 0;
}

int dtarnFileConvertQuiltSurface(ZemSurface surface, int, void* data) {
  return dpgGuard(-1, [=] { return convertSurface(static_cast<dtarnFile*>(data), surface); });
}

int dtarnFileConvertFace(dtarnFile* job, ZemSurface surface, int32_t faceId) {
  const dtarnModel* model = job->model;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE,
             "dtarnFileConvertFace feature id %d face id %d\n", model->runningFeatureId, faceId);

  // Only geometry that isn't shared can take the colour of its component.
  dtarnItemAppearancePtr appearance;
  if (model->mode == DTARN_MODE_FULL || model->mode == DTARN_MODE_INLINE) {
    appearance = model->componentAppearance;
  }
  ZemModelitem item = {};
  if (!appearance && ZemModelitemInit(model->model, faceId, ZEM_ITEM_SURFACE, &item) == 0) {
    appearance = dtarnItemAppearanceGet(job, ZEM_ITEM_PART, faceId, &item);
  }
  if (!appearance) appearance = model->appearance;
  return dtarnFileTessellateFace(job, faceId, surface, nullptr, appearance);
}

int dtarnFileTessellateFace(dtarnFile* job, int32_t faceId, ZemSurface surface, dglFace* face,
                            const dtarnItemAppearancePtr& appearance) {
  dvconProgressUpdate();
  dvfFile* file = job->file;
  if (!(file->outputFlags & DVF_OUTPUT_TESSELLATION)) return 0;

  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Tessellating Surface id: %d\n", faceId);
  Mesh mesh;
  if (!tessellate(file, faceId, surface, &mesh)) {
    dpgError(56225, 1, "Failed to generate an analytical or tessellated form for face %d of %s\n",
             faceId, modelName(job));
    return 0;
  }
  if (mesh.vertices.count == 0 || mesh.triangles.count == 0) return 0;

  file->context.appearance = dtarnFileAddAppearance(job, appearance.get());
  if (!face) face = dvfAssemblyAddFaceWithLoops(file, job->model->node, nullptr, nullptr);
  const int32_t leftOut = dtarnFileAddTriangleSet(
      job, face, mesh.vertices.count, mesh.vertices.data, mesh.normals.data, nullptr,
      mesh.triangles.count, mesh.triangles.data, DTARN_WINDING_REVERSE);
  if (leftOut > 0) {
    dpgError(DTARN_ERROR_GEOMETRY, 1,
             "Face %d of %s has %d triangles with corners that don't exist\n", faceId,
             modelName(job), leftOut);
  }
  return 0;
}
