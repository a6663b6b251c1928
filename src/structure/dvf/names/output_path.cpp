// Determines the folders that a job writes to.
#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/unfinished.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/source.h"
#include "platform/plat/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/directory_list.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/output/output.h"

namespace {

enum : int32_t { BAD_SOURCE_PATH = 11231, SOURCE_PATH_IN_USE = 11233, BAD_REPOSITORY = 11234 };

// Returns a setting of the recipe, or null if it is missing or empty.
const char* getText(const dvfFile* file, const drcpKey& key) {
  const char* text = drcpFileGetString(file->recipe->adapter, key, nullptr);
  return text && *text ? text : nullptr;
}

char* correct(const std::string& path) { return dpgFileNameCorrect(path.c_str()); }

std::string withSlash(std::string path) {
  if (path.empty() || path.back() != '/') path += '/';
  return path;
}

std::string folderOf(const char* source) {
  const char* slash = source ? strrchr(source, '/') : nullptr;
  if (!slash) return ".";
  return slash == source ? "/" : std::string(source, slash);
}

std::string belowSearchPath(const dvfFile* file, const std::string& path) {
  const char* below = drcpFileSkipSourcePath(file->recipe, path.c_str());
  return below ? below : "";
}

// Replaces the variables in a text of the recipe, such as "${ksOutputPath}/x". `outputDirectory` is
// the value of "ksOutputPath", or null if it isn't known yet. Returns true on success, false after
// an error if a variable can't be replaced.
bool expandVariables(const char* text, const char* outputDirectory, std::string* expanded) {
  const std::string source = text;
  for (size_t at = 0; at < source.size();) {
    const size_t begin = source.find("${", at);
    expanded->append(source, at, begin - at);
    if (begin == std::string::npos) break;
    const size_t end = source.find('}', begin);
    if (end == std::string::npos) {
      dpgError(BAD_SOURCE_PATH, 1, "Badly formatted source output path, missing '}' in \"%s\"\n",
               text);
      return false;
    }
    const std::string name = source.substr(begin + 2, end - begin - 2);
    if (name == "ksJobNumber") {
      *expanded += std::to_string(dvfDriver.jobNumberGet());
    } else if (name == "ksOutputPath" && outputDirectory) {
      *expanded += outputDirectory;
    } else if (const char* value = dpgGetenv(name.c_str())) {
      *expanded += value;
    } else {
      dpgError(BAD_SOURCE_PATH, 1, "Unknown or unset source output path variable ${%s}\n",
               name.c_str());
      return false;
    }
    at = end + 1;
  }
  return true;
}

// Creates the folder into which model files are copied. `path` ends with '/'. Symbolic links of
// other users aren't followed. Returns true on success, false after an error.
bool makeSourceFolder(const std::string& path, const char* outputDirectory = nullptr) {
  const std::string output = withSlash(outputDirectory ? outputDirectory : "");
  const bool isInOutput =
      outputDirectory && path.size() > output.size() && path.starts_with(output);
  const std::string above = folderOf(path.substr(0, path.size() - 1).c_str());
  if (dvfOutputFolderMake(isInOutput ? output : above, path)) return true;
  dpgError(BAD_SOURCE_PATH, 1, "Failed to create source output path \"%s\"\n", path.c_str());
  return false;
}

void warnOfOldFiles(const std::string& path) {
  char** names = nullptr;
  const int32_t count = dvfFileListDirectory(path.c_str(), &names);
  if (count < 0) {
    dpgError(SOURCE_PATH_IN_USE, 1, "Failed to get a directory listing of source out path \"%s\"\n",
             path.c_str());
    return;
  }
  const auto isPacked = [](const char* name) {
    return !dpgJobFilesIsList(name) && !dpgUnfinished::isName(name);
  };
  if (std::any_of(names, names + count, isPacked)) {
    dpgError(SOURCE_PATH_IN_USE, 1,
             "Output source path \"%s\" already contains files, output source package will have "
             "these unwanted files\n",
             path.c_str());
  }
  dvfFileFreeStringArray(count, names);
}

// Returns whether the recipe wants the copies of the model files removed if the job fails.
bool goesAfterFailure(const dvfFile* file) {
  constexpr int32_t kAfterFailure = 2;
  return drcpFileGetInteger(file->recipe->adapter, "sourceOutputRemove", 0) & kAfterFailure;
}

// Called if the output folder can't be used. Makes the job fail before it writes anything. Returns
// 0, by which dvfFileCreateOutputPath says that the folder isn't a repository (a folder that keeps
// all versions of a result).
int refuseFolder(char** directory) {
  dpgErrors.jobFailed = true;
  *directory = dpgStrdup(".");
  return 0;
}

}  // namespace

