/*
 * Visits the items of a feature through the host and adds a datum to the output for those that are
 * active and wanted. dtarnFileConvertDatums makes one visit for each kind of datum in the recipe,
 * and dtarnDatumVisitAction passes each item to the converter of its kind. Planes and curves go on
 * to the general converters of faces and curves, while points, axes and coordinate systems become
 * records here, are moved by the model's placement and get a label. The model's currentFeatureType
 * is set only during a visit, and the functions that decide on visibility read it.
 */
#include "converter/models/datums.h"

#include <algorithm>
#include <string>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/host_data.h"
#include "converter/client/visit_action.h"
#include "converter/entry/annotation.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/curve.h"
#include "converter/models/datum_label.h"
#include "converter/models/face.h"
#include "converter/models/feature.h"
#include "converter/models/finite.h"
#include "converter/models/item_id.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/transform.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// ---- What all datums have in common

struct Kind {
  const char* name;  // name of the datum in messages
  int layerType;     // type under which layers list such datums
  int featureType;   // type of a feature that consists of only such a datum
};
// The layer type isn't the type by which dtarnFileConvertDatums visits the items. A plane is
// visited as a surface but looked up as a datum, and axes and coordinate systems are looked up as
// curves.
constexpr Kind kPlane = {"Plane", ZEM_ITEM_DATUM, ZEM_FEAT_DATUM_PLANE};
constexpr Kind kAxis = {"Axis", ZEM_ITEM_CURVE, ZEM_FEAT_DATUM_AXIS};
constexpr Kind kCsys = {"Csys", ZEM_ITEM_CURVE, ZEM_FEAT_CSYS};
constexpr Kind kPoint = {"Point", ZEM_ITEM_POINT, ZEM_FEAT_DATUM_POINT};
constexpr Kind kCurve = {"Curve", ZEM_ITEM_CURVE, ZEM_FEAT_CURVE};

// If the host can't tell, the datum counts as active, so that a failed query causes a warning and
// not a missing datum.
bool isInactive(const Kind& kind, const ZemModelitem* item) {
  int inactive = 0;
  if (ZemGeomitemIsInactive(item, &inactive) != 0) {
    dpgWarning(1, "ZemGeomitemIsInactive failed in dtarnFileConvertFeatureDatum%s\n", kind.name);
    return false;
  }
  if (inactive == 1) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Inactive Datum %s %d %d\n", kind.name,
               item->id, item->type);
  }
  return inactive == 1;
}

// Returns whether the layers show the feature to which the datum belongs. Layers of groups and
// patterns that contain the feature count, too.
bool isFeatureShown(dtarnFile* job, const Kind& kind, const ZemModelitem* item) {
  const dtarnModel* model = job->model;
  ZemFeature feature = {};
  // A feature that is itself such a datum is judged together with its groups. If the host can't
  // name the feature, the check below by the running feature's id is used instead.
  if (model->currentFeatureType == kind.featureType && ZemGeomitemFeatureGet(item, &feature) == 0) {
    return dtarnFileFeatureGroupShown(job, &feature);
  }
  // Removes the layers of the previous item, which would otherwise stay in force for this datum.
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  if (model->layers.empty() || model->runningFeatureId < 0 ||
      job->file->context.bodyKind == DVF_BODY_SOLID) {
    return true;
  }
  return dtarnFileLayerAttrAddItem(job, nullptr, model->runningFeatureId, ZEM_ITEM_FEATURE);
}

// Puts a datum, such as a plane or an axis, on the layer "ksSUPPLEMENTAL ITEMS", which contains
// what isn't a part of the product itself. Viewers of the current formats hide this layer until the
// user asks for it.
void addToSupplementalItems(dtarnFile* job, const ZemModelitem* item) {
  if (!dtarnFileIsKStelOutput(job->file)) return;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
             "Adding Item: %d (%d) to supplemental items\n", item->id, item->type);
  dtarnFileAddLayer(job, "ksSUPPLEMENTAL ITEMS", DTARN_MARK_SUPPLEMENTAL_ITEMS);
}

