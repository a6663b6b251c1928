/*
 * Checks classes and letter case, first for single characters and then for whole texts. ASCII is
 * compared with the C library, character by character. The tests of texts concentrate on limits:
 * too little room, surrogate pairs, escape runs, and the same buffer as source and destination.
 */
#include "toolkit/unicode/classes.h"

#include <gtest/gtest.h>
#include <unicode/uchar.h>

#include <cctype>
#include <string>

TEST(Classes, OneCharacter) {
  EXPECT_EQ(btk_towupper(0x131), 0x130);
  EXPECT_EQ(btk_towlower(0x130), 0x131);
  EXPECT_EQ(btk_towupper('i'), 'I');
  EXPECT_EQ(btk_towupper(0xE9), 0xC9);
  EXPECT_EQ(btk_toupper_u(-1), u_toupper(-1));
  for (int c = 0; c < 128; c++) {
    ASSERT_EQ(btk_ispunct_u(c), ispunct(c) != 0) << c;
    ASSERT_EQ(btk_toupper_u(c), toupper(c)) << c;
    ASSERT_EQ(btk_tolower_u(c), tolower(c)) << c;
  }
  EXPECT_TRUE(btk_isalpha_u(0x10400));
}

TEST(Classes, CaseOfTexts) {
  char16_t text[10];
  btk_wcsnupr(u"abcdef", text, 4);
  EXPECT_TRUE(text == std::u16string(u"ABC"));
  // The literal is split because "\xDFe" would be read as a single hexadecimal escape. U+00DF
  // stays as it is, since "SS" would make the text longer.
  btk_wcsupr(
      u"stra\xDF"
      u"e \xD801\xDC28",
      text);
  EXPECT_TRUE(text == std::u16string(u"STRA\xDF"
                                     u"E \xD801\xDC00"));
  btk_wcsnlwr(u"A\xD801\xDC00", text, 3);
  EXPECT_TRUE(text == std::u16string(u"a")) << "half a character";
}

// The units {1, 'o', 2} are an escape run that stands for one character, so the
// 'o' must not change.
TEST(Classes, CaseLeavesSignsAlone) {
  char16_t text[10];
  btk_wcsupr(u"x\1o\2y", text);
  EXPECT_TRUE(text == std::u16string(u"X\1o\2Y"));
  btk_wcsnlwr(text, text, 10);
  EXPECT_TRUE(text == std::u16string(u"x\1o\2y"));
  // A room of 1 is enough for the terminating zero only.
  btk_wcsnupr(u"x", text, 1);
  EXPECT_TRUE(text == std::u16string());
}

TEST(Classes, Capitalised) {
  // U+00F7 and U+00D7 are the signs for division and multiplication. They stand among accented
  // letters but must not change.
  const struct {
    std::u16string text, words;
  } cases[] = {
      {u"part/sub assembly", u"Part/Sub Assembly"},
      {u"PART/SUB 2X", u"Part/Sub 2X"},
      {u"hello wORLD 2x", u"Hello World 2X"},
      {u"\xE9\xE8", u"\xC9\xE8"},
      {u"\xF7\xD7", u"\xF7\xD7"},
      {u"", u""},
  };
  for (const auto& c : cases) {
    std::u16string text = c.text;
    btk_wcs_capitalize(text.data(), text.data());
    EXPECT_TRUE(text == c.words) << &c - cases;
  }
}
