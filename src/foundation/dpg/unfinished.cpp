#include "foundation/dpg/unfinished.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/plat/file.h"
#include "platform/plat/meant_folder.h"

namespace {

constexpr char kPrefix[] = ".unfinished_";
constexpr char kList[] = "list";
constexpr int kMissingInARow = 32;  // the search for folders ends after so many missing numbers
constexpr int kFolder = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

// Calls `use` with the name of each entry in an open folder, until it returns false. Uses system
// calls only.
template <class Use>
void forEntries(int folder, Use use) {
  alignas(dirent64) char block[2048];
  lseek(folder, 0, SEEK_SET);
  for (ssize_t size; (size = getdents64(folder, block, sizeof block)) > 0;) {
    for (ssize_t at = 0; at < size;) {
      const auto* entry = reinterpret_cast<const dirent64*>(block + at);
      at += entry->d_reclen;
      const bool isDots = strcmp(entry->d_name, ".") == 0 || strcmp(entry->d_name, "..") == 0;
      if (!isDots && !use(entry->d_name)) return;
    }
  }
}

// Removes everything in an open folder except the entry `kept`. Uses system calls only, so signal
// handlers can call it.
void clear(int folder, const char* kept) {
  // Some disks skip entries when others are removed meanwhile, so the folder is read again.
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    forEntries(folder, [&](const char* name) {
      if (strcmp(name, kept) == 0) return true;
      if (unlinkat(folder, name, 0) == 0) return isChanged = true;
      const int below = openat(folder, name, kFolder);
      if (below < 0) return true;
      clear(below, "");
      close(below);
      isChanged |= unlinkat(folder, name, AT_REMOVEDIR) == 0;
      return true;
    });
  }
}

// Removes a hidden folder with everything in it. Its list goes last, since the next process
// recognises the folder by it. Uses system calls only, so signal handlers can call it.
void removeFolder(int folder, const char* path) {
  clear(folder, kList);
  unlinkat(folder, kList, 0);
  // `path` may be relative to an earlier current folder.
  const int above = openat(folder, "..", O_PATH | O_DIRECTORY | O_CLOEXEC);
  const char* name = strrchr(path, '/') + 1;
  // Other threads may still write files. If somebody has renamed the folder, it stays, empty.
  constexpr int kMostTries = 10;
  for (int tries = 0;
       unlinkat(above, name, AT_REMOVEDIR) != 0 && errno == ENOTEMPTY && tries < kMostTries;
       tries++) {
    clear(folder, "");
  }
  close(above);
}

// Returns whether an open folder contains nothing but perhaps the entry `allowed`.
bool isEmpty(int folder, const char* allowed = "") {
  bool isFound = false;
  forEntries(folder, [&](const char* name) { return !(isFound = strcmp(name, allowed) != 0); });
  return !isFound;
}

// Returns whether an open folder belongs to this process's user alone. `list` is a file that this
// process has just made in it for its user alone. It shows what the disk makes of owners and rights:
// some disks keep none.
bool isPrivate(int folder, const struct stat& list) {
  constexpr mode_t kOthers = S_IRWXG | S_IRWXO;
  struct stat info;
  return fstat(folder, &info) == 0 && info.st_uid == list.st_uid &&
         ((info.st_mode & kOthers) == 0 || (list.st_mode & kOthers) != 0);
}

}  // namespace

dpgUnfinished::dpgUnfinished(const std::string& folder, const std::string& name)
    : name_(name), place_(folder + name) {}

dpgUnfinished::~dpgUnfinished() {
  const int error = errno;
  const bool isOwn = owner_ == getpid();  // a child process that the host has forked has a copy
  if (isOwn) {
    const dpgUndisturbed undisturbed;
    abandoned_.forget();
    if (isRemoved_) {
      // First without moves, which the next process would make if this one is killed meanwhile.
      [[maybe_unused]] const int status = ftruncate(list_, static_cast<off_t>(start().size()));
      removeFolder(hidden_, place_.c_str());
    }
    if (list_ >= 0) flock(list_, LOCK_UN);  // closing isn't enough: a child may have it open, too
  }
  for (const int descriptor : {hidden_, list_}) {
    if (descriptor >= 0) close(descriptor);
  }
  // Network disks keep a file that was removed, and so its folder, until it is closed.
  if (isOwn && isRemoved_) rmdir(place_.c_str());
  errno = error;  // callers may still have to report why they gave up
}

