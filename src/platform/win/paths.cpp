/*
 * Translates the names that callers use into Linux paths, and what statx() tells into Facts.
 * Lookups try the exact spelling first, because finding a name in another case takes more work.
 * Failures travel in errno as well as in the Windows error, and failFor() derives the second from
 * the first, so it must run before anything else changes errno.
 */
#include "platform/win/paths.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <string_view>

#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/texts.h"
#include "platform/win/time.h"

namespace win {
namespace {

// Explains a name that has no Linux path: `D:\x` and `\\?\D:\x` lack the folder, `\\server\share`
// lacks the server.
uint32_t whyNoFile(std::string_view name) {
  if (name.starts_with("\\\\?\\")) name.remove_prefix(4);
  const bool hasDrive = name.size() >= 2 && name[1] == ':';
  return name.empty() || hasDrive ? ERROR_NO_FOLDER : ERROR_NO_SERVER;
}

FileTime fileTimeOf(const statx_timestamp& time) {
  // Counts steps of 100 ns: 1 s and 500 ns after 1970 add 10000005. Times before 1970 work too,
  // since the unsigned sum wraps around to the right value.
  return FileTimeOf(YEAR_1970 + static_cast<uint64_t>(time.tv_sec) * 10000000 + time.tv_nsec / 100);
}

bool isHidden(const std::string& path) {
  // Without a slash, rfind() gives npos, and adding 1 makes it 0, so the whole path is the name.
  const std::string name = path.substr(path.rfind('/') + 1);
  return name.starts_with('.') && name != "." && name != "..";
}

// Returns the name without slashes at its end. For a link, `link\` would mean the target and not
// the link itself.
std::string withoutEnd(const char* name) {
  std::string text = narrowOf(name);
  const size_t end = text.find_last_not_of("\\/") + 1;
  // `C:\dir\` loses its last slash, but `C:\` keeps it, as does a name made only of slashes, where
  // `end` is 0.
  if (end > 0 && text[end - 1] != ':') text.resize(end);
  if (text.size() == 2 && text[1] == ':') text += '.';
  return text;
}

// Reads the attributes, times and size of a file. `path` is relative to the folder with the
// descriptor `folder`; `flags` are those of statx(). Returns false on failure and leaves `facts`
// unchanged.
bool readFacts(int folder, const char* path, int flags, Facts* facts) {
  struct statx info;
  if (statx(folder, path, flags, STATX_BASIC_STATS | STATX_BTIME, &info) != 0) return false;
  facts->attributes = S_ISDIR(info.stx_mode) ? uint32_t{ATTRIBUTE_FOLDER} : 0;
  if (S_ISLNK(info.stx_mode)) facts->attributes |= ATTRIBUTE_LINK;
  if ((info.stx_mode & 0222) == 0) facts->attributes |= ATTRIBUTE_READ_ONLY;
  // Not every file system stores the time of creation; the mask tells whether this one did.
  facts->created = fileTimeOf(info.stx_mask & STATX_BTIME ? info.stx_btime : info.stx_ctime);
  facts->accessed = fileTimeOf(info.stx_atime);
  facts->written = fileTimeOf(info.stx_mtime);
  facts->size = info.stx_size;
  return true;
}

}  // namespace

std::string fileAsSpelt(const char* name) {
  const std::string text = withoutEnd(name);
  const std::string path = plat::NewPath(text);
  if (path.empty()) {
    errno = ENOENT;
    Fail(whyNoFile(text));
  }
  return path;
}

std::string fileOf(const char* name) {
  const std::string text = withoutEnd(name);
  struct stat info;
  // lstat() also finds a link whose target is missing.
  const auto isThere = [&](const std::string& path) { return lstat(path.c_str(), &info) == 0; };
  const std::string asSpelt = plat::LinuxPath(text);
  if (isThere(asSpelt)) return asSpelt;
  const std::string path = plat::ExistingPath(text);
  return isThere(path) ? path : fileAsSpelt(name);
}

bool failFor(const std::string& path) {
  // IsDirectory may change errno, which callers are promised to find unchanged.
  const int reason = errno;
  uint32_t error = ErrorOf(reason);
  if (reason == ENOENT || reason == ENOTDIR) {
    // "/a/b" gives "/a/", and a name without a slash gives "", which stands for the current
    // folder.
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    if (!plat::IsDirectory(folder.empty() ? "." : folder.c_str())) {
      error = ERROR_NO_FOLDER;
    } else if (reason == ENOTDIR) {
      error = ERROR_NOT_A_FOLDER;
    }
    errno = reason;
  }
  return Fail(error);
}

bool factsOf(const std::string& path, Facts* facts) {
  if (!readFacts(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, facts)) return false;
  if (facts->attributes & ATTRIBUTE_LINK) {
    // If the target is missing, `facts` keeps what was read from the link. Otherwise it is
    // overwritten, so the link's mark has to be set again.
    readFacts(AT_FDCWD, path.c_str(), 0, facts);
    facts->attributes |= ATTRIBUTE_LINK;
  }
  if (isHidden(path)) facts->attributes |= ATTRIBUTE_HIDDEN;
  // Must come last, since ATTRIBUTE_NORMAL is for files without any other attribute.
  if (facts->attributes == 0) facts->attributes = ATTRIBUTE_NORMAL;
  return true;
}

bool factsOfFile(const char* name, Facts* facts) {
  if (factsOf(plat::LinuxPath(withoutEnd(name)), facts)) return true;
  const std::string path = fileOf(name);
  return !path.empty() && (factsOf(path, facts) || failFor(path));
}

bool factsOf(int descriptor, Facts* facts) {
  // With AT_EMPTY_PATH the empty path means the descriptor itself. There is no name to judge, so
  // ATTRIBUTE_HIDDEN is never set here.
  return readFacts(descriptor, "", AT_EMPTY_PATH, facts);
}

}  // namespace win
