#include "converter/entry/source_files.h"

#include <functional>
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "driver/dvcon/packages/package_export.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/naming.h"

namespace {

// Converts the path of a folder to the form that the host expects: with backslashes and without a
// separator at the end.
std::u16string hostFolder(std::string path) {
  if (path.ends_with('/')) path.pop_back();
  dpgFileNameToBackslashes(path.data());
  return dtarnWide(path.c_str());
}

// ---- Packages: the models of a list, and the files that came with each

ZemMdlnameRecord nameRecord(const std::string& file) {
  ZemMdlnameRecord record = {};
  const size_t dot = file.rfind('.');
  const std::u16string name = dtarnWide(file.substr(0, dot).c_str());
  name.copy(record.name, ZEM_MDLNAME_SIZE - 1);
  if (dot != std::string::npos) record.type = dtarnFileTypeFromExt(file.c_str() + dot + 1);
  return record;
}

// The host writes either the file `model` or, in its place, a small "accelerator" file (.xas,
// .xpr). Returns the name of the one that exists in `folder`.
std::string updatedFile(const std::string& folder, const std::string& model) {
  const size_t dot = model.rfind('.');
  const std::string base = model.substr(0, dot), type = dpgLowered(model.substr(dot + 1));
  const std::string accelerator = base + (type == "asm" ? ".xas" : ".xpr");
  const bool isThere = dpgFileExists((folder + model).c_str());
  return !isThere && dpgFileExists((folder + accelerator).c_str()) ? accelerator : model;
}

// Returns true if a host function has succeeded. Otherwise reports an error with this code and
// message, and returns false.
bool succeeded(int status, int32_t code, const char* message) {
  if (status != 0) dpgError(code, 1, message, status);
  return status == 0;
}

// Makes the host write objects of the current workspace into a folder. `kind` (ZEM_EXPORT_...)
// tells what the array `objects` contains. Returns false after it has reported an error.
bool exportObjects(int kind, void* objects, const std::string& folder) {
  return succeeded(ZemCurrentWorkspaceExport(kind, objects, hostFolder(folder).c_str()), 56320,
                   "ZemCurrentWorkspaceExport failed, error %d\n");
}

bool exportPackage(const dtarnFile* job, const std::string& folder) {
  const std::vector<std::string> models = dvconPkgsyncListOfJob(job->file);
  if (models.empty()) {
    dpgError(56326, 1, "Failed to create list of Updated files for Lumo Zem.\n");
    return false;
  }
  dtarnHostArray<ZemMdlnameRecord> names;
  if (!succeeded(ZemArrayAlloc(0, 1, &names.data), 56241,
                 "ZemArrayAlloc failed in dtarnModelsExport (err = %d).\n")) {
    return false;
  }
  for (const std::string& model : models) {
    const ZemMdlnameRecord record = nameRecord(dtarnNameWithoutVersion(model));
    if (!succeeded(ZemArrayObjectAdd(&names.data, 1, &record), 56241,
                   "ZemArrayObjectAdd failed in dtarnModelsExport (err = %d).\n")) {
      return false;
    }
  }
  dvconStageReport(DVF_STAGE_LONG, "Exporting Models");
  if (!exportObjects(ZEM_EXPORT_NAMES, names.data, folder)) return false;
  dvconUpdatedFiles updated;
  for (const std::string& model : models) updated.push_back({updatedFile(folder, model)});
  dvconPackageSyncListSet(updated);
  dvconProgressComplete();
  return true;
}

bool exportModel(const char16_t* url, const std::string& folder) {
  dtarnHostArray<const char16_t*> urls;
  if (!succeeded(ZemArrayAlloc(0, 1, &urls.data), 56241,
                 "ZemArrayAlloc failed in dtarnModelExport (err = %d).\n") ||
      !succeeded(ZemArrayObjectAdd(&urls.data, 1, &url), 56241,
                 "ZemArrayObjectAdd failed in dtarnModelExport (err = %d).\n")) {
    return false;
  }
  dvconStageReport(DVF_STAGE_LONG, "Exporting Model");
  if (!exportObjects(ZEM_EXPORT_URLS, urls.data, folder)) return false;
  dvconProgressComplete();
  return true;
}

bool failForFolder() {
  dpgError(56319, 1, "Source export failed - failed to get output path\n");
  return false;
}

// Adds source files to the output of the job. `write` must save them into the folder that it gets,
// a temporary one, and return whether it has succeeded. The host can't write into the final folder
// directly, because that may contain other files of the user.
bool bringSources(dtarnFile* job, const std::function<bool(const std::string& folder)>& write) {
  if (!dpgOwned<char>(dvfFileSourceOutputPath(job->file))) return failForFolder();
  const dpgTemporaryFolder written("ksa_model");
  return written && write(written.path()) && dvconSourcesAdd(job->file, written.path());
}

// Returns whether the job exports a package, which contains the source files of several models. The
// converter must then supply the list of these files.
bool isPackage(const dtarnFile* job) {
  return (job->file->stateFlags & DVF_STATE_PACKAGE_EXPORT) &&
         (job->file->outputFlags & DVF_OUTPUT_SOURCE) &&
         *dpgEmptyIfNull(dtarnFileWorkspaceGet(job));
}

}  // namespace

bool dtarnWantsSourceOnly(const dtarnFile* job) {
  constexpr uint32_t kKinds = DVF_OUTPUT_SOURCE | DVF_OUTPUT_DRAWING | DVF_OUTPUT_SUB_COMPONENT;
  return (job->file->outputFlags & kKinds) == DVF_OUTPUT_SOURCE &&
         job->file->shapeWriterCount == 0 && job->model->mode != DTARN_MODE_MINIMUM;
}

bool dtarnPackageSave(dtarnFile* job) {
  if (!isPackage(job) || dvconPackageSyncListIsSet()) return true;
  return bringSources(job, [job](const std::string& folder) { return exportPackage(job, folder); });
}

bool dtarnSourceSave(dtarnFile* job) {
  if (isPackage(job)) return true;
  if (!dpgOwned<char>(dvfFileSourceOutputPath(job->file))) {
    // Without the folder, the result would lack the models that the recipe asks for.
    const bool isMissed =
        (job->file->outputFlags & DVF_OUTPUT_SOURCE) &&
        drcpFileGetString(job->file->recipe->adapter, "sourceOutputPath", nullptr);
    dpgErrors.jobFailed |= isMissed;
    return !isMissed;
  }
  return bringSources(job, [job](const std::string& folder) {
    return dtarnModelSave(job->model->model, folder.c_str()) == 0;
  });
}

int dtarnModelSave(ZemMdl model, const char* folder) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Saving model to [%s]\n", folder);
  dvconStageReport(DVF_STAGE_LONG, "Saving Model");
  if (!succeeded(ZemMdlnameBackup(model, hostFolder(folder).c_str()), 56314,
                 "ZemMdlnameBackup failed, error %d\n")) {
    return -1;
  }
  dvconProgressComplete();
  return 0;
}

bool dtarnSourceExport(dtarnFile* job, const char16_t* url) {
  return bringSources(job, [job, url](const std::string& folder) {
    dtarnModelCloseAll(true);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Exporting model to [%s]\n",
               folder.c_str());
    return job->file->stateFlags & DVF_STATE_PACKAGE_EXPORT ? exportPackage(job, folder)
                                                            : exportModel(url, folder);
  });
}