// Returns whether a datum, such as a plane or an axis, is to be converted. Also puts what is
// converted next on the layers of this datum.
bool isWanted(dtarnFile* job, const Kind& kind, const ZemModelitem* item) {
  // This comes first because it may delete the value of the layer attribute, to which the next
  // steps add the layers of this datum.
  bool shown = isFeatureShown(job, kind, item);
  if (job->model->currentFeatureType != ZEM_FEAT_COSMETIC) addToSupplementalItems(job, item);
  // With "&=" the call is made even if the feature is hidden. A "&&" would skip it, and the datum
  // would lack its own layers when hidden items are converted, too.
  shown &= dtarnFileLayerAttrAddItem(job, item, item->id, kind.layerType);
  // Formats without layers contain planes, but no other datums.
  if (kind.featureType == ZEM_FEAT_DATUM_PLANE) {
    shown = dtarnFileTakesItem(job, shown, "Datum planes");
  }
  // With convInvisibleLayer, hidden datums are converted as well. Their layers have been set above
  // in either case.
  if (shown || job->convInvisibleLayer) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got Datum %s %d : not visible\n",
             kind.name, item->id);
  return false;
}

// Warns once in a job that some of its files lack datums such as this one.
void tellLoss(const dtarnFile* job) {
  // The flag in dtarnState is set only when a file really can't take datums, because the right
  // side of "||" isn't evaluated otherwise. The first loss sets it, and later calls return without
  // a warning.
  if (dvfFileTakesDatums(job->file) || std::exchange(dtarnState.lostDatumsAreTold, true)) return;
  dpgWarning(1,
             "Some files of the result can't store datum points, axes and coordinate systems, such "
             "as those of %s\n",
             job->model->fileName.c_str());
}

// Gives `record`, a datum in the output, its own id and the id of its feature. The datum's id
// consists of `letter` and `id`. Also selects the colour of datums for what is created next, and
// warns if some files can't store the datum.
template <class Record>
void identify(dtarnFile* job, Record* record, const char* letter, int32_t id) {
  // A template because the records of axes, coordinate systems and points are different types that
  // share only the member `attributes`. Each converter calls it before it adds the record to the
  // node.
  const dtarnModel* model = job->model;
  dpgAttrListSetId(&record->attributes, dtarnModelItemId(model, letter, id).c_str());
  if (model->featureIdString) dpgAttrListSetFId(&record->attributes, model->featureIdString);
  dtarnColorToAppearance(job, nullptr, DTARN_COLOUR_DATUM);
  tellLoss(job);
}

// ---- Each kind

void reportMissing(const dtarnFile* job, const Kind& kind, const char* function, int32_t id) {
  dpgWarning(1, "%s failed in dtarnFileConvertFeatureDatum%s: %d of %s is missing\n", function,
             kind.name, id, job->model->fileName.c_str());
}

void dtarnFileConvertFeatureDatumPlane(dtarnFile* job, const ZemModelitem* item) {
  dtarnModel* model = job->model;
  ZemSurface surface = nullptr;
  if (ZemSurfaceInit(item->owner, item->id, &surface) != 0) {
    reportMissing(job, kPlane, "ZemSurfaceInit", item->id);
    return;
  }
  // The label is fetched before the check whether the datum is wanted. This call can also hand a
  // tolerance text to a dimension, and the dimension needs that text even if the datum itself is
  // hidden. The other converters with labels keep the same order.
  const std::string label = dtarnFileGetDatumLabel(job, item);
  if (!isWanted(job, kPlane, item)) return;
  const int32_t featureType = model->currentFeatureType;
  // dtarnFileConvertFace has no parameter for the label, so the text is left in the model during
  // the call. It is cleared afterwards so that it doesn't stay there for a later face.
  model->datumLabel = label;
  model->currentFeatureType = ZEM_FEAT_DATUM_PLANE;
  dtarnFileConvertFace(job, surface, item->id);
  model->currentFeatureType = featureType;
  model->datumLabel.clear();
}

