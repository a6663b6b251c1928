#include "platform/win/owner.h"

#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <vector>

#include "platform/win/error.h"
#include "platform/win/paths.h"
#include "platform/win/texts.h"

namespace win {
namespace {

// Looks up a user or group. `ask` calls the system's function for that, such as getpwnam_r, which
// writes the texts of the result into `room`. This buffer is enlarged until they fit, since a group
// may have many members. Returns false after setting the error when there is no such account.
template <class Record, class Ask>
bool ask(Record* record, std::vector<char>* room, Ask ask) {
  Record* found = nullptr;
  room->resize(1024);
  while (ask(record, room->data(), room->size(), &found) == ERANGE) room->resize(4 * room->size());
  return found || Fail(ERROR_NO_ACCOUNT);
}

}  // namespace

bool AccessCheck(const char16_t* name, uint32_t wanted) {
  const std::string path = fileOf(narrowOf(name).c_str());
  static_assert(TO_READ == R_OK && TO_WRITE == W_OK && TO_RUN == X_OK);
  return !path.empty() &&
         (faccessat(AT_FDCWD, path.c_str(), static_cast<int>(wanted), AT_EACCESS) == 0 ||
          failFor(path));
}

bool GetFileOwner(const char* name, std::string* user, std::string* group) {
  const std::string path = fileOf(name);
  struct stat info;
  if (path.empty() || (stat(path.c_str(), &info) != 0 && !failFor(path))) return false;
  std::vector<char> room;
  if (user) {
    passwd record;
    if (!ask(&record, &room, [&](auto... rest) { return getpwuid_r(info.st_uid, rest...); })) {
      return false;
    }
    *user = record.pw_name;
  }
  if (group) {
    struct group record;
    if (!ask(&record, &room, [&](auto... rest) { return getgrgid_r(info.st_gid, rest...); })) {
      return false;
    }
    *group = record.gr_name;
  }
  return true;
}

bool SetFileOwner(const char16_t* name, const char* user, const char* group) {
  const std::string path = fileOf(narrowOf(name).c_str());
  if (path.empty()) return false;
  std::vector<char> room;
  passwd userRecord = {};
  struct group groupRecord = {};
  if (user && !ask(&userRecord, &room, [&](auto... rest) { return getpwnam_r(user, rest...); })) {
    return false;
  }
  if (group &&
      !ask(&groupRecord, &room, [&](auto... rest) { return getgrnam_r(group, rest...); })) {
    return false;
  }
  constexpr uint32_t kSame = 0xFFFFFFFF;
  return chown(path.c_str(), user ? userRecord.pw_uid : kSame,
               group ? groupRecord.gr_gid : kSame) == 0 ||
         failFor(path);
}

}  // namespace win
