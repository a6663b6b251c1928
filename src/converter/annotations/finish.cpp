/*
 * Turns one surface finish of the host into an annotation, either drawn with its symbol or shown
 * as a value at a single point. `convert` reads the references and the symbol's data first,
 * because the kind, the plane and the choice between these two ways depend on them. Both ways work
 * on the same `markup_`, which the setup makes when there is a plane, and which the value path
 * makes if it is still null. Ids and references are added last, and then the model's node takes
 * the markup over. Until then the converter owns it and deletes it if a step fails.
 */
#include "converter/annotations/finish.h"

#include <cmath>
#include <string>
#include <utility>

#include "converter/annotations/item.h"
#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/annotations/symbol.h"
#include "converter/client/host.h"
#include "converter/client/host_data.h"
#include "converter/client/host_handle.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/feature.h"
#include "converter/models/parameters.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/value.h"
#include "geometry/dmd/vec3.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// Returns a number as text without zeros at the end, such as "3.2".
std::string shown(double value) {
  std::string text = dtarnNumberToString(value);
  // In a number such as "1e+10", the last zero belongs to the exponent, so cutting it would change
  // the value.
  if (text.find('e') != std::string::npos) return text;
  // Cuts "3.200000" to "3.2" and "100.000000" to "100.", whose point then goes too. The zeros
  // before the point survive only because the point stops the search.
  text.resize(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

class FinishConverter {
 public:
  FinishConverter(dtarnFile* job, const ZemModelitem* finish)
      : job_(job), model_(job->model), finish_(finish) {}
  // A copy would delete the same markup a second time.
  FinishConverter(const FinishConverter&) = delete;
  FinishConverter& operator=(const FinishConverter&) = delete;
  ~FinishConverter() {
    if (markup_) dvfMarkupDelete(markup_);
  }

  // Each early return leaves the finish out of the output, and the destructor then deletes a
  // markup that was already made.
  void convert() {
    if (!dtarnAnnotationIsDue(job_, finish_, "Surface Finish")) return;
    monitorDetail("Got surfFinish: %d\n", finish_->id);
    usesSection_ = dtarnAnnotationUsesSection(finish_, "dtarnFileConvertSurfFinish");
    // A finish that uses a section is converted even if it isn't active.
    if (!usesSection_ && !dtarnAnnotationIsActive(finish_, "dtarnFileConvertSurfFinish")) return;
    if (!dtarnAnnotationElementFind(finish_, "surfFinish", &element_)) return;
    if (int status = ZemSurffinishReferencesGet(finish_, &references_.data)) {
      warnOfCall("ZemSurffinishReferencesGet", status);
    }
    // With a count of 0, `convertValue` finds no face to stand on and `setAttributes` adds no
    // references.
    if (!references_.measure()) references_.count = 0;
    if (int status = ZemSurffinishDataGet(finish_, 0, &data_)) {
      data_ = nullptr;
      // A finish without symbol data is a normal case and gives no warning. It can still be shown
      // by its value.
      if (status != ZEM_TK_E_NOT_FOUND) warnOfCall("ZemSurffinishDataGet", status);
    }
    kind_ = data_ ? readKind() : DVF_MARKUP_SURFACE_FINISH;
    ZemAnnotationPlane plane = {};
    // Without a plane, `markup_` stays null, which sends the finish to `convertValue`.
    if (data_ && ZemDtlsyminstdataPlaneGet(data_, &plane) == 0 && plane.id >= 0) {
      markup_ = dtarnFileSetupAnnotation(job_, kind_, finish_, plane, element_, nullptr, &setup_);
      if (!markup_) return;  // the recipe or a layer leaves the finish out
    }
    ZemModelitem symbol = {};
    // `hasSymbol` must run first, as it may delete the markup and so change what `convertValue`
    // starts from.
    const bool isConverted = hasSymbol(&symbol) ? convertSymbol(symbol) : convertValue();
    if (!isConverted) return;
    setAttributes();
    dvfAssemblyAddAnnotation(job_->file, model_->node, std::exchange(markup_, nullptr));
  }

 private:
  void warnOfCall(const char* function, int status) const {
    dpgWarning(1, "%s failed for SurfFinish %d (err=%d)\n", function, finish_->id, status);
  }

  // ---- With its symbol

  uint32_t readKind() {
    // A failure of the host isn't fatal here: after a warning, the finish gets the general kind.
    ZemModelitem definition = {};
    ZemDtlsymdefdata data = nullptr;
    char16_t path[ZEM_PATH_SIZE] = {};
    if (int status = ZemDtlsyminstdataDefGet(data_, &definition)) {
      warnOfCall("ZemDtlsyminstdataDefGet", status);
    } else if ((status = ZemDtlsymdefDataGet(&definition, &data)) != 0) {
      warnOfCall("ZemDtlsymdefDataGet", status);
    } else if (ZemDtlsymdefdataPathGet(data, path) == 0) {
      const std::string narrow = dtarnNarrow(path);
      // "unmachined" contains "machined", so it must be tested first, or both would count as
      // machined.
      if (narrow.find("unmachined") != std::string::npos) return DVF_MARKUP_UNMACHINED_FINISH;
      if (narrow.find("machined") != std::string::npos) return DVF_MARKUP_MACHINED_FINISH;
    }
    return DVF_MARKUP_SURFACE_FINISH;
  }

  // Finds the symbol with which the host shows the surface finish, and stores it in `symbol`.
  // Returns false when there is none that can be drawn, so only the value of the finish is shown.
  bool hasSymbol(ZemModelitem* symbol) {
    // A floating markup is kept here, and `convertValue` fills it instead of making a new one.
    if (!markup_ || dvfMarkupDrawType(markup_) == DVF_MARKUP_FLOATING) return false;
    const int status = ZemSurffinishDtlsyminstGet(finish_, model_->model, symbol);
    if (status == 0) return true;
    warnOfCall("ZemSurffinishDtlsyminstGet", status);
    // This markup was set up for a symbol. Setting the pointer to null makes `convertValue` create
    // a fresh one, or leave the finish out if values aren't wanted.
    dvfMarkupDelete(std::exchange(markup_, nullptr));
    return false;
  }

  // Needs `data_` and `markup_`, which are both set whenever `hasSymbol` has returned true.
  bool convertSymbol(const ZemModelitem& symbol) {
    setup_.text.height = dtarnSymbolGetTextHeight(job_, data_, 0);
    if (dtarnFileConvertDtlsyminst(job_, markup_, &symbol, data_, setup_)) return true;
    dpgWarning(1, "Surface finish %d is missing, as its symbol can't be converted\n", finish_->id);
    return false;
  }

  // ---- Its value alone

  bool convertValue() {
    // Without the flag or a face, no value is written. A floating markup from the setup is still
    // added, but a finish without any markup is dropped.
    if (!(job_->annotationFlags & DTARN_FLOAT_SURFACE_FINISH) || references_.count == 0) {
      return markup_ != nullptr;
    }
    double value = 0;
    const int status = ZemSurffinishValueGet(finish_, &value);
    // ZEM_TK_BAD_CONTEXT doesn't stop the conversion: the annotation is then made with an empty
    // text.
    if (status != 0 && status != ZEM_TK_BAD_CONTEXT) {
      warnOfCall("ZemSurffinishValueGet", status);
      return false;
    }
    const std::string text = status == 0 ? shown(value) : "";
    ZemModelitem face = {};
    const int failure = ZemSelectionModelitemGet(references_.data[0], &face);
    // A missing face is only fatal if the attachment gives no point either. Otherwise the finish
    // just gets no layer from a feature.
    if (failure != 0) warnOfCall("ZemSelectionModelitemGet", failure);
    double point[3];
    if (!readAttachment(point)) {
      if (failure != 0 || !findPointOn(face, point)) return false;
      dtarnSelectionLeaveComponent(job_, references_.data[0], point);
    }
    setLayer(failure == 0 ? &face : nullptr);
    if (!dtarnAnnotationTakeLayers(job_, kind_, finish_, element_)) return false;
    dtarnModelPlacePoint(model_, point);
    monitorDetail("Got surfFinish: %d, (%g,%g,%g) [%s]\n", finish_->id, point[0], point[1],
                  point[2], text.c_str());

    if (!markup_) markup_ = dvfAnnotationCreate();
    // Replaces only the type bits, so other flags that the setup has put into `kind` are kept.
    markup_->kind = (markup_->kind & ~DVF_MARKUP_TYPE) | kind_ | DVF_MARKUP_HAS_POINT;
    vec3::copy(markup_->point, point);
    dvfAnnotationSetName(markup_, text.c_str());
    return true;
  }

  // A surface finish is an annotation that tells how smooth a face must be. Reads the point at
  // which its symbol stands. Returns false when the host can't tell it.
  bool readAttachment(double point[3]) {
    if (!data_) return false;
    dtarnOwnedAttachment attachment;
    int type = 0;
    ZemView view = nullptr;
    ZemSelection selection = nullptr;
    int status = ZemDtlsyminstdataAttachmentGet(data_, &attachment.data);
    if (status == 0) status = ZemDtlattachGet(attachment.data, &type, &view, point, &selection);
    if (status != 0) {
      dpgWarning(1, "ZemDtlsyminstdataAttachmentGet failed (error %d)\n", status);
      return false;
    }
    // Without a selection, the host's point is used as it is. With one, the point is worked out
    // again from the selection.
    return !selection || dtarnSelectionGetModelPoint(job_, selection, point);
  }

  // Finds a point on the face, in the middle of its parameter range. Returns false when the face is
  // inactive or the host fails.
  bool findPointOn(const ZemModelitem& face, double point[3]) {
    int isInactive = 0;
    // If the host can't tell whether the face is inactive, it is treated as active.
    if (ZemGeomitemIsInactive(&face, &isInactive) == 0 && isInactive) return false;
    ZemSurface surface = nullptr;
    dtarnHostData<ZemGeomitemdata> data;
    if (int status = ZemSurfaceInit(face.owner, face.id, &surface)) {
      warnOfCall("ZemSurfaceInit", status);
      return false;
    }
    const int status = ZemSurfaceDataGet(surface, &data.record);
    if (status != 0 || !data.record || !data.record->surface) {
      warnOfCall("ZemSurfaceDataGet", status);
      return false;
    }
    const ZemSurfacedata& range = *data.record->surface;
    // For example, u from 0 to 4 and v from 1 to 3 give the middle (2, 2).
    const double middle[2] = {(range.uvMin[0] + range.uvMax[0]) / 2,
                              (range.uvMin[1] + range.uvMax[1]) / 2};
    const int failure = ZemSurfaceXyzdataEval(surface, middle, point);
    if (failure != 0) warnOfCall("ZemSurfaceXyzdataEval", failure);
    return failure == 0;
  }

  // Clears the layer attribute before setting it, because it belongs to the job and could still
  // hold the value of an earlier item. A null `face`, or one without a feature, gives a layer
  // attribute without a feature.
  void setLayer(const ZemModelitem* face) {
    ZemFeature feature = {};
    dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_LAYER]);
    const bool hasFeature = face && ZemGeomitemFeatureGet(face, &feature) == 0;
    dtarnFileSetLayerAttribute(job_, hasFeature ? &feature : nullptr, false);
  }

  // ---- What it carries

  void setAttributes() {
    dtarnMarkupSetIds(model_, markup_, "S", finish_->id, element_);
    // Counts down, so three references are added in the order 2, 1, 0, and a count of 0 adds none.
    for (int i = references_.count; i-- > 0;) {
      dtarnFileMarkupAddReference(job_, markup_, references_.data[i], false, usesSection_);
    }
    dtarnMarkupSetDesignation(markup_, element_, "SF", finish_->id);
    double value = 0;
    // The value is read again here because a finish drawn with its symbol never passes through
    // `convertValue`. If the host has none, the property is left out without a warning.
    if (job_->convPMISemantic && ZemSurffinishValueGet(finish_, &value) == 0) {
      dpgValueListSet(&markup_->properties, "value", dpgValueCreateDouble(value));
    }
  }

  dtarnFile* const job_;
  dtarnModel* const model_;
  const ZemModelitem* const finish_;

  bool usesSection_ = false;
  dtarnAnnotationElement element_;
  dtarnOwnedSelections references_;   // the finished faces
  ZemDtlsyminstdata data_ = nullptr;  // of the symbol that shows the finish; null for none
  uint32_t kind_ = 0;                 // DVF_MARKUP_...
  // Filled only when there is a plane, and read only by `convertSymbol`.
  dtarnAnnotationSetup setup_;
  dvfMarkup* markup_ = nullptr;  // null once the node owns it
};

}  // namespace

// Each finish gets its own converter, so no state passes from one to the next except through the
// job and its model.
int dtarnFileConvertSurfFinish(const ZemModelitem* finish, int, void* job) {
  return dtarnVisitAnswer([=] { FinishConverter(static_cast<dtarnFile*>(job), finish).convert(); });
}
