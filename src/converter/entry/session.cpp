#include "converter/entry/session.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstdio>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/workspace.h"
#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/error.h"
#include "platform/plat/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

// Types of models in the order in which they are erased from the host's memory. Models that refer
// to others come first.
constexpr int sweptTypes[] = {
    ZEM_MDL_DRAWING, ZEM_MDL_MFG,     ZEM_MDL_ASSEMBLY,   ZEM_MDL_PART,
    ZEM_MDL_DWGFORM, ZEM_MDL_DIAGRAM, ZEM_MDL_SECTION_2D, ZEM_MDL_SECTION_3D,
    ZEM_MDL_REPORT,  ZEM_MDL_MARKUP,  ZEM_MDL_LAYOUT,     ZEM_MDL_UNUSED,
};

struct Sweep {
  int listed = 0;  // number of listed models; some may be counted repeatedly
  int left = 0;
  bool erased = false;
};

struct LeftOver {
  bool areKnown = false;
  std::unordered_set<ZemMdl> models;
};

std::string shownName(ZemMdl model) {
  const std::string name = dtarnModelNameExtGet(model);
  if (!name.empty()) return name;
  char unknown[40];
  snprintf(unknown, sizeof unknown, "<unknown:%p>", static_cast<void*>(model));
  return unknown;
}

void deleteWindowOf(ZemMdl model) {
  int window = 0;
  if (ZemMdlWindowGet(model, &window) == 0) dtarnModelWindowDelete(window);
}

int eraseModel(ZemMdl model, bool single) {
  return single ? ZemMdlErase(model) : ZemMdlEraseAll(model);
}

// Erases a model that was loaded for a job from the session of a user, and leaves his windows alone.
// Returns false if the host refuses, for example because another model refers to this one.
bool eraseLoaded(ZemMdl model) {
  const std::string name = shownName(model);
  const int status = ZemMdlErase(model);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "Erasing model [%s] of the last job (%d)\n", name.c_str(), status);
  return status == 0;
}

// Erases the first of the models that the host agrees to erase. Other models may disappear with it.
// Returns false if the host erases none of them.
bool eraseOne(const ZemMdl* models, int count, int type) {
  for (int i = 0; i < count; i++) {
    const std::string name = shownName(models[i]);
    deleteWindowOf(models[i]);
    const int status = ZemMdlEraseAll(models[i]);
    if (status == 0) return true;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
               "Erasing model [%s] type %s failed (%d)\n", name.c_str(), dtarnFileTypeName(type),
               status);
  }
  return false;
}

void eraseType(int type, Sweep* sweep) {
  // Models are erased one by one until none of this type is left. The host may report success but
  // keep a model, so the loop also ends when the list no longer gets shorter.
  for (int previous = INT_MAX;;) {
    ZemMdl* models = nullptr;
    int count = 0;
    if (ZemSessionMdlList(type, &models, &count) != 0 || count == 0) return;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
               "ZemMdlEraseAll Type %d: Files: %d (%p)\n", type, count,
               static_cast<void*>(models[0]));
    sweep->listed += count;
    const bool erased = count < previous && eraseOne(models, count, type);
    ZemArrayFree(&models);
    if (!erased) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                 "ZemMdlEraseAll Type %d (%s) failed to free %d files\n", type,
                 dtarnFileTypeName(type), count);
      sweep->left += count;
      return;
    }
    sweep->erased = true;
    previous = count;
  }
}

// Returns whether the request also asks for a PDF file. The host can only write one if it shows the
// model in a window.
bool wantsPdf() {
  const dvconOutputVariants* variants = dvconOutputVariantsGet();
  return variants && dvconSingleLevelModeGet() != DVCON_LEVELS_VIEW_SINGLE &&
         std::any_of(variants->begin(), variants->end(), [](const dvconOutputVariant& variant) {
           return dvconOutputVariantFormat(variant) == "PDF";
         });
}

bool needsWindow(const dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!dtarnModelIsAssembly(model) && !dtarnModelIsPart(model)) return true;
  const dvfSource* source = job->file->rootSource;
  return job->annotationFlags != 0 || job->textureFlags != 0 || (source && source->form) ||
         wantsPdf();
}

