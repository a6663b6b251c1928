#include "platform/plat/meant_folder.h"

#include <fcntl.h>
#include <limits.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/plat/file.h"

namespace plat {
namespace {

constexpr int kFolder = O_PATH | O_DIRECTORY | O_CLOEXEC;

// What the steps of one path have in common.
struct Way {
  int links = 0;
  std::string failed;
};

int OpenSteps(int above, const std::string& path, bool makes, Way* way);

// Returns the full name that an entry of an open folder has now.
std::string NameIn(int folder, const std::string& name) {
  char path[PATH_MAX] = {};
  const std::string held = "/proc/self/fd/" + std::to_string(folder);
  if (readlink(held.c_str(), path, sizeof path - 1) < 0) return name;
  return path + std::string(path == std::string("/") ? "" : "/") + name;
}

// Returns whether a path may go through this link in the folder `above`. With `isLast`, the path
// ends there.
bool IsFollowed(const struct stat& link, int above, bool isLast) {
  struct stat folder;
  return IsMeant(link) || (!isLast && fstat(above, &folder) == 0 && !(folder.st_mode & S_IWOTH));
}

// Opens the folder to which the link `name` leads. Fails with ENOTDIR when `name` is no link.
int OpenLinked(int above, const std::string& name, bool isLast, Way* way) {
  constexpr int kMostLinks = 40;  // Linux itself follows no more in one path
  const int link = openat(above, name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (link < 0) return -1;
  struct stat info;
  struct statfs disk;
  char target[PATH_MAX] = {};
  const bool isLink = fstat(link, &info) == 0 && S_ISLNK(info.st_mode) &&
                      readlinkat(link, "", target, sizeof target - 1) > 0;
  const bool isOfSystem = fstatfs(link, &disk) == 0 && disk.f_type == PROC_SUPER_MAGIC;
  close(link);
  errno = ENOTDIR;
  if (!isLink) return -1;
  // A link such as /proc/self/fd/5 leads to its folder whatever name that has now. In a container
  // these links may seem to be another user's.
  if (isOfSystem) return openat(above, name.c_str(), kFolder);
  errno = EACCES;
  if (!IsFollowed(info, above, isLast)) return -1;
  errno = ELOOP;
  return ++way->links > kMostLinks ? -1 : OpenSteps(above, target, false, way);
}

int OpenStep(int above, const std::string& name, bool isLast, bool makes, Way* way) {
  constexpr int kStep = kFolder | O_NOFOLLOW;
  int folder = openat(above, name.c_str(), kStep);
  if (folder < 0 && errno == ENOENT && makes) {
    if (mkdirat(above, name.c_str(), 0777) == 0) {
      ShareNewFolder(above, name.c_str());
    } else if (errno != EEXIST) {  // another process may have made it
      return -1;
    }
    folder = openat(above, name.c_str(), kStep);
  }
  return folder < 0 && errno == ENOTDIR ? OpenLinked(above, name, isLast, way) : folder;
}

int OpenSteps(int above, const std::string& path, bool makes, Way* way) {
  int folder = openat(above, path.starts_with('/') ? "/" : ".", kFolder);
  for (size_t at = 0, end; folder >= 0 && at < path.size(); at = end + 1) {
    end = std::min(path.find('/', at), path.size());
    const std::string name = path.substr(at, end - at);
    if (name.empty()) continue;
    const bool isLast = path.find_first_not_of('/', end) == std::string::npos;
    const int next = OpenStep(folder, name, isLast, makes, way);
    const int error = errno;
    if (next < 0 && way->failed.empty()) way->failed = NameIn(folder, name);
    close(folder);
    folder = next;
    errno = error;
  }
  return folder;
}

}  // namespace

std::string HeldName(int descriptor, const std::string& path) {
  const std::string name = "/proc/self/fd/" + std::to_string(descriptor);
  return access(name.c_str(), F_OK) == 0 ? name : path;
}

bool IsMeant(const struct stat& link) { return link.st_uid == geteuid() || link.st_uid == 0; }

int OpenMeantFolder(int above, const std::string& path, bool makes, std::string* failed) {
  Way way;
  const int folder = OpenSteps(above, path, makes, &way);
  if (folder < 0 && failed) *failed = way.failed;
  return folder;
}

}  // namespace plat
