#include "driver/dvcon/libraries/data_management.h"

#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include "driver/dvcon/libraries/sync_library.h"
#include "driver/dvcon/packages/package_export.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/names/naming.h"

namespace {

enum Method : int32_t { METHOD_UNKNOWN = 0, METHOD_NONE = 1, METHOD_HOST = 2, METHOD_LIBRARY = 3 };

// The library that copies models to the disk. This is plain memory without a destructor, because
// dvconFileSyncTerminate closes the library at the end of the process.
dvconSyncLibrary library;
void* extraArgument;
int32_t method = METHOD_UNKNOWN;
bool modelIsOpen;

// A model in a workspace of the data-management system, with the names that the request has for it.
struct Model {
  std::string name;
  const char* workspace;
  const char* part;
  const char* form;
};

// What the library for data management has delivered for a model: the path of the copied file or,
// if the library keeps the model for itself, its own pointer to the model.
struct Brought {
  std::string localFile;  // "" if the library keeps the model for itself
  void* handle = nullptr;
};

std::string toLibrary(const std::string& name) {
  if (library.utf8 == dpgUtf8IsEnabled()) {
    return library.utf8 || !dpgLanguageIsEnglish() ? name : dpgStringUtf8ToDapi(name.c_str());
  }
  return library.utf8 ? dpgStringDapiToUtf8(name.c_str())
                      : dpgStringConvert(DPG_CHARSET_DEFAULT, DPG_CHARSET_UTF8, name.c_str());
}

std::string fromLibrary(const std::string& name) {
  if (library.utf8 == dpgUtf8IsEnabled()) return name;
  return library.utf8 ? dpgStringUtf8ToDapi(name.c_str())
                      : dpgStringConvert(DPG_CHARSET_UTF8, DPG_CHARSET_DEFAULT, name.c_str());
}

std::string sourceName(const Model& model) {
  const dpgOwned<char> source(dpgSourceNameCreate(toLibrary(model.name).c_str(), nullptr,
                                                  model.workspace, model.part, model.form));
  const std::string name = source ? source.get() : "";
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Downloading TQRB file: %s - %d\n",
             dvconPasswordMask(name.data(), name.size()).c_str(), 1);
  return name;
}

bool failSync(const drcpFile* recipe, const Model& model, int result, const char* message) {
  dpgError(13032, 1, "TQRB worker failed to sync file \"%s\"\n", model.name.c_str());
  dvconSyncFailureReport(recipe, result, message);
  return false;
}

// Evaluates what the library for data management has returned after copying `model`. `result` is
// above 0 on success, `localFile` is the path of the copied file or null, and `message` is a text
// for the log. Stores the path in `brought`. Returns false after an error if the library has
// failed.
bool take(const drcpFile* recipe, const Model& model, int result, const char* localFile,
          const char* message, Brought* brought) {
  if (result <= 0) return failSync(recipe, model, result, message);
  modelIsOpen = true;
  dvconProgressComplete();
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Download complete, %d %d [%s]\n",
             result, brought->handle != nullptr, dpgShown(localFile));
  dvconSyncMessageMonitor(message);
  brought->localFile = localFile ? fromLibrary(localFile) : "";
  dpgFileNameToSlashes(brought->localFile.data());
  return true;
}

// Calls a function of the library that copies models from the data-management system, and returns
// its result. The log gets a line before and after it, because the call may take long.
template <class Call>
int callWatched(const char* function, Call call) {
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "\n%s : Enter\n", function);
  const int result = call();
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "%s : Exit\n", function);
  return result;
}

// Returns whether only the model itself is copied from the data-management system, without the
// models to which it refers.
bool takesModelAlone() {
  return dvconRunState.singleLevelMode == DVCON_LEVELS_VIEW_SINGLE && library.syncModelAlone;
}

bool syncOne(const drcpFile* recipe, const Model& model, Brought* brought) {
  char* localFile = nullptr;
  char* message = nullptr;
  const bool isAlone = takesModelAlone();
  const char* function = isAlone ? "Worker_sync_model_nodependents" : "Worker_sync_model";
  const int result = callWatched(function, [&] {
    return (isAlone ? library.syncModelAlone : library.syncModel)(
        sourceName(model).c_str(), &localFile, &brought->handle, library.context, &message);
  });
  return take(recipe, model, result, localFile, message, brought);
}

// ---- The models of a package export

// The library for data management returns a list of the files that it has copied to the disk.
// Converts the list to one list for each of the `count` models, and frees the original. The list of
// a model whose files were up to date is empty.
dvconUpdatedFiles takeUpdated(char** list, size_t count) {
  dvconUpdatedFiles updated(list ? count : 0);
  char** entry = list;
  for (std::vector<std::string>& group : updated) {
    for (; *entry; entry++) {
      group.push_back(fromLibrary(*entry));
      free(*entry);
    }
    entry++;
  }
  free(list);
  return updated;
}

bool syncAll(const drcpFile* recipe, const Model& model, const std::vector<std::string>& models,
             Brought* brought) {
  std::vector<const char*> names;
  for (const std::string& name : models) names.push_back(name.c_str());
  names.push_back(nullptr);
  char** updated = nullptr;
  char* localFile = nullptr;
  char* message = nullptr;
  const int result = callWatched("Worker_sync_models", [&] {
    return library.syncModels(sourceName(model).c_str(), names.data(),
                              static_cast<int>(models.size()), &updated, &localFile,
                              library.context, &message);
  });
  if (result > 0) dvconPackageSyncListSet(takeUpdated(updated, models.size()));
  return take(recipe, model, result, localFile, message, brought);
}

