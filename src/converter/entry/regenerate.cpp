#include "converter/entry/regenerate.h"

#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

constexpr int kAttempts = 10;  // the host may require several attempts

// Makes the host recompute a model. If the host asks for another attempt, repeats this a limited
// number of times, and sets `left` to the number of attempts that remain. Returns the host's
// status. `flags` are options of the host's function, and `title` is the model's name for the log.
int regenerate(ZemMdl model, int flags, const std::string& title, int* left) {
  int status = ZEM_TK_REGEN_AGAIN;
  for (*left = kAttempts; *left > 0 && status == ZEM_TK_REGEN_AGAIN;) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Regenerating %s - %d\n", title.c_str(),
               *left);
    status = ZemSolidRegenerate(model, flags);
    if (status == ZEM_TK_REGEN_AGAIN) --*left;
  }
  return status;
}

void regenerateSolids(const dtarnFile* job) {
  constexpr int kResumeExcluded = 0x40;
  dvconStageReport(DVF_STAGE_LONG, "Regenerating Draw Models");
  const dregNode* recipe = job->file->recipe->adapter;
  const int flags = drcpFileGetInteger(recipe, "RegenResumeExclComps", 1) ? kResumeExcluded : 0;
  dtarnHostArray<ZemMdl> solids;
  if (ZemDrawingSolidsCollect(job->model->model, &solids.data) != 0 || !solids.measure()) return;
  for (int i = 0; i < solids.count; i++) {
    int left = 0;
    const int status =
        regenerate(solids.data[i], flags, "drawing model " + std::to_string(i), &left);
    if (status != 0) {
      dpgError(56310, 1, "Regeneration of drawing model %d failed with error %d (%d)\n", i, status,
               left);
    }
  }
}

void regenerateSheets(const dtarnModel* model) {
  dvconStageReport(DVF_STAGE_LONG, "Regenerating Drawing");
  ZemDwgDraftRegenerate(model->model);
  int count = 0;
  ZemDrawingSheetsCount(model->model, &count);
  for (int sheet = 1; sheet <= count; sheet++) {
    int status = ZemDrawingCurrentSheetSet(model->model, sheet);
    if (status != 0) {
      dpgError(56311, 1, "Failed to make sheet %d of %s current - cannot regenerate (%d)\n", sheet,
               model->modelName.c_str(), status);
      continue;
    }
    status = ZemDwgSheetRegenerate(model->model, sheet);
    if (status != 0) {
      dpgError(56311, 1, "ZemDwgSheetRegenerate failed for sheet %d of %s (%d)\n", sheet,
               model->modelName.c_str(), status);
    }
  }
}

}  // namespace

void dtarnModelRegenerate(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (dtarnModelIsPart(model) || dtarnModelIsAssembly(model)) {
    // If only one model is kept in memory (minimum-memory mode), the components aren't loaded, so
    // the assembly can't be recomputed.
    if (job->regenerateModel == 0 || model->mode == DTARN_MODE_MINIMUM) return;
    dvconStageReport(DVF_STAGE_LONG, "Regenerating Model");
    int left = 0;
    const int status = regenerate(model->model, 0, "model", &left);
    if (status != 0) {
      dpgError(56310, 1, "Regeneration failed with error %d (%d)\n", status, left);
    }
    dvconProgressComplete();
    return;
  }
  if (job->regenerateModel == 0 && job->regenerateDrawing == 0) return;
  if (job->regenerateModel != 0 && model->fileType == ZEM_MDL_DRAWING) regenerateSolids(job);
  if (job->regenerateDrawing != 0) regenerateSheets(model);
  dvconProgressComplete();
}
