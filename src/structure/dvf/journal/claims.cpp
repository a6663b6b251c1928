#include "structure/dvf/journal/claims.h"

#include <algorithm>
#include <vector>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "platform/plat/path.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/earlier_result.h"
#include "structure/dvf/journal/job.h"
#include "structure/dvf/journal/model_name.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/source.h"

namespace journal {
namespace {

std::string shapePath(const dvfFile* file, std::string name, const char* extension) {
  if (name.ends_with(".???")) name.replace(name.size() - 4, 4, dpgEmptyIfNull(extension));
  return dvfFileOutputPath(file, name.c_str(), nullptr, dvfFormats()[formatOf(name)].folder);
}

// Reserves the file `path` in the output folder `directory` for `owner` (taken_names.h). Returns
// for whom it is reserved.
std::string take(const dvfFile* file, const char* directory, const std::string& path,
                 const std::string& owner) {
  const std::string folder = diskFolder(directory);
  const std::string name = path.starts_with(folder) ? path.substr(folder.size()) : path;
  return file->outputs->folder(dvfFileFolderHold(file, folder)).take(name, owner);
}

bool claimShapePath(dvfFile* file, const std::string& path) {
  if (file->outputs->shapeNames.count(path)) return false;
  const std::string structure = plat::NewPath(contentsPath(file, formatOf(path)));
  const auto isFree = [&] {
    if (!exists(path)) return true;
    const auto [earlier, isNew] = file->outputs->earlierShapes.try_emplace(structure);
    dvfStructureContents contents;
    if (isNew && readStructure(structure, &contents) &&
        isSameModel(contents.root, rootName(file))) {
      earlier->second = shapesOf(structure, contents);
    }
    return earlier->second.count(path) > 0;
  };
  // isFree() checks that the file name isn't used by another result. It is called again after this
  // job has reserved the name, because another job may have given the name to its own file in
  // between.
  return isFree() && take(file, file->outputDirectory, path, structure) == structure && isFree();
}

bool claimShapeName(dvfFile* file, const std::string& name) {
  Names paths;
  for (int32_t i = 0; i < std::max(file->shapeWriterCount, 1); i++) {
    const char* extension =
        i < file->shapeWriterCount ? dvfFileShapeExtension(file, file->shapeWriters[i]) : "";
    const dvfFormatId format = formatOf(extension);
    if (format == DVF_FORMAT_VIEWER) extension = file->shapeExtension;
    const std::string path = plat::NewPath(shapePath(file, name, extension));
    paths.insert(path);
    // Two shapes of an assembly listing must not have names that differ only in capitals. So each
    // name is also reserved in small letters. The slash keeps these entries apart from real paths.
    if (format == DVF_FORMAT_LISTING &&
        !file->outputs->shapeNames.insert(dpgLowered(path) + "/").second) {
      return false;
    }
  }
  for (const std::string& path : paths) {
    if (!claimShapePath(file, path)) return false;
  }
  file->outputs->shapeNames.insert(paths.begin(), paths.end());
  return true;
}

std::string packagePath(const dvfOutputPlace& place) {
  return dpgOwned<char>(dpgFileNameBuild(place.packageDirectory.c_str(), place.name.c_str(), "ksz"))
      .get();
}

// Returns whether an earlier job has left a structure file of another model at this place, or a
// running job will do so. With `onlyDrawings`, that counts only if one of the two models is a
// drawing. If the place is free, it is reserved for `model`.
bool isTakenByOther(const dvfFile* file, const dvfSource* model, const dvfOutputPlace& place,
                    bool onlyDrawings = false) {
  const dpgOwned<char> name(dvfSourceDisplayName(model));
  const std::string root = dpgUtf8Mend(dpgStringSystemToUtf8(name.get()));
  const auto isOther = [&](const std::string& earlier) {
    return !isSameModel(earlier, root) && (!onlyDrawings || isDrawing(earlier) || isDrawing(root));
  };
  // `isOfOther` tells whether the file is there and belongs to another model. It is called again if
  // there was no file, because another job may have finished one before the name was reserved.
  const auto isTaken = [&](const std::string& path, const auto& isOfOther) {
    const bool isNew = !exists(path);
    return (!isNew && isOfOther(path)) ||
           isOther(take(file, place.directory.c_str(), path, root)) ||
           (isNew && exists(path) && isOfOther(path));
  };
  if (!place.packageDirectory.empty()) {
    return isTaken(plat::NewPath(packagePath(place)), [&](const std::string& path) {
      const std::string earlier = packageRoot(path, place.name + ".ksz");
      return !earlier.empty() && isOther(earlier);
    });
  }
  const std::vector<dvfFormat>& formats = dvfFormats();
  return std::any_of(formats.begin(), formats.end(), [&](const dvfFormat& format) {
    if (dvfFormatRelease(file, format) <= 0) return false;
    // All listings in a folder have the same name.
    if (format.id == DVF_FORMAT_LISTING && place.subDirectory.empty()) return false;
    return isTaken(plat::NewPath(contentsPath(file, format.id, model, place)),
                   [&](const std::string& path) {
                     dvfStructureContents earlier;
                     return readStructure(path, &earlier) && isOther(earlier.root);
                   });
  });
}

// Returns whether there is a result at this place that isn't a placeholder, a structure file without
// shapes whose top component is called `root`.
bool isTakenByResult(const dvfFile* file, const dvfOutputPlace& place, const std::string& root) {
  if (!place.packageDirectory.empty()) {
    const std::string package = plat::NewPath(packagePath(place));
    return exists(package) && packageRoot(package, place.name + ".ksz") != root;
  }
  const std::vector<dvfFormat>& formats = dvfFormats();
  return std::any_of(formats.begin(), formats.end(), [&](const dvfFormat& format) {
    if (dvfFormatRelease(file, format) <= 0) return false;
    if (format.id == DVF_FORMAT_LISTING && place.subDirectory.empty()) return false;
    const std::string path = plat::NewPath(contentsPath(file, format.id, file->rootSource, place));
    // The job has reserved its own name for the model, before it was known to make no result of it.
    const std::string owner = take(file, place.directory.c_str(), path, root);
    dvfStructureContents earlier;
    return (owner != root && !isSameModel(owner, rootName(file))) ||
           (exists(path) &&
            (!readStructure(path, &earlier) || earlier.root != root || !earlier.shapes.empty()));
  });
}

std::string modelKey(const dvfSource* model) {
  std::string key;
  for (const char* text : {model->path, model->workspace, model->part, model->form}) {
    key += std::string(dpgEmptyIfNull(text)) + '\n';
  }
  return key;
}

// Notes that the result of the job's own model lies at `place`, before the job refers to others.
void moveResult(dvfFile* file, const dvfOutputPlace& place) {
  const std::string key = modelKey(file->rootSource);
  file->outputs->structureNames = {
      {dvfOutputPlacePath(place, DVF_FOLDER_VIEWER, place.name.c_str(), nullptr), key}};
  file->outputs->places = {{key, place}};
}

}  // namespace
}  // namespace journal

