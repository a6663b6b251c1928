// Converts the features of a model: the feature tree, datums, cosmetic curves and welds that have
// solids.
#include <algorithm>
#include <cstdio>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/units.h"
#include "converter/models/curve.h"
#include "converter/models/datums.h"
#include "converter/models/face.h"
#include "converter/models/feature.h"
#include "converter/models/feature_tree.h"
#include "converter/models/inheritance.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"

namespace {

constexpr int kSolidWeld = 2;  // a weld that has a model of its own

// ---- Which features count

bool isActive(const ZemFeature* feature) {
  int status = ZEM_FEAT_ACTIVE;
  if (ZemFeatureStatusGet(feature, &status) != 0) {
    dpgWarning(1, "ZemFeatureStatusGet failed\n");
    return true;
  }
  if (status == ZEM_FEAT_ACTIVE) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got Feature %d - Not Active\n",
             feature->id);
  return false;
}

// Returns whether a feature is visible. The host reports a feature as invisible if its geometry was
// copied by a shrinkwrap (a simplified copy of a model), but it counts as visible here.
bool isVisible(const ZemFeature* feature) {
  int visible = 1, isCopied = 0;
  if (ZemFeatureVisibilityGet(feature, &visible) != 0 ||
      ZemFeatureIsShrinkwrapRefCopyGeom(feature, &isCopied) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet or ZemFeatureIsShrinkwrapRefCopyGeom failed\n");
    return true;
  }
  if (visible == 1 || isCopied) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got Feature %d - Not Visible\n",
             feature->id);
  return false;
}

// ---- Cosmetic features

// Converts a curve of a cosmetic feature, such as a sketch or a groove. The curve becomes part of
// the solid, in the colour of cosmetic features.
void convertCosmeticCurve(dtarnFile* job, ZemCurve curve) {
  const dtarnModel* model = job->model;
  ZemModelitem item = {};
  int type = ZEM_CURVE_NONE;
  if (ZemCurveToGeomitem(model->model, curve, &item) != 0 || ZemCurveTypeGet(curve, &type) != 0) {
    dpgWarning(1, "ZemCurveTypeGet failed on curve %d\n", item.id);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CURVE,
             "dtarnFileConvertCosmeticFeature converting curve: %d type %d\n", item.id, type);
  if (type == ZEM_CURVE_NONE) return;
  dglCurve* exact = dtarnFileConvertCurveForm(job, curve, item.id, type);
  if (!exact) {
    dpgWarning(1, "Failed to convert curve %d of a cosmetic feature of %s\n", item.id,
               model->fileName.c_str());
    return;
  }
  dtarnColorToAppearance(job, nullptr, DTARN_COLOUR_COSMETIC);
  dtarnFileAddCurve(job, exact, item.id);
}

void convertCosmeticCurves(dtarnFile* job, const ZemFeature* feature) {
  const uint8_t bodyKind = job->file->context.bodyKind;
  job->file->context.bodyKind = DVF_BODY_SOLID;
  dtarnHostArray<ZemCurve> curves;
  const int status = ZemCosmeticFeatureCurvesCollect(feature, &curves.data);
  if (status != 0 || !curves.measure()) {
    dpgWarning(1, "Failed while collecting curves from cosmetic feature (%d,%d)", feature->id,
               status);
  }
  for (int i = 0; i < curves.count; i++) convertCosmeticCurve(job, curves.data[i]);
  job->file->context.bodyKind = bodyKind;
}

void convertCosmetic(dtarnFile* job, const ZemFeature* feature) {
  int kind = 0;
  ZemCosmeticfeatTypeGet(feature, &kind);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Processing Cosmetic data: %s",
             kind ? "SKETCH" : "GROOVE");
  job->model->currentFeatureType = ZEM_FEAT_COSMETIC;
  const bool shown = dtarnFileFeatureGroupShown(job, feature) &&
                     dtarnFileLayerAttrAddItem(job, feature, feature->id, ZEM_ITEM_FEATURE);
  if (shown || job->convInvisibleLayer) convertCosmeticCurves(job, feature);
  job->model->currentFeatureType = 0;
}

// ---- Welds

bool isWeld(int type) { return type >= ZEM_FEAT_FILLET_WELD && type <= ZEM_FEAT_SPOT_WELD; }

// Returns the model of a weld that has a solid of its own, and null for other welds. If the host
// fails, reports an error and returns null.
ZemMdl solidOf(const ZemFeature* weld) {
  int kind = 0, isSolid = 0;
  ZemMdl model = nullptr;
  if (const int status = ZemWeldGeomTypeGet(weld, &kind)) {
    dpgError(56238, 1, "ZemWeldGeomTypeGet failed (%d)\n", status);
  } else if (kind != kSolidWeld) {
    return nullptr;
  } else if (const int status = ZemAsmcompMdlGet(weld, &model)) {
    dpgError(56237, 1, "ZemAsmcompMdlGet failed (%d)\n", status);
  } else if (!model) {
    return nullptr;
  } else if (const int status = ZemMdlIsSolidWeld(model, &isSolid)) {
    dpgError(56236, 1, "ZemMdlIsSolidWeld failed (%d)\n", status);
  }
  return isSolid ? model : nullptr;
}

