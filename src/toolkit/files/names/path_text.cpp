#include "toolkit/files/names/path_text.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/files/names.h"
#include "toolkit/names/backslash_paths.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/unicode/ascii.h"
#include "toolkit/unicode/classes.h"

namespace {

template <class Unit>
using ViewOf = std::basic_string_view<Unit>;
template <class Unit>
using TextOf = std::basic_string<Unit>;

template <class Unit>
bool isDelimiter(Unit unit) {
  return unit == '\\' || unit == '/';
}

template <class Unit>
size_t lastName(ViewOf<Unit> path) {
  const auto end = std::find_if(path.rbegin(), path.rend(), isDelimiter<Unit>);
  return path.rend() - end;
}

template <class Unit>
bool give(const TextOf<Unit>& text, Unit* buffer) {
  buffer[text.copy(buffer, text.size())] = 0;
  return true;
}

template <class Unit>
bool refuse(Unit* buffer) {
  *buffer = 0;
  return false;
}

template <class Unit>
bool givePath(const TextOf<Unit>& path, Unit* buffer) {
  return path.size() < kPfaRoom ? give(path, buffer) : refuse(buffer);
}

std::u16string_view orEmpty(const char16_t* text) { return text ? text : u""; }

std::u16string versionText(int32_t version) {
  return version == 0 ? u"" : plat::ToUtf16("." + std::to_string(version));
}

// Returns the path of a folder with a separator at its end, or "" if the path isn't valid.
// `location` is the type of location that the path belongs to, such as the local disk, or -1 for
// any.
std::u16string wholeFolder(std::u16string_view folder, int32_t location) {
  if (folder.empty() || isDelimiter(folder.back())) return std::u16string(folder);
  pfaScratch record;
  pfaText text;
  const bool isKnown = pfa_set_location(&record, std::u16string(folder).c_str(), location) == 0 &&
                       pfa_get_location(&record, text) == 0;
  return isKnown ? text : u"";
}

}  // namespace

// ---- Putting names together

bool cat_path_name(const char16_t* folder, int32_t location, const char16_t* name,
                   const char16_t* ext, int32_t version, char16_t* path) {
  if (!path) return false;
  std::u16string result = wholeFolder(orEmpty(folder), location);
  if (result.empty() && !orEmpty(folder).empty()) return refuse(path);
  result += orEmpty(name);
  if (!orEmpty(ext).empty()) result.append(u".").append(ext);
  return givePath(result + versionText(version), path);
}

bool cat_path_name_noext(const char16_t* folder, int32_t location, const char16_t* name,
                         int32_t version, char16_t* path) {
  return cat_path_name(folder, location, name, nullptr, version, path);
}

bool cat_name_ext_version_a(const char* name, const char* ext, int32_t version, char* path) {
  if (!name || !path) return false;
  std::string result = name;
  if (ext && *ext) result += std::string(".") + ext;
  if (version != 0) result += "." + std::to_string(version);
  return givePath(result, path);
}

bool btkWholePlace(std::u16string_view device, std::u16string_view folder, std::u16string* drive,
                   std::u16string* place) {
  const std::u16string name(folder.empty() ? u"." : folder);
  pfaText whole;
  const uint32_t length = btk_GetFullPathNameW(name.c_str(), kPfaRoom, whole, nullptr);
  if (length < 3 || length >= kPfaRoom) return false;
  *place = folder.starts_with(u'\\') ? name : whole + 2;
  if (!place->ends_with(u'\\')) *place += u'\\';
  *drive = device;
  if (device.empty()) *drive = folder.empty() ? btk_towlower(whole[0]) : whole[0];
  return true;
}

