#include "toolkit/runtime/text.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/win/crt.h"
#include "platform/win/files.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/runtime/format_spec.h"
#include "toolkit/unicode/characters.h"

namespace {

template <class Unit>
size_t lengthOf(const Unit* text, size_t most) {
  size_t length = 0;
  while (length < most && text[length]) length++;
  return length;
}

template <class Unit>
Unit* copyWhole(Unit* to, const Unit* from) {
  const size_t length = std::char_traits<Unit>::length(from);
  std::copy_n(from, length + 1, to);
  return to + length;
}

template <class Unit>
Unit* copyPart(Unit* to, const Unit* from, size_t count) {
  const size_t length = lengthOf(from, count);
  Unit* const end = std::copy_n(from, length, to);
  std::fill_n(end, count - length, Unit{});
  return end;
}

template <class Unit>
Unit* newText(const Unit* from, size_t most, void* (*allocate)(size_t)) {
  if (!from) return nullptr;
  const size_t length = lengthOf(from, most);
  auto* text = static_cast<Unit*>(allocate((length + 1) * sizeof(Unit)));
  if (text) *std::copy_n(from, length, text) = 0;
  return text;
}

// ---- Numbers

template <class Unit>
bool isBlank(Unit unit) {
  return unit == ' ' || (unit >= 9 && unit <= 13);
}
using format::isDigit;

template <class Unit>
uint32_t digitOf(Unit unit) {
  if (isDigit(unit)) return unit - '0';
  if (unit >= 'A' && unit <= 'Z') return unit - 'A' + 10;
  if (unit >= 'a' && unit <= 'z') return unit - 'a' + 10;
  return UINT_MAX;
}

template <class Unit>
int32_t parse(const Unit* text, Unit** end, uint32_t base) {
  if (end) *end = const_cast<Unit*>(text);
  if (base == 1 || base > 36) {
    errno = EINVAL;
    return 0;
  }
  const Unit* at = text;
  while (isBlank(*at)) at++;
  const bool isNegative = *at == '-';
  if (isNegative || *at == '+') at++;
  const bool isHex = *at == '0' && (at[1] == 'x' || at[1] == 'X') && (base == 0 || base == 16);
  if (isHex) at += 2;
  if (base == 0) base = isHex ? 16 : *at == '0' ? 8 : 10;

  const int64_t limit = isNegative ? int64_t{INT32_MAX} + 1 : INT32_MAX;
  const Unit* const digits = at;
  int64_t value = 0;
  bool isTooLarge = false;
  for (uint32_t digit; (digit = digitOf(*at)) < base; at++) {
    value = std::min(value * base + digit, limit + 1);
    isTooLarge |= value > limit;
  }
  if (isTooLarge) {
    errno = ERANGE;
    value = limit;
  }
  if (end && at > digits) *end = const_cast<Unit*>(at);
  return static_cast<int32_t>(isNegative ? -value : value);
}

template <class Unit>
uint32_t leadingDigits(const Unit* text) {
  uint32_t value = 0;
  for (; text && isDigit(*text); text++) value = value * 10 + (*text - '0');
  return value;
}

}  // namespace

// ---- Texts

char* btk_stpcpy(char* to, const char* from) { return copyWhole(to, from); }
char16_t* btk_wcpcpy(char16_t* to, const char16_t* from) { return copyWhole(to, from); }
char* btk_stpncpy(char* to, const char* from, size_t count) { return copyPart(to, from, count); }
char16_t* btk_wcpncpy(char16_t* to, const char16_t* from, size_t count) {
  return copyPart(to, from, count);
}

size_t btk_strnlen(const char* text, size_t count) { return lengthOf(text, count); }
size_t btk_wcsnlen(const char16_t* text, size_t count) { return lengthOf(text, count); }

char16_t* btk_wcsnchr(const char16_t* text, char16_t unit, size_t count) {
  return btk_wmemchr(text, unit, lengthOf(text, count));
}
char16_t* btk_wcsnrchr(const char16_t* text, char16_t unit, size_t count) {
  for (size_t i = lengthOf(text, count); i > 0; i--) {
    if (text[i - 1] == unit) return const_cast<char16_t*>(text + i - 1);
  }
  return nullptr;
}
char16_t* btk_wmemchr(const char16_t* units, char16_t unit, size_t count) {
  const char16_t* const end = units + count;
  const char16_t* const found = std::find(units, end, unit);
  return found == end ? nullptr : const_cast<char16_t*>(found);
}
char16_t* btk_wmemcpy(char16_t* to, const char16_t* from, size_t count) {
  std::copy_n(from, count, to);
  return to;
}

