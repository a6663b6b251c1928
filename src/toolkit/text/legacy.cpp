#include "toolkit/text/legacy.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "toolkit/report/console.h"
#include "toolkit/text/code_page.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/language.h"
#include "toolkit/unicode/escape_run.h"

namespace {

constexpr char16_t kEuro = 0x20AC;
constexpr char kEuroByte = '\x80';
constexpr int kNoTranslation = 1113;  // the system's error number for missing characters

char* toPage(char* destination, const char16_t* source, const btkCodePage& page,
             const char* routine) {
  const char16_t* const end = source + std::u16string_view(source).size();
  char* to = destination;
  while (source < end) {
    if (const char16_t* const runEnd = escape_run_check_u16(source, end)) {
      to =
          std::transform(source, runEnd, to, [](char16_t unit) { return static_cast<char>(unit); });
      source = runEnd;
      continue;
    }
    btkPageCharacter character = page.write(*source++);
    if (character.count == 0) {
      msg_printf("%s:Error - %d\n", routine, kNoTranslation);
      character = {{' '}, 1};
    }
    to = std::copy_n(character.bytes, character.count, to);
  }
  *to = 0;
  return destination;
}

}  // namespace

char16_t* euc_str_to_unicode_str(char16_t* destination, const char* source) {
  if (lang_code_page(-1) == 0) return str_to_wstr(destination, source);
  const btkCodePage page = btkCodePage::ofSession();
  const char* const end = source + strlen(source);
  char16_t* to = destination;
  while (source < end) {
    if (const char* const runEnd = escape_run_check_bytes(source, end)) {
      to = std::transform(source, runEnd, to, [](char byte) { return static_cast<uint8_t>(byte); });
      source = runEnd;
      continue;
    }
    const int32_t length = page.length(source);
    if (!page.read(to, source, length)) *to = ' ';
    to++;
    source += length;
  }
  *to = 0;
  return destination;
}
char* unicode_str_to_euc_str(char* destination, const char16_t* source) {
  if (lang_code_page(-1) == 0) return wstr_to_str(destination, source);
  return toPage(destination, source, btkCodePage::ofSession(), "unicode_str_to_euc_str");
}
char* unicode_str_to_multibyte_str(char* destination, const char16_t* source) {
  const int32_t page = lang_code_page(-1);
  if (page == 0) return wstr_to_str(destination, source);
  return toPage(destination, source, btkCodePage(page), "unicode_str_to_multibyte_str");
}

char16_t* strtows(char16_t* destination, const char* source) {
  if (!destination || !source) {
    msg_printf("STRTOWS :Illegal NULL pointer !!!");
    return destination;
  }
  if (lang_get_current() != BTK_ENGLISH) return euc_str_to_unicode_str(destination, source);
  char16_t* to = destination;
  for (; *source != 0; source++)
    *to++ = *source == kEuroByte ? kEuro : static_cast<uint8_t>(*source);
  *to = 0;
  return destination;
}
char* wstostr(char* destination, const char16_t* source, int32_t mode) {
  if (!destination || !source) {
    msg_printf("WSTOSTR :  Illegal NULL pointer !!!");
    return destination;
  }
  if (lang_get_current() != BTK_ENGLISH) {
    return mode == 1 ? unicode_str_to_multibyte_str(destination, source)
                     : unicode_str_to_euc_str(destination, source);
  }
  char* to = destination;
  for (; *source != 0; source++) {
    *to++ = *source == kEuro ? kEuroByte : *source > 0xFF ? '?' : static_cast<char>(*source);
  }
  *to = 0;
  return destination;
}
char* wstr_to_str_legacy(char* destination, const char16_t* source) {
  return wstostr(destination, source, 0);
}
