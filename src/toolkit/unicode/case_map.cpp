#include "toolkit/unicode/case_map.h"

#include <unicode/casemap.h>
#include <unicode/edits.h>

#include <algorithm>
#include <string>
#include <string_view>

#include "toolkit/text/languages.h"
#include "toolkit/unicode/classes.h"
#include "toolkit/unicode/text_target.h"

namespace {

struct Mapping {
  bool toUpper;
  bool isSimple;
  const char* rules;  // language code for ICU if the language has special rules, or ""
};

const char* ownRules() {
  const std::string_view locale = btk_current_locale();
  const std::string_view language = locale.substr(0, locale.find_first_of("-_"));
  // Only these languages use rules of their own. ICU has special rules for more languages, but some
  // of them would change file names: for Greek, it removes accents.
  for (const char* own : {"tr", "tur", "az", "aze", "lt", "lit"}) {
    if (language == own) return own;
  }
  return "";
}

// Writes all characters of a text to the target. If they don't all fit, writes none of them and
// returns another result than BTK_UTF_DONE.
template <class Unit, class Target>
btkUtfResult put(Target* target, std::u16string_view text) {
  Unit units[31 * 3];  // ICU turns a character into at most 31 UTF-16 units
  int count = 0;
  const char16_t *at = text.data(), *const end = at + text.size();
  while (at < end) {
    // ICU's text is always valid, so `character` always gets a value below. The compiler can't know
    // that and would warn without this initial value.
    char32_t character = 0;
    at += utf::read(at, end, &character);
    count += utf::write(character, units + count);
  }
  return target->put(units, count);
}

template <class Unit, class Target>
btkUtfResult mapSimply(Target* target, const Unit** from, const Unit* end, bool toUpper) {
  while (*from < end) {
    Unit mapped[utf::kLongest] = {**from};
    int count = 1;
    char32_t character;
    const int units = utf::read(*from, end, &character);
    if (units > 0) {
      count = utf::write(toUpper ? btk_toupper_u(character) : btk_tolower_u(character), mapped);
    }
    const btkUtfResult result = target->put(mapped, count);
    if (result != BTK_UTF_DONE) return result;
    *from += std::max(units, 1);
  }
  return BTK_UTF_DONE;
}

// Converts the letter case of a text with ICU, and returns false if that fails. `edits` records
// which characters were replaced by which.
bool mapWide(const std::u16string& text, const Mapping& mapping, std::u16string* mapped,
             icu::Edits* edits) {
  const auto map = mapping.toUpper ? icu::CaseMap::toUpper : icu::CaseMap::toLower;
  mapped->resize(text.size() + 16);
  UErrorCode error;
  do {
    error = U_ZERO_ERROR;
    const int32_t length = map(mapping.rules, 0, text.data(), text.size(), mapped->data(),
                               mapped->size(), edits, error);
    mapped->resize(length);
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  return U_SUCCESS(error);
}

// Returns the beginning of a text, up to the first invalid character, as UTF-16.
template <class Unit>
std::u16string wideStretch(const Unit* from, const Unit* end) {
  constexpr size_t kMost = 1 << 24;  // ICU counts in 32 bits
  std::u16string text;
  char32_t character;
  for (int units; from < end && text.size() < kMost && (units = utf::read(from, end, &character));
       from += units) {
    char16_t wide[2];
    text.append(wide, utf::write(character, wide));
  }
  return text;
}

// Converts the letter case of a text by the rules of its language. The result for a letter may
// depend on its neighbours, so ICU gets the text in pieces that are as long as possible: up to the
// next invalid character.
template <class Unit, class Target>
btkUtfResult mapFully(Target* target, const Unit** from, const Unit* end, const Mapping& mapping) {
  while (*from < end) {
    const std::u16string text = wideStretch(*from, end);
    if (text.empty()) {
      const btkUtfResult result = target->put(*from, 1);
      if (result != BTK_UTF_DONE) return result;
      ++*from;
      continue;
    }
    icu::Edits edits;
    std::u16string mapped;
    if (!mapWide(text, mapping, &mapped, &edits)) return BTK_UTF_NO_MEMORY;
    UErrorCode error = U_ZERO_ERROR;
    for (auto edit = edits.getFineIterator(); edit.next(error);) {
      const char16_t* done = text.data() + edit.sourceIndex();
      const char16_t* const editEnd = done + edit.oldLength();
      btkUtfResult result;
      if (edit.hasChange()) {
        result = put<Unit>(
            target, std::u16string_view(mapped).substr(edit.destinationIndex(), edit.newLength()));
        if (result == BTK_UTF_DONE) done = editEnd;
      } else {
        result = target->convert(&done, editEnd);
      }
      const char16_t* counted = text.data() + edit.sourceIndex();
      int64_t units = 0;
      utf::count<Unit>(&units, &counted, done);
      *from += units;
      if (result != BTK_UTF_DONE) return result;
    }
  }
  return BTK_UTF_DONE;
}

template <class Unit, class Target>
btkUtfResult map(Target* target, const Unit** from, const Unit* end, const Mapping& mapping) {
  return utf::aroundRuns<Unit>(target, from, end, false,
                               [&](Target* to, const Unit** at, const Unit* stop) {
                                 return mapping.isSimple ? mapSimply(to, at, stop, mapping.toUpper)
                                                         : mapFully(to, at, stop, mapping);
                               });
}

template <class Unit>
btkStatus mapToBuffer(Unit* to, size_t room, size_t* length, const Unit* from, int64_t count,
                      const Mapping& mapping) {
  size_t unused;
  if (!length) length = &unused;
  *length = 0;
  const Unit* const end = from ? utf::endOf(from, count) : nullptr;
  if (!to) {
    utf::Measure<Unit> needed;
    const btkUtfResult result = map(&needed, &from, end, mapping);
    *length = needed.length;
    return utf::statusOf(result);
  }
  if (room == 0) return from == end ? BTK_E_OK : BTK_E_INVALID_ARG;
  const Unit* const begin = from;
  room = std::min<size_t>(room, 4 * (end - from) + 1);  // `room` may be as large as SIZE_MAX
  utf::Buffer<Unit> buffer{to, to + room, 1};
  const btkUtfResult result = map(&buffer, &from, end, mapping);
  if (result == BTK_UTF_FULL) utf::cutRun(&buffer, begin, &from, end, false, false);
  *buffer.at = 0;
  *length = buffer.at - to;
  return utf::statusOf(result);
}

template <class Unit>
btkStatus mapToBlock(Unit** to, size_t* length, const Unit* from, int64_t count,
                     const Mapping& mapping) {
  if (!to) return mapToBuffer<Unit>(nullptr, 0, length, from, count, mapping);
  return utf::toNewText(to, length, from, count,
                        [&](auto* target, const Unit** at, const Unit* end) {
                          return map(target, at, end, mapping);
                        });
}

Mapping mappingOf(bool toUpper, int32_t isSimple) {
  return {toUpper, isSimple != 0, isSimple ? "" : ownRules()};
}

}  // namespace

#define CASE(name, form, Unit, toUpper)                                                         \
  btkStatus ustr_##name##_##form##_buf_opt(Unit* to, size_t room, size_t* length,               \
                                           const Unit* from, int64_t count, int32_t isSimple) { \
    return mapToBuffer(to, room, length, from, count, mappingOf(toUpper, isSimple));            \
  }                                                                                             \
  btkStatus ustr_##name##_##form##_buf(Unit* to, size_t room, size_t* length, const Unit* from, \
                                       int64_t count) {                                         \
    return ustr_##name##_##form##_buf_opt(to, room, length, from, count, 0);                    \
  }                                                                                             \
  btkStatus ustr_##name##_##form##_new_opt(Unit** to, size_t* length, const Unit* from,         \
                                           int64_t count, int32_t isSimple) {                   \
    return mapToBlock(to, length, from, count, mappingOf(toUpper, isSimple));                   \
  }                                                                                             \
  btkStatus ustr_##name##_##form##_new(Unit** to, size_t* length, const Unit* from,             \
                                       int64_t count) {                                         \
    return ustr_##name##_##form##_new_opt(to, length, from, count, 0);                          \
  }
#define BOTH_CASES(form, Unit)   \
  CASE(lower, form, Unit, false) \
  CASE(upper, form, Unit, true)
BOTH_CASES(u8, char)
BOTH_CASES(u16, char16_t)
BOTH_CASES(u32, char32_t)