bool zem_cat_full_path_name(const char16_t* host, const char16_t* drive, const char16_t* folder,
                            const char16_t* name, int32_t version, char16_t* path) {
  if (!host && !drive) return cat_path_name_noext(folder, -1, name, version, path);
  if (!path) return false;
  dbg_err_order_debug("zem_cat_full_path_name", "called with non-NULL device or host");
  const std::u16string_view device = orEmpty(drive), given = orEmpty(folder);
  if (orEmpty(host).empty() && device.empty() && given.empty()) {
    return givePath(std::u16string(orEmpty(name)) + versionText(version), path);
  }
  std::u16string letter, place;
  if (!btkWholePlace(device, given, &letter, &place)) return refuse(path);
  const std::u16string start = orEmpty(host).empty()
                                   ? letter + u":"
                                   : u"\\\\" + std::u16string(host) + u"\\" + letter + u"$";
  return givePath(start + place + std::u16string(orEmpty(name)) + versionText(version), path);
}

bool join_path_trimmed(const char* first, const char* second, char* path) {
  if (!path) return false;
  if (!first) return refuse(path);
  if (!second) return givePath(std::string(first), path);
  const auto word = [](std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return std::string(text.substr(0, text.find(' ')));
  };
  std::string start = word(first), end = word(second);
  if (start.empty() || end.empty()) return givePath(start + end, path);
  if (start.ends_with('\\')) start.pop_back();
  if (end.starts_with('\\')) end.erase(0, 1);
  return givePath(start + "\\" + end, path);
}

bool join_path(const char* first, const char* second, char* path) {
  if (!first || !second || !path) return false;
  const std::string start = first;
  return givePath(start + (start.empty() || start.ends_with('\\') ? "" : "\\") + second, path);
}

// ---- The separator at the end

template <class Unit>
static bool addDelimiter(Unit* path, int32_t room, Unit delimiter, bool allowsEmpty) {
  if (!path) return false;
  const ViewOf<Unit> text = path;
  if (text.empty() ? !allowsEmpty : isDelimiter(text.back())) return false;
  if (room != -1 && static_cast<int32_t>(text.size()) >= room - 1) {
    dbg_err_info("add_dir_delim", "max len of %d exceeded", room);
    return false;
  }
  return give(TextOf<Unit>(text) + delimiter, path);
}
bool add_dir_delim(char* path, int32_t room, char delimiter, bool allowsEmpty) {
  return addDelimiter(path, room, delimiter, allowsEmpty);
}
bool add_dir_delim_w(char16_t* path, int32_t room, char16_t delimiter, bool allowsEmpty) {
  return addDelimiter(path, room, delimiter, allowsEmpty);
}

template <class Unit>
static bool stripDelimiter(Unit* path, bool keepsRoot) {
  const ViewOf<Unit> text = path;
  if (text.empty() || !isDelimiter(text.back())) return false;
  if (keepsRoot) {
    const Unit before = text.size() > 1 ? text[text.size() - 2] : Unit{':'};
    if (isDelimiter(before) || before == ':') return false;
  }
  path[text.size() - 1] = 0;
  return true;
}
bool strip_dir_delim(char* path, bool keepsRoot) { return stripDelimiter(path, keepsRoot); }
bool strip_dir_delim_w(char16_t* path, bool keepsRoot) { return stripDelimiter(path, keepsRoot); }

// ---- Looking into a path

template <class Unit>
static bool findLast(const Unit* path, const Unit** position, bool takesColon, bool after) {
  if (!path || !position) return false;
  *position = path;
  for (size_t at = ViewOf<Unit>(path).size(); at > 0; at--) {
    if (isDelimiter(path[at - 1]) || (takesColon && path[at - 1] == ':')) {
      *position = path + at - (after ? 0 : 1);
      return true;
    }
  }
  return false;
}
bool find_last_delim(const char* path, const char** position, bool takesColon, bool after) {
  return findLast(path, position, takesColon, after);
}
bool find_last_delim_w(const char16_t* path, const char16_t** position, bool takesColon,
                       bool after) {
  return findLast(path, position, takesColon, after);
}

const char* path_tail(const char* path) {
  if (!*path) return nullptr;
  return path + (std::string_view(path).find_last_of("|\\/") + 1);  // 0 without a separator
}

