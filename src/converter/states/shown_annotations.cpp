/*
 * Decides whether only the annotations that combined states show are converted, and collects their
 * keys in the job beforehand. The entry point empties the set, and lets collect() run only if the
 * recipe, the annotation flags, the level mode and the job's mode all allow it. collect() passes
 * over states that the filter rejects or that aren't published, and addShown() adds what the other
 * states show. One such state that doesn't control its annotations ends the walk with false. Keys
 * found until then stay in the set, so it counts only together with job->convAllStateAnnotsOnly.
 */
#include "converter/states/shown_annotations.h"

#include <algorithm>
#include <string>

#include "converter/annotations/item.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/states/filter.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

void addShown(dtarnFile* job, const ZemModelitem& state) {
  constexpr int kHidden = 1;
  dtarnHostArray<ZemModelitem> annotations;
  dtarnHostArray<int> states;
  if (ZemCombstateAnnotationsGet(&state, &annotations.data, &states.data) != 0 ||
      !annotations.measure() || !states.measure()) {
    return;
  }
  // The arrays run in parallel: states.data[i] tells about annotations.data[i]. The smaller count
  // keeps the loop within both.
  for (int i = 0; i < std::min(annotations.count, states.count); i++) {
    if (states.data[i] == kHidden) continue;
    std::string id, owner;
    dtarnAnnotationGetIdString(&annotations.data[i], &id, &owner);
    // The key joins both texts, so id 5 with owner BOLT becomes 5_BOLT. Whoever looks an
    // annotation up must build its key the same way.
    job->referencedAnnotations.insert(id + "_" + owner);
  }
}

// Finds out which annotations the author's saved views (combined states) show, and stores them in
// `job->referencedAnnotations`. Returns false when the list can't be used and all annotations must
// be converted.
bool collect(dtarnFile* job) {
  const dregNode* recipe = job->file->recipe->adapter;
  if (drcpFileGetInteger(recipe, "allStateFilterOpt", 1) == 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Convering all orphan annotations, since allStateFilterOpt is set to NONE.\n");
    return false;
  }
  dtarnHostArray<ZemModelitem> states;
  const int status = ZemMdlCombstatesGet(job->model->model, &states.data);
  if (status != 0 || !states.measure()) {
    dpgWarning(1, "Call to ZemMdlCombstatesGet failed - convert all orphan annotations (err %d)\n",
               status);
    return false;
  }
  const dtarnStateFilter filter(job, "allStateFilterOpt", "allStateFilter",
                                dtarnStateFilter::WithoutPatterns::kAll);
  for (int i = 0; i < states.count; i++) {
    const ZemModelitem& state = states.data[i];
    char16_t name[ZEM_NAME_SIZE] = {};
    int published = 0, controls = 0;
    // A state whose name can't be read is skipped like one that the filter rejects.
    if (ZemModelitemNameGet(&state, name) != 0 ||
        !filter.accepts(dtarnCombStateName(job, dtarnNarrow(name)))) {
      continue;
    }
    if (ZemCombstateIsPublished(&state, &published) != 0 || !published) continue;
    if (ZemCombstateAnnotationsStateGet(&state, &controls) != 0 || !controls) {
      dpgWarning(2,
                 "Model has view state which does not control annotation visibility by View State, "
                 "converting orphan annotations");
      return false;
    }
    addShown(job, state);
  }
  return true;
}

}  // namespace

void dtarnOrphanAnnotationsCollect(dtarnFile* job) {
  const bool isWanted =
      drcpFileGetInteger(job->file->recipe->adapter, "convAllStateAnnotsOnly", 0) != 0 &&
      (job->annotationFlags & DTARN_PLANAR_ANY) &&
      dvconSingleLevelModeGet() != DVCON_LEVELS_VIEW_SINGLE &&
      job->model->mode != DTARN_MODE_MINIMUM;
  job->referencedAnnotations.clear();
  job->convAllStateAnnotsOnly = isWanted && collect(job);
}
