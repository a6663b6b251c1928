/*
 * Compares, folds, searches and masks C strings without regard to the locale. Comparison without
 * case and case conversion both rest on dpgToLower and dpgToUpper, which change ASCII letters
 * only, so the bytes of longer UTF-8 characters pass through untouched. Comparisons, searches and
 * conversions of char pointers accept null.
 */
#include "foundation/dpg/text.h"

#include <algorithm>
#include <cstring>
#include <random>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"

namespace {

// strcmp promises only the sign of its result, while callers here get exactly -1, 0 or 1.
int sign(int difference) { return (difference > 0) - (difference < 0); }

bool isAscii(int character) { return character > 0 && character < 0x80; }

// Replaces each byte of `text` by fold(byte), which converts to upper or lower case. Returns true
// when any byte has changed.
bool foldText(char* text, int (*fold)(int)) {
  bool changed = false;
  for (; text && *text; text++) {
    // Where char is signed, a byte such as 0xC3 arrives as -61. That lies outside both letter
    // ranges, so it comes back unchanged.
    const int folded = fold(*text);
    changed |= folded != *text;
    *text = static_cast<char>(folded);
  }
  return changed;
}

}  // namespace

int dpgHexDigit(int character) {
  if (character >= '0' && character <= '9') return character - '0';
  const int lower = dpgToLower(character);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

int dpgToLower(int character) {
  return character >= 'A' && character <= 'Z' ? character + ('a' - 'A') : character;
}

int dpgToUpper(int character) {
  return character >= 'a' && character <= 'z' ? character - ('a' - 'A') : character;
}

int dpgStrcmp(const char* a, const char* b) {
  if (a == b) return 0;
  // The result is 1 whichever side is null, so it gives no order for sorting texts that may be
  // null.
  if (!a || !b) return 1;
  return sign(strcmp(a, b));
}

int dpgStricmp(const char* a, const char* b) { return dpgStrnicmp(a, b, SIZE_MAX); }

int dpgStrnicmp(const char* a, const char* b, size_t count) {
  if (a == b || count == 0) return 0;
  if (!a || !b) return 1;
  for (; count > 0; count--, a++, b++) {
    // Without the cast, bytes from 0x80 would be negative where char is signed and come before
    // ASCII, unlike in strcmp.
    const int left = dpgToLower(static_cast<unsigned char>(*a));
    const int right = dpgToLower(static_cast<unsigned char>(*b));
    if (left != right) return left < right ? -1 : 1;
    // Both texts end here, since the two bytes are equal. Going on would read past their ends.
    if (left == 0) break;
  }
  return 0;
}

int dpgStrlwr(char* text) { return foldText(text, dpgToLower); }
int dpgStrupr(char* text) { return foldText(text, dpgToUpper); }

std::string dpgLowered(std::string text) {
  dpgStrlwr(text.data());
  return text;
}

char* dpgStrchr(const char* text, int character) {
  if (!text) return nullptr;
  if (isAscii(character)) return const_cast<char*>(strchr(text, character));
  dpgWarning(1, "dpgStrchr not implemented for UTF8 chars greater that 0x80, string %s, char %d\n ",
             text, character);
  return nullptr;
}

char* dpgStrrchr(const char* text, int character) {
  if (!text) return nullptr;
  if (isAscii(character)) return const_cast<char*>(strrchr(text, character));
  dpgWarning(1,
             "dpgStrrchr not implemented for UTF8 chars greater that 0x80, string %s, char %d\n ",
             text, character);
  return nullptr;
}

bool dpgStringHasHighBytes(const char* text) {
  for (; text && *text; text++) {
    if (*text & 0x80) return true;
  }
  return false;
}

char* dpgStringRandom(int length) {
  if (length <= 0) return nullptr;
  static constexpr char kCharacters[] =
      "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  // The generator starts with a random number and not with the time. Otherwise two processes that
  // start within the same second would get the same texts.
  static std::minstd_rand generator{std::random_device{}()};
  char* text = static_cast<char*>(dpgMalloc(static_cast<size_t>(length) + 1));
  // sizeof counts the terminating null, so 1 is subtracted to leave the 62 characters.
  std::generate_n(text, length, [] { return kCharacters[generator() % (sizeof kCharacters - 1)]; });
  text[length] = '\0';
  return text;
}

void dpgPasswordMask(const char* text, char* buffer, size_t size) {
  static constexpr char kTag[] = ":passwd:";
  // With size 0 there is no room even for the terminating null, and size - 1 below would wrap
  // around.
  if (size == 0) return;
  std::string shown = text ? text : "";
  const size_t tag = shown.find(kTag);
  // The tag stays, and everything after its first occurrence goes: "a:passwd:b:c" becomes
  // "a:passwd:***".
  if (tag != std::string::npos) shown.replace(tag + strlen(kTag), std::string::npos, "***");
  shown.resize(std::min(shown.size(), size - 1));
  memcpy(buffer, shown.c_str(), shown.size() + 1);
}