std::shared_ptr<dpgUnfinished> dpgUnfinished::make(const std::string& folder) {
  constexpr int kMostTries = 100;
  const dpgUndisturbed undisturbed;
  int error = 0;
  for (int number = 1, tries = 0; tries < kMostTries; number++) {
    std::shared_ptr<dpgUnfinished> made(
        new dpgUnfinished(folder, kPrefix + std::to_string(number)));
    const bool isNew = mkdir(made->place_.c_str(), S_IRWXU) == 0;
    if (!isNew && errno == EEXIST) continue;
    if (!isNew) return nullptr;
    if (made->begin()) return made;
    // Another process may have removed the new folder as a leftover, or somebody has renamed it.
    error = errno;
    rmdir(made->place_.c_str());
    tries++;
  }
  errno = error;
  return nullptr;
}

bool dpgUnfinished::begin() {
  hidden_ = plat::OutOfTheWay(::open(place_.c_str(), kFolder));
  if (hidden_ < 0) return false;
  // Where others may write, they can have given the name to another folder by now.
  errno = EEXIST;
  if (!isEmpty(hidden_)) return false;
  list_ = plat::OutOfTheWay(
      openat(hidden_, kList, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
  struct stat info;
  if (list_ < 0 || (flock(list_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) ||
      fstat(list_, &info) != 0 || info.st_nlink == 0) {
    return false;
  }
  if (!isPrivate(hidden_, info)) {
    unlinkat(hidden_, kList, 0);
    errno = EEXIST;
    return false;
  }
  identity_ = plat::FileIdentity(hidden_, place_);
  path_ = plat::HeldName(hidden_, place_) + "/";
  if (!add(start())) return false;
  isRemoved_ = true;
  abandoned_.set(removeFolder, hidden_, place_);
  return true;
}

dpgUnfinished::State dpgUnfinished::find(const std::string& folder, const std::string& name,
                                         std::shared_ptr<dpgUnfinished>* left) {
  std::shared_ptr<dpgUnfinished> found(new dpgUnfinished(folder, name));
  const State state = found->open();
  if (state == LEFT) *left = found;
  return state;
}

dpgUnfinished::State dpgUnfinished::open() {
  struct stat info;
  if (lstat(place_.c_str(), &info) != 0) return errno == ENOENT ? GONE : BUSY;
  if (!S_ISDIR(info.st_mode)) return BUSY;  // earlier versions have left files of such names
  if (info.st_uid != geteuid()) return FOREIGN;
  hidden_ = plat::OutOfTheWay(::open(place_.c_str(), kFolder));
  if (hidden_ < 0 || fstat(hidden_, &info) != 0 || info.st_uid != geteuid() ||
      (info.st_mode & 0777) != S_IRWXU) {
    return BUSY;
  }
  const auto removeEmpty = [this] { return rmdir(place_.c_str()) == 0 ? GONE : BUSY; };
  list_ = openat(hidden_, kList, O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (list_ < 0) return removeEmpty();  // its process was killed when it had just made the folder
  if (flock(list_, LOCK_EX | LOCK_NB) != 0 || fstat(list_, &info) != 0 || !S_ISREG(info.st_mode) ||
      info.st_nlink != 1 || info.st_uid != geteuid() || (info.st_mode & (S_IWGRP | S_IWOTH))) {
    return BUSY;
  }
  identity_ = plat::FileIdentity(hidden_, place_);
  std::string text(start().size(), '\0');
  const ssize_t count = pread(list_, text.data(), text.size(), 0);
  if (count == 0 && isEmpty(hidden_, kList)) {
    unlinkat(hidden_, kList, 0);
    return removeEmpty();
  }
  if (text != start()) return BUSY;
  path_ = plat::HeldName(hidden_, place_) + "/";
  return LEFT;
}

void dpgUnfinished::forEach(const std::string& folder,
                            const std::function<void(const std::string& name)>& use) {
  struct stat info;
  for (int number = 1, missing = 0; missing < kMissingInARow; number++) {
    const std::string name = kPrefix + std::to_string(number);
    const bool isThere = lstat((folder + name).c_str(), &info) == 0;
    missing = isThere ? 0 : missing + 1;
    if (isThere) use(name);
  }
}

bool dpgUnfinished::isName(std::string_view name) { return name.starts_with(kPrefix); }

// Returns the text with which the list begins.
std::string dpgUnfinished::start() const { return identity_ + '\0'; }

std::string dpgUnfinished::list() const {
  std::string text;
  char block[4096];
  const auto begin = static_cast<off_t>(start().size());
  for (ssize_t count;
       (count = pread(list_, block, sizeof block, begin + static_cast<off_t>(text.size()))) > 0;) {
    text.append(block, static_cast<size_t>(count));
  }
  return text;
}

bool dpgUnfinished::add(const std::string& text) { return plat::WriteAll(list_, text); }
