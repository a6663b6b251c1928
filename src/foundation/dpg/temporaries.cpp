#include "foundation/dpg/temporaries.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <map>
#include <utility>

#include "platform/plat/file.h"
#include "platform/plat/meant_folder.h"
#include "platform/plat/path.h"

namespace {

constexpr char kMark[] = ".temporary_";
constexpr char kHeld[] = "/proc/self/fd/";
constexpr int kMissingInARow = 16;  // the search for marks ends after so many missing numbers

struct Mark {
  std::string path;
  int lock = -1;    // -1: there is no mark, the folder is only held
  int folder = -1;  // of dpgTemporaryHold
};
std::map<std::string, Mark> marks;  // by the path that they mark

std::string withoutSlash(std::string path) {
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

std::string withSlash(std::string folder) {
  return folder.empty() ? "./" : folder.ends_with('/') ? folder : folder + "/";
}

bool hold(int mark, struct stat* info) {
  return flock(mark, LOCK_EX | LOCK_NB) == 0 && fstat(mark, info) == 0 && info->st_nlink == 1;
}

// A mark is a small file that names a temporary file, which is removed when its process has ended.
// Returns true when `user`, who owns a mark, may also have created the file `path` that it names.
// This keeps a user's mark from removing files of others. A mark of this user is always accepted.
bool isOf(uid_t user, const std::string& path) {
  struct stat info;
  return user == geteuid() || (lstat(path.c_str(), &info) == 0 && info.st_uid == user);
}

// A mark is a small file that names a temporary file. Returns the text that must stand at the end
// of a mark. It identifies the mark's own file, so a copied or moved mark isn't valid.
std::string endOf(int mark, const std::string& path) {
  return '\0' + plat::FileIdentity(mark, path) + '\0';
}

// Reads a mark, a small file that contains the name of a temporary file. Returns that name. Returns
// "" for an incomplete mark, whose process was killed, and for any other file that only has a name
// like that of a mark.
std::string readName(int mark, const std::string& path) {
  char text[2 * NAME_MAX];
  const ssize_t count = read(mark, text, sizeof text);
  const std::string whole(text, static_cast<size_t>(std::max<ssize_t>(count, 0)));
  const std::string name = whole.c_str();
  // plat::RemoveTree would take a backslash for a '/'.
  const bool isName = name.find_first_of("/\\") == std::string::npos && name != "." && name != "..";
  return isName && whole.substr(name.size()) == endOf(mark, path) ? name : "";
}

// The file or folder that now has the name `path`; a link isn't followed. The descriptor is -1 when
// there is none.
class Thing {
 public:
  explicit Thing(const std::string& path)
      : descriptor_(open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC)) {}
  ~Thing() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  Thing(const Thing&) = delete;

  // A mark is a small file that names a temporary file or folder. Returns true when this is the
  // file or folder for which the mark was made. Returns false for what somebody has put there
  // instead: a link, a folder of another user, or something that is older than the mark.
  bool isMarkedBy(int mark) const {
    constexpr int64_t kMarkedLater = 60;  // seconds: some archives get their mark when complete
    constexpr unsigned kWanted = STATX_MODE | STATX_UID | STATX_BTIME;
    struct statx thing = {};
    struct statx own = {};
    if (statx(descriptor_, "", AT_EMPTY_PATH, kWanted, &thing) != 0 ||
        statx(mark, "", AT_EMPTY_PATH, kWanted, &own) != 0 || S_ISLNK(thing.stx_mode) ||
        (S_ISDIR(thing.stx_mode) && thing.stx_uid != own.stx_uid)) {
      return false;
    }
    const bool hasTimes = own.stx_mask & thing.stx_mask & STATX_BTIME;  // not every disk keeps them
    return !hasTimes || thing.stx_btime.tv_sec + kMarkedLater >= own.stx_btime.tv_sec;
  }

  int release() { return std::exchange(descriptor_, -1); }

 private:
  int descriptor_;
};

}  // namespace