bool path_relative_to_dir(const char* folder, const char* path, const char** rest) {
  if (!folder || !path) return false;
  const auto withoutDrive = [](const char* text) {
    const char* const colon = strchr(text, ':');
    return colon ? colon + 1 : text;
  };
  const std::string_view place = withoutDrive(folder);
  const char* found = withoutDrive(path);
  if (!*found) return false;
  if (!place.empty()) {
    if (!std::string_view(found).starts_with(place)) return false;
    found += place.size();
    if (*found && !isDelimiter(*found)) return false;
    while (isDelimiter(*found)) found++;
  }
  if (rest) *rest = found;
  return true;
}

bool name_has_forbidden_char(const char* name) { return name && strpbrk(name, "\\/:*?\"<>|"); }

// ---- Changing the last name of a path

bool lower_last_component_w(const char16_t* source, char16_t* path) {
  std::u16string text = source;
  const size_t start = lastName(ViewOf<char16_t>(text));
  std::transform(text.begin() + start, text.end(), text.begin() + start,
                 [](char16_t unit) { return btk_towlower(unit); });
  return give(text, path);
}

template <class Unit>
static bool stripVersion(const Unit* source, Unit* path) {
  const TextOf<Unit> text = source;
  const size_t ext = text.find('.', lastName(ViewOf<Unit>(text)) + 1);
  const size_t version = ext == text.npos ? text.npos : text.find('.', ext + 1);
  return give(text.substr(0, version), path);
}
bool strip_version_w(const char16_t* source, char16_t* path) { return stripVersion(source, path); }
bool path_strip_version(const char* source, char* path) { return stripVersion(source, path); }

template <class Unit>
static bool stripExtensions(const Unit* source, Unit* path) {
  const TextOf<Unit> text = source;
  return give(text.substr(0, text.find('.', lastName(ViewOf<Unit>(text)))), path);
}
bool strip_extensions(const char* source, char* path) { return stripExtensions(source, path); }
bool strip_extensions_w(const char16_t* source, char16_t* path) {
  return stripExtensions(source, path);
}

int32_t split_version_number(const char* source, char* path) {
  std::string text = source;
  int32_t version = 0;
  const size_t dot = text.rfind('.');
  if (!text.empty() && isDelimiter(text.back())) {
    text.pop_back();
  } else if (dot != text.npos && dot >= lastName(ViewOf<char>(text))) {
    const std::string digits = text.substr(dot + 1);
    const bool isNumber = digits.find_first_not_of("0123456789") == digits.npos;
    if (isNumber && digits.size() < 10) {  // a longer number can't be a version
      version = atoi(digits.c_str());
      text.resize(dot);
    }
  }
  give(text, path);
  return version;
}

int32_t path_without_drive_w(char16_t* wide, const char* path) {
  const std::u16string text = plat::ToUtf16(path);
  give(text.substr(std::min<size_t>(2, text.size())), wide);
  return 0;
}

// ---- Characters

void path_bars_to_separators(char* path, int32_t mode) {
  if (mode != BTK_DELIMITER_SLASH && mode != BTK_DELIMITER_BACKSLASH) return;
  std::replace(path, path + strlen(path), '|', mode == BTK_DELIMITER_SLASH ? '/' : '\\');
}

bool str_trim_right(char* text, int32_t length) {
  if (length == 0) return false;
  int32_t last = length - 1;
  while (last > 0 && text[last] == 0) last--;
  for (; last >= 0 && btk_is_space(text[last]); last--) text[last] = 0;
  return true;
}

bool str_trim_left(char* text, int32_t length) {
  const int32_t blanks =
      static_cast<int32_t>(std::find_if_not(text, text + length, btk_is_space) - text);
  if (blanks == 0) return false;
  memmove(text, text + blanks, length - blanks);
  text[length - blanks] = 0;
  return true;
}
