/*
 * Checks the case-insensitive comparisons against ICU for random texts, and against fixed
 * expectations for the modes, escape runs and invalid bytes. The random test builds UTF-32 texts,
 * derives UTF-16 and then UTF-8 from them, and expects the same order from all three forms.
 */
#include "toolkit/unicode/compare.h"

#include <gtest/gtest.h>
#include <unicode/stringoptions.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <random>

#include "platform/plat/text.h"

namespace {

// ICU promises only whether a result is negative, zero or positive, so results are reduced to -1,
// 0 or 1 before they are compared.
int sign(int order) { return (order > 0) - (order < 0); }

std::u32string randomText(std::mt19937* random) {
  // Letters that fold to each other, to several letters or not at all, and characters on both sides
  // of the surrogates.
  const std::u32string letters =
      U"aAsSiI\u0130\u0131\u00DF\u1E9E\u00C4\u00E4\u03A3\u03C3\u03C2\uFB03f\u0345\uFF21\U00010400"
      U"\U00010428[";
  std::u32string text;
  for (int i = (*random)() % 6; i > 0; i--) text += letters[(*random)() % letters.size()];
  return text;
}

std::u16string utf16(const std::u32string& text) {
  std::u16string result;
  for (char32_t character : text) {
    char16_t units[2];
    int count = 0;
    // Writes one unit or, above U+FFFF, a surrogate pair, and advances `count`: U+10400 becomes
    // 0xD801 0xDC00.
    U16_APPEND_UNSAFE(units, count, character);
    result.append(units, count);
  }
  return result;
}

}  // namespace

TEST(Compare, AllFormsOrderAsIcuDoes) {
  std::mt19937 random(1);
  for (int i = 0; i < 50000; i++) {
    const std::u32string a = randomText(&random), b = randomText(&random);
    std::u16string a16 = utf16(a), b16 = utf16(b);
    const std::string a8 = plat::ToUtf8(a16), b8 = plat::ToUtf8(b16);
    SCOPED_TRACE(a8 + " and " + b8);
    const auto expected = [&] {
      // Reads a16 and b16 anew at each call. Code point order is needed because plain UTF-16 order
      // puts U+10400 (0xD801 0xDC00) before U+FF21, while UTF-8 and UTF-32 put it after.
      return sign(u_strcasecmp(a16.c_str(), b16.c_str(), U_COMPARE_CODE_POINT_ORDER));
    };
    ASSERT_EQ(sign(ustr_casecmp_u16(a16.c_str(), b16.c_str())), expected());
    ASSERT_EQ(sign(ustr_casecmp_u32(a.c_str(), b.c_str())), expected());
    ASSERT_EQ(sign(ustr_casecmp_u8(a8.c_str(), b8.c_str())), expected());

    // Counts units before folding. With 1, a text that begins with U+10400 is cut within its
    // surrogate pair.
    const int count = random() % 5;
    ASSERT_EQ(sign(ustr_ncasecmp_u16(a16.c_str(), b16.c_str(), count)),
              sign(u_strncasecmp(a16.c_str(), b16.c_str(), count, U_COMPARE_CODE_POINT_ORDER)));

    // Half of a surrogate pair must be compared as it is.
    if (!a16.empty()) a16[random() % a16.size()] = random() % 2 ? 0xD801 : 0xDC00;
    // Only a16 was changed; `a` and a8 still hold the old text, so the other forms can't be
    // compared here.
    ASSERT_EQ(sign(ustr_casecmp_u16(a16.c_str(), b16.c_str())), expected());
  }
}

TEST(Compare, ModesMapEachCharacterAlone) {
  const struct {
    const char *a, *b;
    int isSimple, mode, order;
  } cases[] = {
      {"Stra\u00DFe", "STRASSE", 0, 1, 0},
      {"Stra\u00DFe", "STRASSE", 1, 1, 1},
      {"\u0131", "\u0130", 1, 1, 0},  // equal to each other, but not to the normal i
      {"\u0131", "\u0130", 1, -1, 0},
      {"\u0131", "I", 1, 1, 1},
      {"\u0131", "\u0130", 1, 0, 1},
      {"i", "I", 1, 1, 0},
      {"_", "a", 1, -1, -1},  // '_' lies between the capitals and the small letters
      {"_", "a", 1, 1, 1},
      {"\u03C3", "\u03C2", 1, 0, 0},
      {"\u03C3", "\u03C2", 1, -1, 1},
      {"ab", "A", 1, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.a) + " and " + c.b);
    const std::u16string a = plat::ToUtf16(c.a), b = plat::ToUtf16(c.b);
    EXPECT_EQ(sign(ustr_casecmp_u8_mode(c.a, c.b, c.isSimple, c.mode)), c.order);
    EXPECT_EQ(sign(ustr_casecmp_u8_mode(c.b, c.a, c.isSimple, c.mode)), -c.order);
    EXPECT_EQ(sign(ustr_casecmp_u16_mode(a.c_str(), b.c_str(), c.isSimple, c.mode)), c.order);
    // With a count of 0 nothing is read, so even different texts are equal.
    EXPECT_EQ(ustr_ncasecmp_u8_mode(c.a, c.b, 0, c.isSimple, c.mode), 0);
  }
}

// The octal escapes end before the letter: "\1A" is the byte 1 and then A. Only a complete run is
// compared exactly, so A and a differ in the first case but not in the third.
TEST(Compare, NarrowTextWithRunsAndBytesThatAreNone) {
  const struct {
    const char* name;
    const char *a, *b;
    int order;
  } cases[] = {
      {"runs compare exactly", "x\1A\2Y", "X\1a\2y", -1},
      {"and the text behind them not", "x\1A\2Y", "X\1A\2y", 0},
      {"a 1 without an end is text", "\1A", "\1a", 0},
      {"illegal bytes", "A\xFF", "a\xFF", 0},
      {"illegal bytes have their order", "a\xFE", "A\xFF", -1},
      {"a cut character", "\u00C4\xC3", "\u00E4\xC3", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(sign(ustr_casecmp_u8(c.a, c.b)), c.order);
    EXPECT_EQ(sign(ustr_casecmp_u8(c.b, c.a)), -c.order);
  }
  // Bytes compare as unsigned, so 0xC3 comes after 'A' even where char is signed.
  EXPECT_EQ(ustr_bytecmp("\xC3", "A"), 1);
}