int dvfFileCreateOutputPath(dvfFile* file, const char* source, const char* outputLocation,
                            char** directory, char** version, char** description) {
  *directory = *version = *description = nullptr;
  if (const dvfFile* top = dvfDriver.commandGetTop()) {
    *directory = dpgStrdup(top->outputDirectory);
    *version = dpgStrdup(top->repositoryVersion);
    *description = dpgStrdup(top->repositoryDescription);
    return top->repositoryOutput;
  }

  std::string path;
  if (outputLocation) {
    char* root = nullptr;
    char* database = nullptr;
    char* project = nullptr;
    const int parsed =
        dpgRepositoryNameParse(outputLocation, &root, &database, &project, version, description);
    const dpgOwned<char> owned[] = {dpgOwned<char>(root), dpgOwned<char>(database),
                                    dpgOwned<char>(project)};
    if (parsed < 0) {
      dpgError(BAD_REPOSITORY, 1, "Invalid command-line repository path given [%s]\n",
               outputLocation);
      return refuseFolder(directory);
    }
    if (parsed > 0) {
      dpgOwned<char> repository(dvfRepositoryPath(root, database, project));
      if (!repository) return refuseFolder(directory);
      *directory = correct(repository.get());
      return 1;
    }
    path = outputLocation;
  } else if (dvfGetSwitch(file->recipe, "repositoryUse")) {
    dpgOwned<char> repository(dvfRepositoryPath(getText(file, "repositoryPath"),
                                                getText(file, "repositoryDB"),
                                                getText(file, "repositoryProject")));
    if (!repository) return refuseFolder(directory);
    *directory = correct(repository.get());
    *version = dpgStrdup(getText(file, "repositoryVersion"));
    *description = dpgStrdup(getText(file, "repositoryDescription"));
    return 1;
  } else if (const char* outPath = getText(file, "outPath")) {
    path = outPath;
  } else {
    path = source && dvfGetSwitch(file->recipe, "outPathSetToSource") ? folderOf(source) : ".";
  }

  dpgOwned<char> corrected(correct(path));
  path = corrected.get();
  const std::string root = withSlash(path);
  if (dvfGetSwitch(file->recipe, "outPathAddSource")) {
    dpgOwned<char> relative(dvfFileRelativeSourceDirectory(file, source, path.c_str()));
    if (relative) path = withSlash(path) + relative.get();
  }
  if (dvfGetSwitch(file->recipe, "outPathAddSingleSource") && source) {
    const std::string folder = folderOf(source);
    const std::string name = dvfSafeName(folder.substr(folder.rfind('/') + 1));
    if (strchr(source, '/') && !name.empty()) path = withSlash(path) + name;
  }
  // Structure files can't store names that aren't UTF-8, so these are escaped like names of files.
  const std::string below = path.substr(std::min(root.size(), path.size()));
  if (!plat::IsUtf8(below)) {
    path = root + dpgOwned<char>(dvfFileNameFix(file, below.c_str())).get();
  }
  if (withSlash(path) != root && !dvfOutputFolderMake(root, withSlash(path))) {
    return refuseFolder(directory);
  }
  *directory = dpgStrdup(path.c_str());
  return 0;
}

