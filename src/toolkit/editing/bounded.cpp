/*
 * Copies, converts and appends text, with two answers to a text that is too long for its buffer.
 * The first group cuts it and keeps the beginning, while the functions built on copyWhole leave an
 * empty text instead. The two functions at the end check no size, so their caller must have made
 * enough room beforehand.
 */
#include "toolkit/editing/bounded.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/wide.h"

namespace {

template <class Unit>
bool copyWhole(std::basic_string_view<Unit> source, size_t room, Unit* destination) {
  // With no room there isn't even space for the zero, so this counts as not fitting.
  if (room == 0) return true;
  // Less than, not equal, because the zero needs a place too: room 4 takes 3 characters.
  const bool fits = source.size() < room;
  destination[fits ? source.copy(destination, source.size()) : 0] = 0;
  return !fits;
}

template <class Unit>
Unit* appendAt(Unit** position, std::basic_string_view<Unit> source) {
  // No zero is written here, so after the last piece the caller must end the text at `*position`.
  Unit* before = *position;
  *position += source.copy(before, source.size());
  return before;
}

}  // namespace

char* safe_strncpy(char* destination, const char* source, size_t room) {
  if (room == 0) return destination;
  // Reads at most room - 1 characters, so a longer source needs no zero within that range.
  const size_t length = strnlen(source, room - 1);
  memcpy(destination, source, length);
  memset(destination + length, 0, room - length);
  return destination;
}

char16_t* safe_wcsncpy(char16_t* destination, const char16_t* source, size_t room) {
  if (room > 0) {
    wstrncpy(destination, source, room);
    destination[room - 1] = 0;
  }
  return destination;
}

char16_t* safe_wcsncat(char16_t* destination, const char16_t* source, size_t room) {
  // The destination must already hold a text that ends with a zero.
  const size_t length = wstrlen(destination);
  if (room > length) safe_wcsncpy(destination + length, source, room - length);
  return destination;
}

bool wstr_cat_bounded(char16_t* destination, const char16_t* source, size_t room) {
  const size_t length = wstrlen(destination);
  // Must be computed before appending, which changes the length of the destination.
  const bool isCut = length + wstrlen(source) >= room;
  safe_wcsncat(destination, source, room);
  return isCut;
}

bool wstr_copy_bounded(const char16_t* source, size_t room, char16_t* destination) {
  return copyWhole<char16_t>(source, room, destination);
}
bool wstr_to_str_bounded(const char16_t* source, size_t room, char* destination) {
  return copyWhole<char>(plat::ToUtf8(source), room, destination);
}
bool str_to_wstr_bounded(const char* source, size_t room, char16_t* destination) {
  return copyWhole<char16_t>(wstr_of(source), room, destination);
}

char* str_append_at(char** position, const char* source) {
  return appendAt<char>(position, source);
}
char16_t* wstr_append_at(char16_t** position, const char16_t* source) {
  return appendAt<char16_t>(position, source);
}
