// Layout of a list of shapes: the name of the model and then those of the files, each with a
// terminating zero.
#include "structure/dvf/journal/shape_list.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iterator>

#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "platform/plat/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/model_name.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/names/safe_name.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/source.h"

namespace journal {
namespace {

constexpr char kShapeList[] = ".shapes";

// Returns a name in the form in which it becomes a part of the name of a list of shapes: each '/'
// is replaced by '%'.
std::string nameInList(std::string name) {
  std::replace(name.begin(), name.end(), '/', '%');
  return name;
}

}  // namespace

dvfFormatId formatOf(const std::string& shape) {
  const dvfFormat* format = dvfFormatOfShape(shape);
  return format ? format->id : DVF_FORMAT_VIEWER;
}

dvfFormatId formatOfStructure(const std::string& structure) {
  return dvfFormatOfStructure(structure)->id;
}

bool isListing(const std::string& structure) {
  return structure.substr(folderOf(structure).size()) == DVF_LISTING_NAME;
}

bool hasList(const std::string& structure) {
  return dvfFormatOfStructure(structure) && !structure.ends_with(".kss");
}

bool isNamedInList(const std::string& structure) {
  const dvfFormat* format = dvfFormatOfStructure(structure);
  return format && format->id != DVF_FORMAT_VIEWER && format->id != DVF_FORMAT_SCENE &&
         format->structures[0].starts_with('.');  // a whole name, such as "_ps", can't be numbered
}

bool isShapeList(const std::string& path) { return path.ends_with(kShapeList); }

std::string shapeListOf(const std::string& structure) {
  return "." + structure.substr(folderOf(structure).size()) + kShapeList;
}

std::string structureOf(const std::string& list) {
  const size_t name = folderOf(list).size() + 1;
  return list.substr(0, name - 1) + list.substr(name, list.size() - name - strlen(kShapeList));
}

std::string contentsPath(const dvfFile* file, dvfFormatId format) {
  return contentsPath(file, format, file->rootSource, dvfOutputPlaceOf(file));
}

std::string contentsPath(const dvfFile* file, dvfFormatId format, const dvfSource* model,
                         const dvfOutputPlace& place) {
  const std::string structure =
      dvfOutputPlacePath(place, DVF_FOLDER_VIEWER, place.name.c_str(), "kss");
  const bool hasStructure = file->finishStepCount > 0;
  const bool isOfViewer = format == DVF_FORMAT_VIEWER;
  if (isOfViewer && hasStructure && file->outputLevel >= DVF_LEVEL_ED_V2) return structure;
  std::string folder = folderOf(structure);
  std::string name = structure.substr(folder.size(), structure.size() - folder.size() - 4);
  if (!isOfViewer) {  // other formats may have folders of their own
    folder = folderOf(dpgOwned<char>(dpgFileNameCreateInSubDir(place.directory.c_str(), nullptr,
                                                               nullptr, "_", nullptr))
                          .get());
    name = nameInList(place.name);
  }
  std::string ending = isOfViewer ? ".ed" : dvfFormats()[format].structures[0];
  if (format == DVF_FORMAT_LISTING) {
    if (hasStructure) name = nameInList(place.subDirectory);
    if (!name.empty()) ending = "." + ending;
  }
  if (!hasStructure) {
    // The model's name becomes a part of the list's name. A structure file that was made only from
    // the settings of another has no model, so the name is empty there.
    const dpgOwned<char> shown(model ? dvfSourceDisplayName(model) : dpgStrdup(""));
    name = dvfFittingPath(name + "." + modelOf(dvfSafeName(shown.get())));
    if (isOfViewer) ending.clear();
  }
  return folder + "." + name + ending + kShapeList;
}

bool readShapeList(const std::string& path, dvfStructureContents* contents) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
  if (descriptor < 0) return false;
  // Others may have written the list, and a huge one could fill the memory.
  constexpr off_t kLongest = 16 << 20;
  const bool isList = fstat(descriptor, &contents->file) == 0 && S_ISREG(contents->file.st_mode) &&
                      contents->file.st_size <= kLongest;
  std::string text(isList ? static_cast<size_t>(contents->file.st_size) : 0, '\0');
  const ssize_t count = pread(descriptor, text.data(), text.size(), 0);
  close(descriptor);
  if (count != std::ssize(text) || !text.ends_with('\0')) return false;
  contents->root = text.c_str();
  for (size_t at = contents->root.size() + 1; at < text.size();
       at += contents->shapes.back().size() + 1) {
    contents->shapes.push_back(text.c_str() + at);
  }
  return true;
}

bool writeShapeList(const std::string& path, const dvfStructureContents& contents) {
  std::string text = contents.root + '\0';
  for (const std::string& shape : contents.shapes) text += shape + '\0';
  const int descriptor = plat::OpenOwn(path.c_str(), "w");
  if (descriptor < 0) return false;
  if (plat::WriteAll(descriptor, text)) return close(descriptor) == 0;
  const int error = errno;
  close(descriptor);
  errno = error;
  return false;
}

}  // namespace journal