void dpgTemporaryMark(const std::string& path) {
  const std::string thing = withoutSlash(path);
  const size_t start = thing.rfind('/') + 1;
  std::string mark;
  int lock = -1;
  for (int number = 1; lock < 0; number++) {
    mark = thing.substr(0, start) + kMark + std::to_string(number);
    lock = open(mark.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (lock < 0 && errno != EEXIST) return;
  }
  struct stat info;
  const std::string text = thing.substr(start) + endOf(lock, mark);
  if (hold(lock, &info) &&
      write(lock, text.data(), text.size()) == static_cast<ssize_t>(text.size())) {
    marks[thing] = {mark, lock, -1};
    return;
  }
  unlink(mark.c_str());
  close(lock);
}

void dpgTemporaryUnmark(const std::string& path) {
  const auto found = marks.find(withoutSlash(path));
  if (found == marks.end()) return;
  const Mark& mark = found->second;
  if (mark.lock >= 0) {
    // Empty the mark first: somebody may have moved it away, and could later bring it back to have
    // another folder of this user removed.
    [[maybe_unused]] const int status = ftruncate(mark.lock, 0);
    unlink(mark.path.c_str());
  }
  for (const int descriptor : {mark.lock, mark.folder}) {
    if (descriptor >= 0) close(descriptor);
  }
  marks.erase(found);
}

bool dpgTemporaryIsOwn(const std::string& path) {
  const auto found = marks.find(withoutSlash(path));
  if (found == marks.end()) return true;
  const Mark& mark = found->second;
  if (mark.folder < 0) return Thing(found->first).isMarkedBy(mark.lock);
  struct stat held, now;
  return fstat(mark.folder, &held) == 0 && stat(found->first.c_str(), &now) == 0 &&
         held.st_dev == now.st_dev && held.st_ino == now.st_ino;
}

std::string dpgTemporaryHold(const std::string& path) {
  Mark& mark = marks[withoutSlash(path)];
  if (mark.folder < 0 && mark.lock < 0) {
    const std::string folder = plat::ExistingPath(withoutSlash(path));
    mark.folder = plat::OutOfTheWay(plat::OpenMeantFolder(AT_FDCWD, folder));
  } else if (mark.folder < 0) {
    Thing folder(withoutSlash(path));
    if (folder.isMarkedBy(mark.lock)) mark.folder = folder.release();
  }
  const std::string held = kHeld + std::to_string(mark.folder) + "/";
  const bool isHeld = mark.folder < 0 || access(held.c_str(), F_OK) == 0;  // not without /proc
  return isHeld ? held : path;
}

void dpgTemporaryRelease(const std::string& path) {
  const auto found = marks.find(withoutSlash(path));
  if (found != marks.end() && found->second.lock < 0) dpgTemporaryUnmark(path);
}

std::string dpgTemporaryShown(const std::string& path) {
  if (!path.starts_with(kHeld)) return path;
  const size_t end = std::min(path.find('/', strlen(kHeld)), path.size());
  std::error_code error;
  const std::string folder = std::filesystem::read_symlink(path.substr(0, end), error);
  return error ? path : folder + path.substr(end);
}

bool dpgTemporaryIsMark(std::string_view name) { return name.starts_with(kMark); }

void dpgTemporariesClear(const std::string& folder) {
  const std::string place = withSlash(folder);
  for (int number = 1, missing = 0; missing < kMissingInARow; number++) {
    const std::string path = place + kMark + std::to_string(number);
    const int mark = open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    missing = mark < 0 ? missing + 1 : 0;
    if (mark < 0) continue;
    struct stat info;
    if (hold(mark, &info) && plat::IsTrusted(info, path)) {
      const std::string name = readName(mark, path);
      const std::string left = place + name;
      const bool isLeft = !name.empty() && plat::ExistsAsSpelt(left.c_str());
      if (!isLeft || !Thing(left).isMarkedBy(mark) ||
          (isOf(info.st_uid, left) && plat::RemoveTree(left.c_str()))) {
        unlink(path.c_str());
      }
    }
    close(mark);
  }
}