bool dvfFileClaimShapeName(dvfFile* file, const std::string& name) {
  return !file->outputs || journal::claimShapeName(file, name);
}

bool dvfFilePlaceTake(dvfFile* file, const dvfSource* model, const dvfOutputPlace& place) {
  if (!file->outputs) return true;
  const std::string key = journal::modelKey(model);
  const std::string path =
      dvfOutputPlacePath(place, DVF_FOLDER_VIEWER, place.name.c_str(), nullptr);
  const auto taken = file->outputs->structureNames.find(path);
  if (taken != file->outputs->structureNames.end()) {
    if (taken->second != key) return false;
  } else if (file->rootSource && !dvfOutputPlaceIsOwnFolder(place) &&
             journal::isTakenByOther(file, model, place)) {
    return false;
  }
  file->outputs->structureNames.try_emplace(path, key);
  file->outputs->places.try_emplace(key, place);
  return true;
}

bool dvfFileResultTake(dvfFile* file, const dvfOutputPlace& place, bool isNumbered) {
  file->outputs->choosesName = true;
  if (journal::isTakenByOther(file, file->rootSource, place, !isNumbered)) return false;
  journal::moveResult(file, place);
  return true;
}

bool dvfFilePlaceholderTake(dvfFile* file, const dvfOutputPlace& place, const std::string& root) {
  if (journal::isTakenByResult(file, place, root)) return false;
  journal::moveResult(file, place);
  return true;
}

const dvfOutputPlace* dvfFilePlaceFind(const dvfFile* file, const dvfSource* model) {
  if (!file->outputs) return nullptr;
  const auto found = file->outputs->places.find(journal::modelKey(model));
  return found == file->outputs->places.end() ? nullptr : &found->second;
}
