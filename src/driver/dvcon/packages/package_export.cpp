#include "driver/dvcon/packages/package_export.h"

#include <algorithm>
#include <cstdio>
#include <unordered_set>

#include "driver/dvcon/packages/source_archive.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/directory_list.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/names/safe_name.h"

namespace {

constexpr char kManifest[] = "ksoa_manifest.xml";

void monitor(const char* line) { dvconMonitorLine(DVCON_MONITOR_COMPLETION, line); }

std::string escaped(const std::string& name) {
  std::string text(6 * name.size() + 1, '\0');
  dpgFileNameEscapeXml(name.c_str(), text.data());
  return text.c_str();
}

std::string withoutVersion(const std::string& name) {
  const char* version = dpgFileNameVersion(name.c_str());
  return version ? name.substr(0, static_cast<size_t>(version - name.c_str())) : name;
}

std::string manifestOf(const std::vector<std::string>& models, const dvconUpdatedFiles& updated) {
  std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<SynchedContents>\n";
  for (size_t i = 0; i < models.size(); i++) {
    text += "   <contentHolder name=\"" + escaped(models[i]) + "\">\n";
    if (i < updated.size()) {
      for (const std::string& item : updated[i]) {
        text += "      <contentItem>" + escaped(item) + "</contentItem>\n";
      }
    }
    text += "   </contentHolder>\n";
  }
  return text + "</SynchedContents>\n";
}

bool dvconManifestWrite(const std::string& path, const std::vector<std::string>& models,
                        const dvconUpdatedFiles& updated) {
  monitor("Creating Manifest file :\n");
  const std::string text = manifestOf(models, updated);
  FILE* file = plat::FopenOwn(path.c_str(), "w");
  const bool written = file && fputs(text.c_str(), file) >= 0;
  const bool closed = !file || fclose(file) == 0;
  if (written && closed) return true;
  dpgError(13039, 1, "Failed to create manifest file for halden Package export.\n");
  return false;
}

std::vector<std::string> dvconZipListCreate(const std::vector<std::string>& models,
                                            const dvconUpdatedFiles& updated) {
  monitor("Creating list of files to zip :\n");
  std::vector<std::string> files;
  for (const auto& group : updated) {
    for (const std::string& name : group) {
      if (!name.empty()) files.push_back(name);
    }
  }
  files.insert(files.end(), models.begin(), models.end());
  files.push_back(kManifest);
  // The archive is made by names without versions: "bolt.prt" also stands for "bolt.prt.3".
  for (std::string& name : files) name = withoutVersion(name);
  return files;
}

// Warns of models in the list "pkgsync" of which the package gets no file. `folder` has the files
// that can be packed.
void warnOfMissing(const std::string& folder, const std::vector<std::string>& models,
                   const dvconUpdatedFiles& updated) {
  std::unordered_set<std::string> there;
  const auto key = [](const std::string& name) { return dpgLowered(withoutVersion(name)); };
  for (const plat::FoundFile& file : plat::Find(folder + "*")) there.insert(key(file.name));
  const auto isThere = [&](const std::string& name) { return there.contains(key(name)); };
  for (size_t i = 0; i < models.size(); i++) {
    const bool hasFile =
        i < updated.size() && std::any_of(updated[i].begin(), updated[i].end(), isThere);
    if (hasFile || isThere(models[i])) continue;
    dpgWarning(1, "The package lacks %s, which its list names: there is no such file\n",
               models[i].c_str());
  }
}

// Returns the path of the archive with the source files of a job. If the job makes a package, the
// archive is placed beside it.
std::string archiveOf(const dvfFile* file) {
  if (!file->packageDirectory) return dvfFileOutputPath(file, file->outputName, "kso");
  return dpgOwned<char>(dpgFileNameBuild(file->packageDirectory, file->outputName, "kso")).get();
}

bool packFiles(const std::string& folder, const std::string& archive,
               const std::vector<std::string>& files) {
  std::vector<const char*> names;
  for (const std::string& file : files) names.push_back(file.c_str());
  return dfuZipCreateFiltered(folder.c_str(), archive.c_str(), names.data(),
                              static_cast<int32_t>(names.size())) == 0;
}

bool packExport(const dvfFile* file, const std::string& folder, const std::string& archive) {
  const dvconRun& run = dvconRunState;
  const std::vector<std::string> models = dvconPkgsyncListOfJob(file);
  if (!dvconManifestWrite(folder + kManifest, models, run.updatedFiles)) return false;
  if (!run.updatedFilesKnown) {
    dpgError(13036, 1, "Failed to create list of files to zip for halden Package export.\n");
    return false;
  }
  warnOfMissing(folder, models, run.updatedFiles);
  const bool isPacked = packFiles(folder, archive, dvconZipListCreate(models, run.updatedFiles));
  // Unless the recipe names a folder, the models lie where the data management has copied them. No
  // other file may stay there.
  if (!*drcpFileGetString(file->recipe->adapter, "sourceOutputPath", "")) {
    dpgRemove((folder + kManifest).c_str());
  }
  return isPacked;
}

// Moves models into the folder with the source files of the job. If that already contains another
// file of the same name, it is kept and the job fails. Returns false after an error.
bool bringModels(const std::string& folder, const std::vector<dpgJobFile>& models) {
  std::string inTheWay;
  if (dpgTemporaryIsOwn(folder) && dpgJobFilesBring(folder, models, &inTheWay)) return true;
  if (!inTheWay.empty()) {
    dpgError(13062, 1,
             "%s is another model and stays: \"sourceOutputPath\" needs a folder without it\n",
             dpgTemporaryShown(inTheWay).c_str());
  }
  dpgErrors.jobFailed = true;  // last, because dpgErrorGetReason ignores later errors
  return false;
}

}  // namespace

