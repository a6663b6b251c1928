#include "toolkit/network/form_encoding.h"

#include <gtest/gtest.h>

namespace {

TEST(FormEncoding, ThereAndBack) {
  const struct {
    const char *text, *encoded;
  } cases[] = {{"a b&c", "a+b%26c"},
               {"\xE9", "%e9"},
               {"-_.!~*'()", "-_.!~*'()"},
               {"100%\n\x7F", "100%25%0a%7f"},
               {"", ""}};
  for (const auto& c : cases) {
    btkString encoded, decoded;
    EXPECT_TRUE(btkCGIEncode(c.text, encoded) && btkCGIDecode(encoded.c_str(), decoded));
    EXPECT_STREQ(encoded.c_str(), c.encoded);
    EXPECT_STREQ(decoded.c_str(), c.text);
  }
  btkString text = "x";
  EXPECT_FALSE(btkCGIEncode(nullptr, text) || btkCGIDecode(nullptr, text));
  EXPECT_STREQ(text.c_str(), "x");
  btkCGIDecode("100%+%4A%4a%g1", text);
  EXPECT_STREQ(text.c_str(), "100% JJ%g1");
}

TEST(FormEncoding, WideTextBecomesBytes) {
  char room[5] = "####";
  EXPECT_EQ(btkCGIDecodeW(u"a+%4Ab", nullptr, room, 4), 3);
  EXPECT_STREQ(room, "a J");
  EXPECT_EQ(btkCGIDecodeW(u"a\u20AC", nullptr, room, 4), 1) << "no half of a character";
  EXPECT_STREQ(room, "a");
  EXPECT_EQ(btkCGIDecodeW(u"a\u20AC", nullptr, nullptr, 0), 4);
  EXPECT_EQ(btkCGIDecodeW(u"\U0001F600", nullptr, room, 5), 4);
  EXPECT_STREQ(room, "\U0001F600");
  EXPECT_EQ(btkCGIDecodeW(u"\xD83D", nullptr, room, 4), -1);
  const char16_t escape[] = u"%41";
  EXPECT_EQ(btkCGIDecodeW(escape, escape + 2, room, 4), 2);
  EXPECT_STREQ(room, "%4");
}

}  // namespace
