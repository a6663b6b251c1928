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

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"

namespace journal {
namespace {

enum : int32_t { NO_FOLDER = 11997 };

constexpr int kFolder = O_PATH | O_DIRECTORY | O_CLOEXEC;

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

void warnOfLink(const std::string& path) {
  dpgWarning(1, "%s isn't followed: another user has made this link\n",
             dpgTemporaryShown(path).c_str());
}

// Returns whether the user has all these rights in a folder. `rights` combines S_IWOTH and S_IXOTH.
bool hasRights(const FileOwner& user, const struct stat& folder, mode_t rights) {
  if (user.id == 0) return true;
  if (folder.st_uid == user.id) return (folder.st_mode >> 6 & rights) == rights;
  if (isMember(user.id, user.group, folder.st_gid)) return (folder.st_mode >> 3 & rights) == rights;
  return (folder.st_mode & rights) == rights;
}

}  // namespace

UserReach::UserReach(const std::string& folder, const FileOwner& user)
    : folder_(folder), user_(user), isOwn_(user.id == geteuid()) {}

UserReach::~UserReach() { forget(); }

void UserReach::forget() {
  for (const auto& [name, descriptor] : folders_) close(descriptor);
  folders_.clear();
}

// Opens the output folder. A link in its place isn't followed if another user has made it.
int UserReach::openRoot() const {
  const std::string name = folder_.size() > 1 ? folder_.substr(0, folder_.size() - 1) : folder_;
  const int descriptor = plat::OpenMeant(name.c_str(), kFolder);
  const int error = errno;
  struct stat info;
  if (descriptor < 0 && lstat(name.c_str(), &info) == 0 && S_ISLNK(info.st_mode) &&
      info.st_uid != geteuid() && info.st_uid != 0) {
    warnOfLink(name);
  }
  errno = error;
  return descriptor;
}

// Opens the folder to which the link `name` leads, if the job's user or root has made the link.
// Returns the folder's descriptor, or -1 on failure. `parent` is the descriptor of the folder that
// contains the link. `path` names the link in the warning about other users' links.
int UserReach::openLinked(int parent, const char* name, const std::string& path) const {
  const int link = openat(parent, name, O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (link < 0) return -1;
  char target[PATH_MAX] = {};
  struct stat info;
  const bool isLink = fstat(link, &info) == 0 && S_ISLNK(info.st_mode) &&
                      readlinkat(link, "", target, sizeof target - 1) > 0;
  close(link);
  if (isLink && (info.st_uid == user_.id || info.st_uid == 0))
    return openat(parent, target, kFolder);
  if (isLink) warnOfLink(folder_ + path);
  errno = isLink ? EACCES : ENOTDIR;
  return -1;
}

int UserReach::folderOf(const std::string& name, bool makes) {
  const std::string path = name.substr(0, name.rfind('/') + 1);
  const auto known = folders_.find(path);
  if (known != folders_.end()) return known->second;
  int descriptor = -1;
  if (path.empty()) {
    descriptor = openRoot();
  } else {
    const std::string above = path.substr(0, path.size() - 1);
    const std::string own = "./" + above.substr(above.rfind('/') + 1);
    const int parent = folderOf(above, makes);
    errno = parent < 0 ? errno : EACCES;
    if (parent < 0 || own == "./..") return -1;
    if (makes && mkdirat(parent, own.c_str(), 0777) == 0) plat::ShareNewFolder(parent, own.c_str());
    descriptor = openat(parent, own.c_str(), kFolder | O_NOFOLLOW);
    if (descriptor < 0 && errno == ENOTDIR && isOwn_) {
      descriptor = openLinked(parent, own.c_str(), above);
    }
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
  if (dpgPathCreate((isBelow ? above : folder).c_str(), false) < 0) return false;
  journal::UserReach reach(plat::ExistingPath(above), journal::FileOwner());
  if (!isBelow || reach.find(folder.substr(above.size()), true)) return true;
  dpgError(journal::NO_FOLDER, 1, "Failed to create path [%s]: %s\n", folder.c_str(),
           plat::ErrorText(errno).c_str());
  return false;
}
