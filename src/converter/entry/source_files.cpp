#include "converter/entry/source_files.h"

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/session.h"
#include "converter/entry/work_folder.h"
#include "converter/models/assembly.h"
#include "driver/dvcon/packages/package_export.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"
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
bool bringSources(dtarnFile* job, const std::function<bool(const std::string& folder)>& write,
                  const dvconOriginOf& originOf = nullptr) {
  if (!dpgOwned<char>(dvfFileSourceOutputPath(job->file))) return failForFolder();
  const dpgTemporaryFolder written("ksa_model");
  return written && write(written.path()) && dvconSourcesAdd(job->file, written.path(), originOf);
}

// Tells from which folders the files came that the host saves with a model.
class Origins {
 public:
  explicit Origins(ZemMdl model) {
    add(model);
    dtarnModelPath path;
    if (dtarnModelPathGet(model, &path) == 0) besideModel_ = path.directory;
  }

  // Returns the folder from which the host took a file that it has saved, or "" if that is unknown.
  std::string of(const std::string& file) const {
    const auto loaded = folders_.find(dpgLowered(file));
    if (loaded != folders_.end()) return loaded->second;
    // The host takes files of models that it hasn't loaded, and pictures, from the model's folder.
    const bool isBeside =
        !besideModel_.empty() && !plat::ExistingVersion(besideModel_ + file).empty();
    return isBeside ? besideModel_ : "";
  }

 private:
  void add(ZemMdl model) {
    if (!visited_.insert(model).second) return;
    // A variant from a family table is in the file of its generic model.
    ZemMdl generic = nullptr;
    if (ZemFaminstanceGenericGet(model, 0, &generic) == 0 && generic) add(generic);
    dtarnModelPath path;
    if (dtarnModelPathGet(model, &path) != 0) return;
    folders_[dpgLowered(path.name + "." + path.extension)] = path.directory;
    int type = 0;
    if (ZemMdlTypeGet(model, &type) != 0 || type != ZEM_MDL_ASSEMBLY) return;
    for (const ZemFeature& component : dtarnComponentsOf(model, false)) {
      ZemMdl loaded = nullptr;
      if (ZemAsmcompMdlGet(&component, &loaded) == 0 && loaded) add(loaded);
    }
  }

  std::unordered_set<ZemMdl> visited_;
  std::unordered_map<std::string, std::string> folders_;  // of loaded models, by their files' names
  std::string besideModel_;
};

// Adds the files of a model, and of all models that it refers to, to the output of the job.
bool bringModel(dtarnFile* job, ZemMdl model) {
  const Origins origins(model);
  return bringSources(
      job,
      [model](const std::string& folder) { return dtarnModelSave(model, folder.c_str()) == 0; },
      [&origins](const std::string& file) { return origins.of(file); });
}

// ---- Models that the recipe's search paths lead to

// Returns whether the job has to save the files of components that the host hasn't loaded. In other
// jobs, each of these components has a request of its own, which saves its files.
bool savesComponents(const dtarnFile* job) {
  const uint32_t flags = job->file->outputFlags;
  const bool isAlone = (flags & DVF_OUTPUT_LINK) || !(flags & DVF_OUTPUT_SUB_COMPONENT) ||
                       dtarnFileTypeIsDrawing(job->model->fileType);
  return isAlone && !dtarnFileWorkspaceGet(job);
}

// With a model, the host saves those of its components. If it hasn't loaded them, it takes their
// files from the folder of the assembly. But the conversion also finds components in the recipe's
// search paths. This class saves their files, too: `write` must save the model that it gets, with
// all models that it refers to, and return whether it has succeeded.
class FoundModels {
 public:
  FoundModels(dtarnFile* job, std::function<bool(ZemMdl found)> write)
      : job_(job), write_(std::move(write)) {}

  // Saves the models that are found for the job's own model.
  bool saveForJob() {
    const dtarnModel& top = *job_->model;
    dtarnHostArray<ZemMdl> shown;
    if (!dtarnFileTypeIsDrawing(top.fileType)) {
      search(top.model, top.mode == DTARN_MODE_MINIMUM);
    } else if (ZemDrawingSolidsCollect(top.model, &shown.data) == 0 && shown.measure()) {
      for (int i = 0; i < shown.count; i++) search(shown.data[i], false);
    }
    return save();
  }

  // Saves the models that are found for a model in the host's memory.
  bool saveFor(ZemMdl model) {
    search(model, false);
    return save();
  }

