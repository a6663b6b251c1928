/*
 * Turns the host's named views and its standard orientation into view states of the structure
 * file. For a whole model, the names are listed first, then each one is resolved to a matrix, and
 * a record is created and added to the file. The id that the host gives a view is registered
 * separately with the job's states, after the record exists.
 */
#include "converter/states/views.h"

#include <cstring>
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/states/build.h"
#include "converter/states/states.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/file.h"

namespace {

dvfViewState* addView(const dtarnFile* job, const std::string& name, const double m[16],
                      const dtarnStateFilter& filter) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PARAMETER,
             "Converting view [%s]:\n     %g %g %g %g   %g %g %g %g   %g %g %g %g   %g %g %g %g\n",
             name.c_str(), m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11],
             m[12], m[13], m[14], m[15]);
  dvfViewState* view = dvfViewStateCreate();
  // A rejected view is flagged but still added, so dtarnViewFind returns it like others; callers
  // must check the flag themselves.
  if (!filter.accepts(name)) view->flags |= DVF_VIEW_REJECTED;
  dvfViewStateSetName(view, name.c_str());
  dvfViewStateSetMatrix(job->file, view, m);
  dvfFileAddState(job->file, view);
  return view;
}

void warnOfMatrix(const char* name) {
  dpgWarning(1, "Failed to get matrix for view \"%s\"\n", name);
}

}  // namespace

dvfViewState* dtarnViewFind(const dtarnFile* job, const char* name) {
  dvfViewState* view = job->file->views;
  while (view && strcmp(view->name, name) != 0) view = view->next;
  return view;
}

// Asks the host for everything before creating a record, so a failure leaves no half-filled view
// in the file.
dvfViewState* dtarnViewConvert(dtarnFile* job, const std::string& name,
                               const dtarnStateFilter& filter) {
  const ZemMdl model = job->model->model;
  ZemView view = nullptr;
  double matrix[16] = {};
  if (ZemViewNameToView(model, dtarnWide(name.c_str()).c_str(), &view) != 0) {
    dpgWarning(1, "Failed to get data for view \"%s\"\n", name.c_str());
    return nullptr;
  }
  if (ZemViewMatrixGet(model, view, matrix) != 0) {
    warnOfMatrix(name.c_str());
    return nullptr;
  }
  return addView(job, name, matrix, filter);
}

void dtarnModelConvertViews(dtarnFile* job) {
  const ZemMdl model = job->model->model;
  dtarnHostArray<ZemLine> names;
  if (ZemViewNamesGet(model, &names.data, 0, &names.count) != 0) {
    dpgError(56322, 1, "Failed to get a list of view names\n");
    return;
  }
  const dtarnStateFilter filter(job, "orientationsFilterOpt", "orientationsFilter");
  // With NONE, the return below also leaves out the standard orientation.
  if (filter.skipsAll()) {
    dpgMonitor(
        DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
        "Skipping conversion of all Orintation , since orientationsFilterOpt is set to NONE.\n");
    return;
  }
  for (int i = 0; i < names.count; i++) {
    dvfViewState* view = dtarnViewConvert(job, dtarnNarrow(names.data[i]), filter);
    int id = 0;
    // One view that fails doesn't stop the others.
    if (!view) continue;
    if (ZemViewIdFromNameGet(model, names.data[i], &id) == 0) {
      dtarnStatesOf(job).addView(id, view);
    } else {
      // The view stays in the file, but isn't registered under an id.
      dpgWarning(1, "Failed to get id for view \"%s\"\n", view->name);
    }
  }
  double matrix[16] = {};
  if (ZemViewStandardOrientationMatrixGet(model, matrix) == 0) {
    // Bypasses dtarnViewConvert, which looks views up by name. The filter is tested against
    // "STANDARD", not "Standard Orientation".
    dtarnStatesOf(job).addView(kStandardViewId, addView(job, kStandardView, matrix, filter));
  } else {
    warnOfMatrix(kStandardView);
  }
}
