// Fuzzing of UTF-8, UTF-16 and UTF-32 (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <cstring>
#include <memory>
#include <string_view>

#include "toolkit/text/break_iterator.h"
#include "toolkit/unicode/case_map.h"
#include "toolkit/unicode/characters.h"
#include "toolkit/unicode/compare.h"
#include "toolkit/unicode/strings.h"
#include "toolkit/unicode/utf_text.h"

namespace {

using fuzz::below;
using fuzz::check;

// A text in a memory block of exactly its size, so that the sanitizer notices access behind its
// terminating zero.
template <class Unit>
struct Text {
  // Bytes that don't fill a last unit are dropped: 7 bytes give 3 units of char16_t in a block of
  // 4.
  explicit Text(const std::string& bytes)
      : size(bytes.size() / sizeof(Unit)), units(new Unit[size + 1]) {
    memcpy(units.get(), bytes.data(), size * sizeof(Unit));
    units[size] = 0;
    // A zero in the sample ends the text early, so `size` becomes the length that functions find
    // when they look for the end themselves.
    size = std::char_traits<Unit>::length(units.get());
  }
  operator const Unit*() const { return units.get(); }

  // Must stay before `units`: members are initialised in this order, and the size of the block is
  // read from here.
  size_t size;
  const std::unique_ptr<Unit[]> units;
};

// Returns the characters of a text up to the first invalid one, as ICU reads them.
std::u32string characters(const char* text, int32_t size) {
  std::u32string result;
  for (int32_t at = 0; at < size;) {
    UChar32 character;
    U8_NEXT(text, at, size, character);
    if (character < 0) break;
    result += character;
  }
  return result;
}
std::u32string characters(const char16_t* text, int32_t size) {
  std::u32string result;
  for (int32_t at = 0; at < size;) {
    UChar32 character;
    U16_NEXT(text, at, size, character);
    // U16_NEXT joins pairs, so a surrogate that it delivers has no partner.
    if (U_IS_SURROGATE(character)) break;
    result += character;
  }
  return result;
}

// Converts a text in three ways: only measuring it, into a new text, and into a buffer of random
// size. Checks that the results agree, and returns the converted text.
template <class To, class ToBuffer, class ToBlock, class From>
std::basic_string<To> convert(ToBuffer toBuffer, ToBlock toBlock, const Text<From>& from,
                              uint32_t flags) {
  // With -1 the functions look for the terminating zero, which must give the same as the size. All
  // three calls share the choice.
  const int64_t count = below(2) ? -1 : static_cast<int64_t>(from.size);
  To* block;
  size_t length, measured;
  const btkStatus status = toBlock(&block, &length, from, count, flags);
  const std::basic_string<To> whole(block, length);
  btk_dealloc(block);
  check(toBuffer(nullptr, 0, &measured, from, count, flags) == status && measured == length,
        "measure");

  const size_t room = 1 + below(length + 4);
  const std::unique_ptr<To[]> part(new To[room]);
  const btkStatus cut = toBuffer(part.get(), room, &measured, from, count, flags);
  check(cut == status || cut == BTK_E_BUFFER_OVERFLOW, "status");
  check(measured < room && part[measured] == 0, "end of the text");
  // An escape run, which stands for a character that an encoding lacks, may be shortened to fit
  // into the buffer. So if the buffer ends with one, don't compare its last unit.
  const bool isRun = measured > 2 && part[measured - 1] == 2;
  check(whole.compare(0, measured - isRun, part.get(), measured - isRun) == 0, "the same text");
  return whole;
}

// Converts a text in three ways and checks that the results agree, as convert() does. Also checks
// the effect of each flag of utf_text.h. Returns the converted text.
template <class To, class From>
std::basic_string<To> convertText(btkTextToBufferFlags<To, From> toBuffer,
                                  btkTextToBlockFlags<To, From> toBlock, const Text<From>& from,
                                  uint32_t runs) {
  const std::basic_string<To> whole = convert<To>(toBuffer, toBlock, from, runs);
  const size_t room = 1 + below(whole.size() + 4);
  const std::unique_ptr<To[]> part(new To[room]);
  size_t length;
  // With this flag the length must be that of the whole text, even if the buffer holds only part
  // of it.
  toBuffer(part.get(), room, &length, from, -1, runs | BTK_TEXT_WHOLE_LENGTH);
  check(length == whole.size(), "whole length");
  toBuffer(part.get(), room, &length, from, -1, runs | BTK_TEXT_NO_TERMINATOR);
  // Without a terminator the text may fill the buffer to its last unit. For a text of 5 units, a
  // room of 6 must give 5, while a room of 5 or less may give fewer.
  check(length <= room && (length == whole.size() || room < whole.size() + 1), "full buffer");
  return whole;
}

template <class To, class From>
void checkLegal(const std::basic_string<To>& converted, const Text<From>& from) {
  // ICU is the independent judge. Both sides are read only up to their first invalid character.
  check(characters(converted.data(), converted.size()) == characters(from, from.size),
        "characters");
}

void readNarrow(const std::string& bytes) {
  const Text<char> text(bytes);
  checkLegal(convertText<char16_t>(utf8_to_wcs_buf_flags, utf8_to_wcs_alloc_flags, text, 0), text);
  convertText<char16_t>(utf8_to_wcs_buf_flags, utf8_to_wcs_alloc_flags, text, BTK_TEXT_BYTE_RUNS);
  const auto wide = convertText<char32_t>(utf8_to_u32_buf_flags, utf8_to_u32_alloc_flags, text, 0);
  check(wide == characters(text, text.size), "UTF-32");
  convert<char>(ustr_upper_u8_buf_opt, ustr_upper_u8_new_opt, text, below(2));

  size_t at = 0;
  // Walks over the legal characters, so `at` ends at the first invalid byte or at the terminating
  // zero. For "a\xFF" it ends at 1, where the next call must return -1 rather than 0.
  for (char32_t character : wide) at += native_to_u32_char(&character, text + at, text.size - at);
  check(native_to_u32_char_unbounded(nullptr, text + at) == (at < text.size ? -1 : 0),
        "one by one");
  // Invalid bytes are stepped over too, but no step may jump over the terminating zero.
  for (at = 0; text[at]; at += utf8_char_bytes(text + at)) {}
  check(at == text.size, "by their bytes");

  btkUBreakIter words(1, BTK_BREAK_WORD);
  check(words.SetText(1, text, -1) == BTK_E_OK, "words");
  int32_t end = 0;
  // The end of each word must lie behind the one before, or the loop might not finish.
  for (int32_t next; (next = words.Next()) >= 0; end = next) check(next > end, "next word");
  check(end == static_cast<int32_t>(text.size), "last word");

  // A copy of its own, because the halves are joined in place. That may shorten the text, so
  // strlen() measures it anew instead of `size`.
  Text<char> joined(bytes);
  utf8_join_surrogate_pairs(joined.units.get());
  // ICU rejects surrogate halves in UTF-8, so joining them can only lengthen the legal beginning.
  check(characters(joined, strlen(joined)).size() >= wide.size(), "joined halves");
}

void readWide(const std::string& bytes) {
  const Text<char16_t> text(bytes);
  checkLegal(convertText<char>(wcs_to_utf8_buf_flags, wcs_to_utf8_alloc_flags, text, 0), text);
  convertText<char>(wcs_to_utf8_buf_flags, wcs_to_utf8_alloc_flags, text, BTK_TEXT_BYTE_RUNS);
  convert<char16_t>(ustr_lower_u16_buf_opt, ustr_lower_u16_new_opt, text, below(2));
  const Text<char32_t> characters(bytes);
  convertText<char>(u32_to_utf8_buf_flags, u32_to_utf8_alloc_flags, characters, 0);
  convert<char32_t>(ustr_upper_u32_buf_opt, ustr_upper_u32_new_opt, characters, below(2));
}

template <class Unit, class Compare>
void compare(Compare order, const Text<Unit>& a, const Text<Unit>& b) {
  // Only the signs must be opposite, not the amounts.
  const int forward = order(a, b), backward = order(b, a);
  check((forward < 0) == (backward > 0) && (forward > 0) == (backward < 0), "order");
  check(order(a, a) == 0, "the same text");
}

void searchAndCompare(const std::string& bytes) {
  const size_t half = bytes.size() / 2;
  const Text<char> text(bytes.substr(0, half)), other(bytes.substr(half));
  compare(ustr_casecmp_u8, text, other);
  const Text<char16_t> wide(bytes.substr(0, half)), otherWide(bytes.substr(half));
  compare(ustr_casecmp_u16, wide, otherWide);
  compare(u16_strcmp_cpo, wide, otherWide);

  const Text<char> set(bytes.substr(half, below(6)));
  const auto in = static_cast<size_t>(utf8_strspn(text, set));
  const auto out = static_cast<size_t>(utf8_strcspn(text, set));
  // The first character is either in the set or not, so one of the two spans must be 0.
  check(in <= text.size && out <= text.size && (!in || !out || !text.size), "spans");
  const Text<char16_t> wideSet(bytes.substr(half, below(12)));
  check(u16_strcspn(wide, wideSet) <= static_cast<int64_t>(wide.size), "wide span");
  const char* found = utf8_strstr(text, set);
  check(!found || strncmp(found, set, set.size) == 0, "part");
  char* place;
  size_t tokens = 0;
  // Must come after the other searches, because utf8_strtok gets the text as writable memory and
  // may change it.
  for (char* at = utf8_strtok(text.units.get(), set, &place); at;
       at = utf8_strtok(nullptr, set, &place)) {
    // A token takes at least one byte, so there can't be more tokens than bytes. The count also
    // catches a loop that makes no progress.
    check(*at && ++tokens <= text.size, "token");
  }
}

std::vector<fuzz::Reader> makeReaders() {
  // The first sample ends with two surrogate halves encoded separately, which ICU rejects and
  // utf8_join_surrogate_pairs is there to join.
  const std::vector<std::string> narrow = {
      "Stra\u00DFe \u0130\u0131 \1run\u0085\2 \U0001F600\u0390, \xED\xA0\xBD\xED\xB8\x80",
      "\1\x85y\2 part_001.prt;3 \1"
      "12345678901234567\2 \u65E5\u672C"};
  // The text ends with half of a surrogate pair.
  const std::u16string_view wide =
      u"Stra\u00DFe \u0130\u0131 \1run\u0085\2 \U0001F600\u0390\U00010400 \xD83D";
  // The last value is one past U+10FFFF, the highest code point.
  const std::u32string_view characters = U"\u00DF\1run\u0085\2 \U0001F600\x110000";
  // readWide gets both as bytes, and reads each as UTF-16 and as UTF-32.
  const std::vector<std::string> units = {
      {reinterpret_cast<const char*>(wide.data()), 2 * wide.size()},
      {reinterpret_cast<const char*>(characters.data()), 4 * characters.size()}};
  return {{"narrow text", readNarrow, narrow},
          {"wide text", readWide, units},
          {"search", searchAndCompare, narrow}};
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
