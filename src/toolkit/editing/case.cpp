/*
 * Changes the case of narrow texts along one of two paths, which btk_unicode_mode chooses at each
 * conversion. With Unicode, a text goes to 16-bit units, is changed there and comes back as UTF-8;
 * otherwise its bytes are changed one at a time. Both paths build a new string before anything is
 * written to the destination, which is why source and destination may be the same. The byte
 * functions also depend on the language, through an answer that is kept for the rest of the
 * process.
 */
#include "toolkit/editing/case.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/plat/text.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/language.h"
#include "toolkit/text/wide.h"
#include "toolkit/unicode/classes.h"

namespace {

constexpr char kCaseGap = 0x20;  // difference between a capital and its small letter

bool isAsciiLetterOrDigit(char c) {
  return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z') || ('0' <= c && c <= '9');
}

// Converts a narrow text to 16-bit units, calls change(source, destination) for it, and returns the
// result as narrow text. Returns nothing if the text isn't valid UTF-8.
template <class Change>
std::optional<std::string> changeWide(const char* source, Change change) {
  if (!plat::IsUtf8(source)) return {};
  std::u16string text = plat::ToUtf16(source);
  // Source and destination are the same buffer, so `change` must work in place and may not write
  // more units than the text has.
  change(text.c_str(), text.data());
  return plat::ToUtf8(text);
}

std::string changeBytes(std::string_view source, char (*change)(char)) {
  std::string text(source);
  // True for any valid UTF-8, not just for ASCII. Bytes from 0x80 on are then parts of longer
  // characters and must stay. In Latin-1 mode, the bytes C9 45 aren't UTF-8 and become E9 65 in
  // lower case, but in C3 89 45 only the last byte changes.
  const bool onlyAscii = plat::IsUtf8(source);
  for (char& byte : text) {
    if (!onlyAscii || static_cast<signed char>(byte) >= 0) byte = change(byte);
  }
  return text;
}

std::string titleOfBytes(const char* source) {
  std::string text = source;
  bool isStart = true;
  for (char& byte : text) {
    // Digits belong to a word, so in "2ND" the 2 uses up the start and the letters become small:
    // "2nd".
    const bool isInWord = isAsciiLetterOrDigit(byte);
    if (isInWord) byte = isStart ? char_to_upper(byte) : char_to_lower(byte);
    isStart = !isInWord;
  }
  return text;
}

std::string orReported(std::optional<std::string> text, const char* source, const char* routine) {
  if (text) return *std::move(text);
  // If this call returns, the caller still gets a text, namely the unchanged source.
  dbg_err_crash(routine, "conversion failed");
  return source;
}

char* copyTo(char* destination, const std::string& text) {
  // The size + 1 includes the zero. The returned address is that of the zero, so that more text
  // can be appended there.
  memcpy(destination, text.c_str(), text.size() + 1);
  return destination + text.size();
}

}  // namespace

void ConvertToUpper_BothEncodings(const char* source, char* destination) {
  ConvertCase_BothEncodings(source, destination, BTK_CASE_UPPER);
}
void ConvertToLower_BothEncodings(const char* source, char* destination) {
  ConvertCase_BothEncodings(source, destination, BTK_CASE_LOWER);
}
void ConvertCase_BothEncodings(const char* source, char* destination, int32_t mode) {
  // Any mode other than BTK_CASE_UPPER means lower case.
  copyTo(destination, btkToCase(source, mode == BTK_CASE_UPPER ? BTK_CASE_UPPER : BTK_CASE_LOWER));
}

std::string btkToCase(const char* source, btkCaseMode mode) {
  const bool toUpper = mode == BTK_CASE_UPPER;
  if (!btk_unicode_mode()) return changeBytes(source, toUpper ? char_to_upper : char_to_lower);
  return orReported(changeWide(source, toUpper ? btk_wcsupr : btk_wcslwr), source,
                    "ConvertCase_BothEncodings");
}

char* str_dup_upper(const char* text) {
  return text ? str_dup(btkToCase(text, BTK_CASE_UPPER).c_str()) : nullptr;
}

void zem_cnvrt_to_title(const char* source, char* destination) {
  copyTo(destination, btk_unicode_mode() ? orReported(changeWide(source, wstr_capitalize), source,
                                                      "zem_cnvrt_to_title")
                                         : titleOfBytes(source));
}

bool str_has_upper_case(const char* text) {
  const std::optional<std::string> lower =
      btk_unicode_mode() ? changeWide(text, btk_wcslwr) : changeBytes(text, char_to_lower);
  // A text has capitals if lower case would change it. Damaged UTF-8 in Unicode mode gives no text
  // to compare and so returns false, without a report.
  return lower && *lower != text;
}

bool latin1_single_byte_mode() {
  // Later changes of the language or the text mode have no effect on this, so both must be set
  // before the first call. The case functions below ask only for bytes in the accented ranges, so
  // plain ASCII text doesn't fix the answer yet.
  static const bool isOn = [] {
    constexpr int32_t kLanguages[] = {BTK_FRENCH, BTK_GERMAN, BTK_ITALIAN, BTK_SPANISH,
                                      BTK_PORTUGUESE};
    return !btk_unicode_mode() &&
           std::count(std::begin(kLanguages), std::end(kLanguages), lang_get_current()) > 0;
  }();
  return isOn;
}

char char_to_upper(char byte) {
  // Where char is signed, accented bytes are negative and would fail the comparisons below.
  const auto value = static_cast<uint8_t>(byte);
  // Capital and small letters are 0x20 apart in Latin-1 too: E9 becomes C9. F7 is the division
  // sign, and FF has no capital in Latin-1, so both are left out.
  const bool isSmall =
      ('a' <= value && value <= 'z') ||
      (0xE0 <= value && value <= 0xFE && value != 0xF7 && latin1_single_byte_mode());
  return isSmall ? static_cast<char>(value - kCaseGap) : byte;
}

char char_to_lower(char byte) {
  const auto value = static_cast<uint8_t>(byte);
  // The counterpart for capitals leaves out D7, the multiplication sign, and DF, the German sharp
  // s, which is a small letter already.
  const bool isCapital =
      ('A' <= value && value <= 'Z') ||
      (0xC0 <= value && value <= 0xDE && value != 0xD7 && latin1_single_byte_mode());
  return isCapital ? static_cast<char>(value + kCaseGap) : byte;
}

char* str_to_upper_bytes(const char* source, char* destination) {
  return copyTo(destination, changeBytes(source, char_to_upper));
}
char* str_to_lower_bytes(const char* source, char* destination) {
  return copyTo(destination, changeBytes(source, char_to_lower));
}

int ascii_stricmp(const char* a, const char* b) { return ascii_strnicmp(a, b, INT32_MAX); }
int ascii_strnicmp(const char* a, const char* b, int32_t count) {
  const auto capital = [](char c) {
    // The cast gives the same order on platforms with signed and unsigned char: bytes from 0x80 on
    // are negative and come before ASCII.
    return static_cast<signed char>('a' <= c && c <= 'z' ? c - kCaseGap : c);
  };
  for (int32_t i = 0; i < count; i++) {
    const int difference = capital(a[i]) - capital(b[i]);
    // One check for the end is enough: if `b` ends first, its zero already makes a difference.
    if (difference != 0 || !a[i]) return difference;
  }
  return 0;
}
