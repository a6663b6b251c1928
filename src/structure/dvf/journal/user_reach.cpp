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

// Returns whether the user has all these rights in a folder. `rights` combines S_IWOTH and S_IXOTH.
bool hasRights(const FileOwner& user, const struct stat& folder, mode_t rights) {
  if (user.id == 0) return true;
  if (folder.st_uid == user.id) return (folder.st_mode >> 6 & rights) == rights;
  if (isMember(user.id, user.group, folder.st_gid)) return (folder.st_mode >> 3 & rights) == rights;
  return (folder.st_mode & rights) == rights;
}

}  // namespace

bool canChange(const FileOwner& user, const std::string& folder) {
  struct stat info, below = {};
  mode_t rights = S_IWOTH | S_IXOTH;
  for (std::string path = folder; stat(path.c_str(), &info) == 0; path += "/..") {
    if (info.st_ino == below.st_ino && info.st_dev == below.st_dev) return true;  // the root
    if (!hasRights(user, info, rights)) return false;
    rights = S_IXOTH;
    below = info;
  }
  return false;
}

UserReach::UserReach(const std::string& folder, const FileOwner& user)
    : folder_(folder), user_(user), isOwn_(user.id == geteuid()) {}

UserReach::~UserReach() { forget(); }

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
    descriptor = isOwn_
                     ? openFolder(parent, own, makes)
                     : openat(parent, own.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  }
  struct stat info;
  if (descriptor < 0) return -1;
  if (isOwn_ || (fstat(descriptor, &info) == 0 && hasRights(user_, info, S_IXOTH))) {
    return folders_[path] = descriptor;
  }
  close(descriptor);
  errno = EACCES;
  return -1;
}

std::optional<UserReach::Place> UserReach::find(const std::string& name, bool makesFolders) {
  constexpr size_t kMostOpen = 100;
  if (folders_.size() > kMostOpen) forget();
  errno = ENAMETOOLONG;
  if (name.size() >= PATH_MAX) return {};
  const int folder = folderOf(name, makesFolders);
  if (folder < 0) return {};
  const std::string file = name.substr(name.rfind('/') + 1);
  if (isOwn_) return Place{folder, file};
  struct stat above, info;
  if (fstat(folder, &above) != 0) return {};
  const bool exists = fstatat(folder, file.c_str(), &info, AT_SYMLINK_NOFOLLOW) == 0;
  if (!exists && errno != ENOENT) return {};
  // If a folder has the sticky bit, like /tmp, everybody may create files in it, but only the owner
  // of a file or of the folder may remove or rename the file.
  const bool isHis =
      user_.id == 0 || above.st_uid == user_.id || (exists && info.st_uid == user_.id);
  errno = EACCES;
  if (!hasRights(user_, above, S_IWOTH)) return {};
  if (exists && (above.st_mode & S_ISVTX) && !isHis) return {};
  return Place{folder, file};
}

}  // namespace journal

bool dvfOutputFolderMake(const std::string& root, const std::string& folder) {
  const std::string above = root.ends_with('/') ? root : root + "/";
  const bool isBelow = folder.starts_with(above);
  journal::UserReach reach(journal::speltOnDisk(isBelow ? above : folder), journal::FileOwner());
  if (reach.find(isBelow ? folder.substr(above.size()) : "", true)) return true;
  const std::string reason = plat::ErrorText(errno);
  dpgError(journal::NO_FOLDER, 1, "Failed to create path [%s]: %s\n",
           folder.substr(0, folder.rfind('/')).c_str(), reason.c_str());
  return false;
}