char* dvfFileRelativeSourceDirectory(const dvfFile* file, const char* source,
                                     const char* outputDirectory) {
  if (!source) return nullptr;
  const std::string below = belowSearchPath(file, source);
  const size_t end = below.rfind('/');
  if (end == std::string::npos) return nullptr;
  const std::string relative = dvfSafePath(below.substr(0, end));
  if (relative.empty()) return nullptr;
  if (outputDirectory &&
      dvfSafePath(belowSearchPath(file, withSlash(outputDirectory))) == relative) {
    return nullptr;
  }
  return dpgStrdup(relative.c_str());
}

char* dvfRepositoryPath(const char* root, const char* database, const char* project) {
  const auto isFolder = [](const std::string& path) { return dpgIsDirectory(path.c_str()); };
  const auto isName = [](const char* name) { return name && *name && dvfSafeName(name) == name; };

  const auto refuse = [](const char* word) {
    dpgError(BAD_REPOSITORY, 1, "Failed to initialise output Repository - bad %s\n", word);
    return nullptr;
  };

  if (!root || !isFolder(root)) return refuse("path");
  std::string path = withSlash(root);
  if (!isName(database) || !isFolder(path + database)) return refuse("database");
  path += std::string(database) + "/";
  if (!isName(project) || !isFolder(path + project)) return refuse("project");
  path += std::string(project) + "/";
  if (!isFolder(path + "Storage")) return refuse("storage");
  if (!isFolder(path + "Incoming")) return refuse("incoming");
  return dpgStrdup((path + "Incoming").c_str());
}

char* dvfFileSourceOutputPath(dvfFile* file) {
  dvfFile* naming = dvfNamingFile(file);
  if (naming->sourceOutputPath) return dpgStrdup(naming->sourceOutputPath);

  const char* text = drcpFileGetString(file->recipe->adapter, "sourceOutputPath", nullptr);
  if (!text) return nullptr;
  std::string path;
  if (!expandVariables(text, naming->outputDirectory ? naming->outputDirectory : "", &path)) {
    return nullptr;
  }
  const bool collects = file->outputFlags & DVF_OUTPUT_SOURCE;
  if (path.empty()) {
    if (!collects) return nullptr;
    // The folder is created now and not with the first file, so that no other job can copy its
    // models to the same folder.
    const dpgOwned<char> temporary(dpgTempDirectoryCreate(nullptr, "ksa_src"));
    if (!temporary) return nullptr;
    path = temporary.get();
    naming->sourceOutputPathMade = true;
    dvfFileFolderOwn(naming, path, true);  // removed however the job ends
  } else {
    std::replace(path.begin(), path.end(), '\\', '/');
    path = withSlash(path);
    dpgTemporariesClear(folderOf(path.substr(0, path.size() - 1).c_str()));
    const bool existed = dpgFileExists(path.c_str());
    if (!makeSourceFolder(path, naming->outputDirectory)) return nullptr;
    // A job has several structure files if its model refers to other models. All of them copy model
    // files to the same folder, so files that are in it already may come from this job.
    const dvfFile* first = dvfDriver.fileCacheGet();
    const bool isJobs = first && first->sourceOutputPath && path == first->sourceOutputPath.get();
    if (existed && collects && !isJobs) warnOfOldFiles(path);
    // Removed unless the job succeeds.
    if (!existed && goesAfterFailure(file)) dvfFileFolderOwn(naming, path, true);
    naming->sourceOutputPathMade = !existed;
    dvfFileFolderHold(naming, path);
  }
  naming->sourceOutputPath = path.c_str();
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Set source output path to [%s]\n", path.c_str());
  return dpgStrdup(path.c_str());
}

char* drcpFileSourceOutputPath(const drcpFile* recipe) {
  const char* text = drcpFileGetString(recipe->adapter, "sourceOutputPath", nullptr);
  std::string path;
  if (!text || !expandVariables(text, nullptr, &path) || path.empty()) return nullptr;
  std::replace(path.begin(), path.end(), '\\', '/');
  path = withSlash(path);
  if (!makeSourceFolder(path)) return nullptr;
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Set source output path to [%s]\n", path.c_str());
  return dpgStrdup(path.c_str());
}
