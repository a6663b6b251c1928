#include "toolkit/files/handles/paths.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/plat/ascii.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/names/backslash_paths.h"
#include "toolkit/report/messages.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/network_check.h"

namespace {

// The functions pfu_... separate the folders in a path by '|', but Linux allows this character in
// file names. There it is replaced by this one, which some systems use for that purpose.
constexpr std::string_view kBar = "\uF07C";

std::string replaced(std::string text, std::string_view old, std::string_view replacement) {
  for (size_t at = 0; (at = text.find(old, at)) != text.npos; at += replacement.size()) {
    text.replace(at, old.size(), replacement);
  }
  return text;
}

bool isSeparator(char character) {
  return character == '|' || character == '\\' || character == '/';
}

bool hasDrive(const char* path) { return plat::IsLetter(path[0]) && path[1] == ':'; }

// Copies a part of a path to `to`, which may be null. The whole path was in a buffer of the same
// size, so the part fits. It may be the same buffer.
void store(std::string_view piece, pfuPath* to) {
  if (!to) return;
  memmove(*to, piece.data(), piece.size());
  (*to)[piece.size()] = 0;
}

int32_t nameOr(bool isKnown, const char* fallback, char* name, int32_t room) {
  if (!isKnown) pfuCopyText(name, room, fallback);
  return isKnown;
}

}  // namespace

bool pfuCopyText(char* to, size_t room, const char* from) {
  const size_t size = strlen(from) + 1;
  const bool fits = size <= room;
  if (fits) {
    memmove(to, from, size);
  } else {
    if (room > 0) *to = 0;
    msg_fatal("WSTRCOPY_X", "OVERFLOW.");
  }
  return fits;
}

bool pfuSystemPath(const char* path, pfuPath& name) {
  if (!WSTRCOPY_X(name, path)) return false;
  convert_path_delimiters(name, BTK_DELIMITER_BACKSLASH, 0);
  return WSTRCOPY_X(name, replaced(name, kBar, "|").c_str());
}

bool pfuEntryName(const char* entry, pfuPath& name) {
  return WSTRCOPY_X(name, replaced(entry, "|", kBar).c_str());
}

int32_t pfu_normalize_path(char* path) {
  char* at = path;
  for (; *at; at++) {
    if (*at == ' ' || *at == '\t') return 0;
    if (isSeparator(*at)) *at = '|';
  }
  const bool isRoot = at - path == (hasDrive(path) ? 3 : 1);
  if (at > path && at[-1] == '|' && !isRoot) at[-1] = 0;
  return 1;
}

int32_t pfu_cat_path(const char* folder, const char* name, pfuPath& path) {
  const std::string_view first = folder ? folder : "", second = name ? name : "";
  if (first.size() + second.size() + 1 >= sizeof(path)) {
    msg_error("pfu_cat_path", 'A', "Overflow!");
    *path = 0;
    return 0;
  }
  std::string whole(first);
  if (!first.empty() && !second.empty()) {
    if (isSeparator(whole.back())) whole.pop_back();
    whole += '|';
  }
  store(whole.append(second), &path);
  return 1;
}

int32_t pfu_split_path(const char* path, pfuPath* folder, pfuPath* name) {
  pfuPath copy;
  if (!WSTRCOPY_X(copy, path)) return PFU_TOO_LONG;
  const std::string_view whole = copy;
  const size_t last = whole.find_last_of("|\\/");
  if (last == whole.npos) {
    store(whole, name);
    store("", folder);
    return PFU_SUCCESS;
  }
  store(whole.substr(last + 1), name);
  const bool isRoot = last == 0 || whole[last - 1] == ':';
  if (isRoot && last + 1 == whole.size()) return PFU_NO_PARENT;
  store(whole.substr(0, isRoot ? last + 1 : last), folder);
  return PFU_SUCCESS;
}

int32_t pfu_get_parent_dir(const char* path, pfuPath* folder, pfuPath* name) {
  const int32_t status = pfu_split_path(path, folder, name);
  return status == PFU_SUCCESS && folder && !**folder ? pfu_getcwd(*folder) : status;
}

int32_t pfu_getcwd(pfuPath& folder) {
  pfuPath current;
  if (!btk_getcwd(current, sizeof(current))) return pfu_status_from_errno();
  pfu_normalize_path(current);
  store(current, &folder);
  return PFU_SUCCESS;
}

int32_t pfu_abs_path(char* path) {
  pfu_normalize_path(path);
  if (!hasDrive(path)) return *path == '|';
  if (path[2] != '|') {
    msg_fatal("pfu_abs_path", "relative paths of the form 'd:rel_path' are not recognized.");
  }
  return 1;
}

int32_t pfu_make_abs_path(char* path, pfuPath& absolute) {
  if (pfu_abs_path(path)) return WSTRCOPY_X(absolute, path) ? PFU_SUCCESS : PFU_TOO_LONG;
  pfuPath current;
  const int32_t status = pfu_getcwd(current);
  if (status != PFU_SUCCESS) return status;
  return pfu_cat_path(current, path, absolute) ? PFU_SUCCESS : PFU_TOO_LONG;
}

int32_t pfu_is_parent_path(char* child, char* parent, pfuPath* rest) {
  if (!child || !*child) {
    msg_fatal("pfu_is_parent_path", "child path cannot be empty.");
    return 0;
  }
  if (parent && *parent) pfu_normalize_path(parent);
  pfu_normalize_path(child);
  const std::string_view above = parent ? parent : "";
  std::string_view below = child;
  if (!below.starts_with(above)) return 0;
  below.remove_prefix(above.size());
  const bool isWhole = above.empty() || below.empty() || above.back() == '|' || below[0] == '|';
  if (!isWhole) return 0;
  if (below.starts_with('|')) below.remove_prefix(1);
  if (rest && below.size() >= sizeof(*rest)) {
    **rest = 0;
    return 0;
  }
  store(below, rest);
  return 1;
}

int32_t pfu_get_computer_name(char* name, int32_t room) {
  return nameOr(get_computer_name(name, static_cast<uint32_t>(room)), "UnknownComputer", name,
                room);
}

int32_t pfu_get_user_name(char* name, int32_t room) {
  uint32_t size = room;
  return nameOr(GetUserName_AW(name, &size), "UnknownUser", name, room);
}
