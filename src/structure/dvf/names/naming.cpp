// The record of a model or texture file, and the output location that the job's own model sets.
#include "structure/dvf/names/naming.h"

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <string>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/source.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/output_files.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/source.h"

namespace {

constexpr int kPackageFolderTries = 100;

// Where the file is; "" when it isn't there. `kind` says so then.
const std::string& find(dvfFile* file, const char* path, int32_t* kind) {
  dvfNameCache* cache = dvfNameCacheGet(file);
  const auto [entry, isNew] = cache->foundSources.try_emplace(path);
  std::string& found = entry->second;
  if (isNew) {
    dpgOwned<char> result(drcpFileFindSourceFile(file->recipe, path, file->rootSource->path));
    if (result) found = result.get();
  }
  if (!found.empty() || dvfDriver.runModeGet() == DVF_RUN_INTERACTIVE) return found;
  if (dvfIsTextureKind(*kind)) {
    if (*kind == DVF_SOURCE_TEXTURE_QUIET) return found;
    if (isNew) dpgWarning(1, "Failed to find texture file [%s]\n", path);
    *kind = DVF_SOURCE_TEXTURE_MISSING;
  } else if (*kind != DVF_SOURCE_SELF) {
    if (isNew) dpgWarning(1, "Failed to find Dependency file [%s]\n", path);
    *kind = DVF_SOURCE_MISSING;
  }
  return found;
}

char* textureOutputName(dvfFile* file, const char* path) {
  char* base = nullptr;
  char* extension = nullptr;
  if (path) dpgFileNameSplit(path, nullptr, &base, &extension);
  dpgOwned<char> ownedBase(base);
  dpgOwned<char> ownedExtension(extension);
  const bool supported = extension && dvfFileIsTextureFormatSupported(file, extension);
  return dvfFileNameTextureOutput(file, base, supported ? extension : nullptr);
}

// The safe name of a structure file.
std::string structureName(dvfFile* file, const dvfSource* source, const char* givenName,
                          const char* directory) {
  dpgOwned<char> name(dvfFileCreateStructureName(file, source->path, source->part, source->form,
                                                 givenName, directory));
  dpgOwned<char> fixed(dvfFileNameFix(file, name.get()));
  return fixed.get();
}

// A new folder for what will become a package, below the shape folder. Null when there is none.
char* createPackageFolder(const char* shapeFolder) {
  std::string parent = shapeFolder;
  if (parent.empty() || parent.back() != '/') parent += '/';
  dpgOwned<char> random(dpgStringRandom(6));
  const std::string name = std::string("zokksz_") + random.get() + "_" + std::to_string(getpid());
  if (dpgPathCreate(parent.c_str(), false) >= 0) {
    dpgTemporariesClear(parent);
    for (int number = 0; number <= kPackageFolderTries; number++) {
      const std::string folder = number ? name + "_" + std::to_string(number) : name;
      const std::string path = parent + folder + "/";
      if (dpgFileExists(path.c_str())) continue;
      dpgTemporaryMark(path);
      if (dpgPathCreate(path.c_str(), false) > 0) return dpgStrdup(folder.c_str());
      dpgTemporaryUnmark(path);
    }
  }
  dpgPrint("Failed to create temp folder inside %s \n", shapeFolder);
  return nullptr;
}

struct Location {
  dpgOwned<char> directory;
  dpgOwned<char> subDirectory;
  bool useSubDirectories;
};

dpgOwned<char> shapePath(const Location& l, const char* name) {
  return dpgOwned<char>(dpgFileNameCreateInOlfiles(l.directory.get(), l.useSubDirectories,
                                                   l.subDirectory.get(), name, nullptr));
}

// Directs the output into a temporary folder that will be packed.
void usePackage(dvfFile* file, const dvfSource* source, Location* location) {
  if (source->kind != DVF_SOURCE_MODEL || dvfDriver.commandGetTop()) {
    const dvfFile* outer = dvfDriver.fileCacheGet();
    if (!outer) outer = file;
    location->directory.reset(
        dpgFileNameCreateInOlfiles(outer->outputDirectory, outer->useSubDirectories,
                                   outer->outputSubDirectory, nullptr, nullptr));
    return;
  }
  dpgOwned<char> folder(createPackageFolder(shapePath(*location, nullptr).get()));
  if (!folder) return;
  if (location->subDirectory && *location->subDirectory) {
    const std::string joined = std::string(location->subDirectory.get()) + "/" + folder.get();
    folder.reset(dpgStrdup(joined.c_str()));
  }
  location->subDirectory = std::move(folder);
  file->optionFlags |= DVF_OPTION_PACKAGE;
  file->packageFolderMade = true;
  file->packageDirectory = location->directory.get();
}

// A full output location. That of the job's own model becomes the file's.
void setLocation(dvfFile* file, dvfSource* source) {
  const bool isRoot = !file->rootSource;
  char* directory;
  char* version;
  char* description;
  const bool repository = dvfFileCreateOutputPath(file, source->path, file->outputLocation,
                                                  &directory, &version, &description);
  Location location = {dpgOwned<char>(directory), nullptr, false};
  dpgOwned<char> ownedVersion(version);
  dpgOwned<char> ownedDescription(description);

  const int32_t orientation = dvfDriver.orientationGet();
  std::string name =
      structureName(file, source, isRoot ? file->outputName.get() : nullptr, directory);
  if (orientation == DVF_ORIENTATION_COLLABORATION) dpgStrlwr(name.data());
  const std::string whole = name;
  for (int number = 2;
       !dvfFileClaimStructureName(file, source, std::string(directory) + "/" + name); number++) {
    name = whole + "_" + std::to_string(number);
  }
  location.useSubDirectories = dvfFileUseSubDirectories(file, repository);
  location.subDirectory.reset(
      dvfFileCreateOutputSubDirectory(file, name.c_str(), repository, directory));

  if (orientation == DVF_ORIENTATION_MOCKUP) {
    dpgOwned<char> full(dpgFileNameCreateInVdifiles(directory, location.useSubDirectories, nullptr,
                                                    name.c_str(), 0));
    const std::string path = full.get();
    source->outputName = dpgStrdup(path.substr(0, path.size() - 4).c_str());  // without ".vdi"
  } else if (orientation == DVF_ORIENTATION_COLLABORATION) {
    source->outputName = dpgFileNameCreateInQavconnect(
        directory, location.useSubDirectories, location.subDirectory.get(), name.c_str(), nullptr);
  } else {
    if (dvfGetSwitch(file->recipe, "outputKsz") && dvfDriver.runModeGet() != DVF_RUN_WORKER) {
      usePackage(file, source, &location);
    }
    source->outputName = shapePath(location, name.c_str()).release();
  }

  if (!isRoot) return;
  file->outputDirectory = location.directory.get();
  file->outputSubDirectory = location.subDirectory.get();
  file->outputName = name.c_str();
  file->useSubDirectories = location.useSubDirectories;
  file->repositoryOutput = repository;
  file->repositoryVersion = version;
  file->repositoryDescription = description;
}

}  // namespace

