/*
 * Compares functions for 8-bit and 16-bit text with the C library or with tables of expected
 * results. For numbers, compareNumber gets the expected value from expectedNumber, then converts
 * the same characters in both widths and compares value, errno and end. It clears errno before
 * each conversion. Fixed texts are tried first, then random ones.
 */
#include "toolkit/runtime/text.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <random>
#include <string>

#include "toolkit/memory/alloc.h"

namespace {

// Returns the result of the C library's strtol, limited to 32 bits.
int32_t expectedNumber(const char* text, char** end, int base) {
  const long value = strtol(text, end, base);
  if (value >= INT32_MIN && value <= INT32_MAX) return static_cast<int32_t>(value);
  // A 64-bit long can hold 2147483648, so strtol reports no error for it, but a 32-bit result has
  // to.
  errno = ERANGE;
  return value < 0 ? INT32_MIN : INT32_MAX;
}

void compareNumber(const std::string& text, int base) {
  SCOPED_TRACE("'" + text + "' " + std::to_string(base));
  const std::u16string wide(text.begin(), text.end());
  char *end, *expectedEnd;
  char16_t* wideEnd;
  errno = 0;
  const int32_t expected = expectedNumber(text.c_str(), &expectedEnd, base);
  // Saved now because errno is cleared for the next conversion.
  const int expectedError = errno;
  errno = 0;
  ASSERT_EQ(btk_strtol(text.c_str(), &end, base), expected);
  ASSERT_EQ(errno, expectedError);
  ASSERT_EQ(end, expectedEnd);
  errno = 0;
  ASSERT_EQ(btk_wcstol(wide.c_str(), &wideEnd, base), expected);
  ASSERT_EQ(errno, expectedError);
  // The texts lie in different buffers, so offsets are compared: "  -0x1A" in base 16 ends at 7 in
  // both.
  ASSERT_EQ(wideEnd - wide.c_str(), end - text.c_str());
}

TEST(RuntimeText, NumbersAreThoseOfTheCLibraryIn32Bits) {
  for (const char* text : {"  -0x1A", "2147483647", "2147483648", "-2147483648", "-2147483649",
                           "99999999999999999999999", "   +", "xyz", "077", "08", "", "+-1"}) {
    for (const int base : {0, 2, 8, 10, 16, 36}) compareNumber(text, base);
  }
  // The fixed seed gives the same texts in every run.
  std::mt19937 random(1);
  constexpr char kCharacters[] = " \t\n-+0011223789abfgxXzZ";
  for (int i = 0; i < 50000; i++) {
    std::string text;
    for (int length = random() % 14; length > 0; length--) {
      text += kCharacters[random() % (sizeof(kCharacters) - 1)];
    }
    const size_t prefix = text.find_first_of("xX");  // "0x" without digits isn't a number here
    if (prefix != text.npos && (prefix + 1 == text.size() || !isxdigit(text[prefix + 1]))) continue;
    // In base 27 the digits end at q, so a, b, f and g are digits but x and z aren't; in base 36
    // all of them are.
    const int bases[] = {0, 2, 3, 8, 10, 16, 27, 36};
    compareNumber(text, bases[random() % std::size(bases)]);
    // A failed ASSERT only leaves compareNumber, so the loop must stop by itself.
    if (HasFatalFailure()) return;
  }
  char* end;
  const char* const bare = "0x";
  EXPECT_EQ(btk_strtol(bare, &end, 16), 0);
  EXPECT_EQ(end, bare);
  for (const int base : {-1, 1, 37}) {
    errno = 0;
    EXPECT_EQ(btk_strtol("11", &end, base), 0);
    EXPECT_EQ(errno, EINVAL);
  }
}

TEST(RuntimeText, LeadingDigits) {
  const struct {
    const char* text;
    // The value wraps at 32 bits: 4294967297 is 2^32 + 1 and gives 1. A sign or blank isn't
    // skipped, so it gives 0.
    uint32_t value;
  } cases[] = {{"12ab", 12}, {"-12", 0}, {" 1", 0}, {"", 0}, {"4294967297", 1}, {nullptr, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text ? c.text : "null");
    EXPECT_EQ(btk_digits_value(c.text), c.value);
    // Only the narrow function is tried with null; the wide one gets an empty text instead.
    const std::string text = c.text ? c.text : "";
    EXPECT_EQ(btk_wdigits_value(std::u16string(text.begin(), text.end()).c_str()), c.value);
  }
}

TEST(RuntimeText, CopiesOfAPart) {
  // With 1 or 2, no terminating zero is written; with 5, three zeros follow "ab". All six
  // characters are compared, so a write beyond `count` is noticed.
  for (const size_t count : {0, 1, 2, 3, 5}) {
    SCOPED_TRACE(count);
    char text[] = "......", expected[] = "......";
    char16_t wide[] = u"......";
    EXPECT_EQ(btk_stpncpy(text, "ab", count) - text, stpncpy(expected, "ab", count) - expected);
    EXPECT_EQ(std::string(text, 6), std::string(expected, 6));
    EXPECT_EQ(btk_wcpncpy(wide, u"ab", count) - wide, std::min<size_t>(count, 2));
    EXPECT_TRUE(std::equal(wide, wide + 6, expected));
  }
}

TEST(RuntimeText, Searches) {
  const char16_t text[] = u"abcb\0b";
  const struct {
    const char* name;
    char16_t* (*search)(const char16_t*, char16_t, size_t);
    // This may exceed the text for btk_wcsnchr and btk_wcsnrchr, which stop at the terminating
    // zero: the last 'b' within 9 is at 3, not at 5.
    size_t count;
    int found;  // -1: not found
  } cases[] = {
      {"first", btk_wcsnchr, 9, 1},
      {"too short", btk_wcsnchr, 1, -1},
      {"last", btk_wcsnrchr, 9, 3},
      {"last of a part", btk_wcsnrchr, 3, 1},
      {"nothing to search", btk_wcsnrchr, 0, -1},
      {"units", btk_wmemchr, 6, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const char16_t* found = c.search(text, 'b', c.count);
    EXPECT_EQ(found ? found - text : -1, c.found);
  }
  EXPECT_EQ(btk_wmemchr(text + 4, 'b', 2), text + 5) << "behind the end of the text";
}

TEST(RuntimeText, IsTrimmedToAPrecision) {
  const struct {
    // The first precision counts, even behind "%%": "%%.1f%.2s" leaves "a". It's in bytes, but
    // characters stay whole: 3 bytes end inside the second two-byte character, which is dropped,
    // while 1 byte still keeps the first.
    const char* specification;
    const char* text;
    const char* trimmed;
  } cases[] = {
      {"%.3s", "\xC3\xA9\xC3\xA9", "\xC3\xA9"},
      {"%.1s", "\xC3\xA9\xC3\xA9", "\xC3\xA9"},
      {"%8s", "abcdef", "abcdef"},
      {"%.3s", "abc", "abc"},
      {"%%.1f%.2s", "abc", "a"},
      {"%-5.2s.1", "abc", "ab"},
      {"%.1s", "", ""},
  };
  for (const auto& c : cases) {
    // Trimming works in place and needs a writable copy.
    std::string text = c.text;
    btk_mbs_trim_to_precision(c.specification, text.data());
    EXPECT_STREQ(text.c_str(), c.trimmed) << c.specification;
  }
}

TEST(RuntimeText, NewTexts) {
  // SIZE_MAX + 1 would wrap to 0, so the size of the copy must follow from the text, not from the
  // limit.
  char* part = btk_strndup("abc", SIZE_MAX);
  EXPECT_STREQ(part, "abc");
  btk_dealloc(part);
  char16_t* wide = btk_wcsndup(u"abc", 2);
  EXPECT_EQ(wide, std::u16string(u"ab"));
  btk_dealloc(wide);
  char* own = btk_strdup_heap("abc");
  EXPECT_STREQ(own, "abc");
  btk_heap_free(own);
  char32_t* empty = btk_empty_str32();
  EXPECT_EQ(*empty, 0u);
  btk_dealloc(empty);
  EXPECT_EQ(btk_strdup(nullptr), nullptr);
}

}  // namespace
