#include "toolkit/text/euc_mode.h"

#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstring>
#include <string>

#include "toolkit/text/code_page.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/language.h"
#include "toolkit/text/wide.h"
#include "toolkit/unicode/utf_text.h"

namespace {

constinit std::atomic<int32_t> eucMode{0};
constinit std::atomic<bool> isCLocale{false};

btkCodePage eucPage() { return btkCodePage(lang_code_page(BTK_JAPANESE), true); }

// Converts EUC text to 16-bit units and returns their number. For a character that can't be
// converted, returns -1 if `isStrict` is set, and otherwise writes a blank.
int64_t fromEuc(char16_t* to, const char* from, size_t room, bool isStrict) {
  const btkCodePage page = eucPage();
  size_t count = 0;
  while (*from != 0 && (!to || count < room)) {
    const int32_t length = page.length(from);
    char16_t unit;
    if (!page.read(&unit, from, length)) {
      if (isStrict) return -1;
      unit = ' ';
    }
    if (to) to[count] = unit;
    count++;
    from += length;
  }
  if (to && count < room) to[count] = 0;
  return static_cast<int64_t>(count);
}
int64_t toEuc(char* to, const char16_t* from, size_t room, bool isStrict) {
  const btkCodePage page = eucPage();
  size_t count = 0;
  for (; *from != 0; from++) {
    btkPageCharacter character = page.write(*from);
    if (character.count == 0) {
      if (isStrict) return -1;
      character = {{' '}, 1};
    }
    if (to && room - count < static_cast<size_t>(character.count)) break;
    if (to) std::copy_n(character.bytes, character.count, to + count);
    count += character.count;
  }
  if (to && count < room) to[count] = 0;
  return static_cast<int64_t>(count);
}

// Returns how many units of `text` were written. `count` is the result of a conversion: a negative
// number after a failure, or the whole room if the next character had too little of it.
template <class Unit>
int64_t written(const Unit* text, int64_t count) {
  return text && count > 0 ? std::find(text, text + count, Unit{0}) - text : count;
}

int64_t copyWhole(const std::string& text, char* destination, size_t size) {
  const size_t needed = strlen(text.c_str()) + 1;
  if (needed > size) return static_cast<int64_t>(needed);
  memcpy(destination, text.c_str(), needed);
  return 0;
}

}  // namespace

int32_t btk_euc_mode() { return eucMode; }
void btk_set_euc_mode(int32_t mode) {
  eucMode = mode;
  const char* const locale = setlocale(LC_CTYPE, nullptr);
  isCLocale = locale && strcmp(locale, "C") == 0;
}
bool btk_c_locale_flag() { return isCLocale; }

int64_t btk_euc_to_wcs(const char* source, char16_t* destination) {
  if (eucMode == 1) return fromEuc(destination, source, SIZE_MAX, false) + 1;
  return static_cast<int64_t>(wstrlen(str_to_wstr(destination, source)) + 1);
}
int64_t btk_wcs_to_euc(char* destination, const char16_t* source) {
  if (eucMode == 1) return toEuc(destination, source, SIZE_MAX, false) + 1;
  return static_cast<int64_t>(strlen(wstr_to_str(destination, source)) + 1);
}
int64_t btk_euc_to_wcs_n(char16_t* destination, const char* source, size_t room) {
  return eucMode == 1 ? fromEuc(destination, source, room, true)
                      : written(destination, native_to_wcs_buf(destination, source, room));
}
int64_t btk_wcs_to_euc_n(char* destination, const char16_t* source, size_t room) {
  return eucMode == 1 ? toEuc(destination, source, room, true)
                      : written(destination, wcs_to_native_buf(destination, source, room));
}

int64_t btk_mbs_to_euc(const char* source, char* destination, size_t size) {
  std::u16string wide(strlen(source) + 1, 0);
  if (native_to_wcs_buf(wide.data(), source, wide.size()) < 0) return -1;
  std::string euc(4 * wide.size() + 1, 0);
  btk_wcs_to_euc(euc.data(), wide.c_str());
  return copyWhole(euc, destination, size);
}
int64_t btk_euc_to_mbs(const char* source, char* destination, size_t size) {
  std::u16string wide(strlen(source) + 1, 0);
  btk_euc_to_wcs(source, wide.data());
  std::string narrow(4 * wide.size() + 1, 0);
  if (wcs_to_native_buf(narrow.data(), wide.c_str(), narrow.size()) < 0) return -1;
  return copyWhole(narrow, destination, size);
}
