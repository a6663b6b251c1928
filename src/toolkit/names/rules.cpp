#include "toolkit/names/rules.h"

#include <atomic>
#include <cstring>
#include <string_view>

#include "toolkit/names/characters.h"
#include "toolkit/runtime/text_slots.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/wide.h"

namespace {

using View = std::u16string_view;

btkNameCharacters addedCharacters = u"";
std::atomic<int32_t> hasAdded = 0;
std::atomic<int32_t> isExtended = 1, isExtendedAllowed = 1;
std::atomic<int32_t> hasLongModelNames = 0, hasLongTextNames = 0;
std::atomic<int32_t> auxiliaryValue = 0;

template <class IsAllowed>
bool hasBadAscii(View name, IsAllowed isAllowed) {
  for (const char16_t unit : name) {
    if (unit < 128 && !is_ascii_name_char(unit) && !isAllowed(unit)) return true;
  }
  return false;
}

}  // namespace

int32_t name_valid_length(const char16_t* name, bool extended) {
  if (*name == '-' || *name == ' ') return 0;
  const bool hasGroups = hasAdded && !name_char_is_additional('<');
  bool isInGroup = false;
  int32_t at = 0;
  for (; name[at]; at++) {
    if (hasGroups && at > 0 && name[at] == (isInGroup ? '>' : '<')) {
      if (isInGroup) return name[at + 1] ? at : at + 1;
      isInGroup = true;
    } else if (!is_valid_wc(name[at], extended) && !name_char_is_additional(name[at])) {
      break;
    }
  }
  return isInGroup ? at - 1 : at;
}
int32_t name_valid_length_cur(const char16_t* name) {
  return name_valid_length(name, ext_name_chars());
}

bool name_has_invalid_char(const char16_t* name, bool extended) {
  return name[name_valid_length(name, extended)];
}
bool name_has_invalid_char_cur(const char16_t* name) {
  return name_has_invalid_char(name, ext_name_chars());
}

bool name_has_invalid_char_a_flag(const char* name, bool extended) {
  constexpr size_t kLongest = 1039;
  if (!name) return false;
  return strlen(name) > kLongest || name_has_invalid_char(wstr_of(name).c_str(), extended);
}
bool name_has_invalid_char_a(const char* name) {
  return name_has_invalid_char_a_flag(name, ext_name_chars());
}

bool name_char_ok_a(char character) { return is_ascii_name_char(character); }

bool name_has_bad_char(const char16_t* name) { return name_has_bad_char_opt(name, true, false); }

bool name_has_bad_char_opt(const char16_t* name, bool refusesLeadingHyphen, bool allowsBlank) {
  if (!name) return false;
  if (refusesLeadingHyphen && *name == '-') return true;
  return hasBadAscii(name, [&](char16_t unit) { return allowsBlank && unit == ' '; });
}

bool name_has_bad_char_ws(const char16_t* name) {
  return name && hasBadAscii(name, [](char16_t unit) { return btk_iswspace(unit); });
}

int32_t add_name_chars_default() { return add_name_chars_set(u"*?$", nullptr); }

int32_t add_name_chars_set(const char16_t* characters, btkNameCharacters* before) {
  constexpr size_t kMost = std::size(addedCharacters) - 1;
  if (before) wstrcpy(*before, addedCharacters);
  addedCharacters[View(characters).copy(addedCharacters, kMost)] = 0;
  return hasAdded.exchange(1);
}

int32_t add_name_chars_clear() {
  *addedCharacters = 0;
  hasAdded = 0;
  return 0;
}

bool name_char_is_additional(char16_t unit) {
  return View(addedCharacters).find(unit) != View::npos;
}

int32_t set_ext_name_chars(int32_t on) { return isExtended.exchange(on); }
int32_t set_ext_name_chars_allowed(int32_t on) { return isExtendedAllowed.exchange(on); }
int32_t ext_name_chars_allowed() { return isExtendedAllowed; }
bool ext_name_chars() { return isExtended && isExtendedAllowed; }

int32_t set_long_model_name_mode(int32_t on) { return hasLongModelNames.exchange(on); }
int32_t long_model_name_mode() { return hasLongModelNames; }
int32_t max_model_name_len() { return hasLongModelNames ? 81 : 32; }

int32_t set_long_text_name_mode(int32_t on) { return hasLongTextNames.exchange(on); }
int32_t long_text_name_mode() { return hasLongTextNames; }
int32_t max_text_name_len() { return hasLongTextNames ? 180 : 81; }

int32_t set_name_aux_value(int32_t value) { return auxiliaryValue.exchange(value); }
int32_t name_aux_value() { return auxiliaryValue; }
