#include "converter/entry/source_files.h"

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
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/naming.h"

namespace {

// The host wants the folder without its last separator.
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

// A model itself, or the small file that the host has written in its place.
std::string updatedFile(const std::string& folder, const std::string& model) {
  const size_t dot = model.rfind('.');
  const std::string base = model.substr(0, dot), type = dpgLowered(model.substr(dot + 1));
  const std::string accelerator = base + (type == "asm" ? ".xas" : ".xpr");
  const bool isThere = dpgFileExists((folder + model).c_str());
  return !isThere && dpgFileExists((folder + accelerator).c_str()) ? accelerator : model;
}

int exportPackage(const dtarnFile* job, const std::string& folder) {
  const std::vector<std::string> models = dvconPkgsyncListOfJob(job->file);
  if (models.empty()) {
    return dpgError(56326, 1, "Failed to create list of Updated files for Lumo Zem.\n");
  }
  dtarnHostArray<ZemMdlnameRecord> names;
  int status = ZemArrayAlloc(0, 1, &names.data);
  if (status != 0) {
    return dpgError(56241, 1, "ZemArrayAlloc failed in dtarnModelsExport (err = %d).\n", status);
  }
  for (const std::string& model : models) {
    const ZemMdlnameRecord record = nameRecord(dtarnNameWithoutVersion(model));
    status = ZemArrayObjectAdd(&names.data, 1, &record);
    if (status != 0) {
      return dpgError(56241, 1, "ZemArrayObjectAdd failed in dtarnModelsExport (err = %d).\n",
                      status);
    }
  }
  dvconStageReport(DVF_STAGE_LONG, "Exporting Models");
  status = ZemCurrentWorkspaceExport(ZEM_EXPORT_NAMES, names.data, hostFolder(folder).c_str());
  if (status != 0) {
    return dpgError(56320, 1, "ZemCurrentWorkspaceExport failed, error %d\n", status);
  }
  dvconUpdatedFiles updated;
  for (const std::string& model : models) updated.push_back({updatedFile(folder, model)});
  dvconPackageSyncListSet(updated);
  dvconProgressComplete();
  return 0;
}

int exportModel(const char16_t* url, const std::string& folder) {
  dtarnHostArray<const char16_t*> urls;
  int status = ZemArrayAlloc(0, 1, &urls.data);
  if (status != 0) {
    return dpgError(56241, 1, "ZemArrayAlloc failed in dtarnModelExport (err = %d).\n", status);
  }
  status = ZemArrayObjectAdd(&urls.data, 1, &url);
  if (status != 0) {
    return dpgError(56241, 1, "ZemArrayObjectAdd failed in dtarnModelExport (err = %d).\n", status);
  }
  dvconStageReport(DVF_STAGE_LONG, "Exporting Model");
  status = ZemCurrentWorkspaceExport(ZEM_EXPORT_URLS, urls.data, hostFolder(folder).c_str());
  if (status != 0) {
    return dpgError(56320, 1, "ZemCurrentWorkspaceExport failed, error %d\n", status);
  }
  dvconProgressComplete();
  return 0;
}

int failForFolder() {
  return dpgError(56319, 1, "Source export failed - failed to get output path\n");
}

// Whether the host has to bring the source files of a list.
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

int dtarnPackageSave(dtarnFile* job) {
  if (!isPackage(job) || dvconPackageSyncListIsSet()) return 0;
  const dpgOwned<char> folder(dvfFileSourceOutputPath(job->file));
  return folder ? exportPackage(job, folder.get()) : failForFolder();
}

int dtarnSourceSave(dtarnFile* job) {
  if (isPackage(job)) return 0;
  const dpgOwned<char> folder(dvfFileSourceOutputPath(job->file));
  if (!folder) return 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Saving model to [%s]\n", folder.get());
  dvconStageReport(DVF_STAGE_LONG, "Saving Model");
  const int status = ZemMdlnameBackup(job->model->model, hostFolder(folder.get()).c_str());
  if (status != 0) return dpgError(56314, 1, "ZemMdlnameBackup failed, error %d\n", status);
  dvconProgressComplete();
  return 0;
}

int dtarnSourceExport(dtarnFile* job, const char16_t* url) {
  const dpgOwned<char> folder(dvfFileSourceOutputPath(job->file));
  if (!folder) return failForFolder();
  dtarnModelCloseAll(true);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Exporting model to [%s]\n", folder.get());
  return job->file->stateFlags & DVF_STATE_PACKAGE_EXPORT ? exportPackage(job, folder.get())
                                                          : exportModel(url, folder.get());
}
