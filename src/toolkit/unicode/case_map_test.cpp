/*
 * Converts texts with the buffer and block functions and compares the results with ICU's own or
 * with written expectations. Most checks go through `mapped`, which also compares the two kinds of
 * functions and, in its second form, the three encodings. The current language outlives a test, so
 * tests that choose one hold a Session, which switches back at the end. Cut buffers and invalid
 * text are tested in one encoding at a time.
 */
#include "toolkit/unicode/case_map.h"

#include <gtest/gtest.h>
#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <memory>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/text/languages.h"

namespace {

// Returns the new text after checking that its measured length and its status agree.
template <class Unit>
std::basic_string<Unit> mapped(btkCaseToBuffer<Unit> toBuffer, btkCaseToBlock<Unit> toBlock,
                               const std::basic_string<Unit>& text, int32_t isSimple) {
  Unit* block = nullptr;
  size_t length = 0, measured = 0;
  EXPECT_EQ(toBlock(&block, &length, text.data(), text.size(), isSimple), 0);
  // A null buffer only measures. The length excludes the final zero, so it must equal the length
  // of the block.
  EXPECT_EQ(toBuffer(nullptr, 0, &measured, text.data(), text.size(), isSimple), 0);
  EXPECT_EQ(measured, length);
  const std::basic_string<Unit> result(block, length);
  btk_dealloc(block);
  return result;
}

// Returns the result if it is the same in UTF-8, UTF-16 and UTF-32, else an empty text.
std::u16string mapped(const std::u16string& text, bool toUpper, int32_t isSimple = 0) {
  const std::string text8 = plat::ToUtf8(text);
  // This conversion gets no length and stops at the first zero, so `text` must not contain U+0000.
  char32_t* text32 = wcs_to_u32_alloc(text.c_str());
  const std::u16string result =
      toUpper ? mapped(ustr_upper_u16_buf_opt, ustr_upper_u16_new_opt, text, isSimple)
              : mapped(ustr_lower_u16_buf_opt, ustr_lower_u16_new_opt, text, isSimple);
  const std::string in8 =
      toUpper ? mapped(ustr_upper_u8_buf_opt, ustr_upper_u8_new_opt, text8, isSimple)
              : mapped(ustr_lower_u8_buf_opt, ustr_lower_u8_new_opt, text8, isSimple);
  const std::u32string in32 =
      toUpper ? mapped<char32_t>(ustr_upper_u32_buf_opt, ustr_upper_u32_new_opt, text32, isSimple)
              : mapped<char32_t>(ustr_lower_u32_buf_opt, ustr_lower_u32_new_opt, text32, isSimple);
  btk_dealloc(text32);
  char16_t* from32 = u32_to_wcs_alloc(in32.c_str());
  // A difference between encodings surfaces as an empty text, so callers must expect a text that
  // isn't empty, or the failure would go unnoticed.
  const bool isSame = in8 == plat::ToUtf8(result) && from32 == result;
  btk_dealloc(from32);
  return isSame ? result : std::u16string();
}

std::u16string icuMapped(const std::u16string& text, bool toUpper, const char* locale) {
  // In UTF-16, full case mapping makes at most three units of one, as with U+0390, which becomes
  // U+0399 U+0308 U+0301. One more unit leaves room for the final zero.
  std::u16string result(3 * text.size() + 1, 0);
  UErrorCode error = U_ZERO_ERROR;
  result.resize((toUpper ? u_strToUpper : u_strToLower)(result.data(), result.size(), text.data(),
                                                        text.size(), locale, &error));
  return result;
}

// Sets the language for one scope. The destructor chooses "usascii" rather than the previous
// language, so sessions must not be nested.
struct Session {
  explicit Session(const char* word) { btk_language_switch_by_word(word); }
  ~Session() { btk_language_switch_by_word("usascii"); }
};

}  // namespace

// Puts the characters into one long text, so that ICU and the library see the same neighbours
// where a result depends on them. It starts at 3 because zero would end the text early, and 1 and
// 2 enclose escape runs, which stay unchanged.
TEST(CaseMap, EveryCharacter) {
  const Session english("usascii");
  std::u16string all, small, capital;
  const auto append = [](std::u16string* text, UChar32 character) {
    char16_t units[2];
    int count = 0;
    U16_APPEND_UNSAFE(units, count, character);
    text->append(units, count);
  };
  for (UChar32 c = 3; c < 0x20000; c++) {  // later characters have no case
    if (U_IS_SURROGATE(c)) continue;
    append(&all, c);
    const bool isI = c == 0x130 || c == 0x131;
    append(&small, isI ? 0x131 : u_tolower(c));
    append(&capital, isI ? 0x130 : u_toupper(c));
  }
  EXPECT_TRUE(mapped(all, false) == icuMapped(all, false, ""));
  EXPECT_TRUE(mapped(all, true) == icuMapped(all, true, ""));
  EXPECT_TRUE(mapped(all, false, 1) == small);
  EXPECT_TRUE(mapped(all, true, 1) == capital);
}

