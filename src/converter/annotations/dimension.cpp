/*
 * Turns one dimension of the host's model into an annotation of the output file. The value,
 * location and text are read first, so a dimension that lacks one of them is dropped before any
 * markup exists. Then a markup is created, either in an annotation plane or floating, and gets its
 * references, features and drawing. The converter owns the markup until the model's node takes it
 * over, and any earlier return deletes it. Layer and feature values are kept in the job's file
 * rather than in the markup, so they are cleared for each dimension that gets this far.
 */
#include "converter/annotations/dimension.h"

#include <algorithm>
#include <string>
#include <utility>

#include "converter/annotations/dimension_drawing.h"
#include "converter/annotations/host_drawing.h"
#include "converter/annotations/item.h"
#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/feature.h"
#include "converter/models/feature_type.h"
#include "converter/models/item_id.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/value.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// Converts a single dimension and is then discarded. It keeps a reference to the record and a
// pointer to the item inside it, so the record must outlive it.
class DimensionConverter {
 public:
  DimensionConverter(dtarnFile* job, const dtarnAnnotationRecord& record)
      : job_(job),
        model_(job->model),
        record_(record),
        item_(&record.item),
        isReference_(record.item.type == ZEM_ITEM_REF_DIMENSION) {}
  // A copy would delete the same markup a second time.
  DimensionConverter(const DimensionConverter&) = delete;
  DimensionConverter& operator=(const DimensionConverter&) = delete;
  ~DimensionConverter() {
    if (markup_) dvfMarkupDelete(markup_);
  }