// Shows the model in a new window, so that the other windows of the host stay as they are. Does
// nothing if a user works with this host. Returns false after a warning if the host can't open a
// window.
bool openWindow(const dtarnModel* model) {
  int shown = 0;
  ZemMdl shownModel = nullptr;
  if (dtarnSessionIsUsers() || ZemWindowCurrentGet(&shown) != 0 || shown <= 0 ||
      ZemWindowMdlGet(shown, &shownModel) != 0) {
    return true;
  }
  int& window = dtarnState.modelWindow;
  if (dtarnState.baseWindow == 0) dtarnState.baseWindow = shown;
  if (window != 0) dtarnModelWindowDelete(window);
  window = 0;
  int status = ZemObjectwindowMdlnameCreate(dtarnWide(model->modelName.c_str()).c_str(),
                                            model->modelType, &window);
  if (status != 0) {
    window = 0;
    dpgWarning(1,
               "Failed to create auxilary window [%d], Attempting to publish model without a "
               "window\n",
               status);
    return false;
  }
  status = ZemWindowCurrentSet(window);
  if (status == 0) return true;
  dpgWarning(
      1,
      "Failed to set auxilary window as current win[%d] err[%d], Attempting to publish model "
      "without a window\n",
      window, status);
  return false;
}

}  // namespace

std::vector<ZemMdl> dtarnSessionModels(bool* areAll) {
  if (areAll) *areAll = true;
  std::vector<ZemMdl> models;
  for (const int type : {ZEM_MDL_DRAWING, ZEM_MDL_ASSEMBLY, ZEM_MDL_PART}) {
    dtarnHostArray<ZemMdl> listed;
    const int status = ZemSessionMdlList(type, &listed.data, &listed.count);
    if (areAll && status != 0 && status != ZEM_TK_E_NOT_FOUND) *areAll = false;
    if (status == 0) models.insert(models.end(), listed.data, listed.data + listed.count);
  }
  return models;
}

void dtarnModelDisplay(dtarnFile* job) {
  dtarnModel* model = job->model;
  const char* name = model->fileName.c_str();
  int window = 0;
  if (!needsWindow(job)) return;
  if (ZemMdlWindowGet(model->model, &window) == 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Component [%s] is already displayed\n",
               name);
    return;
  }
  if (dtarnState.displayState == 1 && !dtarnState.lastDisplayedModel) {
    ZemMdlCurrentGet(&dtarnState.lastDisplayedModel);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
             "Component [%s] is not currently displayed (%d,%p)\n", name, dtarnState.displayState,
             static_cast<void*>(dtarnState.lastDisplayedModel));
  if (!openWindow(model)) return;
  if (ZemMdlDisplay(model->model) == 0) return;

  if (!dtarnModelIsAssembly(model) && !dtarnModelIsPart(model)) {
    dpgWarning(1, "Attempting to publish a drawing [%s] without a window - this may fail\n", name);
    return;
  }
  dpgWarning(1,
             "Attempting to publish model [%s] without a window - disabling the conversion of:"
             "%s%s%s\n",
             name, job->annotationFlags & DTARN_PLANAR_ANY ? " Planar Annotations" : "",
             job->annotationFlags & DTARN_FLOAT_ANY ? " Floating Annotations" : "",
             job->textureFlags ? " Textures" : "");
  job->annotationFlags = 0;
  job->textureFlags = 0;
}

void dtarnSessionNote(dtarnFile* job) {
  LeftOver& leftOver = job->record<LeftOver>();
  const std::vector<ZemMdl> models = dtarnSessionModels(&leftOver.areKnown);
  leftOver.models = {models.begin(), models.end()};
}

bool dtarnModelIsLeftOver(dtarnFile* job, ZemMdl model) {
  const LeftOver& leftOver = job->record<LeftOver>();
  return !leftOver.areKnown || leftOver.models.contains(model);
}

bool dtarnSessionIsFromFolders(dtarnFile* job) {
  const std::vector<ZemMdl> models = dtarnSessionModels();
  return std::all_of(models.begin(), models.end(), [job](ZemMdl model) {
    return dtarnModelIsLeftOver(job, model) || dtarnWorkspaceCheckModel(model);
  });
}

bool dtarnModelIsFrom(ZemMdl model, const std::string& directory) {
  char16_t loaded[ZEM_PATH_SIZE] = {};
  return ZemMdlDirectoryPathGet(model, loaded) == 0 &&
         plat::SameFile(dtarnNarrow(loaded).c_str(), directory.c_str());
}

