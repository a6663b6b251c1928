// Finds model and texture files, and chooses the folders and names of their outputs. The output
// folder of the job's own model applies to the whole job.
#include "structure/dvf/names/naming.h"

#include <algorithm>
#include <cctype>
#include <functional>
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
#include "structure/dvf/assembly/assembly.h"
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

// Returns the full name of a model or texture file, or "" if it wasn't found. In that case `kind`
// is changed to the kind for missing files.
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

dvfPictureName* pictureOf(dvfFile* file, const char* path) {
  return &dvfNameCacheGet(dvfNamingFile(file))->pictures[dpgEmptyIfNull(path)];
}

// Returns the name of the output file for a texture. Structure files that will be merged into one
// share the file of a texture that several of them use.
char* textureOutputName(dvfFile* file, const char* path) {
  std::string& known = pictureOf(file, path)->outputName;
  if (path && !known.empty()) return dpgStrdup(known.c_str());
  char* base = nullptr;
  char* extension = nullptr;
  if (path) dpgFileNameSplit(path, nullptr, &base, &extension);
  dpgOwned<char> ownedBase(base);
  dpgOwned<char> ownedExtension(extension);
  const bool supported = extension && dvfFileIsTextureFormatSupported(file, extension);
  char* name = dvfFileNameTextureOutput(file, base, supported ? extension : nullptr);
  known = name;
  return name;
}

// Returns the name of the structure file for the model `source`. It is made from `givenName` or, if
// that is null, from the names in `source`. Single characters are replaced as the recipe wants
// (dvfFileNameFix).
std::string structureName(dvfFile* file, const dvfSource* source, const char* givenName,
                          const char* directory) {
  dpgOwned<char> name(dvfFileCreateStructureName(file, source->path, source->part, source->form,
                                                 givenName, directory));
  dpgOwned<char> fixed(dvfFileNameFix(file, name.get()));
  return fixed.get();
}

// Lets the journal remove those folders between `directory` and `path` that don't exist yet at the
// end of the job, unless they contain a file then.
void ownMissingFolders(const dvfFile* file, const std::string& directory, const std::string& path) {
  size_t end = directory.size();
  while ((end = path.find('/', end + 1)) != std::string::npos) {
    const std::string folder = path.substr(0, end);
    if (!dpgFileExists(folder.c_str())) return dvfFileFolderOwn(file, folder, false);
  }
}

// Creates the temporary folder that will become a package (a single file with all outputs), and
// changes `place` so that all outputs go there. If the folder can't be created, `place` isn't
// changed.
void usePackage(dvfFile* file, dvfOutputPlace* place) {
  const std::string parent = dvfOutputPlacePath(*place, DVF_FOLDER_VIEWER, nullptr, nullptr);
  ownMissingFolders(file, place->directory, parent);
  if (dvfOutputFolderMake(place->directory, parent)) {
    dpgTemporariesClear(parent);
    const std::string path = dpgTemporaryMake(parent, "package");
    if (!path.empty()) {
      dvfFileFolderOwn(file, path, true);
      // The finished package, a single file with all outputs, will be created in this folder. A
      // repository has a folder for each version of a result, so the package goes to that of the
      // new version.
      place->packageDirectory = place->isRepository ? parent : place->directory;
      place->subDirectory += (place->subDirectory.empty() ? "" : "/") +
                             path.substr(parent.size(), path.size() - parent.size() - 1);
      return;
    }
  }
  dpgPrint("Failed to create temp folder inside %s \n", parent.c_str());
}

// Returns the structure file whose output folders `file` must use too. That is the one into which
// `file` will be merged or, in a job that makes a package, the job's first one. Returns null if
// `file` has its own folders.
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
    // Without a folder of its own, the result would replace that of another job.
    dpgErrors.jobFailed |= isRepository && isThere && !folder;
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