 private:
  struct Found {
    std::unique_ptr<dtarnModel> model;
    bool isSaved;  // it lies beside its assembly, so the host has saved it with that
  };

  // Returns false after it has reported that a model can't be saved.
  bool save() {
    while (!found_.empty()) {
      const Found next = std::move(found_.back());
      found_.pop_back();
      if (!save(next)) return false;
    }
    return true;
  }

  // Looks for components that aren't loaded, in a model that is in the host's memory and in all
  // loaded models below it. `isBare` tells that it is an assembly without its components.
  void search(ZemMdl model, bool isBare) {
    dtarnModelPath path;
    if (!searched_.insert(model).second || dtarnModelPathGet(model, &path) != 0) return;
    dtarnModel parent;
    parent.directory = path.directory;
    for (const ZemFeature& component : dtarnComponentsOf(model, isBare)) {
      ZemMdl loaded = nullptr;
      if (ZemAsmcompMdlGet(&component, &loaded) == 0 && loaded) {
        search(loaded, false);
        continue;
      }
      auto child = std::make_unique<dtarnModel>();
      if (dtarnModelGetFilePathAndNames(job_, &parent, &component, child.get()) != 0) continue;
      const bool isSaved = dtarnModelIsFrom(model, child->directory);
      const bool isDone = child->fileMissing ||
                          (isSaved && !dtarnFileTypeIsAssembly(child->fileType)) ||
                          !names_.insert(child->fileName + child->modelName).second;
      if (!isDone) found_.push_back({std::move(child), isSaved});
    }
  }

  bool save(const Found& found) {
    const dtarnModel& model = *found.model;
    const dtarnDirectoryScope directory(model.directory);
    bool isLoaded = false;
    const ZemMdl loaded =
        dtarnModelFindOrLoad(dtarnWide(model.modelName.c_str()).c_str(), model.fileType, &isLoaded);
    if (!loaded) {
      dpgError(DTARN_ERROR_MISSING_FILE, 1, "%s can't be loaded, so its file isn't saved\n",
               model.fileName.c_str());
      return false;
    }
    const bool isSaved = found.isSaved || write_(loaded);
    search(loaded, isLoaded && dtarnFileTypeIsAssembly(model.fileType));
    if (isLoaded && ZemMdlErase(loaded) == 0) searched_.erase(loaded);
    return isSaved;
  }

  dtarnFile* job_;
  std::function<bool(ZemMdl found)> write_;
  std::unordered_set<ZemMdl> searched_;
  std::unordered_set<std::string> names_;  // of all models that have been in found_
  std::vector<Found> found_;
};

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
  // The library for data management may have copied the models of a package already.
  const bool isGathered =
      (job->file->stateFlags & DVF_STATE_PACKAGE_EXPORT) && dvconPackageSyncListIsSet();
  if (isGathered || isPackage(job)) return true;
  if (!dpgOwned<char>(dvfFileSourceOutputPath(job->file))) {
    // Without the folder, the result would lack the models that the recipe asks for.
    const bool isMissed =
        (job->file->outputFlags & DVF_OUTPUT_SOURCE) &&
        drcpFileGetString(job->file->recipe->adapter, "sourceOutputPath", nullptr);
    dpgErrors.jobFailed |= isMissed;
    return !isMissed;
  }
  const auto bring = [job](ZemMdl model) { return bringModel(job, model); };
  return bring(job->model->model) &&
         (!savesComponents(job) || FoundModels(job, bring).saveForJob());
}

bool dtarnFoundModelsSave(dtarnFile* job, ZemMdl model, const std::string& folder) {
  if (*dpgEmptyIfNull(dtarnFileWorkspaceGet(job))) return true;
  dvconSavedModels saved;
  const Origins origins(model);
  for (const plat::FoundFile& file : plat::Find(folder + "*")) {
    saved[file.name] = origins.of(file.name);
  }
  const auto write = [&](ZemMdl found) {
    const dpgTemporaryFolder written("ksa_model");
    if (!written || dtarnModelSave(found, written.path().c_str()) != 0) return false;
    const Origins originsOfFound(found);
    for (const plat::FoundFile& file : plat::Find(written.path() + "*")) {
      const std::string from = written.path() + file.name, to = folder + file.name;
      if (!dvconSavedModelAdd(&saved, from, to, originsOfFound.of(file.name))) return false;
      if (!dpgFileExists(to.c_str()) && dpgFileMove(to.c_str(), from.c_str()) != 0) return false;
    }
    return true;
  };
  return FoundModels(job, write).saveFor(model);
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
