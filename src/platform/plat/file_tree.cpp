#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>
#include <vector>

#include "platform/plat/file.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/path.h"

namespace plat {
namespace {

struct Entry {
  std::string name;
  bool isFolder;
};

// What is in an open folder, without "." and "..". False with errno when that can't be read.
bool List(int folder, std::vector<Entry>* entries) {
  const int descriptor = openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) return false;
  DIR* listing = fdopendir(descriptor);
  if (!listing) {
    close(descriptor);
    errno = ENOMEM;
    return false;
  }
  return ForEachEntry(listing, [&](const dirent& entry) {
    const char* name = entry.d_name;
    if (strcmp(name, ".") == 0 || strcmp(name, "..") == 0) return;
    bool isFolder = entry.d_type == DT_DIR;
    if (entry.d_type == DT_UNKNOWN) {
      struct stat info;
      isFolder = fstatat(folder, name, &info, AT_SYMLINK_NOFOLLOW) == 0 && S_ISDIR(info.st_mode);
    }
    entries->push_back({name, isFolder});
  });
}

// Goes through a tree with one open folder, so that any depth will do. Each step takes a single name
// from there: a link that somebody puts in a folder's place leads nowhere.
class TreeRemover {
 public:
  // Takes the open folder in which the tree is.
  explicit TreeRemover(int folder) : folder_(folder) {}
  ~TreeRemover() { close(folder_); }
  TreeRemover(const TreeRemover&) = delete;
  TreeRemover& operator=(const TreeRemover&) = delete;

  void Remove(const std::string& name) {
    AddLevel({{name, true}});
    for (;;) {
      if (!levels_.back().left.empty()) {
        int reason = 0;
        if (!levels_.back().left.back().isFolder || !GoDown(&reason)) RemoveLast(reason);
      } else {
        levels_.pop_back();
        if (levels_.empty() || !GoUp()) return;
        RemoveLast(0);
      }
    }
  }

  int error = 0;       // why something stayed: the first reason
  std::string failed;  // what it was about

 private:
  // A folder on the way down. Its last entry is the one in work.
  struct Level {
    dev_t device;
    ino_t node;
    std::vector<Entry> left;
  };

  void AddLevel(std::vector<Entry> entries) {
    struct stat info = {};
    fstat(folder_, &info);
    levels_.push_back({info.st_dev, info.st_ino, std::move(entries)});
  }

  void Fail(int reason) {
    if (error != 0) return;
    error = reason;
    for (const Level& level : levels_) {
      failed += (failed.empty() ? "" : "/") + level.left.back().name;
    }
  }

  bool GoDown(int* reason) {
    const char* name = levels_.back().left.back().name.c_str();
    const int next = openat(folder_, name, O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    std::vector<Entry> entries;
    if (next < 0 || !List(next, &entries)) {
      *reason = errno;
      if (next >= 0) close(next);
      return false;
    }
    close(std::exchange(folder_, next));
    AddLevel(std::move(entries));
    return true;
  }

  // False when the open folder isn't below the one that it was found in any more.
  bool GoUp() {
    const int up = openat(folder_, "..", O_PATH | O_DIRECTORY | O_CLOEXEC);
    struct stat info;
    const Level& level = levels_.back();
    if (up < 0 || fstat(up, &info) != 0 || info.st_dev != level.device ||
        info.st_ino != level.node) {
      if (up >= 0) close(up);
      Fail(EBUSY);
      return false;
    }
    close(std::exchange(folder_, up));
    return true;
  }

  // `reason` tells why a folder wasn't emptied.
  void RemoveLast(int reason) {
    std::vector<Entry>& left = levels_.back().left;
    const char* name = left.back().name.c_str();
    const bool removed = unlinkat(folder_, name, left.back().isFolder ? AT_REMOVEDIR : 0) == 0 ||
                         (errno == ENOTDIR && unlinkat(folder_, name, 0) == 0);
    const bool isGone = errno == ENOENT && levels_.size() > 1;  // others remove things, too
    if (!removed && !isGone) Fail(reason != 0 ? reason : errno);
    left.pop_back();
  }

  int folder_;
  std::vector<Level> levels_;
};

}  // namespace

bool RemoveTree(const char* name, std::string* failed) {
  std::string path = NewPath(name);
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  const size_t begin = path.rfind('/') + 1;  // 0 without a folder
  const std::string parent = path.substr(0, begin);
  const std::string last = path.substr(begin);
  if (last.empty() || last == "." || last == "..") {
    errno = EINVAL;
    return false;
  }
  const int folder = open(parent.empty() ? "." : parent.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return false;
  TreeRemover remover(folder);
  remover.Remove(last);
  if (remover.error == 0) return true;
  if (failed) *failed = parent + remover.failed;
  errno = remover.error;
  return false;
}

}  // namespace plat
