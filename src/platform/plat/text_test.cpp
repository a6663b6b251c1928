/*
 * Checks the text conversions against fixed examples and the ASCII comparisons against the C
 * library. Each pair of bytes and wide text is converted both ways, so invalid bytes must come
 * back unchanged. The comparisons get random texts.
 */
#include "platform/plat/text.h"

#include <gtest/gtest.h>
#include <strings.h>

#include <random>

#include "platform/plat/ascii.h"

namespace {

TEST(Text, BytesSurviveTheWayThroughWideText) {
  const struct {
    const char* name;
    std::string bytes;
    std::u16string wide;
  } cases[] = {
      {"plain", "part", u"part"},
      {"two, three and four bytes", "\xC3\xA9\xE2\x82\xAC\xF0\x9F\x94\xA7",
       u"\u00e9\u20ac\U0001F527"},
      {"Latin-1 byte", "caf\xE9", std::u16string(u"caf") + char16_t(0xDCE9)},
      {"overlong slash", "\xC0\xAF", {char16_t(0xDCC0), char16_t(0xDCAF)}},
      {"cut sequence", "\xE2\x82", {char16_t(0xDCE2), char16_t(0xDC82)}},
      {"surrogate in UTF-8",
       "\xED\xA0\x80",
       {char16_t(0xDCED), char16_t(0xDCA0), char16_t(0xDC80)}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(plat::ToUtf16(c.bytes), c.wide);
    EXPECT_EQ(plat::ToUtf8(c.wide), c.bytes);
  }
}

TEST(Text, CodePages) {
  std::string text;
  EXPECT_TRUE(plat::FromCodePage("CP932", "\x83\x65", &text));
  EXPECT_EQ(text, "\u30c6");
  EXPECT_FALSE(plat::ToCodePage("CP1252", "a\u30c6b", &text));
  EXPECT_EQ(text, "a?b");
  EXPECT_FALSE(plat::FromCodePage("no such page", "a", &text));

  // In these sets a letter waits for an accent that may follow.
  EXPECT_TRUE(plat::FromCodePage("CP1255", "\xF9\xEC\xE5\xED", &text));
  EXPECT_EQ(text, "שלום");
  // When iconv meets the byte that it can't convert, it still holds back the "a". Convert fetches
  // that letter before it adds the '?'; otherwise the result would be "?a".
  EXPECT_FALSE(plat::FromCodePage("CP1258", "a\x8A", &text));
  EXPECT_EQ(text, "a?");
}

// strcasecmp is right here, since the test runs in the "C" locale.
TEST(Ascii, OrderIsThatOfTheCLocale) {
  std::mt19937 random(3);
  const auto make = [&] {
    std::string text;
    // Texts of 0 to 3 characters from a set of nine are often equal or the start of one another.
    // '_' and '[' lie between 'Z' and 'a', so folding to upper case instead of lower case would
    // give another order.
    for (auto length = random() % 4; length > 0; length--) text += "aAiIzZ_[\x80"[random() % 9];
    return text;
  };
  for (int i = 0; i < 3000; i++) {
    const std::string a = make(), b = make();
    const int expected = strcasecmp(a.c_str(), b.c_str());
    ASSERT_EQ(plat::CompareIgnoringCase(a, b) < 0, expected < 0) << a << " " << b;
    ASSERT_EQ(plat::IsSameIgnoringCase(a, b), expected == 0) << a << " " << b;
    ASSERT_EQ(plat::StartsIgnoringCase(a, b), strncasecmp(a.c_str(), b.c_str(), b.size()) == 0)
        << a << " " << b;
  }
}

}  // namespace