dvfSource* dvfFileAddSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                            const char* part, const char* form, const char* outputName) {
  if (file->rootSource && !workspace && path && kind != DVF_SOURCE_URL) {
    const std::string& found = find(file, path, &kind);
    if (!found.empty()) path = found.c_str();
  }
  const bool links = file->outputFlags & DVF_OUTPUT_LINK;
  if (kind == DVF_SOURCE_COMPONENT) {
    const bool separate = links || dvfDriver.levelGet() == dvfDriver.singleLevelDepthGet();
    kind = separate ? DVF_SOURCE_SEPARATE : DVF_SOURCE_MODEL;
  }

  dvfSource* source = dvfFileFindSource(file, kind, path, workspace, part, form, outputName, true);
  if (source->outputName) return source;

  if (dvfIsTextureKind(kind)) {
    source->outputName = textureOutputName(file, path);
  } else if (file->rootSource && kind == DVF_SOURCE_URL) {
    source->outputName = dpgStrdup(path);
  } else if (file->rootSource && kind != DVF_SOURCE_MISSING &&
             !(kind == DVF_SOURCE_SEPARATE && links)) {
    source->outputName =
        dpgStrdup(structureName(file, source, nullptr, file->outputDirectory).c_str());
  } else {
    setLocation(file, source);
  }
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Set output file name: [%s]\n",
             dpgShown(source->outputName));
  return source;
}

bool dvfFileUseSubDirectories(const dvfFile* file, bool unique) {
  if (const dvfFile* top = dvfDriver.commandGetTop()) return top->useSubDirectories;
  return !unique && dvfGetSwitch(file->recipe, "outPathAddMockup");
}

char* dvfFileCreateOutputSubDirectory(const dvfFile* file, const char* name, bool unique,
                                      const char* directory) {
  const dvfFile* top = dvfDriver.commandGetTop();
  if (top && !(top->optionFlags & DVF_OPTION_PACKAGE)) return dpgStrdup(top->outputSubDirectory);
  if (unique) {
    for (char letter = 'A'; letter <= 'Z'; letter++) {
      const std::string path = std::string(directory) + "/" + letter;
      dpgOwned<char> free(dpgFileNameCreateTemp(path.c_str()));
      if (free) return dpgStrdup(dpgFileNameSkipPath(free.get()));
    }
    return nullptr;
  }
  return dvfGetSwitch(file->recipe, "outPathAddOutName") ? dpgStrdup(name) : nullptr;
}
