#include "structure/dvf/journal/earlier_result.h"

#include <sys/stat.h>

#include <algorithm>

#include "foundation/dfu/zip.h"
#include "foundation/dpg/temporary_folder.h"
#include "platform/plat/file.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/output/formats.h"
#include "structure/dvf/output/writers.h"

namespace journal {
namespace {

bool isNamedBy(const std::string& structure, const std::string& shape) {
  dvfStructureContents contents;
  return !readStructure(structure, &contents) ||
         std::count(contents.shapes.begin(), contents.shapes.end(),
                    shape.substr(folderOf(shape).size())) > 0;
}

// Returns whether a shape belongs to another structure file than `structure`. That can only be the
// file with the same name as the shape: "frame_2.kss" for "frame_2.ol". The shape belongs to that
// file if the file contains the shape's name or can't be read. If `structure` is a list of shapes,
// "frame.kss" is tried as well, since a list isn't corrected when files are removed.
bool isOfAnother(const std::string& structure, const std::string& shape) {
  const auto isOf = [&](const std::string& name) {
    const std::string other = name + ".kss";
    return other != structure && isRegular(other) && isNamedBy(other, shape);
  };
  const std::string name = shape.substr(0, shape.rfind('.'));
  const size_t number = name.find_last_not_of("0123456789");
  return isOf(name) ||
         (isShapeList(structure) && name[number] == '_' && isOf(name.substr(0, number)));
}

}  // namespace

bool readStructure(const std::string& path, dvfStructureContents* contents) {
  // A large file of a stranger takes time to read, so it is only opened if it seems to be trusted.
  // What counts is the file that was read: somebody may have put another one there meanwhile.
  struct stat info;
  const bool known =
      lstat(path.c_str(), &info) == 0 && plat::IsTrusted(info, path) &&
      (isShapeList(path) ? readShapeList(path, contents)
                         : dvfWriters.structureContents &&
                               dvfWriters.structureContents(path.c_str(), contents)) &&
      plat::IsTrusted(contents->file, path);
  std::erase_if(contents->shapes, [](const std::string& name) {
    return !dvfFormatOfShape(name) && !isNamedInList(name);
  });
  return known;
}

Names shapesOf(const std::string& structure, const dvfStructureContents& contents) {
  Names shapes;
  UserReach reach(folderOf(structure));
  for (const std::string& name : contents.shapes) {
    const std::string shape = folderOf(structure) + name;
    if (staysInside(name) && reach.isFreeTo(contents.file, name) &&
        !isOfAnother(structure, shape)) {
      shapes.insert(shape);
    }
  }
  return shapes;
}

std::string packageRoot(const std::string& path, const std::string& name) {
  struct stat info;
  if (lstat(path.c_str(), &info) != 0 || !plat::IsTrusted(info, path)) return "";
  const dpgTemporaryFolder folder("package");
  if (!folder) return "";
  const std::string structure = folder.path() + "structure.kss";
  dvfStructureContents contents;
  const bool isKnown =
      dfuUnzipEntry(path.c_str(), (name.substr(0, name.rfind('.')) + ".kss").c_str(),
                    structure.c_str()) &&
      readStructure(structure, &contents);
  return isKnown ? contents.root : "";
}

}  // namespace journal
