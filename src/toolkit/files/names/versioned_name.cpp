/*
 * Splits file names into parts and joins parts into names. The helpers whose names begin with
 * "take" cut a part from one end of a shared view and leave the rest for the next helper, so their
 * order matters: host, device, folder, version, and last the extension. The views point into the
 * text they were cut from, which must outlive them. The wide splitting functions hand out results
 * through pfaGive, and several copy their input first, so that a result may use the same buffer.
 */
#include "toolkit/files/names/versioned_name.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/path_text.h"

namespace {

using View = std::u16string_view;
constexpr View kSeparators = u"\\/";

// Removes the first `end` characters from the text and returns them, or everything if the text is
// shorter.
View takeUpTo(View* text, size_t end) {
  // substr stops at the end of the text, but remove_prefix doesn't, so the length really taken is
  // removed. Hence `end` may be npos, which takes everything.
  const View taken = text->substr(0, end);
  text->remove_prefix(taken.size());
  return taken;
}

// The folder keeps its last separator. Without a separator, npos + 1 wraps to 0 and nothing is
// taken.
View takeFolder(View* path) { return takeUpTo(path, path->find_last_of(kSeparators) + 1); }

// Returns the host of \\HOST\share\dir, and leaves \dir in `path`.
View takeHost(View* path) {
  // The caller has checked that the path starts with two backslashes.
  path->remove_prefix(2);
  const size_t end = path->find(u'\\');
  const View host = end == View::npos ? View() : path->substr(0, end);
  // The search starts behind the host, so the share name is skipped and lost: \\srv\c\data\x gives
  // srv and leaves \data\x. npos is passed on, because adding 1 to it would restart the search at
  // 0.
  const size_t folder = end == View::npos ? end : path->find(u'\\', end + 1);
  *path = folder == View::npos ? View() : path->substr(folder);
  return host;
}

View takeDevice(View* path) {
  // A colon decides first, and a leading '$' counts only without one. C:\dir\a gives C and leaves
  // \dir\a; $DEV\dir\a gives DEV and leaves dir\a, since the character that ends the device is
  // removed too.
  const size_t colon = path->find(u':');
  const size_t end = colon != View::npos       ? colon
                     : path->starts_with(u'$') ? path->find(u'\\')
                                               : View::npos;
  if (end == View::npos) return View();
  View device = path->substr(0, end);
  path->remove_prefix(end + 1);
  if (colon == View::npos) device.remove_prefix(1);
  return device;
}

int32_t takeVersion(View* name) {
  // The last ';' takes precedence over any dot. If the text behind it is no version, the dots
  // aren't tried.
  size_t mark = name->rfind(u';');
  if (mark == View::npos) mark = name->rfind(u'.');
  const int32_t version =
      mark == View::npos || mark == 0 ? 0 : pfaVersionOfText(name->substr(mark + 1));
  if (version != 0) *name = name->substr(0, mark);
  return version;
}

}  // namespace

// ---- Taking apart

int32_t parse_filename_a(const char* name, const char** folder, const char** file, const char** ext,
                         const char** version) {
  using Text = std::string_view;
  // Each part has its own buffer, with room for the longest name and its final zero, so the four
  // results can be used together.
  static thread_local char buffers[4][264];
  constexpr size_t kLongestName = 260, kLongestPart = 31;
  const Text whole = name;
  if (whole.size() > kLongestName) return BTK_NAME_INVALID;

  Text parts[4];
  parts[0] = whole.substr(0, whole.find_last_of("\\/") + 1);
  const Text tail = whole.substr(parts[0].size());
  // The search starts at 1, so the dot of .profile belongs to the name. d\a.prt.3 gives d\, a, prt
  // and 3.
  const size_t dot = std::min(tail.find('.', 1), tail.size());
  parts[1] = tail.substr(0, dot);
  const Text rest = tail.substr(std::min(dot + 1, tail.size()));
  size_t end = rest.find('.');
  // The ';' is looked for only behind the first dot: a.prt;2 has version 2, but a;2 is a name as a
  // whole.
  if (end == Text::npos) end = std::min(rest.find(';'), rest.size());
  parts[2] = rest.substr(0, end);
  parts[3] = rest.substr(std::min(end + 1, rest.size()));

  const char** const results[] = {folder, file, ext, version};
  for (const char** result : results) {
    if (result) *result = nullptr;
  }
  const auto isLong = [](Text part) { return part.size() > kLongestPart; };
  // The folder is exempt from the limit for parts.
  if (std::any_of(parts + 1, std::end(parts), isLong)) return BTK_NAME_INVALID;
  for (int i = 0; i < 4; i++) {
    buffers[i][parts[i].copy(buffers[i], kLongestName)] = 0;
    if (results[i] && !parts[i].empty()) *results[i] = buffers[i];
  }
  return BTK_NAME_OK;
}

