// Working with folder trees and whole files.
#include <unistd.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "platform/plat/file.h"
#include "platform/plat/moves.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/files.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kToChange = 3, kToMake = 5;  // permission bits of a folder

// With `force`, checks that the folder that contains `path` exists; without it, does nothing. On
// other systems this would also give that folder the permissions `bits`, but this system never
// changes them. Returns a pfuStatus.
int32_t reachParent(const char* path, int32_t bits, int32_t force) {
  if (!force) return PFU_SUCCESS;
  pfuPath parent;
  int32_t permissions, isChanged;
  return pfu_grant_parent_access(path, bits, parent, &permissions, &isChanged);
}

int32_t unless(int32_t status, pfuStatus isFine) { return status == isFine ? PFU_SUCCESS : status; }

// Returns the result of removing `path`, whose status was `status`: if nothing with this name
// exists any more, PFU_NOT_FOUND counts as success. The disk has to be asked, since trying to
// remove a file as a folder fails with the same status.
int32_t removed(int32_t status, const char* path) {
  pfuPath name;
  const bool isGone = status == PFU_NOT_FOUND && pfuSystemPath(path, name) &&
                      !btk_disk().isThere(btk_disk().newPath(name));
  return isGone ? PFU_SUCCESS : status;
}

// Returns whether everything in a folder can be removed: all folders in it must be writable, except
// empty ones.
bool canEmpty(const std::string& folder, const plat::Disk& disk) {
  std::vector<std::string> paths;
  const bool isWhole = disk.list(folder.c_str(), [&](std::string_view name, unsigned char) {
    if (name != "." && name != "..") paths.push_back(folder + "/" + std::string(name));
  });
  const bool isOpen = paths.empty() || disk.access(folder.c_str(), W_OK | X_OK) == 0;
  return isWhole && isOpen && std::all_of(paths.begin(), paths.end(), [&](const std::string& path) {
           return disk.isLink(path) || !disk.isFolder(path) || canEmpty(path, disk);
         });
}

// Renames a file or folder, so that something else can take its name. Can give it the old name
// back.
class SetAside {
 public:
  SetAside(const std::string& path, const plat::Disk& disk) : disk_(disk), name_(path) {
    while (name_.ends_with('/')) name_.pop_back();
    aside_ = plat::NameBeside(name_, "old", disk);
  }
  bool move() const { return !aside_.empty() && disk_.rename(name_.c_str(), aside_.c_str()) == 0; }
  void moveBack() const {
    const int reason = errno;
    disk_.rename(aside_.c_str(), name_.c_str());
    errno = reason;
  }
  bool remove() const { return disk_.removeTree(aside_.c_str()); }

 private:
  const plat::Disk& disk_;
  std::string name_, aside_;
};

}  // namespace

int32_t pfu_make_dir(const char* path, int32_t withParents, int32_t force) {
  pfu_file_info info;
  if (unless(pfu_stat(path, &info), PFU_TOO_LARGE) == PFU_SUCCESS)
    return info.isFolder ? PFU_SUCCESS : PFU_NO_FOLDER;
  int32_t status = PFU_SUCCESS;
  if (withParents) {
    pfuPath parent;
    status = pfu_get_parent_dir(path, &parent, nullptr);
    if (status == PFU_SUCCESS) status = pfu_make_dir(parent, withParents, force);
  }
  if (status == PFU_SUCCESS) status = reachParent(path, kToMake, force);
  return status == PFU_SUCCESS ? unless(pfu_mkdir(path), PFU_EXISTS) : status;
}

int32_t pfu_remove_file(const char* path, int32_t force) {
  const int32_t status = reachParent(path, kToChange, force);
  return status == PFU_SUCCESS ? removed(pfu_unlink(path), path) : status;
}