std::vector<std::string> dvconPkgsyncListRead(const std::string& path) {
  monitor("Reading list of files in pkgsync :\n");
  std::vector<std::string> models;
  FILE* list = plat::FopenRegular(path.c_str(), "rb");
  std::string line;
  const auto add = [&] {
    if (line.ends_with('\r')) line.pop_back();
    if (dvfSafeName(line) != line) {
      dpgWarning(1, "Left out \"%s\" of the package: it is no name of a file\n", line.c_str());
    } else if (!line.empty()) {
      models.push_back(line);
      monitor((line + "\n").c_str());
    }
    line.clear();
  };
  for (int byte = 0; list && (byte = getc(list)) != EOF;) {
    if (byte == '\n' || byte == '\0') {
      add();
    } else {
      line += static_cast<char>(byte);
    }
  }
  add();
  if (list) fclose(list);
  return models;
}

std::vector<std::string> dvconPkgsyncListOfJob(const dvfFile* file) {
  return dvconPkgsyncListRead(std::string(dpgEmptyIfNull(file->outputLocation)) + "/pkgsync");
}

dvconUpdatedFiles dvconUpdatedListCreate(const std::vector<std::string>& models) {
  dvconUpdatedFiles updated;
  for (const std::string& model : models) updated.push_back({model});
  return updated;
}

void dvconPackageSyncListSet(const dvconUpdatedFiles& updated) {
  dvconRunState.updatedFiles = updated;
  dvconRunState.updatedFilesKnown = true;
}

bool dvconPackageSyncListIsSet() { return dvconRunState.updatedFilesKnown; }

bool dvconSavedModelAdd(dvconSavedModels* saved, const std::string& path, const std::string& target,
                        const std::string& origin) {
  const std::string name = dpgFileNameSkipPath(target.c_str());
  const auto [earlier, isNew] = saved->try_emplace(name, origin);
  if (isNew || (!origin.empty() && earlier->second == origin) ||
      plat::HaveSameContents(path.c_str(), target.c_str()).value_or(true)) {
    return true;
  }
  dpgError(13062, 1, "Two models of this job are called %s: only one of them can be saved\n",
           name.c_str());
  dpgErrors.jobFailed = true;  // last, because dpgErrorGetReason ignores later errors
  return false;
}

bool dvconSourcesAdd(const dvfFile* file, const std::string& from, const dvconOriginOf& originOf) {
  const dvfFile* top = dvconCommandGetTop();
  const std::string folder = dvfFileFolderHold(file, (top ? top : file)->sourceOutputPath.get());
  dvconSavedModels& own = dvconRunState.gatheredSources[archiveOf(top ? top : file)];
  std::vector<dpgJobFile> models;
  for (const plat::FoundFile& found : plat::Find(from + "*")) {
    const std::string path = from + found.name, origin = originOf ? originOf(found.name) : "";
    const bool isNew = !own.contains(found.name);
    if (!dvconSavedModelAdd(&own, path, folder + found.name, origin)) return false;
    if (isNew) models.push_back({path, found.name});
  }
  return bringModels(folder, models);
}

void dvconSyncedFilesCopy(const std::string& source, const std::string& target, const char* name) {
  char** names = nullptr;
  const int32_t count = dvfFileListDirectory(source.c_str(), &names);
  if (count < 0) {
    dpgWarning(1, "Failed to get list of files synchronised for package sync.\n");
    return;
  }
  std::vector<dpgJobFile> files;
  for (int32_t i = 0; i < count; i++) {
    const std::string file = names[i];
    if (!file.ends_with('/') && (!name || file == name))
      files.push_back({source + file, file, true});
  }
  dvfFileFreeStringArray(count, names);
  if (bringModels(target, files)) return;
  for (const dpgJobFile& file : files) {
    if (dpgFileExists((target + file.name).c_str())) continue;
    dpgWarning(1, "Failed to copy generated file from \"%s\" to \"%s\" for package sync.\n",
               file.from.c_str(), (target + file.name).c_str());
  }
}

bool dvconSourceArchiveCreate(dvfFile* file) {
  std::string folder = dvfFileFolderHold(file, file->sourceOutputPath.get());
  if (!folder.ends_with('/')) folder += '/';
  const std::string path = archiveOf(file);
  const std::string archive = dvfFileStartOutput(file, DVF_OUTPUT_FILE_SOURCES, path);
  if (archive.empty()) return false;
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION,
             "Generating Source output: %s from Input path: %s \n", path.c_str(),
             file->sourceOutputPath.get());
  dvconStageReport(DVF_STAGE_SHORT, "Generating source output");
  const auto own = dvconRunState.gatheredSources.find(path);
  const bool isShared =
      (file->outputFlags & DVF_OUTPUT_LINK) && own != dvconRunState.gatheredSources.end();
  std::vector<std::string> names;
  if (isShared) {
    for (const auto& [name, origin] : own->second) names.push_back(name);
  }
  const bool created = file->stateFlags & DVF_STATE_PACKAGE_EXPORT
                           ? packExport(file, folder, archive)
                       : isShared ? packFiles(folder, archive, names)
                                  : dfuZipCreate(folder.c_str(), archive.c_str()) == 0;
  if (created) dvconProgressComplete();
  return created;
}