void* btk_copy_bytes(void* to, const void* from, size_t count) {
  return count > 0 ? memmove(to, from, count) : to;
}
char16_t* btk_copy_units16(char16_t* to, const char16_t* from, size_t count) {
  btk_copy_bytes(to, from, count * sizeof(char16_t));
  return to;
}

void btk_mbs_trim_to_precision(const char* specification, char* text) {
  const std::string_view all = specification;
  size_t start = all.find('%');
  if (start != all.npos && all.substr(start + 1, 1) == "%") start++;
  const std::string_view conversion =
      start == all.npos ? "" : all.substr(start, all.find('s', start) - start);
  const size_t point = conversion.find('.');
  if (point == conversion.npos) return;
  const char* digits = conversion.data() + point + 1;
  const size_t precision = format::readNumber(&digits);
  if (precision >= strlen(text)) return;
  size_t end = 0;
  for (size_t next = 0; next <= precision; next += utf8_char_bytes(text + next)) end = next;
  text[end > 0 ? end : utf8_char_bytes(text)] = 0;
}

// ---- Paths

char* btk_fullpath(char* to, const char* path, size_t room) {
  std::string full(win::GetFullPathNameA(path, 0, nullptr, nullptr), 0);
  if (full.empty()) return nullptr;
  full.resize(win::GetFullPathNameA(path, full.size(), full.data(), nullptr));
  if (!to) return strdup(full.c_str());
  if (full.size() >= room) return nullptr;
  return strcpy(to, full.c_str());
}

void btk_splitpath(const char* path, char* drive, char* folder, char* name, char* extension) {
  const std::string text = path;  // a copy, since the targets may overlap with `path`
  const size_t driveEnd = text.size() > 1 && text[1] == ':' ? 2 : 0;
  const size_t nameStart = std::max(text.find_last_of("/\\") + 1, driveEnd);
  const size_t dot = text.rfind('.');
  const size_t nameEnd = dot != text.npos && dot >= nameStart ? dot : text.size();
  const auto write = [&text](char* to, size_t from, size_t end) {
    if (to) to[text.copy(to, end - from, from)] = 0;
  };
  write(drive, 0, driveEnd);
  write(folder, driveEnd, nameStart);
  write(name, nameStart, nameEnd);
  write(extension, nameEnd, text.size());
}

// ---- New texts

char* btk_strdup(const char* text) { return newText(text, SIZE_MAX, btk_alloc); }
char16_t* btk_wcsdup(const char16_t* text) { return newText(text, SIZE_MAX, btk_alloc); }
char* btk_strndup(const char* text, size_t count) { return newText(text, count, btk_alloc); }
char16_t* btk_wcsndup(const char16_t* text, size_t count) {
  return newText(text, count, btk_alloc);
}
char* btk_strdup_heap(const char* text) { return newText(text, SIZE_MAX, btk_heap_malloc); }
char16_t* btk_wcsdup_heap(const char16_t* text) { return newText(text, SIZE_MAX, btk_heap_malloc); }
char* btk_empty_str() { return btk_strdup(""); }
char16_t* btk_empty_wstr() { return btk_wcsdup(u""); }
char32_t* btk_empty_str32() { return newText(U"", 0, btk_alloc); }

// ---- Numbers

int32_t btk_strtol(const char* text, char** end, int base) { return parse(text, end, base); }
int32_t btk_wcstol(const char16_t* text, char16_t** end, int base) {
  return parse(text, end, base);
}
uint32_t btk_digits_value(const char* text) { return leadingDigits(text); }
uint32_t btk_wdigits_value(const char16_t* text) { return leadingDigits(text); }
void btk_clear_errno() { errno = 0; }

// ---- Names for temporary files

char* btk_tempnam(const char* folder, const char* prefix) {
  return win::tempnam_rtl(folder, prefix);
}
char16_t* btk_wtempnam(const char16_t* folder, const char16_t* prefix) {
  return win::wtempnam_rtl(folder, prefix);
}