void dtarnFileConvertFeatureDatumAxis(dtarnFile* job, const ZemModelitem* item) {
  const dtarnModel* model = job->model;
  ZemAxis axis = nullptr;
  dtarnHostData<ZemGeomitemdata> data;
  if (ZemAxisInit(item->owner, item->id, &axis) != 0) {
    reportMissing(job, kAxis, "ZemAxisInit", item->id);
    return;
  }
  const std::string label = dtarnFileGetDatumLabel(job, item);
  if (!isWanted(job, kAxis, item)) return;
  // Success alone isn't enough here: the record and its curve are checked, too, because the next
  // call reads the curve's ends.
  if (ZemAxisDataGet(axis, &data.record) != 0 || !data.record || !data.record->curve) {
    reportMissing(job, kAxis, "ZemAxisDataGet", item->id);
    return;
  }
  double end1[3], end2[3];
  // An axis is expected to be a line. For any other curve there are no two ends from which to take
  // a direction, so the axis is left out with a warning.
  if (ZemLinedataGet(data.record->curve, end1, end2) != 0) {
    dpgWarning(1, "ZemAxisDataGet returned a non-line curve (%d)\n", data.record->curve->type);
    return;
  }
  if (!dtarnAreFinite(end1, end2)) {
    reportMissing(job, kAxis, "ZemAxisDataGet", item->id);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX,
             "Got Datum Axis %d : %d (%g %g %g) (%g %g %g) [%s]\n", item->id, data.record->type,
             end1[0], end1[1], end1[2], end2[0], end2[1], end2[2], dpgShown(dpgNullIfEmpty(label)));
  // The direction runs from the first end to the second and isn't normalized here. Ends at (0, 0,
  // 2) and (0, 0, 7) give (0, 0, 5).
  const double direction[3] = {end2[0] - end1[0], end2[1] - end1[1], end2[2] - end1[2]};
  dvfDatumAxis* record = dvfDatumAxisCreate(end1, direction, true);
  // Moves the record itself, so this must happen before its point is copied for the label.
  if (model->placed) {
    dglDatumAxisTransform(record->point, record->axis, &record->flags, model->placement, 0);
  }
  // From here on end1 is the position in the output. If the placement shifts by 100 along x, an
  // axis that starts at (5, 0, 0) gets its label at (105, 0, 0).
  std::copy(record->point, record->point + 3, end1);
  identify(job, record, "X", item->id);
  dvfAssemblyAddDatumAxis(job->file, model->node, record);
  dtarnFileAddDatumLabel(job, label, DVF_MARKUP_AXIS_LABEL, end1, "XL", item->id);
}

void dtarnFileConvertFeatureDatumCsys(dtarnFile* job, const ZemModelitem* item) {
  const dtarnModel* model = job->model;
  ZemCsys csys = nullptr;
  ZemCsysdata data = {};
  if (ZemCsysInit(item->owner, item->id, &csys) != 0) {
    reportMissing(job, kCsys, "ZemCsysInit", item->id);
    return;
  }
  const std::string label = dtarnFileGetDatumLabel(job, item);
  if (!isWanted(job, kCsys, item)) return;
  // One value that isn't finite in the origin or in any of the axes is enough to leave out the
  // whole coordinate system.
  if (ZemCsysDataGet(csys, &data) != 0 ||
      !dtarnAreFinite(data.origin, data.xAxis, data.yAxis, data.zAxis)) {
    reportMissing(job, kCsys, "ZemCsysDataGet", item->id);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX,
             "Got Datum Csys %d : %d (%g %g %g) (%g %g %g) [%s]\n", item->id, item->type,
             data.origin[0], data.origin[1], data.origin[2], data.zAxis[0], data.zAxis[1],
             data.zAxis[2], dpgShown(dpgNullIfEmpty(label)));
  dvfDatumCsys* record = dvfDatumCsysCreate(data.origin, data.xAxis, data.yAxis, data.zAxis, false);
  if (model->placed) {
    // The record keeps only the x and z axes, so only these two are transformed along with the
    // point.
    dglDatumCsysTransform(record->point, record->axisX, record->axisZ, &record->flags,
                          model->placement, 0);
  }
  // Reuses data.origin for the moved origin, where the label belongs. The message above has
  // already shown the host's values.
  std::copy(record->point, record->point + 3, data.origin);
  identify(job, record, "Y", item->id);
  dvfAssemblyAddDatumCsys(job->file, model->node, record);
  dtarnFileAddDatumLabel(job, label, DVF_MARKUP_CSYS_LABEL, data.origin, "YL", item->id);
}

void dtarnFileConvertFeatureDatumPoint(dtarnFile* job, const ZemModelitem* item) {
  const dtarnModel* model = job->model;
  ZemPoint point = nullptr;
  // Starts at zero, but is read only after the host has filled it and the values have proved to be
  // finite.
  double place[3] = {};
  if (ZemPointInit(item->owner, item->id, &point) != 0) {
    reportMissing(job, kPoint, "ZemPointInit", item->id);
    return;
  }
  const std::string label = dtarnFileGetDatumLabel(job, item);
  if (!isWanted(job, kPoint, item)) return;
  if (ZemPointCoordGet(point, place) != 0 || !dtarnIsFinite(place)) {
    reportMissing(job, kPoint, "ZemPointCoordGet", item->id);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX,
             "Got Datum Point %d : (%g %g %g) [%s]\n", item->id, place[0], place[1], place[2],
             dpgShown(dpgNullIfEmpty(label)));
  dvfPoint* record = dvfPointCreate(place);
  if (model->placed) dglPointTransform(record->point, &record->flags, model->placement, 0);
  std::copy(record->point, record->point + 3, place);
  identify(job, record, "O", item->id);
  dvfAssemblyAddPoint(job->file, model->node, record);
  dtarnFileAddDatumLabel(job, label, DVF_MARKUP_POINT_LABEL, place, "OL", item->id);
}

