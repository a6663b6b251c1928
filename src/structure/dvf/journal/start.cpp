// Starts the files of a job under hidden names.
#include <cerrno>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/earlier_result.h"
#include "structure/dvf/journal/job.h"
#include "structure/dvf/journal/model_name.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/names/name_cache.h"

namespace journal {
namespace {

// Returns the name for the structure file that the job wants to call `path`. A file of this name
// that no job has written stays as it is, and the new one gets a number: "frame_2.csv".
std::string nameBesideOthers(dvfFile* file, const std::string& path) {
  const dvfOutputFiles& job = *file->outputs;
  if (!isNamedInList(path) || !job.choosesName ||
      dvfOutputPlaceIsOwnFolder(dvfOutputPlaceOf(file))) {
    return path;
  }
  const std::string list = contentsPath(dvfNamingFile(file), formatOfStructure(path));
  dvfStructureContents earlier;
  const Names results = readStructure(list, &earlier) ? shapesOf(list, earlier) : Names();
  const auto isTaken = [&](const std::string& name) {
    return (exists(name) && !results.contains(name)) || dvfFileWrittenOutput(file, name) != name;
  };
  std::string name = path;
  for (int number = 2; isTaken(name); number++) {
    name = path;
    name.insert(path.rfind('.'), "_" + std::to_string(number));
  }
  if (name != path) {
    dpgWarning(1, "%s is another file already: the new one is called %s\n", path.c_str(),
               name.c_str());
  }
  return name;
}

// Adds the output file `path` to the list of shapes that the job writes into the output folder at
// its end. Only shape files, and structure files that can't be read again, are added.
void enlist(dvfFile* file, dvfOutputKind kind, const std::string& path) {
  const bool isStructure = kind == DVF_OUTPUT_FILE_STRUCTURE && hasList(path);
  const bool isListed =
      isStructure || kind == DVF_OUTPUT_FILE_SHAPE || kind == DVF_OUTPUT_FILE_COMPANION;
  if (!isListed || dvfOutputPlaceIsOwnFolder(dvfOutputPlaceOf(file))) return;
  const dvfFile* naming = dvfNamingFile(file);
  const std::string contents =
      contentsPath(naming, isStructure ? formatOfStructure(path) : formatOf(path));
  if (!isShapeList(contents)) return;
  ShapeList& list = file->outputs->shapeLists[contents];
  list.directory = dpgEmptyIfNull(file->outputDirectory);
  list.contents.root = rootName(naming);
  if (isStructure && !isNamedInList(path)) return;
  list.contents.shapes.push_back(path.substr(folderOf(contents).size()));
}

}  // namespace

std::string packageFolder(const dvfFile* file) {
  return file->packageDirectory ? dvfFileOutputPath(file, nullptr, nullptr) : "";
}

std::string startOutput(dvfFile* file, dvfOutputKind kind, const std::string& path,
                        const std::string& root, std::string directory) {
  const std::string package = packageFolder(file);
  if (!package.empty() && path.starts_with(package)) directory = package;
  while (directory.ends_with('/')) directory.pop_back();
  if (!path.starts_with(directory + "/")) directory = path.substr(0, path.rfind('/'));
  const std::string name = path.substr(directory.size() + 1);
  const bool isPackage = !package.empty() && directory + "/" == package;
  const std::string held =
      dvfFileFolderHold(file, isPackage ? package : diskFolder((directory + "/").c_str()));
  const int reason = errno;
  if (!exists(held)) {
    errno = reason;
    failToWriteTo(directory + "/");
    return "";
  }
  JobFolder& folder = file->outputs->folder(held);
  if (isListing(path) && !folder.find(path).empty()) {
    dpgWarning(1, "%s: only the last listing stays, \"outPathAddOutName\" gives each a folder\n",
               path.c_str());
  }
  return folder.add({.kind = kind, .name = name, .path = path, .root = root});
}

}  // namespace journal

std::string dvfFileStartOutput(dvfFile* file, dvfOutputKind kind, const std::string& path) {
  if (!file->outputs) return path;
  const std::string name =
      kind == DVF_OUTPUT_FILE_STRUCTURE ? journal::nameBesideOthers(file, path) : path;
  journal::enlist(file, kind, name);
  return journal::startOutput(file, kind, name, journal::rootName(file),
                              dpgEmptyIfNull(file->outputDirectory));
}

std::string dvfFileWrittenOutput(const dvfFile* file, const std::string& path) {
  if (!file->outputs) return path;
  for (const auto& folder : file->outputs->folders) {
    const std::string started = folder->find(path);
    if (!started.empty()) return started;
  }
  return path;
}