// Stores the full name of the model's structure file, without extension, in `source`.
void setOutputName(dvfSource* source, const dvfOutputPlace& place) {
  constexpr dvfOutputFolder kFolders[] = {DVF_FOLDER_VIEWER, DVF_FOLDER_SCENE,
                                          DVF_FOLDER_LISTING};  // index: dvfOrientation
  free(source->outputName);
  source->outputName = dpgStrdup(
      dvfOutputPlacePath(place, kFolders[dvfDriver.orientationGet()], place.name.c_str(), nullptr)
          .c_str());
}

// Chooses the folder and the name of the structure file for the model `source`, and stores them in
// `source`. For the job's own model, they are also stored in `file`.
void setLocation(dvfFile* file, dvfSource* source) {
  char* directory;
  char* version;
  char* description;
  const bool isRepository = dvfFileCreateOutputPath(file, source->path, file->outputLocation,
                                                    &directory, &version, &description);
  const dpgOwned<char> owned[] = {dpgOwned<char>(directory), dpgOwned<char>(version),
                                  dpgOwned<char>(description)};
  // If another structure file of the job refers to this model, it contains this name already. So
  // the name and the folder mustn't change.
  const dvfOutputPlace* known =
      dvfDriver.commandGetTop() ? nullptr : dvfFilePlaceFind(file, source);
  const dvfOutputPlace place = known ? *known : choosePlace(file, source, directory, isRepository);
  setOutputName(source, place);
  if (file->rootSource) return;
  dvfOutputPlaceSet(file, place);
  file->repositoryVersion = version;
  file->repositoryDescription = description;
}

// Gives the result of the job's own model the first name that `take` accepts: its own or, with a
// number, the next free one, such as "frame_2". Does nothing for versions in a repository, and for
// models to which other files of the job refer already.
void nameResult(dvfFile* file,
                const std::function<bool(const dvfOutputPlace& place, bool isNumbered)>& take) {
  const bool isFirst = !dvfDriver.fileCacheGet();  // others of the job refer to the files after it
  if (!file->outputs || !isFirst || file->repositoryOutput) return;
  dvfOutputPlace place = dvfOutputPlaceOf(file);
  const std::string name = place.name;
  for (int number = 2; !take(place, number > 2); number++) {
    place.name = name + "_" + std::to_string(number);
    if (!place.packageDirectory.empty()) continue;
    const dpgOwned<char> folder(
        dvfFileCreateOutputSubDirectory(file, place.name.c_str(), false, place.directory.c_str()));
    place.subDirectory = dpgEmptyIfNull(folder.get());
  }
  if (place.name == name) return;
  setOutputName(file->rootSource, place);
  dvfOutputPlaceSet(file, place);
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
    source->converted = path && pictureOf(file, path)->isWritten;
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

void dvfFileTextureIsWritten(dvfFile* file, dvfSource* texture) {
  texture->converted = true;
  *pictureOf(file, texture->path) = {texture->outputName, true};
}

void dvfFileNameBesideDrawings(dvfFile* file) {
  nameResult(file, [file](const dvfOutputPlace& place, bool isNumbered) {
    return dvfFileResultTake(file, place, isNumbered);
  });
}

void dvfFileNamePlaceholder(dvfFile* file) {
  const std::string name = dpgEmptyIfNull(file->outputName);
  nameResult(file, [&](const dvfOutputPlace& place, bool) {
    return dvfFilePlaceholderTake(file, place, name);
  });
  dvfAssemblySetName(file->rootDefinition, name.c_str());
}

void dvfFileSourceIsRenamed(dvfFile* file, const char* path) {
  dvfNameCacheGet(file)->foundSources[path] = path;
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
      // The folder is created now and not with the first file, so that no other job can take the
      // same name.
      const int made = dpgPathCreate((std::string(free.get()) + "/").c_str(), false);
      if (made == 0) continue;
      if (made > 0) dvfFileFolderOwn(file, free.get(), false);
      return dpgStrdup(dpgFileNameSkipPath(free.get()));
    }
    return nullptr;
  }
  return dvfGetSwitch(file->recipe, "outPathAddOutName") ? dpgStrdup(name) : nullptr;
}
