// Converts the annotations of a model, one kind after the other. Notes and dimensions have files of
// their own: model_notes.cpp and model_dimensions.cpp.
#include <string>

#include "converter/annotations/adapter_mode.h"
#include "converter/annotations/datum_tag.h"
#include "converter/annotations/finish.h"
#include "converter/annotations/gtol.h"
#include "converter/annotations/gtol_attachment.h"
#include "converter/annotations/symbol.h"
#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/inheritance.h"
#include "converter/models/passes.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"

namespace {

// Either flag is enough to start a pass. Both the conversion and the association of gtols test
// this same mask, so the two passes are switched on and off together.
constexpr uint32_t kGtols = DTARN_PLANAR_GTOL | DTARN_FLOAT_GTOL;

using Visit = int (*)(ZemMdl, ZemItemAction, ZemItemFilter, void*);

// Makes the host call `convert` for each item that its function `visit` finds in the model. Returns
// 0, or -1 after it has reported an error. For the messages, `what` names the items, `name` is the
// name of the host's function, and `code` the number of the error.
int visitItems(dtarnFile* job, const char* what, Visit visit, const char* name,
               ZemItemAction convert, int32_t code) {
  // The null filter means that nothing is sorted out here: with just one flag of a mask set,
  // `convert` still gets the items of the other kinds. `job` travels as the untyped data pointer,
  // so `convert` must cast it back to dtarnFile*.
  const int status = visit(job->model->model, convert, nullptr, job);
  if (!dtarnVisitIsBroken(job->model, what, status)) return 0;
  return dpgError(code, 2, "%s returned a general error\n", name);
}

// Wraps one pass in its progress messages and sets the context for it. `visitThem` is called once
// with the job and returns 0 for success; any other result becomes -1, and the closing message is
// then left out.
template <class VisitThem>
int runPass(dtarnFile* job, const char* what, VisitThem visitThem) {
  const dtarnModel* model = job->model;
  const auto monitor = [&](const char* verb) {
    // A null `variant` stands for the base model, so the feature's id may be read only after this
    // test.
    const std::string of = model->variant ? "Variant model of Feature id: " +
                                                std::to_string(model->variant->feature.id)
                                          : "base model";
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "%s %s of %s\n", verb, what,
               of.c_str());
  };
  monitor("Converting");
  // Must be set before the visit, because the callbacks run inside it. It isn't restored
  // afterwards, so a later pass has to set its own kind.
  job->file->context.bodyKind = DVF_BODY_DATUM;
  if (visitThem(job) != 0) return -1;
  monitor("Converted");
  return 0;
}

int visitAll(dtarnFile* job, const char* what, Visit visit, const char* name, ZemItemAction convert,
             int32_t code) {
  return runPass(job, what,
                 [=](dtarnFile* of) { return visitItems(of, what, visit, name, convert, code); });
}

int dtarnGtolAssociateAction(const ZemModelitem* gtol, int, void* job) {
  return dtarnVisitAnswer([=] {
    dvconProgressUpdate();
    dtarnGtolAssociate(static_cast<dtarnFile*>(job), gtol);
  });
}

}  // namespace

// Neither tests the recipe's flags nor sets the body kind. A caller that needs these must see to
// them itself, as dtarnModelConvertTolerance does.
int dtarnModelGtolsConvert(dtarnFile* job) {
  return visitItems(job, "gtols", ZemMdlGtolVisit, "ZemMdlGtolVisit", dtarnFileVisitGtol, 56164);
}

int dtarnModelGtolsAssociate(dtarnFile* job) {
  return visitItems(job, "gtols", ZemMdlGtolVisit, "ZemMdlGtolVisit", dtarnGtolAssociateAction,
                    56164);
}

int dtarnModelConvertTolerance(dtarnFile* job) {
  if (!(job->annotationFlags & kGtols)) return 0;
  // Created only once the flags ask for gtols. It lives until the function returns, and so spans
  // the whole pass.
  const dtarnAdapterMode adapterMode;
  return runPass(job, "gtols", dtarnModelGtolsConvert);
}

int dtarnModelAssociateAttachedGtols(dtarnFile* job) {
  if (!(job->annotationFlags & kGtols)) return 0;
  return runPass(job, "attached gtols", dtarnModelGtolsAssociate);
}

int dtarnModelConvertSetDatumTag(dtarnFile* job) {
  if (!(job->annotationFlags & DTARN_PLANAR_SET_DATUM)) return 0;
  return visitAll(job, "SetDatumTags", ZemSolidSetdatumtagVisit, "ZemSolidSetdatumtagVisit",
                  dtarnFileConvertSetDatumTag, 56317);
}

int dtarnModelConvertSurfaceFinish(dtarnFile* job) {
  constexpr uint32_t kFinishes =
      DTARN_PLANAR_SURFACE_FINISH | DTARN_FLOAT_SURFACE_FINISH | DTARN_SCREEN_SURFACE_FINISH;
  constexpr uint32_t kSymbols = DTARN_PLANAR_SYMBOL | DTARN_SCREEN_SYMBOL;
  // If no finish is wanted, the && skips the visit and symbols still get their turn: with only
  // DTARN_SCREEN_SYMBOL set, just the second visit runs. A failed finish visit ends the function
  // before the symbols.
  if ((job->annotationFlags & kFinishes) &&
      visitAll(job, "surface finishes", ZemSolidSurffinishVisit, "ZemSolidSurffinishVisit",
               dtarnFileConvertSurfFinish, 56304) != 0) {
    return -1;
  }
  if (!(job->annotationFlags & kSymbols)) return 0;
  return visitAll(job, "symbols", ZemSolidDtlsyminstVisit, "ZemSolidDtlsyminstVisit",
                  dtarnFileConvertSymbol, 56305);
}