// A job can export a package, an archive with the files of one product. Returns the folder in which
// the files of all its models are collected, or "" after an error.
std::string makePackageFolder(const drcpFile* recipe) {
  dpgOwned<char> folder(drcpFileSourceOutputPath(recipe));
  if (folder) return folder.get();
  folder.reset(dpgTempDirectoryCreate(nullptr, "ksa_src"));
  if (folder) {
    dvconRunState.packageSyncDirectoryMade = true;  // it is removed even if the job fails
    return folder.get();
  }
  dpgError(13038, 1, "Failed to create source output path.\n");
  return "";
}

bool syncOneByOne(const drcpFile* recipe, const Model& model,
                  const std::vector<std::string>& models, Brought* brought) {
  const std::string folder = makePackageFolder(recipe);
  if (folder.empty()) return false;
  dvconRunState.packageSyncDirectory = folder;
  // The library for data management can keep only one model open. The job's own model is copied
  // last, so it stays open. It is converted even if the list lacks it.
  std::vector<std::string> inOrder = models;
  std::erase(inOrder, model.name);
  inOrder.push_back(model.name);
  std::map<std::string, std::string> files;  // by the names in the list, which may have versions
  for (const std::string& name : inOrder) {
    dvconFileSyncClose();
    *brought = {};
    const Model next = {name, model.workspace, model.part, model.form};
    if (!syncOne(recipe, next, brought)) return false;
    const size_t slash = brought->localFile.rfind('/');
    const std::string file = brought->localFile.substr(slash + 1);
    files[name] = file.empty() ? name : file;
    if (slash == std::string::npos) continue;
    dvconSyncedFilesCopy(brought->localFile.substr(0, slash + 1), folder, file.c_str());
  }
  std::vector<std::string> copied;
  for (const std::string& name : models) copied.push_back(files[name]);
  dvconPackageSyncListSet(dvconUpdatedListCreate(copied));
  return true;
}

bool bring(const drcpFile* recipe, const Model& model, Brought* brought) {
  if (!dvconRunState.packageSync || takesModelAlone()) return syncOne(recipe, model, brought);
  const char* folder = dpgEmptyIfNull(dvconCurrent->outputDirectory);
  const std::vector<std::string> models = dvconPkgsyncListRead(std::string(folder) + "/pkgsync");
  return library.syncModels ? syncAll(recipe, model, models, brought)
                            : syncOneByOne(recipe, model, models, brought);
}

int refuseAccess(const char* model) {
  const std::string reason =
      std::string("No method of accessing Halden dataset - cannot convert [") + model +
      "]. Probably file sync is not enabled on worker side.";
  dpgError(13025, 1, "%s\n", reason.c_str());
  dvconServerTell("ERROR: " + reason);
  return 0;
}

// Each job has its own recipe, so the next one can get its models in another way. The library stays
// loaded meanwhile.
void chooseMethod(drcpFile* recipe) {
  method = drcpFileGetInteger(recipe->adapter, "haldenMethod", METHOD_NONE);
  if (method == METHOD_HOST) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Halden access via adapter (%d)\n",
               method);
  } else if (method == METHOD_LIBRARY && !library.library) {
    dvconFileSyncLoad(recipe, extraArgument, &library);
  }
}

}  // namespace

int dvconHaldenAccess(drcpFile* recipe, char** source, char** workspace, const char* part,
                      const char* form, char** directory, int32_t* handle) {
  chooseMethod(recipe);
  if (method == METHOD_HOST) return 1;
  if (method == METHOD_NONE) return refuseAccess(*source);
  if (method != METHOD_LIBRARY) {
    dpgError(13057, 1, "Halden access method incorrectly configured (%d)\n", method);
    return 0;
  }
  if (!library.library) {
    dpgError(13031, 1, "TQRB worker not available, cannot access Halden dataset.\n");
    method = METHOD_UNKNOWN;
    return 0;
  }
  dvconStageReport(DVF_STAGE_LONG, "Downloading file using TQRB");
  Brought brought;
  if (!bring(recipe, {*source, *workspace, part, form}, &brought)) return 0;
  if (!brought.localFile.empty()) {
    dpgReplaceText(source, brought.localFile.c_str());
    const size_t slash = brought.localFile.rfind('/');
    dpgReplaceText(directory, brought.localFile.substr(0, slash + 1).c_str());
  }
  dpgReplaceText(workspace, brought.handle ? ":KSTEL_INTERNAL:" : nullptr);
  if (handle) *handle = brought.handle != nullptr;
  return 1;
}

void dvconFileSyncClose() {
  if (!modelIsOpen) return;
  dvconStageReport(DVF_STAGE_LONG, "Closing TQRB file");
  modelIsOpen = false;
  char* message = nullptr;
  library.cleanModel(library.context, &message);
  dvconProgressComplete();
  dvconMonitorLine(DVCON_MONITOR_REQUESTS, "Closing complete.\n");
  dvconSyncMessageMonitor(message);
}

void dvconFileSyncTerminate() {
  dvconFileSyncClose();
  dvconSyncLibraryClose(&library);
  method = METHOD_UNKNOWN;
}

void dvconPackageSyncCountSet(int32_t count) { dvconRunState.packageSyncCount = count; }

int32_t dvconPackageSyncCountGet() {
  return method == METHOD_HOST || method == METHOD_LIBRARY ? dvconRunState.packageSyncCount : 0;
}

void dvconFileSyncExtraSet(void* extra) { extraArgument = extra; }
