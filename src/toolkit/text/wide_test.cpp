#include "toolkit/text/wide.h"

#include <gtest/gtest.h>

#include <string>

TEST(Wide, CountedCopiesFillOrEndTheText) {
  char16_t text[8] = u"#######";
  wstrncpy(text, u"ab", 4);
  EXPECT_EQ(std::u16string(text, 7), std::u16string(u"ab\0\0###", 7));
  wstrncpy(text, u"abcd", 2);
  EXPECT_EQ(std::u16string(text), u"ab");
  wstrncat(text, u"xyz", 2);
  EXPECT_EQ(std::u16string(text), u"abxy");
  wstrncat(text, u"", 2);
  EXPECT_EQ(std::u16string(text), u"abxy");
}

TEST(Wide, UnitsCompareUnsigned) {
  EXPECT_GT(wstrcmp(u"\uFFFD", u"a"), 0);
  EXPECT_LT(wstrcmp(u"ab", u"abc"), 0);
  EXPECT_EQ(wstrncmp(u"abx", u"aby", 2), 0);
  EXPECT_EQ(wstrncmp(u"ab", u"ab", 9), 0);
}

TEST(Wide, TextsInOneCaseAreCapitalised) {
  const struct {
    std::u16string text, capitalised;
  } cases[] = {
      {u"part/sub assembly", u"Part/Sub Assembly"},
      {u"PART/SUB 2X", u"Part/Sub 2x"},
      {u"hello wORLD 2x", u"hello wORLD 2x"},
      {u"\xE9\xE8", u"\xC9\xE8"},
      {u"\xF7\xD7", u"\xF7\xD7"},
      {u"", u""},
  };
  for (const auto& c : cases) {
    std::u16string text = c.text;
    btk_wcs_capitalize_single_case(text.data());
    EXPECT_TRUE(text == c.capitalised) << &c - cases;
  }
}