void dtarnFileConvertFeatureDatumCurve(dtarnFile* job, const ZemModelitem* item) {
  const dtarnModel* model = job->model;
  // The curve may already have been converted in another way. Its id is then in datumCurves, and a
  // second copy in the output is avoided.
  if (model->datumCurves.count(item->id)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CURVE, "Already converted Datum Curve %d\n",
               item->id);
    return;
  }
  ZemCurve curve = nullptr;
  if (ZemCurveInit(item->owner, item->id, &curve) != 0) {
    reportMissing(job, kCurve, "ZemCurveInit", item->id);
    return;
  }
  // Explode lines are rejected first, so that isWanted doesn't change the layers for a curve that
  // is dropped anyway. Unlike the other kinds, curves get no label here.
  if (model->currentFeatureType == ZEM_FEAT_EXPLODE_LINE || !isWanted(job, kCurve, item)) return;
  dtarnFileConvertCurve(job, curve, item->id);
}

// The kind and the converter are template parameters because the host calls a plain function with
// a single data pointer, and that pointer already carries the job. Each pair thus gives a callback
// of its own for the table in dtarnFileConvertDatums.
template <const Kind& kind, void (*convert)(dtarnFile*, const ZemModelitem*)>
int dtarnDatumVisitAction(const ZemModelitem* item, int, void* data) {
  return dtarnVisitAnswer([=] {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converting Datum %s %d\n", kind.name,
               item->id);
    if (!isInactive(kind, item)) convert(static_cast<dtarnFile*>(data), item);
  });
}

}  // namespace

bool dtarnFileConvertDatums(dtarnFile* job, const ZemFeature* feature, int featureType) {
  const struct {
    uint32_t output;
    int itemType;
    ZemItemAction action;
    int error;
    const char* name;
  } visits[] = {
      {DVF_OUTPUT_DATUM_PLANE, ZEM_ITEM_SURFACE,
       dtarnDatumVisitAction<kPlane, dtarnFileConvertFeatureDatumPlane>, 56230, "solid"},
      {DVF_OUTPUT_DATUM_POINT, ZEM_ITEM_POINT,
       dtarnDatumVisitAction<kPoint, dtarnFileConvertFeatureDatumPoint>, 56231, "point"},
      {DVF_OUTPUT_DATUM_AXIS, ZEM_ITEM_AXIS,
       dtarnDatumVisitAction<kAxis, dtarnFileConvertFeatureDatumAxis>, 56231, "axis"},
      {DVF_OUTPUT_DATUM_CSYS, ZEM_ITEM_CSYS,
       dtarnDatumVisitAction<kCsys, dtarnFileConvertFeatureDatumCsys>, 56231, "csys"},
      {DVF_OUTPUT_DATUM_CURVE, ZEM_ITEM_CURVE,
       dtarnDatumVisitAction<kCurve, dtarnFileConvertFeatureDatumCurve>, 56232, "curve"},
  };
  for (const auto& visit : visits) {
    // The recipe's flags decide for each kind separately, so a kind that isn't asked for costs no
    // visit.
    if (!(job->file->outputFlags & visit.output)) continue;
    // Only the surface of a datum plane is a datum. A feature of another type may also have
    // surfaces, but these belong to its geometry.
    if (visit.itemType == ZEM_ITEM_SURFACE && featureType != ZEM_FEAT_DATUM_PLANE) continue;
    // Has to be set again for each visit, because it is reset to 0 after the previous one.
    job->model->currentFeatureType = featureType;
    const int status =
        visit.itemType == ZEM_ITEM_CURVE
            ? ZemFeatureGeomitemWithOptionsVisit(feature, visit.itemType, 1, visit.action, nullptr,
                                                 job)
            : ZemFeatureGeomitemVisit(feature, visit.itemType, visit.action, nullptr, job);
    // Reset before the status is checked, so that the type doesn't stay set when the function
    // returns with an error.
    job->model->currentFeatureType = 0;
    // The first broken visit ends the conversion, and the kinds further down in the table are not
    // visited. Points, axes and coordinate systems share one error number, so the name in the
    // message tells them apart.
    if (dtarnVisitIsBroken(job->model, "datums", status)) {
      dpgError(visit.error, 2, "ZemFeatureGeomitemVisit %s returned a general error\n", visit.name);
      return false;
    }
  }
  return true;
}
