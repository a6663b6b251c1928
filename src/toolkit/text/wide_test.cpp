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
