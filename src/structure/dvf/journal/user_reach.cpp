#include "structure/dvf/journal/user_reach.h"

#include <fcntl.h>
#include <grp.h>
#include <limits.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <vector>

#include "foundation/dpg/error.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/meant_folder.h"
#include "platform/plat/path.h"
#include "structure/dvf/journal/disk.h"

namespace journal {
namespace {

enum : int32_t { NO_FOLDER = 11997 };

// Returns whether a user is a member of `group`. Where the machine has no names for its users, as
// in many containers, it doesn't know their groups either. Then he counts as a member of
// `ownGroup`, the group of a file that he has written.
bool isMember(uid_t user, gid_t ownGroup, gid_t group) {
  passwd entry = {};
  passwd* found = nullptr;
  char room[4096];
  if (getpwuid_r(user, &entry, room, sizeof room, &found) != 0 || !found) return group == ownGroup;
  int count = 64;
  std::vector<gid_t> groups(static_cast<size_t>(count));
  if (getgrouplist(found->pw_name, found->pw_gid, groups.data(), &count) < 0) {
    groups.resize(static_cast<size_t>(count));
    if (getgrouplist(found->pw_name, found->pw_gid, groups.data(), &count) < 0) return false;
  }
  return std::find(groups.begin(), groups.begin() + count, group) != groups.begin() + count;
}

// Opens a folder as plat::OpenMeantFolder does, and warns of a link that isn't followed.
int openFolder(int above, const std::string& path, bool makes) {
  std::string failed;
  const int folder = plat::OpenMeantFolder(above, path, makes, &failed);
  const int error = errno;
  if (folder < 0 && error == EACCES && plat::IsLink(failed.c_str())) {
    dpgWarning(1, "%s isn't followed: another user has made this link\n", failed.c_str());
  }
  errno = error;
  return folder;
}

// Returns the name of a folder as it is spelt on disk. Its last folders may be missing.
std::string speltOnDisk(const std::string& folder) {
  size_t end = folder.size();
  while (end > 1 && !plat::Exists(folder.substr(0, end).c_str())) {
    end = folder.rfind('/', end - 2) + 1;
  }
  return plat::ExistingPath(folder.substr(0, end)) + folder.substr(end);
}

bool isSame(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// Returns which rights the owner of `list` has to a file or folder, as the lowest three bits.
mode_t ownerRights(const struct stat& list, const struct stat& file) {
  if (list.st_uid == 0) return S_IRWXO;
  if (file.st_uid == list.st_uid) return file.st_mode >> 6;
  return isMember(list.st_uid, list.st_gid, file.st_gid) ? file.st_mode >> 3 : file.st_mode;
}

// Returns whether everybody who may write `list` has all these rights to a file or folder. `rights`
// combines S_IWOTH and S_IXOTH. The user of this job may always write `list`.
bool haveRights(const struct stat& list, const struct stat& file, mode_t rights) {
  mode_t common = S_IRWXO;
  if (list.st_uid != geteuid()) common &= ownerRights(list, file);
  if (list.st_mode & S_IWGRP) {
    common &= file.st_gid == list.st_gid ? file.st_mode >> 3 : file.st_mode;
  }
  if (list.st_mode & S_IWOTH) common &= file.st_mode;
  return (common & rights) == rights;
}

}  // namespace

void UserReach::forget() {
  for (const auto& [name, descriptor] : folders_) close(descriptor);
  folders_.clear();
}

int UserReach::folderOf(const std::string& name, bool makes) {
  const std::string path = name.substr(0, name.rfind('/') + 1);
  const auto known = folders_.find(path);
  if (known != folders_.end()) return known->second;
  int descriptor = -1;
  if (path.empty()) {
    descriptor = openFolder(AT_FDCWD, folder_, makes);
  } else {
    const std::string above = path.substr(0, path.size() - 1);
    const std::string own = "./" + above.substr(above.rfind('/') + 1);
    const int parent = folderOf(above, makes);
    errno = parent < 0 ? errno : EACCES;
    if (parent < 0 || own == "./..") return -1;
    descriptor = openFolder(parent, own, makes);
  }
  return descriptor < 0 ? -1 : folders_[path] = descriptor;
}

std::optional<UserReach::Place> UserReach::find(const std::string& name, bool makesFolders) {
  constexpr size_t kMostOpen = 100;
  if (folders_.size() > kMostOpen) forget();
  errno = ENAMETOOLONG;
  if (name.size() >= PATH_MAX) return {};
  const int folder = folderOf(name, makesFolders);
  if (folder < 0) return {};
  return Place{folder, name.substr(name.rfind('/') + 1)};
}

bool UserReach::isFreeTo(const struct stat& list, const std::string& name, std::string* state) {
  const auto place = find(name);
  struct stat home, folder, file;
  if (!place || fstat(place->folder, &folder) != 0 || stat(folder_.c_str(), &home) != 0) {
    return false;
  }
  const bool isThere = fstatat(place->folder, place->name.c_str(), &file, AT_SYMLINK_NOFOLLOW) == 0;
  if (state) *state = isThere ? stateOf(file) : "";
  if (list.st_uid == geteuid() && !(list.st_mode & (S_IWGRP | S_IWOTH))) return true;
  // In a folder with the sticky bit, like /tmp, everybody may remove only his own files.
  const bool isReplaceable =
      haveRights(list, folder, S_IWOTH | S_IXOTH) && !(folder.st_mode & S_ISVTX);
  const bool isWritable = isThere && S_ISREG(file.st_mode) && haveRights(list, file, S_IWOTH);
  if (!isReplaceable && !isWritable) return false;
  // They must also get to the folder, from the output folder or, beyond a link, from the root.
  std::string above = "..";
  for (struct stat below = folder; !isSame(below, home); above += "/..") {
    if (!haveRights(list, below, S_IXOTH)) return false;
    if (fstatat(place->folder, above.c_str(), &folder, 0) != 0) return false;
    if (isSame(folder, below)) break;  // the root
    below = folder;
  }
  return true;
}

}  // namespace journal

bool dvfOutputFolderMake(const std::string& root, const std::string& folder) {
  const std::string above = root.ends_with('/') ? root : root + "/";
  const bool isBelow = folder.starts_with(above);
  journal::UserReach reach(journal::speltOnDisk(isBelow ? above : folder));
  if (reach.find(isBelow ? folder.substr(above.size()) : "", true)) return true;
  const std::string reason = plat::ErrorText(errno);
  dpgError(journal::NO_FOLDER, 1, "Failed to create path [%s]: %s\n",
           folder.substr(0, folder.rfind('/')).c_str(), reason.c_str());
  return false;
}
