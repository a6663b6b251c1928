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

// Lists the entries of an open folder, without "." and "..". Returns false and sets errno when the
// folder can't be read.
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

// Removes a tree of any depth with only one open folder at a time. Each system call gets a single
// name within that folder, so a link that somebody puts in place of a folder isn't followed.
class TreeRemover {
 public:
  // `folder` is the descriptor of the folder that contains the tree. This object closes it.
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

  int error = 0;       // the first reason why something could not be removed
  std::string failed;  // the name that `error` belongs to

 private:
  // A folder on the path from the top of the tree to the open folder. `left` lists the entries that
  // are still to be removed; the last of them is being removed.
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

  // Opens the parent folder. Returns false when somebody has moved the open folder
  // elsewhere meanwhile.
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

  // Removes the last entry in the list of the current folder. If the entry is a folder that could
  // not be emptied, `reason` is the errno value for that; otherwise it is 0.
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
  const size_t begin = path.rfind('/') + 1;  // 0 when the path has no folder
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
