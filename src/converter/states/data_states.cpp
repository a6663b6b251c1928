// Converts the states of a model from the host's neutral data. The host passes all states in one
// call.
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/states/annotations.h"
#include "converter/states/data.h"
#include "converter/states/sections.h"
#include "converter/states/states.h"
#include "converter/states/views.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// Gathers first and converts afterwards. While the host's call runs, receivers fill a context with
// summaries of the combined states. Then the sections are converted, and after them each summary
// becomes one combined state. A view is converted when an item first refers to it and is then kept
// by id, so that states with the same view share one result.
constexpr dtarnStateRoad kDataRoad = DTARN_STATES_FROM_DATA;

// A combined state consists of items, one of which can be a view. Returns the converted form of
// this view. Converts the view now if that hasn't been done.
dvfViewState* viewOf(dtarnFile* job, const dtarnCombStateItem& item) {
  dvfViewState* view = dtarnStatesOf(job).findView(item.id);
  // Null is a normal result here: a view without a name and the standard view aren't converted on
  // demand.
  if (view || item.name.empty() || item.id == kStandardViewId) return view;
  view = dtarnViewConvert(job, item.name, {job, "orientationsFilterOpt", "orientationsFilter"});
  // A failed view isn't kept, so the next item that refers to it tries the conversion again.
  if (view) dtarnStatesOf(job).addView(item.id, view);
  return view;
}

void addItem(dtarnFile* job, const dtarnCombStateSummary& summary, const dtarnCombStateItem& item,
             dtarnCombinedState* combined) {
  if (item.type == ZEM_ITEM_EXPLODE_STATE && !summary.isExplodeShown) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
               "    Explode state not shown - not merging exlode\n");
    return;
  }
  combined->addItem(item, item.type == ZEM_ITEM_VIEW ? viewOf(job, item) : nullptr);
}

void convertCombined(dtarnFile* job, int index, const dtarnCombStateSummary& summary) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "Processing All State %d: %s\n", index,
             summary.name.c_str());
  dtarnCombinedState combined(job, kDataRoad, summary.state.id, summary.name);
  dvconProgressUpdate();
  if (summary.isSectionFlipped) combined.flipSections();
  for (const dtarnCombStateItem& item : summary.items) addItem(job, summary, item, &combined);
  if (summary.showsSupplemental) combined.addSupplementalLayer();
  dtarnCombStateAnnotationsProcess(job, kDataRoad, summary.state, combined.state);
  combined.add(summary.isDefault);
}

}  // namespace

bool dtarnSimprepsAreInData(const dtarnFile* job) {
  return dtarnModelIsAssembly(job->model) &&
         drcpFileGetInteger(job->file->recipe->adapter, "useNDSimprep", 0) != 0;
}

int dtarnFileConvertNDStates(dtarnFile* job) {
  // The same test decides here and at the registration below, so simplified representations come
  // either from this call or from the receivers, not from both.
  if ((job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS)) &&
      !dtarnSimprepsAreInData(job)) {
    dtarnModelConvertSimpreps(job);
  }
  dtarnStateContext context = {job};
  {
    // The receivers find the context through this object, so it must live during the host's call.
    const dtarnStateReceiver receiver(&context);
    ndregistry* receivers = dtarnStateReceiversRegister(dtarnSimprepsAreInData(job));
    // A failure only causes a warning: whatever the context holds by then is still converted.
    if (int status = ZemMdlNeutralDataGet(job->model->model, receivers)) {
      dpgWarning(1, "Call to ZemMdlNeutralDataGet failed - cannot convert author states (err %d)\n",
                 status);
    }
  }
  dtarnSectionsConvert(job, kDataRoad);
  int index = 0;
  for (const dtarnCombStateSummary& summary : context.combined) {
    convertCombined(job, index++, summary);
  }
  return 1;
}