void split_version_suffix_w(const char16_t* name, int32_t* version, char16_t* rest) {
  View text = name;
  *version = takeVersion(&text);
  // In place, only the new final zero is needed. move also copes with buffers that overlap.
  if (rest != name) std::char_traits<char16_t>::move(rest, name, text.size());
  rest[text.size()] = 0;
}

int32_t split_last_dot_w(const char16_t* name, char16_t* before, char16_t* after) {
  if (!name) return BTK_NAME_MISSING;
  const std::u16string text = name;  // a result may be the same buffer as `name`
  // Without a dot, `before` gets the whole name and `after` becomes empty. A leading dot counts
  // here, so .profile gives an empty `before`.
  const size_t dot = std::min(text.rfind(u'.'), text.size());
  pfaGive(View(text).substr(0, dot), before);
  pfaGive(View(text).substr(std::min(dot + 1, text.size())), after);
  return BTK_NAME_OK;
}

void split_path_w(const char16_t* path, char16_t* host, char16_t* device, char16_t* folder,
                  char16_t* name, char16_t* ext, int32_t* version) {
  // The copy is made before the results are emptied, since one of them may be the same buffer as
  // `path`. A path that is too long is treated as empty, which leaves all results empty.
  const std::u16string text = View(path).size() < kPfaRoom ? path : u"";
  for (char16_t* const result : {host, device, folder, name, ext}) pfaGive(u"", result);
  if (version) *version = 0;

  View rest = text;
  if (host && rest.starts_with(u"\\\\")) pfaGive(takeHost(&rest), host);
  if (device) pfaGive(takeDevice(&rest), device);
  if (folder) pfaGive(takeFolder(&rest), folder);
  if (!name) return;
  // The version is cut off even if `version` is null, so a.prt.3 still gives the name a and the
  // extension prt.
  const int32_t number = takeVersion(&rest);
  if (version) *version = number;
  const size_t dot = rest.rfind(u'.');
  const bool hasExt = dot != View::npos && dot > 0;
  pfaGive(rest.substr(0, hasExt ? dot : rest.size()), name);
  if (hasExt) pfaGive(rest.substr(dot + 1), ext);
}

int32_t split_name_ext_w(const char16_t* path, char16_t* folder, char16_t* name, char16_t* ext) {
  const std::u16string text = View(path).size() < kPfaRoom ? path : u"";
  View rest = text;
  pfaGive(takeFolder(&rest), folder);
  // a.prt.3 gives the name a and the extension .prt.3. Without a dot, npos takes the whole rest as
  // the name.
  pfaGive(takeUpTo(&rest, rest.find(u'.', 1)), name);
  pfaGive(rest, ext);
  return BTK_NAME_OK;
}

