/*
 * Works out the text shown at a datum and creates the annotation that shows it. The name comes
 * from the datum or its feature, and findGtol supplies a tolerance text that was stored in the
 * model earlier. If a dimension has a record for the datum, the tolerance text goes into that
 * record and the datum gets no label. An empty text stands for no label, and
 * dtarnFileAddDatumLabel then does nothing.
 */
#include "converter/models/datum_label.h"

#include <algorithm>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/item_id.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

constexpr uint32_t kDimensions = DTARN_PLANAR_REF_DIMENSION | DTARN_PLANAR_DIMENSION |
                                 DTARN_FLOAT_REF_DIMENSION | DTARN_FLOAT_DIMENSION;

// Returns the name of a datum, such as a plane or an axis, as an annotation text, where "%%" is a
// percent sign. If the datum's id is that of its feature, this is the name of the feature.
std::string nameOf(const dtarnModel* model, const ZemModelitem* datum) {
  char16_t wide[ZEM_NAME_SIZE] = {};
  // The host is asked for a name only if the datum has an id of its own. If the host has none, the
  // feature's name is used as well.
  const bool hasOwn = datum->id != model->runningFeatureId && ZemModelitemNameGet(datum, wide) == 0;
  std::string name;
  for (const char c : hasOwn ? dtarnNarrow(wide) : model->featureName) {
    // "50%" becomes "50%%".
    name += c == '%' ? "%%" : std::string(1, c);
  }
  return name;
}

// Returns the first unused tolerance text of the datum or of the running feature, or null. An
// entry stored under the feature's id goes to the first datum that asks, because the caller then
// sets isUsed. The pointer is valid only until the list changes.
dtarnDatumGtols::Entry* findGtol(dtarnModel* model, int32_t datumId) {
  for (dtarnDatumGtols::Entry& entry : model->record<dtarnDatumGtols>().list) {
    if (!entry.isUsed && (entry.datumId == datumId || entry.datumId == model->runningFeatureId)) {
      return &entry;
    }
  }
  return nullptr;
}

}  // namespace

std::string dtarnFileGetDatumLabel(dtarnFile* job, const ZemModelitem* item) {
  dtarnModel* model = job->model;
  ZemModelitem datum = *item;
  if (datum.type == ZEM_ITEM_SURFACE) datum.type = ZEM_ITEM_DATUM;

  int isReference = 0, hasDimension = 0;
  ZemModelitem dimension = {}, tag = {};
  dtarnAnnotationRecord* record = nullptr;
  if (ZemGeomitemIsGtolref(&datum, &isReference, &hasDimension, &dimension) != 0) {
    isReference = 0;
  } else if (hasDimension && (job->annotationFlags & kDimensions)) {
    record = dtarnFileGetAnnotationRecord(job, dimension.id);
  }
  if (ZemGeomitemSetdatumtagGet(&datum, &tag) == 0) {
    if (!record || model->record<dtarnDatumGtols>().list.empty()) return "";
    isReference = 0;
  }

  const std::string name = nameOf(model, &datum);
  // A datum named A gives "%f%[-A-%]" if isReference is 1, otherwise "%fA".
  const std::string text = isReference == 1 && !name.empty() ? "%f%[-" + name + "-%]" : "%f" + name;
  std::string label = name.empty() ? "" : text;
  if (dtarnDatumGtols::Entry* gtol = findGtol(model, datum.id)) {
    gtol->isUsed = true;
    if (record) {
      std::string& shown = record->datumLabelText;
      // Only the first text in a record gets the prefix "%f". Later ones follow on lines of their
      // own.
      shown = shown.empty() ? "%f" + gtol->text : shown + "\n" + gtol->text;
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
                 "Adding gtol [%s] attached to datum [%d] to Dim [id: %d]\n", shown.c_str(),
                 datum.id, dimension.id);
      return "";
    }
    label = "%f" + gtol->text + (name.empty() ? "" : "\n" + name);
  }
  if (!label.empty()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Datum label [%s]\n", label.c_str());
  }
  return label;
}

void dtarnFileAddDatumLabel(dtarnFile* job, const std::string& text, uint32_t markupType,
                            const double point[3], const char* letters, int32_t id) {
  if (text.empty()) return;
  const dtarnModel* model = job->model;
  dvfMarkup* label = dvfAnnotationCreate();
  std::copy(point, point + 3, label->point);
  label->kind &= ~DVF_MARKUP_TYPE;
  label->kind |= markupType | DVF_MARKUP_HAS_POINT;
  // The position of a label is the middle of its left side. This isn't set for the labels of
  // planes, for which the output format has a default.
  if (markupType != DVF_MARKUP_PLANE_LABEL) {
    constexpr uint32_t kMiddleOfLeftSide = 2;
    label->kind &= ~DVF_MARKUP_ANCHOR;
    label->kind |= kMiddleOfLeftSide << DVF_MARKUP_ANCHOR_SHIFT;
  }
  dvfAnnotationSetName(label, text.c_str());
  // "XL" gives "X", the letter under which datums.cpp has given the datum its id.
  const std::string datumLetter(letters, 1);
  dpgAttrListSetPId(&label->attributes, dtarnModelItemId(model, datumLetter.c_str(), id).c_str());
  dpgAttrListSetId(&label->attributes, dtarnModelItemId(model, letters, id).c_str());
  dvfAssemblyAddAnnotation(job->file, model->node, label);
}