  void convert() {
    // Comes before the check below, so that skipped dimensions also advance the progress.
    dvconProgressUpdate();
    if (!dtarnAnnotationIsDue(job_, item_, "Dimension")) return;
    usesSection_ = dtarnAnnotationUsesSection(item_, "dtarnFileConvertDimension");
    // The value must be read before the text, because dtarnDimensionGetLines formats it.
    if (!readValue() || !dtarnDimensionGetLocation(job_, item_, &dimension_.location)) return;
    notation_ = dtarnDimensionGetNotation(item_);
    if (!dtarnDimensionGetLines(job_, record_, dimension_.value, notation_, &dimension_.text)) {
      dpgWarning(3, "Failed to get text for Dimension %d\n", item_->id);
      return;
    }
    // The file still holds the values that addFeatures added for an earlier dimension; without
    // this, they would mix with those of this one.
    dtarnFileSetLayerAttribute(job_, nullptr, false);
    dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_FEATURE_ID]);
    dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_FEATURE_NAME]);
    // Must precede addFeatures, which needs the markup and hasReferences_, and adds layers that
    // createFloating would otherwise delete.
    if (!(record_.hasPlane ? createMarkup() : createFloating())) return;
    addFeatures();
    if (!draw()) return;
    // Replaces only the bits of the type and keeps the other flags in kind.
    markup_->kind = (markup_->kind & ~DVF_MARKUP_TYPE) | DVF_MARKUP_DIMENSION;
    dtarnMarkupSetIds(model_, markup_, isReference_ ? "R" : "D", item_->id, element_);
    // Hands the markup over and sets the member to null, so that the destructor doesn't delete
    // what the node now owns.
    dvfAssemblyAddAnnotation(job_->file, model_->node, std::exchange(markup_, nullptr));
  }

 private:
  void warnOfCall(const char* function, int status) const {
    dpgWarning(1, "%s failed in dtarnFileConvertDimension (err %d)\n", function, status);
  }

  bool isPlanar() const { return dvfMarkupDrawType(markup_) == DVF_MARKUP_PLANAR; }

  bool readValue() {
    dtarnDimensionValue& value = dimension_.value;
    if (ZemDimensionTypeGet(item_, &dimension_.type) != 0 ||
        ZemDimensionNomvalueGet(item_, &value.number) != 0) {
      dpgWarning(1, "Failed to get type or value for Dimension %d\n", item_->id);
      return false;
    }
    monitorDetail("Converting%s dimension (id %d): value %f; type %d;\n",
                  isReference_ ? " reference" : "", item_->id, value.number, dimension_.type);
    value.isMetric = model_->metric;
    value.toleranceType = dtarnDimensionGetToleranceType(item_);
    // Other types keep the default unit, since only angles have one to read.
    if (dimension_.type == ZEM_DIM_ANGLE) value.angleUnit = readAngleUnit();
    return true;
  }

  // Asks the host for the dimension's own unit and falls back on the job's unit.
  // ZEM_TK_E_NOT_FOUND leads there silently, other errors after a warning. A unit other than
  // seconds or minutes counts as degrees.
  int32_t readAngleUnit() {
    int units = ZEM_ANGLE_DEGREES;
    const int status = ZemDimensionAngularUnitsGet(item_, 0, &units);
    if (status == 0) {
      return units == ZEM_ANGLE_SECONDS   ? DTARN_ANGLE_SECONDS
             : units == ZEM_ANGLE_MINUTES ? DTARN_ANGLE_MINUTES
                                          : DTARN_ANGLE_DEGREES;
    }
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1,
                 "ZemDimensionAngularUnitsGet failed in dtarnFileConvertDimension for Dimension: "
                 "%d (err %d)\n",
                 item_->id, status);
    }
    return dtarnFileGetAngleUnit(job_);
  }

  // ---- The markup

  bool createFloating() {
    dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_LAYER]);
    markup_ = dvfAnnotationCreate();
    if (!isReference_ && !model_->variant) addFurtherReferences();
    // If no layer accepts the item, the dimension is dropped, unless the job also converts
    // invisible layers.
    return dtarnFileLayerAttrAddItem(job_, item_, item_->id, item_->type) ||
           job_->convInvisibleLayer;
  }

  bool createMarkup() {
    if (!dtarnAnnotationElementFind(item_, "dimension", &element_)) return false;
    if (int status = ZemDimensionPlaneGet(item_, &plane_)) {
      warnOfCall("ZemDimensionPlaneGet", status);
      return false;
    }
    dtarnOwnedTextStyle style;
    // A missing style isn't an error: the setup then gets null in its place.
    if (ZemDimensionTextstyleGet(item_, &style.data) != 0) style.data = nullptr;
    markup_ = dtarnFileSetupAnnotation(job_, DVF_MARKUP_DIMENSION, item_, plane_, element_,
                                       style.data, &setup_);
    if (!markup_) return false;
    // Goes before addFurtherReferences, so that the first item of each end leads the list of
    // references.
    addReferences();
    addFurtherReferences();
    dtarnMarkupSetDesignation(markup_, element_, "Dimension", item_->id);
    if (job_->convPMISemantic && isPlanar()) setProperties();
    return true;
  }

  // ---- What it measures

  void addReference(ZemSelection selection) {
    // An attachment has a fixed set of selections, and some of them can be empty.
    if (!selection) return;
    dtarnFileMarkupAddReference(job_, markup_, selection, true, usesSection_);
    hasReferences_ = true;
  }

  void addReferences() {
    int isDriving = 0;
    // A driving dimension of a model that isn't a variant names its references directly. In all
    // other cases, including a failed query, they come from the attachments.
    if (!model_->variant && ZemDimensionIsDriving(item_, &isDriving) == 0 && isDriving == 1) {
      dtarnOwnedSelections selections;
      const int status = ZemDimensionReferencesGet(item_, &selections.data);
      if (status != 0 || !selections.measure()) {
        dpgWarning(2, "ZemDimensionReferencesGet failed in dtarnFileConvertDimension (err %d)\n",
                   status);
        // The dimension is still converted; as hasReferences_ stays false, addFeatures links it to
        // its features instead.
        return;
      }
      for (int i = 0; i < selections.count; i++) addReference(selections.data[i]);
      return;
    }
    dtarnHostHandle<ZemDimattachment*, ZemDimattachmentarrayFree> attachments;
    int kind = 0, count = 0;
    const int status = ZemDimensionAttachmentsGet(item_, &kind, &attachments.data, 0, 0);
    // A null array is valid and leaves the count at 0, so the loop adds nothing.
    if (status != 0 || (attachments.data && ZemArraySizeGet(attachments.data, &count) != 0)) {
      warnOfCall("ZemDimensionAttachmentsGet", status);
      return;
    }
    // Runs from the last attachment to the first: three attachments are added in the order 2, 1,
    // 0.
    for (int i = count; i-- > 0;) {
      for (ZemSelection selection : attachments.data[i].selections) addReference(selection);
    }
  }

  // A dimension can measure several items at each of its two ends. The first item of each end has
  // already been added to the annotation's references; this function adds all others.
  void addFurtherReferences() {
    for (int side = 0; side < 2; side++) {
      dtarnHostArray<ZemAnnotationReference> references;
      const int status = ZemDimensionAdditionalRefsGet(item_, side, &references.data);
      if (status == ZEM_TK_E_NOT_FOUND) continue;
      if (status != 0 || !references.measure()) {
        dpgWarning(2,
                   "ZemDimensionAdditionalRefsGet %s failed in dtarnFileConvertDimension (err "
                   "%d)\n",
                   side == 0 ? "ZEM_DIM_REF_FIRST" : "ZEM_DIM_REF_SECOND", status);
        // A failure at one end doesn't keep the items of the other end from being added.
        continue;
      }
      dtarnMarkupAddSingleReferences(job_, markup_, references.data, references.count,
                                     "Driven Dimension", usesSection_);
    }
  }

  // ---- What it means

  void setProperty(const char* name, double number) {
    dpgValueListSet(&markup_->properties, name, dpgValueCreateDouble(number));
  }
  // Numbers are stored as doubles and codes as bytes, by the type of the argument. A plain int
  // fits both overloads equally well and wouldn't compile.
  void setProperty(const char* name, uint8_t code) {
    dpgValueListSet(&markup_->properties, name, dpgValueCreateByte(code));
  }

  void setProperties() {
    double value = 0, upper = 0, lower = 0;
    if (ZemDimensionValueGet(item_, &value) == 0) {
      setProperty("value", value);
      // The nominal value is stored only if it differs: 10.02 with a nominal 10 gives both
      // properties, 10 with 10 gives "value" alone.
      if (value != dimension_.value.number) setProperty("nominalValue", dimension_.value.number);
    }
    if (ZemDimensionToleranceGet(item_, &upper, &lower) == 0) {
      setProperty("tolUpperLim", upper);
      setProperty("tolLowerLim", lower);
    }
    if (const uint8_t code = codeOfType()) setProperty("type", code);
    if (notation_ != DTARN_NOTATION_PLAIN) setProperty("notationType", notation_);
  }

  // Returns the code by which shape files know the dimension's type, such as 1 for a radius, or 0
  // when the type has no code.
  uint8_t codeOfType() const {
    switch (dimension_.type) {
      case ZEM_DIM_RADIUS:
        return 1;
      case ZEM_DIM_DIAMETER:
        return 2;
      case ZEM_DIM_ANGLE:
        return 3;
      default:
        // Radius, diameter and angle take precedence, so an ordinate dimension gets 4 only if it
        // is none of these.
        return dimension_.location.isOrdinate ? 4 : 0;
    }
  }

  // ---- The features that it belongs to

  void addFeatures() {
    int32_t highest = -1;
    monitorDetail("Dimension %d related features: %d\n", item_->id,
                  static_cast<int>(record_.features.size()));
    for (size_t i = record_.features.size(); i-- > 0;) {
      const auto& [id, type] = record_.features[i];
      highest = std::max(highest, id);
      // The features stand in for measured items only when addReference added none. References
      // from addFurtherReferences don't count here.
      if (!hasReferences_) {
        dpgAttrListAddRId(&markup_->attributes, dtarnModelItemId(model_, "F", id).c_str());
      }
      const std::string number = std::to_string(id);
      dvfFileAddAttributeValue(job_->file, job_->attributes[DTARN_ATTR_FEATURE_ID], number.c_str());
      if (job_->annotationFlags & DTARN_FEATURE_DIMENSION_LAYERS) {
        const std::string layer =
            std::string("ksFeature_Dims_") + dtarnFeatureTypeName(type) + "_" + number;
        dvfFileAddAttributeValue(job_->file, job_->attributes[DTARN_ATTR_LAYER], layer.c_str());
        dvfFileSetSkipName(job_->file, layer.c_str(), false);
      }
    }
    // Sets the highest id as the feature of the markup, unless it already has one. With features
    // 12, 40 and 7, that is 40; without features, highest stays -1 and nothing is set.
    if (highest >= 0 && !dpgAttrListGetFId(&markup_->attributes)) {
      dpgAttrListSetFId(&markup_->attributes, dtarnModelItemId(model_, "F", highest).c_str());
    }
  }

  bool draw() {
    // Asks the markup instead of record_.hasPlane, because the setup decides how the markup is
    // drawn. Floating drawing can't fail.
    if (!isPlanar()) {
      dtarnDimensionDrawFloating(markup_, dimension_);
      return true;
    }
    // The host's tessellation is tried first if the job wants it, and 0 means success. Otherwise
    // the dimension is drawn here, and if that fails too, convert drops it.
    return (job_->useTarnPlanarAnnotTess &&
            dtarnFileAnnotationTessellate(job_, markup_, item_) == 0) ||
           dtarnDimensionDraw(job_, markup_, record_, dimension_, setup_, plane_);
  }

  dtarnFile* const job_;
  dtarnModel* const model_;
  const dtarnAnnotationRecord& record_;
  const ZemModelitem* const item_;
  const bool isReference_;

  bool usesSection_ = false;
  // Filled step by step in convert: type and value, then location, then text. Drawing needs them
  // all.
  dtarnDimension dimension_;
  dtarnNotation notation_ = DTARN_NOTATION_PLAIN;
  dtarnAnnotationElement element_;
  ZemAnnotationPlane plane_ = {};
  // Like plane_, filled only by createMarkup and used only for planar drawing.
  dtarnAnnotationSetup setup_;
  dvfMarkup* markup_ = nullptr;  // null once the node owns it
  bool hasReferences_ = false;   // to the items that the dimension measures
};

}  // namespace

void dtarnFileConvertDimension(dtarnFile* job, const dtarnAnnotationRecord& record) {
  // The temporary is destroyed at the end of this statement, which frees a markup that wasn't
  // handed over.
  DimensionConverter(job, record).convert();
}