void dtarnModelWindowDelete(int window) {
  int& baseWindow = dtarnState.baseWindow;
  if (baseWindow == 0 || baseWindow == window) {
    const std::string name =
        "_KSTEL_EMPTY_WINDOW_" + std::to_string(dtarnState.baseWindowCounter++);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "Creating base window [%s]\n",
               name.c_str());
    const int status =
        ZemObjectwindowMdlnameCreate(dtarnWide(name.c_str()).c_str(), ZEM_MDL_PART, &baseWindow);
    if (status != 0) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                 "Failed to create base Window err[%d]\n", status);
      baseWindow = 0;
    }
  }
  if (baseWindow != 0) {
    const int status = ZemWindowCurrentSet(baseWindow);
    if (status != 0) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                 "ZemWindowCurrentSet failed for Window[%d] - err[%d]\n", baseWindow, status);
    }
  }
  const int status = ZemWindowDelete(window);
  if (status != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "ZemWindowDelete failed %d - %d\n",
               window, status);
  }
}

bool dtarnSessionIsUsers() {
  return dvconRunModeGet() == DVF_RUN_INTERACTIVE ||
         (dtarnState.jobFlags & DTARN_PROCESS_COMMAND_LINE);
}

dtarnUsersModels::dtarnUsersModels() {
  if (!dtarnSessionIsUsers()) return;
  const std::vector<ZemMdl> models = dtarnSessionModels(&areKnown_);
  models_ = {models.begin(), models.end()};
}

dtarnUsersModels::~dtarnUsersModels() {
  if (!areKnown_) return;
  dtarnState.firstModel = nullptr;
  // Erasing a model can take others with it, and a model that others refer to has to wait for them.
  // So the host is asked again after each. It may report success but keep a model, so the loop also
  // ends when the list no longer gets shorter.
  for (size_t previous = SIZE_MAX;;) {
    std::vector<ZemMdl> later = dtarnSessionModels();
    std::erase_if(later, [this](ZemMdl model) { return contains(model); });
    const bool isShorter = later.size() < std::exchange(previous, later.size());
    if (!isShorter || !std::any_of(later.begin(), later.end(), eraseLoaded)) return;
  }
}

int dtarnModelClose(ZemMdl model, bool single) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "Erasing model [%s] using %s\n",
             shownName(model).c_str(), single ? "ZemMdlErase" : "ZemMdlEraseAll");
  deleteWindowOf(model);
  int status = eraseModel(model, single);
  if (status == 0) return 0;
  dpgError(56104, 2, "dtarnModelClose failed first time: %d, error %d\n", single, status);
  status = eraseModel(model, single);
  if (status == 0) return 0;
  return dpgError(56105, 2, "dtarnModelClose failed: %d, error %d\n", single, status);
}

int dtarnModelCloseAll(bool all) {
  if (dtarnSessionIsUsers()) {
    // The user may be working on the models that the job has loaded. So they aren't erased, and the
    // job only forgets the first of them.
    dtarnState.firstModel = nullptr;
    return 0;
  }
  if (dtarnState.firstModel) {
    dtarnModelClose(dtarnState.firstModel, false);
    dtarnState.firstModel = nullptr;
  }
  const int status = all || dtarnState.closeRemaining
                         ? dtarnSessionModelsErase(dtarnState.eraseNotDisplayed != 0)
                         : 0;
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION)) return status;

  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "dtarnModelCloseAll - %d\n", all);
  int index = 0;
  for (const int type : {ZEM_MDL_DRAWING, ZEM_MDL_ASSEMBLY, ZEM_MDL_PART}) {
    dtarnHostArray<ZemMdl> models;
    const int listed = ZemSessionMdlList(type, &models.data, &models.count);
    if (listed == 0) {
      if (models.count > 0) {
        dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                   "ZemSessionMdlList Type %d: Files: %d\n", index, models.count);
      }
    } else if (listed != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "ZemSessionMdlList failed for type %d\n", index);
    }
    index++;
  }
  return status;
}

int dtarnSessionModelsErase(bool eraseNotDisplayed) {
  int previous = 0;
  Sweep sweep;
  for (bool first = true;; first = false) {
    sweep = Sweep();
    for (const int type : sweptTypes) eraseType(type, &sweep);
    if (sweep.left == 0) return 0;
    if (!first && (!sweep.erased || sweep.listed >= previous)) break;
    previous = sweep.listed;
  }
  constexpr char kFailed[] = "Failed to erase %d files in session (%d %d)\n";
  if (!eraseNotDisplayed) {
    return dpgError(56321, 1, kFailed, sweep.left, previous, sweep.listed);
  }
  dpgWarning(1, kFailed, sweep.left, previous, sweep.listed);
  const int status = ZemMdlEraseNotDisplayed();
  if (status != 0) {
    return dpgError(
        56321, 1, "Failed to erase all models not referenced in session with error [%d]\n", status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "All models not referenced in session erased successfully.\n");
  return 0;
}
