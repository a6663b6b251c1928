// Source records of model and texture files, and the output location, which the job's own model
// sets.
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
#include "structure/dvf/journal/claims.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/source.h"

namespace {

constexpr int kPackageFolderTries = 100;

// Returns the full name of a source file, or "" if it wasn't found; `kind` then becomes the kind
// for missing files.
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

// Returns the name of the structure file for `source`, with the recipe's replacements of
// characters.
std::string structureName(dvfFile* file, const dvfSource* source, const char* givenName,
                          const char* directory) {
  dpgOwned<char> name(dvfFileCreateStructureName(file, source->path, source->part, source->form,
                                                 givenName, directory));
  dpgOwned<char> fixed(dvfFileNameFix(file, name.get()));
  return fixed.get();
}

// Creates a folder that will become a package and directs `place` into it. If that fails, `place`
// is unchanged.
void usePackage(dvfFile* file, dvfOutputPlace* place) {
  const std::string parent = dvfOutputPlacePath(*place, DVF_FOLDER_VIEWER, nullptr, nullptr);
  const dpgOwned<char> random(dpgStringRandom(6));
  const std::string name = std::string("zokksz_") + random.get() + "_" + std::to_string(getpid());
  if (dvfOutputFolderMake(place->directory, parent)) {
    dpgTemporariesClear(parent);
    for (int number = 0; number <= kPackageFolderTries; number++) {
      const std::string folder = number ? name + "_" + std::to_string(number) : name;
      const std::string path = parent + folder + "/";
      if (dpgFileExists(path.c_str())) continue;
      dpgTemporaryMark(path);
      if (dpgPathCreate(path.c_str(), false) > 0) {
        dvfFileFolderOwn(file, path, true);
        // A repository keeps each version in a folder of its own.
        place->packageDirectory = place->isRepository ? parent : place->directory;
        place->subDirectory += (place->subDirectory.empty() ? "" : "/") + folder;
        return;
      }
      dpgTemporaryUnmark(path);
    }
  }
  dpgPrint("Failed to create temp folder inside %s \n", parent.c_str());
}

// Returns the structure file whose folders `file` shares: that of an outer request, or of a job
// that makes a package. Null if there is none.
const dvfFile* hostOf(const dvfFile* file) {
  if (const dvfFile* top = dvfDriver.commandGetTop()) return top;
  const dvfFile* first = file->rootSource ? file : dvfDriver.fileCacheGet();
  return first && first->packageDirectory ? first : nullptr;
}

dvfOutputPlace choosePlace(dvfFile* file, const dvfSource* source, const char* directory,
                           bool isRepository) {
  const bool isRoot = !file->rootSource;
  std::string name =
      structureName(file, source, isRoot ? file->outputName.get() : nullptr, directory);
  const int32_t orientation = dvfDriver.orientationGet();
  if (orientation == DVF_ORIENTATION_COLLABORATION) dpgStrlwr(name.data());

  const dvfFile* host = hostOf(file);
  dvfOutputPlace place;
  const auto chooseFolder = [&] {
    const bool isThere = source->kind != DVF_SOURCE_MISSING;
    const dpgOwned<char> folder(dvfFileCreateOutputSubDirectory(
        file, place.name.c_str(), isRepository && isThere, directory));
    place.subDirectory = dpgEmptyIfNull(folder.get());
  };
  if (host) {
    place = dvfOutputPlaceOf(host);
  } else {
    place.directory = directory;
    place.isSorted = dvfFileUseSubDirectories(file, isRepository);
    place.isRepository = isRepository;
  }
  place.name = name;
  if (!host) chooseFolder();
  const bool isPackage = !host && isRoot && source->kind == DVF_SOURCE_MODEL &&
                         orientation == DVF_ORIENTATION_STANDARD &&
                         dvfGetSwitch(file->recipe, "outputKsz") &&
                         dvfDriver.runModeGet() != DVF_RUN_WORKER;
  if (isPackage) usePackage(file, &place);
  for (int number = 2; !dvfFilePlaceTake(file, source, place); number++) {
    place.name = name + "_" + std::to_string(number);
    if (!host && !isRepository && !isPackage) chooseFolder();
  }
  return place;
}

// Sets the output name of `source` with its full folder. The location of the job's own model also
// becomes that of `file`.
void setLocation(dvfFile* file, dvfSource* source) {
  char* directory;
  char* version;
  char* description;
  const bool isRepository = dvfFileCreateOutputPath(file, source->path, file->outputLocation,
                                                    &directory, &version, &description);
  const dpgOwned<char> owned[] = {dpgOwned<char>(directory), dpgOwned<char>(version),
                                  dpgOwned<char>(description)};
  // If another file refers to this model, it has written this place already, so the place is kept.
  const dvfOutputPlace* known =
      dvfDriver.commandGetTop() ? nullptr : dvfFilePlaceFind(file, source);
  const dvfOutputPlace place = known ? *known : choosePlace(file, source, directory, isRepository);
  constexpr dvfOutputFolder kFolders[] = {DVF_FOLDER_VIEWER, DVF_FOLDER_SCENE,
                                          DVF_FOLDER_LISTING};  // index: dvfOrientation
  source->outputName = dpgStrdup(
      dvfOutputPlacePath(place, kFolders[dvfDriver.orientationGet()], place.name.c_str(), nullptr)
          .c_str());
  if (file->rootSource) return;
  dvfOutputPlaceSet(file, place);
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
  if (const dvfFile* top = dvfDriver.commandGetTop()) return dpgStrdup(top->outputSubDirectory);
  if (unique) {
    for (char letter = 'A'; letter <= 'Z';) {
      const std::string path = std::string(directory) + "/" + letter;
      const dpgOwned<char> free(dpgFileNameCreateTemp(path.c_str()));
      if (!free) {
        letter++;
        continue;
      }
      // Created right now, so that no other job can take the same name.
      const int made = dpgPathCreate((std::string(free.get()) + "/").c_str(), false);
      if (made == 0) continue;
      if (made > 0) dvfFileFolderOwn(file, free.get(), false);
      return dpgStrdup(dpgFileNameSkipPath(free.get()));
    }
    return nullptr;
  }
  return dvfGetSwitch(file->recipe, "outPathAddOutName") ? dpgStrdup(name) : nullptr;
}
