// Converts the dimensions of a model. All of them are collected before the first one is converted,
// because the text of a dimension can show another one.
#include <vector>

#include "converter/annotations/dimension.h"
#include "converter/annotations/setup.h"
#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/inheritance.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"

namespace {

// There are ordinary dimensions, and reference dimensions, which are only shown for information.
// The recipe, the settings of the conversion, has a flag for each kind: `planar` for those in a
// plane, `floating` for those that face the viewer.
constexpr struct {
  int kind;  // of ZemSolidDimensionVisit
  int32_t error;
  uint32_t planar, floating;
} kClassesOfKinds[] = {{0, 56164, DTARN_PLANAR_DIMENSION, DTARN_FLOAT_DIMENSION},
                       {1, 56165, DTARN_PLANAR_REF_DIMENSION, DTARN_FLOAT_REF_DIMENSION}};

void collect(dtarnFile* job, const ZemModelitem& dimension) {
  const bool isReference = dimension.type == ZEM_ITEM_REF_DIMENSION;
  dtarnAnnotationRecord* record =
      dtarnFileGetAnnotationRecord(job, isReference ? ~dimension.id : dimension.id);
  record->item = dimension;
  record->found = true;
  ZemAnnotationPlane plane = {};
  record->hasPlane = ZemDimensionPlaneGet(&dimension, &plane) == 0 && plane.id >= 0;
  const auto& kind = kClassesOfKinds[isReference];
  const bool floats = !record->hasPlane || dtarnAnnotationPlaneFloats(plane);
  const bool isWanted = job->annotationFlags & (floats ? kind.floating : kind.planar);
  record->skip = !isWanted && record->datumLabelText.empty();
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Found dimension (id %d), type %d\n",
             dimension.id, dimension.type);
}

int dtarnDimensionCollectAction(const ZemModelitem* dimension, int, void* job) {
  return dtarnVisitAnswer([=] { collect(static_cast<dtarnFile*>(job), *dimension); });
}

// ---- Features

struct FeatureVisit {
  dtarnModel* model;
  dtarnAnnotationRecord::Feature feature;
};

int dtarnDimensionFeatureAction(const ZemModelitem* dimension, int, void* data) {
  return dtarnVisitAnswer([=] {
    const auto& [model, feature] = *static_cast<const FeatureVisit*>(data);
    auto& records = model->annotationRecords.byKey;
    const auto found = records.find(dimension->id);
    if (found != records.end()) found->second.features.push_back(feature);
  });
}

void visitFeature(dtarnFile* job, const ZemFeature* feature) {
  int type = 0, status = ZEM_FEAT_ACTIVE, isVisible = 1;
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgWarning(1, "ZemFeatureTypeGet failed\n");
    return;
  }
  if (ZemFeatureStatusGet(feature, &status) != 0) dpgWarning(1, "ZemFeatureStatusGet failed\n");
  if (status != ZEM_FEAT_ACTIVE) return;
  if (ZemFeatureVisibilityGet(feature, &isVisible) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet failed\n");
  }
  if (isVisible != 1) return;
  FeatureVisit visit = {job->model, {feature->id, type}};
  if (const dtarnInheritance* variant = job->model->variant) {
    visit.feature = {variant->feature.id, ZEM_FEAT_INHERITANCE};
  }
  const int found = ZemFeatureDimensionVisit(feature, dtarnDimensionFeatureAction, nullptr, &visit);
  dtarnVisitFailed(job->model, "ZemFeatureDimensionVisit", found, "features of dimensions");
}

int dtarnFeatureDimensionsVisitAction(const ZemFeature* feature, int, void* job) {
  return dtarnVisitAnswer([=] { visitFeature(static_cast<dtarnFile*>(job), feature); });
}

// Writes the scale of the default view to the log. It isn't used for anything else, because
// dimensions are in the model's units.
void monitorViewScale(const dtarnModel* model) {
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL)) return;
  double matrix[16], scale[3] = {1, 1, 1};
  if (ZemViewMatrixGet(model->model, model->defaultView, matrix) == 0) {
    dmdMatrixDecompose(nullptr, nullptr, scale, matrix);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "View scale is %g\n",
             (scale[0] + scale[1] + scale[2]) / 3);
}

}  // namespace

int dtarnModelConvertDimension(dtarnFile* job) {
  dtarnModel* model = job->model;
  const dtarnAnnotationRecords& records = model->annotationRecords;
  // Whether other annotations have added texts to dimensions. In this case dimensions are collected
  // even if the recipe doesn't ask for them.
  const bool hasLabels = records.newest != nullptr;
  for (const auto& kind : kClassesOfKinds) {
    if (!hasLabels && !(job->annotationFlags & (kind.planar | kind.floating))) continue;
    const int status =
        ZemSolidDimensionVisit(model->model, kind.kind, dtarnDimensionCollectAction, nullptr, job);
    if (dtarnVisitIsBroken(model, "dimensions", status)) {
      return dpgError(kind.error, 2, "ZemSolidDimensionVisit returned a general error\n");
    }
  }
  if (!records.newest) return 0;
  const int status =
      ZemSolidFeatVisit(model->model, dtarnFeatureDimensionsVisitAction, nullptr, job);
  if (dtarnVisitIsBroken(model, "features of dimensions", status)) {
    return dpgError(
        56163, 2, "ZemSolidFeatVisit returned a general error in dtarnFileGetDimensionFeatures\n");
  }
  monitorViewScale(model);
  job->file->context.bodyKind = DVF_BODY_DATUM;
  for (const dtarnAnnotationRecord* record = records.newest; record; record = record->next) {
    if (record->found && !record->skip) dtarnFileConvertDimension(job, *record);
  }
  return 0;
}
