/*
 * Turns a name below an output folder into a folder descriptor and a last name, checked against
 * the rights of one user. find() passes the name to folderOf(), which opens the folders one below
 * the other and keeps their descriptors in `folders_` until the destructor closes them. When the
 * user is the process's own effective user, find() skips this walk and leaves the checks to the
 * system.
 */
#include "structure/dvf/names/user_reach.h"

#include <fcntl.h>
#include <grp.h>
#include <limits.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <vector>

namespace {

bool isMember(uid_t user, gid_t group) {
  passwd entry = {};
  passwd* found = nullptr;
  char room[4096];
  if (getpwuid_r(user, &entry, room, sizeof room, &found) != 0 || !found) return false;
  int count = 64;
  std::vector<gid_t> groups(static_cast<size_t>(count));
  // With too little room the call fails but sets `count` to the number of groups, so the second
  // try has enough.
  if (getgrouplist(found->pw_name, found->pw_gid, groups.data(), &count) < 0) {
    groups.resize(static_cast<size_t>(count));
    if (getgrouplist(found->pw_name, found->pw_gid, groups.data(), &count) < 0) return false;
  }
  return std::find(groups.begin(), groups.begin() + count, group) != groups.begin() + count;
}

// Whether the user has all these rights in the folder: S_IWOTH, S_IXOTH.
bool hasRights(uid_t user, const struct stat& folder, mode_t rights) {
  if (user == 0) return true;
  // The first class that fits decides alone: with mode 0705 a group member gets 0 and is refused,
  // though others have all rights.
  if (folder.st_uid == user) return (folder.st_mode >> 6 & rights) == rights;
  if (isMember(user, folder.st_gid)) return (folder.st_mode >> 3 & rights) == rights;
  return (folder.st_mode & rights) == rights;
}

}  // namespace

dvfUserReach::dvfUserReach(const std::string& folder, uid_t user)
    : folder_(folder), user_(user), isOwn_(user == geteuid()) {}

dvfUserReach::~dvfUserReach() {
  for (const auto& [name, descriptor] : folders_) {
    if (descriptor >= 0) close(descriptor);
  }
}

int dvfUserReach::folderOf(const std::string& name) {
  // "a/b/c" gives the key "a/b/", and a name without '/' gives "", the output folder itself. The
  // -1 stays after a failure, so that folder isn't tried again.
  const auto [entry, isNew] = folders_.try_emplace(name.substr(0, name.rfind('/') + 1), -1);
  if (!isNew) return entry->second;
  constexpr int kFlags = O_PATH | O_DIRECTORY | O_CLOEXEC;
  const std::string& path = entry->first;
  int parent = AT_FDCWD;
  std::string own = folder_;
  if (!path.empty()) {
    const std::string above = path.substr(0, path.size() - 1);
    own = above.substr(above.rfind('/') + 1);
    // For "a/b/", `above` is "a/b", whose folder part "a/" is opened first. References into the
    // map stay valid while this call adds entries.
    parent = folderOf(above);
    if (parent < 0 || own == "..") return -1;
  }
  const int descriptor =
      openat(parent, own.empty() ? "." : own.c_str(), path.empty() ? kFlags : kFlags | O_NOFOLLOW);
  struct stat info;
  if (descriptor < 0) return -1;
  if (fstat(descriptor, &info) == 0 && hasRights(user_, info, S_IXOTH)) {
    return entry->second = descriptor;
  }
  close(descriptor);
  return -1;
}

std::optional<dvfUserReach::Place> dvfUserReach::find(const std::string& name) {
  if (isOwn_) return Place{AT_FDCWD, folder_ + name};
  if (name.size() >= PATH_MAX) return {};
  const int folder = folderOf(name);
  const std::string file = name.substr(name.rfind('/') + 1);
  struct stat above, info;
  if (folder < 0 || fstat(folder, &above) != 0 || !hasRights(user_, above, S_IWOTH)) return {};
  const bool exists = fstatat(folder, file.c_str(), &info, AT_SYMLINK_NOFOLLOW) == 0;
  // Only a missing file is acceptable here; after other errors its owner would be unknown.
  if (!exists && errno != ENOENT) return {};
  // In a folder like /tmp everybody changes only what is his.
  const bool isHis = user_ == 0 || above.st_uid == user_ || (exists && info.st_uid == user_);
  if (exists && (above.st_mode & S_ISVTX) && !isHis) return {};
  return Place{folder, file};
}
