// Converts the notes of a model: finds out which of them are converted, and to which features they
// belong.
#include "converter/annotations/adapter_mode.h"
#include "converter/annotations/item.h"
#include "converter/annotations/note.h"
#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/attributes.h"
#include "converter/models/feature.h"
#include "converter/models/passes.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"

namespace {

// Returns whether the note belongs to a process step, a step in the assembly of the product, that
// will be converted. The steps convert their notes themselves.
bool isOfProcessStep(const dtarnFile* job, const ZemModelitem& owner) {
  constexpr uint32_t kStepNotes = 0x10,
                     kOutputs = DVF_OUTPUT_AUTHOR_STATE | DVF_OUTPUT_SUB_COMPONENT;
  int type = 0;
  return job->model->featureFlags != DTARN_FEATURE_UNKNOWN &&
         (job->model->featureFlags & DTARN_FEATURE_PROCESS) && dvconLevelGet() == 1 &&
         (job->stateFlags & DTARN_STATE_PROCESS) &&
         (job->file->outputFlags & kOutputs) == kOutputs &&
         (dtarnAttributeFlags(job, DTARN_ATTR_PROCESS_STEP) & kStepNotes) &&
         owner.type == ZEM_ITEM_FEATURE && ZemFeatureTypeGet(&owner, &type) == 0 &&
         type == ZEM_FEAT_PROCESS_STEP;
}

// Finds the feature to which the note belongs, and makes it the current feature. Returns false when
// the note must not be converted now, for example because the feature isn't active.
bool takeOwner(dtarnFile* job, const ZemModelitem* note) {
  dtarnModel* model = job->model;
  ZemModelitem owner = {};
  if (ZemNoteOwnerGet(note, &owner) != 0 || owner.id <= 0) return true;
  if (isOfProcessStep(job, owner)) {
    monitorDetail("dtarnFileConvertModelNote id %d, Proc Step %d note\n", note->id, owner.id);
    model->featureFlags |= DTARN_FEATURE_STEP_NOTES;
    return false;
  }
  if (owner.type == ZEM_ITEM_ANNOTATION_ELEMENT) {
    const ZemAnnotationElement element = owner;
    const int status = ZemAnnotationelemFeatureGet(&element, &owner);
    if (status != 0) {
      if (status != ZEM_TK_E_NOT_FOUND) {
        dpgWarning(1, "ZemAnnotationelemFeatureGet failed for Note %d - error %d\n", note->id,
                   status);
      }
      monitorDetail("dtarnFileConvertModelNote id %d, annElem %d - Owner Not Available\n", note->id,
                    element.id);
      return false;
    }
  }
  monitorDetail("Got Note owner: id %d type %d\n", owner.id, owner.type);
  if (owner.type != ZEM_ITEM_FEATURE) return true;
  int status = ZEM_FEAT_ACTIVE;
  if (ZemFeatureStatusGet(&owner, &status) == 0 && status != ZEM_FEAT_ACTIVE) {
    monitorDetail("dtarnFileConvertModelNote id %d, owner %d - Owner Not Active\n", note->id,
                  owner.id);
    return false;
  }
  dtarnFileSetLayerAttribute(job, &owner, false);
  return true;
}

void convert(dtarnFile* job, const ZemModelitem* note) {
  // Inactive notes are left out here. But some jobs convert annotations later, while the host shows
  // the author's saved views (combined states). Each view then decides which notes it shows.
  if (job->record<dtarnDeferral>().mode == 0 &&
      !dtarnAnnotationIsActive(note, "dtarnFileConvertModelNote") &&
      !dtarnAnnotationUsesSection(note, "dtarnFileConvertModelNote")) {
    return;
  }
  dtarnFileLeaveFeature(job);
  if (!dtarnFileLayerAttrAddItem(job, note, note->id, ZEM_ITEM_NOTE) && !job->convInvisibleLayer) {
    return;
  }
  if (takeOwner(job, note)) dtarnFileConvertNote(job, note);
}

}  // namespace

int dtarnFileConvertModelNote(const ZemModelitem* note, int, void* job) {
  return dtarnVisitAnswer([=] { convert(static_cast<dtarnFile*>(job), note); });
}

int dtarnModelConvertNote(dtarnFile* job) {
  constexpr uint32_t kNotes = DTARN_PLANAR_NOTE | DTARN_FLOAT_NOTE | DTARN_SCREEN_NOTE;
  if (!(job->annotationFlags & kNotes)) return 0;
  const dtarnAdapterMode adapterMode;
  job->file->context.bodyKind = DVF_BODY_DATUM;
  monitorDetail("Converting notes of base model\n");
  const int status = ZemMdlNoteVisit(job->model->model, dtarnFileConvertModelNote, nullptr, job);
  if (dtarnVisitIsBroken(job->model, "notes", status)) {
    return dpgError(56235, 2, "ZemMdlNoteVisit returned a general error\n");
  }
  monitorDetail("Converted notes of base model\n");
  return 0;
}
