#include "toolkit/names/backslash_paths.h"

#include <string>
#include <string_view>

// The functions below handle paths byte by byte. That is safe because separators are ASCII, and
// characters of UTF-8 with several bytes contain no ASCII bytes.

namespace {

int32_t rootLength(std::string_view path) {
  if (path.starts_with("\\\\")) return 2;
  if (path.starts_with('\\')) return 1;
  const bool hasDrive = path.size() >= 3 && path.substr(1, 2) == ":\\" &&
                        (('A' <= path[0] && path[0] <= 'Z') || ('a' <= path[0] && path[0] <= 'z'));
  return hasDrive ? 3 : 0;
}

// Copies a path to the caller's buffer `to`, without a separator at its end, and returns its
// length. `last` may be null; it becomes the position of the last component, or -1 if the path is
// only a root.
int32_t finish(std::string path, char* to, int32_t* last) {
  int32_t begin = -1;
  if (path.size() > size_t(rootLength(path))) {
    if (path.back() == '\\') path.pop_back();
    begin = static_cast<int32_t>(path.rfind('\\') + 1);  // 0 if there is no separator
  }
  if (last) *last = begin;
  to[path.copy(to, path.size())] = 0;
  return static_cast<int32_t>(path.size());
}

// Appends the components of `path` to `result`, whose root has `root` bytes, and resolves each "."
// and ".." that is followed by a separator. So a "." or ".." at the very end of the path is kept.
// Returns false if the path leads above its root.
bool addComponents(std::string_view path, size_t root, std::string* result) {
  for (const char byte : path) {
    if (byte != '\\') {
      *result += byte;
      continue;
    }
    const size_t separator = result->size() > root ? result->rfind('\\') : std::string_view::npos;
    const size_t begin =
        separator == std::string_view::npos || separator < root ? root : separator + 1;
    const std::string_view component = std::string_view(*result).substr(begin);
    if (component == ".") {
      result->resize(begin);
    } else if (component == "..") {
      if (begin == root) return false;
      const size_t before = begin >= 2 ? result->rfind('\\', begin - 2) : std::string_view::npos;
      result->resize(before == std::string_view::npos || before < root ? root : before + 1);
    } else {
      *result += '\\';
    }
  }
  return true;
}

}  // namespace

int32_t btk_path_root_length(const char* path) { return rootLength(path); }

int32_t btk_path_normalize_separators(char* to, const char* from, int32_t* last) {
  std::string path = from;
  for (char& byte : path) {
    if (byte == '/') byte = '\\';
  }
  return finish(std::move(path), to, last);
}

int32_t btk_path_normalize(char* to, const char* from, int32_t* last) {
  const size_t root = rootLength(from);
  std::string path(from, root);
  return addComponents(from + root, root, &path) ? finish(std::move(path), to, last) : -1;
}

int32_t btk_path_join_normalize(char* to, const char* base, const char* relative, int32_t* last) {
  const size_t root = rootLength(base);
  std::string path(base, root);
  if (!addComponents(base + root, root, &path)) return -1;
  if (path.size() > root && path.back() != '\\' && !addComponents("\\", root, &path)) return -1;
  return addComponents(relative, root, &path) ? finish(std::move(path), to, last) : -1;
}

void convert_path_delimiters(char* path, int32_t mode, int32_t) {
  if (mode != BTK_DELIMITER_SLASH && mode != BTK_DELIMITER_BACKSLASH) return;
  for (; *path; path++) {
    if (*path == '/' || *path == '\\' || *path == '|') {
      *path = mode == BTK_DELIMITER_SLASH ? '/' : '\\';
    }
  }
}
