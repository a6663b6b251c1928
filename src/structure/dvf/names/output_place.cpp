#include "structure/dvf/names/output_place.h"

#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/claims.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/source.h"

namespace {

// Returns the relative path by which the file `by` refers to the file `name`. Programs that read
// scenes or assembly listings search the folders of all kinds of files, such as "geometry" and
// "texture". So for these the path leaves out the folder of the kind: "shop/frame" refers to
// "geometry/shop/frame.bgf". They don't search other output folders, where linked files can lie, so
// the path to these is complete.
std::string reference(dvfOutputPlace from, dvfOutputFolder folder, const char* by,
                      dvfOutputPlace to, dvfOutputFolder target, const char* name) {
  if (folder != DVF_FOLDER_VIEWER && from.directory == to.directory) {
    const bool isBelow = from.isSorted && !dvfOutputPlaceIsOwnFolder(from);
    if (isBelow && folder != DVF_FOLDER_LISTING) by = dpgFileNameSkipPath(by);
    from.isSorted = to.isSorted = false;
  }
  const std::string base = dvfOutputPlacePath(from, folder, by, nullptr);
  const std::string path = dvfOutputPlacePath(to, target, name, nullptr);
  return dpgOwned<char>(dvfFileNameRelative(base.c_str(), path.c_str())).get();
}

}  // namespace

dvfOutputPlace dvfOutputPlaceOf(const dvfFile* file) {
  // A file that will be merged into another one belongs to the output of that one.
  const dvfFile* top = dvfDriver.commandGetTop();
  return {.directory = dpgEmptyIfNull(file->outputDirectory),
          .subDirectory = dpgEmptyIfNull(file->outputSubDirectory),
          .name = dpgEmptyIfNull((top ? top : file)->outputName),
          .packageDirectory = dpgEmptyIfNull(file->packageDirectory),
          .isSorted = file->useSubDirectories,
          .isRepository = file->repositoryOutput,
          .hasListingFolder =
              file->packageDirectory && dvfGetSwitch(file->recipe, "outPathAddOutName")};
}

void dvfOutputPlaceSet(dvfFile* file, const dvfOutputPlace& place) {
  file->outputDirectory = place.directory.c_str();
  file->outputSubDirectory = dpgNullIfEmpty(place.subDirectory);
  file->outputName = place.name.c_str();
  file->packageDirectory = dpgNullIfEmpty(place.packageDirectory);
  file->useSubDirectories = place.isSorted;
  file->repositoryOutput = place.isRepository;
  if (file->packageDirectory) file->optionFlags |= DVF_OPTION_PACKAGE;
}

bool dvfOutputPlaceIsOwnFolder(const dvfOutputPlace& place) {
  return !place.packageDirectory.empty() || place.isRepository;
}

std::string dvfOutputPlacePath(const dvfOutputPlace& place, dvfOutputFolder folder,
                               const char* name, const char* extension) {
  constexpr const char* kFolders[] = {"olfiles",  "vdifiles", "geometry",
                                      "material", "texture",  "qavconnect"};
  const bool isTogether = dvfOutputPlaceIsOwnFolder(place);
  // The structure file of a scene (.vdi) isn't in the sub-folder that contains its shapes, but one
  // folder above.
  const bool isAbove = folder == DVF_FOLDER_SCENE && !isTogether;
  std::string subDirectory = isAbove ? "" : place.subDirectory;
  if (place.hasListingFolder && folder == DVF_FOLDER_LISTING) subDirectory += "/" + place.name;
  const dpgOwned<char> path(dpgFileNameCreateInSubDir(
      place.directory.c_str(),
      place.isSorted ? kFolders[isTogether ? DVF_FOLDER_VIEWER : folder] : nullptr,
      subDirectory.c_str(), name, extension));
  return path.get();
}

std::string dvfFileOutputPath(const dvfFile* file, const char* name, const char* extension,
                              dvfOutputFolder folder) {
  return dvfOutputPlacePath(dvfOutputPlaceOf(file), folder, name, extension);
}

std::string dvfFileOutputReference(const dvfFile* file, dvfOutputFolder from, const char* by,
                                   dvfOutputFolder to, const char* name) {
  const dvfOutputPlace place = dvfOutputPlaceOf(file);
  std::string target = name;
  if (target.ends_with(".???")) {
    target.replace(target.size() - 4, 4, dpgEmptyIfNull(file->shapeExtension));
  }
  return reference(place, from, by, place, to, target.c_str());
}

std::string dvfFileLinkReference(const dvfFile* file, dvfOutputFolder from,
                                 const dvfSource* model) {
  const dvfOutputPlace place = dvfOutputPlaceOf(file);
  if (const dvfOutputPlace* linked = dvfFilePlaceFind(file, model)) {
    const bool isListing = from == DVF_FOLDER_LISTING;
    return reference(place, from, isListing ? DVF_LISTING_NAME : place.name.c_str(), *linked, from,
                     isListing ? DVF_LISTING_NAME : linked->name.c_str());
  }
  const std::string base = dvfOutputPlacePath(place, from, place.name.c_str(), nullptr);
  return dpgOwned<char>(dvfFileNameRelative(base.c_str(), dpgEmptyIfNull(model->outputName))).get();
}