int32_t pfu_remove_dir(const char* path, int32_t withContents, int32_t force) {
  const int32_t status = reachParent(path, kToChange, force);
  if (status != PFU_SUCCESS) return status;
  if (!withContents || pfu_is_link(path)) return removed(pfu_rmdir(path), path);
  pfuPath name;
  if (!pfuSystemPath(path, name)) return PFU_TOO_LONG;
  const plat::Disk& disk = btk_disk();
  const std::string folder = disk.newPath(name);
  if (!disk.isThere(folder) || !pfu_is_dir(path)) return PFU_NOT_FOUND;
  return pfuResult(disk.removeTree(folder.c_str()));
}

int32_t pfu_walk_tree(const char* path, pfuVisitor* visit, void* context) {
  pfu_file_info info;
  int32_t status = unless(pfu_stat(path, &info), PFU_TOO_LARGE);
  if (status != PFU_SUCCESS) return status;
  int32_t permissions = info.permissions;
  visit(context, path, &info, &permissions);
  if (!info.isFolder || info.isLink) return PFU_SUCCESS;

  char** names = nullptr;
  status = pfu_list_dir(path, nullptr, &names);
  for (const char* name : xar_elements(names)) {
    pfuPath child;
    const int32_t step = pfu_cat_path(path, name, child) ? pfu_walk_tree(child, visit, context)
                                                         : int32_t{PFU_TOO_LONG};
    // PFU_NOT_FOUND isn't a failure here: the entry was removed meanwhile, or is a link that leads
    // nowhere.
    if (status == PFU_SUCCESS) status = unless(step, PFU_NOT_FOUND);
  }
  str_xar_free(&names);
  return status;
}

int32_t pfu_move(const char* from, const char* to, int32_t unused, int32_t force) {
  int32_t status = reachParent(from, kToChange, force);
  if (status == PFU_SUCCESS) status = reachParent(to, kToMake, force);
  if (status != PFU_SUCCESS) return status;
  pfuPath source, target;
  if (!pfuSystemPath(from, source) || !pfuSystemPath(to, target)) return PFU_TOO_LONG;
  const plat::Disk& disk = btk_disk();
  const std::string moved = disk.newPath(source), place = disk.newPath(target);
  if (!disk.isThere(moved)) return PFU_NOT_FOUND;
  if (!disk.isThere(place)) return pfu_rename(from, to, unused);
  if (disk.areSame(moved, place)) return PFU_BAD_ARGUMENT;

  // The system can replace an existing file by another file in a single step. It can't replace a
  // folder that isn't empty, so an old folder is first renamed, and removed at the end.
  const bool hasFolder = disk.isFolder(moved) || disk.isFolder(place);
  if (disk.access(place.c_str(), F_OK) != 0 || !hasFolder) return pfu_rename(from, to, unused);
  const bool hasContents = disk.isFolder(place) && !disk.isLink(place);
  if (hasContents && !canEmpty(place, disk)) return PFU_ACCESS_DENIED;
  SetAside old(place, disk);
  if (!old.move()) return pfu_status_from_errno();
  status = pfu_rename(from, to, unused);
  if (status == PFU_SUCCESS) return pfuResult(old.remove());
  old.moveBack();
  return status;
}

int32_t pfu_copy_file_data(const char* from, const char* to) {
  pfuPath source, target;
  if (!pfuSystemPath(from, source) || !pfuSystemPath(to, target)) return PFU_TOO_LONG;
  // The copy replaces the old file, which would succeed even for a read-only file, so check its
  // permissions first.
  const plat::Disk& disk = btk_disk();
  const std::string place = disk.newPath(target);
  struct stat old;
  if (disk.stat(place.c_str(), &old) == 0 && (old.st_mode & 0222) == 0) return PFU_ACCESS_DENIED;
  return pfuResult(
      disk.copyFile(disk.existingPath(source).c_str(), place.c_str(), plat::COPY_CONTENTS_ONLY));
}

int32_t pfu_copy_file(const char* from, const char* to, int32_t force) {
  if (force && (pfu_is_dir(from) || pfu_is_dir(to))) return PFU_BAD_ARGUMENT;
  const int32_t status = reachParent(to, kToMake, force);
  return status == PFU_SUCCESS ? pfu_copy_file_data(from, to) : status;
}