// Converts the faces of a weld's solid into faces of the current model. Does nothing for a weld
// without a solid. Returns false after it has reported that the host has failed.
bool convertWeld(dtarnFile* job, const ZemFeature* weld) {
  const ZemMdl solid = solidOf(weld);
  if (!solid) return true;
  dtarnModel* model = job->model;
  const ZemMdl welded = model->model;
  const dtarnUnitScope unit(job, solid);
  model->model = solid;
  double origin[3];  // where an inherited model lies, in its own unit
  std::copy(model->placement + 12, model->placement + 15, origin);
  for (int i = 0; i < 3; i++) model->placement[12 + i] /= unit.relative();
  // The solid has ids of its own, so that of the weld stands before them, as in "F90_A11". For the
  // same reason, colours that assemblies give to single faces of the welded model aren't for it.
  const int32_t prefix = model->itemIdPos;
  model->itemIdPos +=
      snprintf(model->itemIdBuffer + prefix,
               sizeof model->itemIdBuffer - static_cast<size_t>(prefix), "F%d_", weld->id);
  const std::vector<dtarnPaint> paints = model->looks.paints;
  std::erase_if(model->looks.paints, [](const dtarnPaint& paint) { return paint.faceId != -1; });
  job->file->context.bodyKind = DVF_BODY_SOLID;
  const int status = ZemSolidSurfaceVisit(solid, dtarnFileConvertQuiltSurface, nullptr, job);
  job->file->context.bodyKind = DVF_BODY_DATUM;
  model->looks.paints = paints;
  model->itemIdPos = prefix;
  std::copy(origin, origin + 3, model->placement + 12);
  model->model = welded;
  if (!dtarnVisitIsBroken(model, "faces of welds", status)) return true;
  dpgError(56235, 1, "ZemSolidSurfaceVisit returned a general error\n");
  return false;
}

// ---- All of a feature

bool convertFeature(dtarnFile* job, const ZemFeature* feature) {
  if (!isActive(feature) || !isVisible(feature)) return true;
  int type = 0;
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgWarning(1, "ZemFeatureTypeGet failed in dtarnFileConvertFeature\n");
    return true;
  }
  dtarnFileSetLayerAttribute(job, feature, true);
  if (job->model->featureIdString) {
    dtarnFileAddFeature(job, feature, type);
  } else {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got Feature %d, type %d\n",
               feature->id, type);
  }
  if (type == ZEM_FEAT_INHERITANCE) dtarnFileRememberInheritance(job, feature);
  if (type == ZEM_FEAT_COSMETIC && (job->file->outputFlags & DVF_OUTPUT_COSMETIC_GEOM)) {
    convertCosmetic(job, feature);
  }
  if (!dtarnFileConvertDatums(job, feature, type)) return false;
  return !isWeld(type) || convertWeld(job, feature);
}

// Converts the feature if it is a weld. Of other features, only those that insert a model count,
// since that may have welds too.
int dtarnFileConvertWeldAlone(const ZemFeature* feature, int, void* data) {
  return dtarnVisitAnswer([=] {
    auto* job = static_cast<dtarnFile*>(data);
    int type = 0;
    if (ZemFeatureTypeGet(feature, &type) != 0) return true;
    if (!isWeld(type) && type != ZEM_FEAT_INHERITANCE) return true;
    if (!isActive(feature) || !isVisible(feature)) return true;
    if (type == ZEM_FEAT_INHERITANCE) {
      dtarnFileRememberInheritance(job, feature);
      return true;
    }
    dtarnFileSetLayerAttribute(job, feature, true);
    return convertWeld(job, feature);
  });
}

int dtarnFileConvertFeature(const ZemFeature* feature, int, void* data) {
  return dtarnVisitAnswer([=] { return convertFeature(static_cast<dtarnFile*>(data), feature); });
}

}  // namespace

int dtarnModelConvertFeature(dtarnFile* job) {
  constexpr uint32_t kOutputs = DVF_OUTPUT_DATUM_PLANE | DVF_OUTPUT_DATUM_CURVE |
                                DVF_OUTPUT_DATUM_POINT | DVF_OUTPUT_DATUM_AXIS |
                                DVF_OUTPUT_DATUM_CSYS | DVF_OUTPUT_COSMETIC_GEOM;
  const bool hasMore = (job->file->outputFlags & kOutputs) || dtarnFileListsFeatures(job);
  if (!hasMore && !(job->file->outputFlags & DVF_OUTPUT_SOLID)) return 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converting datums of %s model\n",
             job->model->variant ? "an inherited" : "base");
  job->file->context.bodyKind = DVF_BODY_DATUM;
  const int status = ZemSolidFeatVisit(
      job->model->model, hasMore ? dtarnFileConvertFeature : dtarnFileConvertWeldAlone, nullptr,
      job);
  if (dtarnVisitIsBroken(job->model, "features", status)) {
    return dpgError(56236, 2, "ZemSolidFeatVisit returned a general error\n");
  }
  return 0;
}