// In Greek, a capital sigma becomes U+03C2 at the end of a word and U+03C3 within it. An escape
// run splits the text for ICU, so the sigma before \1 counts as final although a letter follows
// the run. A \1 without a \2 starts no run, so the letters after it are converted.
TEST(CaseMap, LanguagesHaveTheirOwnRules) {
  const struct {
    const char* language;
    const char16_t *text, *small, *capital;
  } cases[] = {
      {"usascii", u"I\u0130i\u0131", u"ii\u0307i\u0131", u"I\u0130II"},
      {"turkish", u"I\u0130i\u0131", u"\u0131ii\u0131", u"I\u0130\u0130I"},
      {"turkish", u"I\u0307", u"i", u"I\u0307"},  // the combining dot is removed
      {"german", u"Stra\u00DFe", u"stra\u00DFe", u"STRASSE"},
      {"greek", u"\u039F\u03A3 \u03AC\u03A3\u03B1", u"\u03BF\u03C2 \u03AC\u03C3\u03B1",
       u"\u039F\u03A3 \u0386\u03A3\u0391"},  // capitals keep their accents
      {"greek", u"\u0391\u03A3\1o\2\u0391", u"\u03B1\u03C2\1o\2\u03B1", u"\u0391\u03A3\1o\2\u0391"},
      {"french", u"ABC\1ABC\2ABC", u"abc\1ABC\2abc", u"ABC\1ABC\2ABC"},
      {"french", u"abc\1abc", u"abc\1abc", u"ABC\1ABC"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.language) + ": " + plat::ToUtf8(c.text));
    const Session session(c.language);
    EXPECT_EQ(plat::ToUtf8(mapped(c.text, false)), plat::ToUtf8(c.small));
    EXPECT_EQ(plat::ToUtf8(mapped(c.text, true)), plat::ToUtf8(c.capital));
  }
  const Session lithuanian("usascii");
  btk_language_switch_by_locale("lt_LT");
  const std::u16string text = u"I\u0300 i\u0307";
  EXPECT_TRUE(mapped(text, false) == icuMapped(text, false, "lt"));
  EXPECT_TRUE(mapped(text, true) == icuMapped(text, true, "lt"));
}

// `room` includes the final zero: "ASS" needs 4, and with 3 only "A" is left, since half of "SS"
// would be wrong. A cut escape run is shortened but keeps its closing \2, and is left out if none
// of its content fits. Cut texts come with status 68.
TEST(CaseMap, BuffersKeepWholeCharacters) {
  const struct {
    const char* text;
    size_t room;
    const char* result;
    int32_t status;
  } cases[] = {
      // Either both letters fit or none is written.
      {"a\u00DF", 4, "ASS", 0},         {"a\u00DF", 3, "A", 68},
      {"a\u00DF", 1, "", 68},           {"\u0390x", 7, "\u0399\u0308\u0301", 68},
      {"\u0390x", 6, "", 68},           {"b\1abcd\2", 8, "B\1abcd\2", 0},
      {"b\1abcd\2", 7, "B\1abc\2", 68}, {"b\1abcd\2", 4, "B", 68},
      {"a\xC3", 3, "A\xC3", 0},         {"a\xC3z", 3, "A\xC3", 68},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << testing::PrintToString(c.text) << " in " << c.room);
    // The block has exactly `room` bytes, so that a write beyond the limit also leaves the
    // allocation.
    const std::unique_ptr<char[]> to(new char[c.room]);
    size_t length;
    EXPECT_EQ(static_cast<int32_t>(ustr_upper_u8_buf(to.get(), c.room, &length, c.text, -1)),
              c.status);
    EXPECT_STREQ(to.get(), c.result);
    EXPECT_EQ(length, strlen(c.result));
  }
  // Without room there is no place even for the final zero, so nothing is written. This is an
  // error only if there is text to convert.
  char none;
  EXPECT_EQ(ustr_upper_u8_buf(&none, 0, nullptr, "a", -1), BTK_E_INVALID_ARG);
  EXPECT_EQ(ustr_upper_u8_buf(&none, 0, nullptr, "", -1), 0);
}

TEST(CaseMap, WhatIsNoCharacterStays) {
  // The surrogates are in the wrong order, low before high, so they form no pair and must stay as
  // they are, while the letters around them are converted.
  const char16_t lone[] = {'a', 0xDC00, 0xD801, 'b', 0};
  EXPECT_TRUE(mapped(ustr_upper_u16_buf_opt, ustr_upper_u16_new_opt, std::u16string(lone), 0) ==
              (std::u16string{'A', 0xDC00, 0xD801, 'B'}));
  const std::u32string beyond = {'a', 0x110000, 0xD800, 0xDF};
  EXPECT_TRUE(mapped(ustr_upper_u32_buf_opt, ustr_upper_u32_new_opt, beyond, 0) ==
              (std::u32string{'A', 0x110000, 0xD800, 'S', 'S'}));
  char16_t own[] = u"Over itself";
  // The first -1 becomes the largest size_t, which the function reduces to 4 * 11 + 1 = 45 units
  // before it computes the end of the buffer. Writing over the source works because simple mapping
  // keeps the number of units here.
  EXPECT_EQ(ustr_upper_u16_buf_opt(own, -1, nullptr, own, -1, 1), 0);
  EXPECT_TRUE(own == std::u16string(u"OVER ITSELF"));
  // `block` starts with an address, so the last check shows that a null text really stores null.
  char none, *block = &none;
  EXPECT_EQ(ustr_upper_u8_new(&block, nullptr, nullptr, -1), 0);
  EXPECT_EQ(block, nullptr);
}
