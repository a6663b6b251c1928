/*
 * Checks functions that treat narrow text as UTF-8: decoding byte by byte, dates, and counts of
 * bytes and characters. For the dates, one test builds a temporary ISO-8859-1 locale and starts
 * the disabled test in a child process, which finds the locale through LOCPATH.
 */
#include "toolkit/unicode/c_text.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/test_child.h"

TEST(CText, CharactersArriveByteByByte) {
  // A result of -2 means that the character isn't complete yet, and -1 that its bytes are illegal.
  const struct {
    const char* name;
    std::string bytes;
    std::vector<int> results;
    char16_t unit;  // the last unit that was read
  } cases[] = {
      {"letter", "a", {1}, 'a'},
      {"end", {"", 1}, {0}, 0},
      {"three bytes", "\u20AC", {-2, -2, 1}, 0x20AC},
      {"a new start behind an illegal byte", "\xC0\u00E9", {-1, -2, 1}, 0xE9},
      {"too many bytes for its value", "\xE0\x80\x80z", {-2, -2, -1, 1}, 'z'},
      {"broken off", "\xE2\x82zy", {-2, -2, -1, 1}, 'y'},
      {"no room in a unit", "\U0001F600x", {-2, -2, -2, -1, 1}, 'x'},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    uint64_t state = 0;
    // No case expects 1, so the end case shows that the 0 was really written.
    char16_t unit = 1;
    std::vector<int> results;
    for (const char& byte : c.bytes) {
      errno = 0;
      results.push_back(static_cast<int>(utf8_mbrtowc(&unit, &byte, 1, &state)));
      EXPECT_EQ(errno, results.back() == -1 ? EILSEQ : 0);
    }
    EXPECT_EQ(results, c.results);
    EXPECT_EQ(unit, c.unit);
  }
  uint64_t state = 0;
  char16_t unit;
  EXPECT_EQ(utf8_mbrtowc(&unit, "\xE2", 1, &state), static_cast<size_t>(-2));
  // Counts only the bytes used in this call: two complete the euro sign, and the z stays unread.
  EXPECT_EQ(utf8_mbrtowc(&unit, "\x82\xACz", 3, &state), 2u);
  EXPECT_EQ(unit, 0x20AC);
}

TEST(CText, DISABLED_date) {
  if (!setlocale(LC_ALL, "old")) return;
  std::tm day = {};
  day.tm_mday = 9;
  day.tm_mon = 2;
  // The text takes 14 bytes, two for each umlaut, so a room of 14 leaves none for the final zero
  // and the result is 0.
  for (const size_t room : {40, 14}) {
    char text[40];
    printf("%zu ", utf8_strftime(text, room, "für %-d. %B%%", &day));
    printf("%s|", text);
  }
}
TEST(CText, DatesAreUtf8InAnOlderLocale) {
  const TestFolder folder;
  const std::string make = "localedef -i de_DE -f ISO-8859-1 " + folder.path + "old 2>/dev/null";
  if (system(make.c_str()) != 0) GTEST_SKIP() << "no locales here";
  // The C library itself leaks a few bytes when LOCPATH is set.
  EXPECT_EQ(runChild("CText.DISABLED_date",
                     {"LC_ALL=", "LOCPATH=" + folder.path, "ASAN_OPTIONS=detect_leaks=0"})
                .output,
            "14 für 9. März%|0 |");
}

TEST(CText, CountsAndUnits) {
  const char* text = "a\u00E9\u20ACz";
  EXPECT_EQ(utf8_mbsnbcnt(text, 3), 6u);
  EXPECT_EQ(utf8_mbsnbcnt(text, 9), 7u);
  // The first 5 bytes end inside the euro sign, which therefore isn't counted.
  EXPECT_EQ(utf8_mbsnccnt(text, 5), 2u);
  EXPECT_EQ(utf8_mbsnccnt(text, 99), 4u);
  EXPECT_EQ(utf8_wctob(0xFF21), 'A');
  EXPECT_EQ(utf8_wctob(0xE9), -1);
  EXPECT_EQ(utf8_btowc(0x80), -1);
  char mixed[] = "aB\u00C4";
  EXPECT_STREQ(utf8_strlwr(mixed), "ab\u00C4");
}