int32_t btkCutGeneric(const char16_t* path, size_t from, char16_t* rest, char16_t* generic) {
  const std::u16string text = path;
  pfaGive(u"", rest);
  pfaGive(u"", generic);
  if (text.size() >= kPfaRoom) return BTK_NAME_INVALID;
  const size_t open = text.find(u'<', from);
  if (open == text.npos) return pfaGive(text, rest), BTK_NAME_OK;
  const size_t close = text.find(u'>', open);
  if (close == text.npos) return BTK_NAME_INVALID;
  // For bolt<base>.prt, the brackets are at 4 and 9: bolt and .prt are joined, and the 4
  // characters from position 5 on are the generic name.
  const std::u16string without = text.substr(0, open) + text.substr(close + 1);
  // Refuses a second '>', as in a<b<c>> or a>b<c>. The results are given only after this check, so
  // a failure leaves them empty.
  if (without.find(u'>') != without.npos) return BTK_NAME_INVALID;
  pfaGive(without, rest);
  pfaGive(View(text).substr(open + 1, close - open - 1), generic);
  return BTK_NAME_OK;
}

int32_t split_generic_name(const char16_t* path, char16_t* rest, char16_t* generic) {
  if (!path) return BTK_NAME_OK;
  // Starting behind the last separator keeps a '<' in a folder name from being taken for a
  // bracket.
  return btkCutGeneric(path, View(path).find_last_of(kSeparators) + 1, rest, generic);
}

// ---- Putting together

bool build_file_name_w(const char16_t* host, const char16_t* device, const char16_t* folder,
                       const char16_t* name, const char16_t* ext, int32_t version, char16_t* path) {
  const auto hasText = [](const char16_t* text) { return text && *text; };
  if (!hasText(host) && !hasText(device)) {
    return cat_path_name(folder, -1, name, ext, version, path);
  }
  std::u16string file = name ? name : u"";
  // zem_cat_full_path_name takes the name and its extension as one text, so they are joined here.
  if (hasText(ext)) file.append(u".").append(ext);
  return zem_cat_full_path_name(host ? host : u"", device, folder, file.c_str(), version, path);
}

int32_t build_full_path_a(const char* host, const char* device, const char* folder,
                          const char* name, const char* ext, int32_t version, char* path) {
  constexpr int32_t kNoPath = 3;
  if (!path) return kNoPath;
  const auto refuse = [path] {
    *path = 0;
    return int32_t{BTK_NAME_PART_TOO_LONG};
  };
  const auto hasText = [](const char* text) { return text && *text; };
  std::string result;
  // With only a name given, the result is just that name, without a drive or folder.
  if (hasText(host) || hasText(device) || hasText(folder)) {
    std::u16string drive, place;
    if (!btkWholePlace(plat::ToUtf16(device ? device : ""), plat::ToUtf16(folder ? folder : ""),
                       &drive, &place)) {
      return refuse();
    }
    if (hasText(host)) result = std::string("\\\\") + host + "\\";
    // Behind a host the drive is a share name and gets no colon: \\srv\c\data\. Without a host it
    // becomes c:\data\.
    result += plat::ToUtf8(drive) + (hasText(host) ? "" : ":") + plat::ToUtf8(place);
  }
  result += name ? name : "";
  if (hasText(ext)) result += std::string(".") + ext;
  if (version >= 1) result += "." + std::to_string(version);
  // The length is counted in bytes of UTF-8, and must be checked before strcpy.
  if (result.size() >= kPfaRoom) return refuse();
  strcpy(path, result.c_str());
  return BTK_NAME_OK;
}

// ---- Characters

bool is_name_special_char(char16_t unit) {
  return View(u".@;/[]\\$<>~!():").find(unit) != View::npos;
}

bool name_has_special_char(const char16_t* name) {
  const View text = name ? name : u"";
  return std::any_of(text.begin(), text.end(), is_name_special_char);
}

int32_t wfind_char_between(const char16_t* start, const char16_t* end, char16_t unit) {
  const int32_t step = end < start ? -1 : 1;
  // Equal addresses must be ruled out, because the first step would pass `end`. With `start` at 5
  // and `end` at 2, positions 4 and 3 are searched, and a match at 3 returns -2.
  for (const char16_t* at = start + step; start != end && at != end; at += step) {
    if (*at == unit) return static_cast<int32_t>(at - start);
  }
  return 0;
}
