#include "structure/dvf/output/output.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "platform/plat/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/formats.h"

namespace {

// Returns the character by which `character` must be replaced, or `character` itself if it isn't
// replaced. `pairs` has two characters for each replacement, the old and the new one. Returns 0 if
// the character must be left out.
char16_t substitute(const char* pairs, char16_t character) {
  for (const char* pair = pairs; pair && *pair; pair += 2) {
    if (static_cast<unsigned char>(pair[0]) == character) {
      return static_cast<unsigned char>(pair[1]);
    }
  }
  return character;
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

std::string escapeName(const char* pairs, const char* name) {
  std::string out;
  for (const char16_t* character = dpgStringDapiToWide(name); *character; character++) {
    if (const char16_t replaced = substitute(pairs, *character)) appendEscaped(&out, replaced);
  }
  return out;
}

// Replaces single characters of a name. `pairs` has two characters for each replacement, the old
// and the new one. Each pair applies to the whole name, including characters that earlier pairs
// have inserted. With `doubleAt`, each '@' is doubled afterwards.
std::string replaceBytes(const char* pairs, const char* name, bool doubleAt) {
  std::string out = name;
  for (const char* pair = pairs; *pair; pair += 2) {
    if (pair[1]) {
      std::replace(out.begin(), out.end(), pair[0], pair[1]);
    } else {
      out.erase(std::remove(out.begin(), out.end(), pair[0]), out.end());
    }
  }
  for (size_t at = 0; doubleAt && (at = out.find('@', at)) != std::string::npos; at += 2) {
    out.insert(at, 1, '@');
  }
  return out;
}

}  // namespace

char* dvfFileNameFix(const dvfFile* file, const char* name) {
  const char* pairs = file->fileNameFix;
  std::string fixed = name;
  // Names that aren't UTF-8 are always escaped, because the structure file can't store them.
  if ((file->encodeFileNames || !plat::IsUtf8(name)) && dpgStringHasHighBytes(name)) {
    fixed = escapeName(pairs, name);
  } else if (pairs) {
    fixed = replaceBytes(pairs, name, file->encodeFileNames);
  }
  // In a listing, '@' stands for a full stop, so listings can't refer to names that contain it.
  if (dvfFormatRelease(file, dvfFormats()[DVF_FORMAT_LISTING]) > 0) {
    std::replace(fixed.begin(), fixed.end(), '@', '_');
  }
  dpgMonitor(dvfModule, DVF_MONITOR_FILE_NAME, "Fixing file name [%s] [%s] -> [%s]\n", name,
             dpgShown(pairs), fixed.c_str());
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
