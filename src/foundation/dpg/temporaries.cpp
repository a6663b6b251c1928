#include "foundation/dpg/temporaries.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <map>

#include "platform/plat/file.h"

namespace {

constexpr char kMark[] = ".temporary_";
constexpr int kMissingInARow = 16;  // marks behind a larger gap aren't looked for

struct Mark {
  std::string path;
  int lock;
};
std::map<std::string, Mark> marks;  // by what they are for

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

// In a folder like /tmp anybody can leave a mark, but nobody may remove what belongs to others.
bool isTrusted(const struct stat& mark, const std::string& folder) {
  struct stat info;
  return S_ISREG(mark.st_mode) && (mark.st_uid == geteuid() ||
                                   (stat(folder.c_str(), &info) == 0 && !(info.st_mode & S_ISVTX)));
}

// Whoever marks a thing has made it. Marks of the job's own user may name things that he was given.
bool isOf(uid_t user, const std::string& path) {
  struct stat info;
  return user == geteuid() || (lstat(path.c_str(), &info) == 0 && info.st_uid == user);
}

// "" for a mark that its process didn't finish.
std::string readName(int mark) {
  char name[NAME_MAX + 2];
  const ssize_t count = read(mark, name, sizeof name);
  if (count < 2 || name[count - 1] != '\0') return "";
  const std::string text = name;
  const bool isName = text.find('/') == std::string::npos && text != "." && text != "..";
  return isName ? text : "";
}

}  // namespace

void dpgTemporaryMark(const std::string& path) {
  const std::string thing = withoutSlash(path);
  const size_t start = thing.rfind('/') + 1;
  const std::string name = thing.substr(start) + '\0';
  std::string mark;
  int lock = -1;
  for (int number = 1; lock < 0; number++) {
    mark = thing.substr(0, start) + kMark + std::to_string(number);
    lock = open(mark.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (lock < 0 && errno != EEXIST) return;
  }
  struct stat info;
  if (hold(lock, &info) &&
      write(lock, name.data(), name.size()) == static_cast<ssize_t>(name.size())) {
    marks[thing] = {mark, lock};
    return;
  }
  unlink(mark.c_str());
  close(lock);
}

void dpgTemporaryUnmark(const std::string& path) {
  const auto found = marks.find(withoutSlash(path));
  if (found == marks.end()) return;
  unlink(found->second.path.c_str());
  close(found->second.lock);
  marks.erase(found);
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
    if (hold(mark, &info) && isTrusted(info, place)) {
      const std::string name = readName(mark);
      const std::string left = place + name;
      const bool isLeft = !name.empty() && plat::ExistsAsSpelt(left.c_str());
      if (!isLeft || (isOf(info.st_uid, left) && plat::RemoveTree(left.c_str()))) {
        unlink(path.c_str());
      }
    }
    close(mark);
  }
}
