/*
 * Replaces, appends and searches pieces of UTF-16 texts in buffers that the caller owns.
 * wstr_splice does the real work of changing a text: it checks lengths and positions before it
 * writes, so a refusal leaves the target as it was. wstr_append_counted is a splice at the end of
 * the text.
 */
#include "toolkit/files/names/record_text.h"

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

#include "toolkit/text/wide.h"
#include "toolkit/unicode/classes.h"

namespace {

int32_t lengthOf(const char16_t* text) { return static_cast<int32_t>(wstrlen(text)); }

}  // namespace

bool wstr_splice(const char16_t* source, int32_t from, int32_t to, int32_t sourceLength,
                 char16_t* target, int32_t at, int32_t deleted, int32_t* targetLength,
                 int32_t room) {
  if (!source || !target) return false;
  if (sourceLength < 0) sourceLength = lengthOf(source);
  const int32_t length = targetLength && *targetLength >= 0 ? *targetLength : lengthOf(target);
  from = std::max(from, 0);
  if (to < 0) to = sourceLength;
  if (from > to || to > sourceLength || at < 0 || deleted < 0 || at > length) return false;
  // Deleting past the end stops at the end.
  deleted = std::min(deleted, length - at);
  const int32_t added = to - from;
  const int64_t result = int64_t{length} - deleted + added;
  // A result as long as the room is refused too, since the zero needs a place.
  if (result >= room) return false;

  const char16_t* text = source + from;
  std::u16string copy;
  const bool isOwn = std::less_equal<>()(target, text) && std::less<>()(text, target + length);
  // Moving the rest of the target could overwrite a source that lies in it, so that piece is
  // copied first.
  if (isOwn) text = copy.assign(text, added).c_str();
  std::u16string_view rest(target + at + deleted, length - at - deleted);
  std::char_traits<char16_t>::move(target + at + added, rest.data(), rest.size());
  std::copy_n(text, added, target + at);
  target[result] = 0;
  if (targetLength) *targetLength = static_cast<int32_t>(result);
  return true;
}

bool wstr_append_counted(const char16_t* source, char16_t* target, int32_t* fill) {
  return fill && wstr_splice(source, 0, -1, -1, target, *fill, 0, fill, STR_LEN);
}

void wstr_lower_range(char16_t* text, int32_t from, int32_t to) {
  for (int32_t i = from; i < to; i++) text[i] = btk_towlower(text[i]);
}

int32_t wstr_rfind_unit(const char16_t* text, int32_t from, int32_t to, char16_t unit) {
  while (to > from && text[to - 1] != unit) to--;
  return to > from ? to - 1 : -1;
}

const char16_t* wstr_find_bounded(const char16_t* text, const char16_t* needle, int32_t bound) {
  if (!text || !needle) return nullptr;
  const std::u16string_view whole(text);
  // The needle has to end within the bound: "bc" isn't found in "abc" with a bound of 2.
  const size_t found = whole.substr(0, std::max(bound, 0)).find(needle);
  return found == std::u16string_view::npos ? nullptr : text + found;
}
