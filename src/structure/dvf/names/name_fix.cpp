#include "structure/dvf/output/output.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "platform/plat/letters.h"
#include "platform/plat/text.h"
#include "platform/plat/wildcards.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/safe_name.h"
#include "structure/dvf/output/formats.h"

namespace {

// Calls use(from, to) for each replacement in `pairs`, which has two characters for each: the old
// and the new one. Without a new one, the old one is left out.
template <class Use>
void forEachPair(std::string_view pairs, const Use& use) {
  while (!pairs.empty()) {
    const std::string_view from = plat::TakeCharacter(&pairs);
    use(from, pairs.empty() ? pairs : plat::TakeCharacter(&pairs));
  }
}

void appendEscaped(std::string* out, char16_t character) {
  char escaped[8];
  if (character < 0x80) {
    out->append(character == '@' ? 2 : 1, static_cast<char>(character));
  } else if (character < 0x100) {
    *out += '@';
    *out += static_cast<char>('H' + (character >> 4));
    *out += static_cast<char>('H' + (character & 0xF));
  } else {
    snprintf(escaped, sizeof escaped, "@%04X", static_cast<unsigned>(character));
    *out += escaped;
  }
}

// Replaces characters of a name by the first pair that has them, and escapes the result.
std::string escapeName(std::string_view pairs, std::string_view name) {
  std::string out;
  while (!name.empty()) {
    const std::string_view character = plat::TakeCharacter(&name);
    std::optional<std::string_view> replaced;
    forEachPair(pairs, [&](std::string_view from, std::string_view to) {
      if (!replaced && from == character) replaced = to;
    });
    for (const char16_t unit : plat::ToUtf16(replaced.value_or(character))) {
      appendEscaped(&out, unit);
    }
  }
  return out;
}

void replaceAll(std::string* text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text->find(from, at)) != std::string::npos; at += to.size()) {
    text->replace(at, from.size(), to);
  }
}

// Replaces characters of a name. Each pair applies to the whole name, including characters that
// earlier pairs have inserted. With `doubleAt`, each '@' is doubled afterwards.
std::string replaceCharacters(std::string_view pairs, std::string name, bool doubleAt) {
  forEachPair(pairs,
              [&](std::string_view from, std::string_view to) { replaceAll(&name, from, to); });
  if (doubleAt) replaceAll(&name, "@", "@@");
  return name;
}

// Returns a number that is the same for the same text in each version of this system: FNV-1a, by
// Fowler, Noll and Vo.
uint64_t digestOf(std::string_view text) {
  uint64_t digest = 0xCBF29CE484222325;
  for (const char c : text) digest = (digest ^ static_cast<uint8_t>(c)) * 0x100000001B3;
  return digest;
}

// Returns a name that leaves room for a number and an extension. A longer one is cut, between two
// characters or their escapes, and gets a digest of the whole name.
std::string fittingName(const std::string& name) {
  constexpr size_t kLongest = 240;  // a disk allows 255 bytes
  constexpr size_t kKept = 100;     // some hidden files have a name and that of its model in theirs
  if (name.size() <= kLongest) return name;
  size_t end = kKept;
  while (plat::IsInsideCharacter(name[end])) end--;
  const size_t escape = name.rfind('@', end);
  if (escape != std::string::npos && end - escape < strlen("@4E2D")) end = escape;
  while (end > 0 && name[end - 1] == '@') end--;
  char digest[20];
  snprintf(digest, sizeof digest, "_%016" PRIx64, digestOf(name));
  return name.substr(0, end) + digest;
}

}  // namespace

std::string dvfFittingPath(std::string_view path) {
  std::string fitting;
  for (size_t begin = 0; begin <= path.size();) {
    const size_t end = std::min(path.find('/', begin), path.size());
    if (begin > 0) fitting += '/';
    fitting += fittingName(std::string(path.substr(begin, end - begin)));
    begin = end + 1;
  }
  return fitting;
}

char* dvfFileNameFix(const dvfFile* file, const char* name) {
  const char* pairs = dpgEmptyIfNull(file->fileNameFix);
  std::string fixed = name;
  // Names that aren't UTF-8 are always escaped, because the structure file can't store them.
  if ((file->encodeFileNames || !plat::IsUtf8(name)) && dpgStringHasHighBytes(name)) {
    fixed = escapeName(pairs, dpgStringDapiToUtf8(name));
  } else if (*pairs) {
    fixed = replaceCharacters(pairs, name, file->encodeFileNames);
  }
  // In a listing, '@' stands for a full stop, so listings can't refer to names that contain it.
  if (dvfFormatRelease(file, dvfFormats()[DVF_FORMAT_LISTING]) > 0) {
    std::replace(fixed.begin(), fixed.end(), '@', '_');
  }
  fixed = dvfFittingPath(fixed);
  dpgMonitor(dvfModule, DVF_MONITOR_FILE_NAME, "Fixing file name [%s] [%s] -> [%s]\n", name, pairs,
             fixed.c_str());
  return dpgStrdup(fixed.c_str());
}

char* dvfFileNameRelative(const char* base, const char* path) {
  const size_t shorter = std::min(strlen(base), strlen(path));
  const char* baseRest = std::mismatch(base, base + shorter, path).first;
  const char* lastSlash = nullptr;
  for (const char* c = base; c != baseRest; c++) {
    if (*c == '/') lastSlash = c;
  }
  if (!lastSlash) return dpgStrdup(path);

  std::string relative;
  for (auto up = std::count(baseRest, base + strlen(base), '/'); up > 0; up--) relative += "../";
  relative += path + (lastSlash + 1 - base);
  return dpgStrdup(relative.c_str());
}
