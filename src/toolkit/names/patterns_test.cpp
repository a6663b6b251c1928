/*
 * Compares the matching functions with tables of known answers and, for stars and sets, with the
 * system's fnmatch on random input. The glob table runs through the narrow and the wide function,
 * which share one template and must agree. Another test uses a pattern of many stars to show that
 * the time stays bounded. Renaming is checked through both of its functions, one that allocates
 * the result and one that fills a buffer.
 */
#include "toolkit/names/patterns.h"

#include <fnmatch.h>
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/memory/array.h"

namespace {

// In "{}*" the empty alternative takes no text, so the star still stands at the start and refuses
// the period. A ']' directly after "[" or "[!" is a member and doesn't end the set.
TEST(Glob, KnowsSetsAlternativesAndLeadingPeriods) {
  const struct {
    const char* pattern;
    const char* text;
    bool matches, hidesPeriod;
  } cases[] = {
      {"*.c", ".hidden.c", false, true},
      {"*.c", ".hidden.c", true, false},
      {"?x", ".x", false, true},
      {"a*", "a.b", true, true},
      {"{}*", ".x", false, true},
      {"[]]", "]", true, false},
      {"[!]]", "]", false, false},
      {"[!a-c]", "d", true, false},
      {"[a-c]", "", false, false},
      {"[ab", "a", false, false},
      {"[a\\]b]c", "ac", true, false},
      {"[a\\]b]c", "]c", true, false},
      {"[a\\", "a", false, false},
      {"\\*", "*", true, false},
      {"\\*", "x", false, false},
      {"a\\", "a", false, false},
      {"{ab,a}x", "ax", true, false},
      {"{a,ab}c", "abc", false, false},  // only the first alternative that fits is tried
      {"{abc,a}", "a", false, false},
      {"{,x}y", "y", true, false},
      {"{*,?}", "*", true, false},
      {"{*,?}", "a", false, false},
      {"{a", "a", false, false},
      {"*{a,b}", "xb", true, false},
      {"*{aa,a}*c", "xaabc", true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.pattern) + " " + c.text);
    EXPECT_EQ(zem_glob_match(c.pattern, c.text, c.hidesPeriod), c.matches);
    EXPECT_EQ(zem_glob_match_w(plat::ToUtf16(c.pattern).c_str(), plat::ToUtf16(c.text).c_str(),
                               c.hidesPeriod),
              c.matches);
  }
  // Bytes above 127 are sorted before all others.
  EXPECT_FALSE(zem_glob_match("[a-\xE9]", "b", false));
  // 0xE9 is 233 as a UTF-16 unit but -23 as a signed byte, so the range includes 'b' (98) here but
  // not in narrow text.
  EXPECT_TRUE(zem_glob_match_w(u"[a-\u00E9]", u"b", false));
  EXPECT_TRUE(zem_glob_match_after_star("?b", "xab"));
  EXPECT_FALSE(zem_glob_match_after_star_w(u"?b", u"b"));
}

// Each piece is complete by itself, so no pattern has an open set or a lone backslash at its end.
// Alternatives are left out, since they aren't part of the standard fnmatch syntax.
std::string randomPattern(std::mt19937& random) {
  const char* const kPieces[] = {"a",   "b",    "c",      ".",    "*",     "*",     "?",
                                 "\\*", "[ab]", "[!a-b]", "[]c]", "[b-c]", "[!].]", "\\["};
  std::string pattern;
  for (size_t i = random() % 8; i > 0; i--) pattern += kPieces[random() % std::size(kPieces)];
  return pattern;
}

TEST(Glob, AgreesWithTheSystem) {
  std::mt19937 random(1);
  int matches = 0;
  for (int round = 0; round < 50000; round++) {
    const std::string pattern = randomPattern(random);
    std::string text;
    for (size_t i = random() % 7; i > 0; i--) text += "abc.*]["[random() % 7];
    // In the system's function, sets never match a leading period.
    const bool hidesPeriod = random() % 2 && pattern.find('[') == pattern.npos;
    const bool expected = fnmatch(pattern.c_str(), text.c_str(), hidesPeriod ? FNM_PERIOD : 0) == 0;
    ASSERT_EQ(zem_glob_match(pattern.c_str(), text.c_str(), hidesPeriod), expected)
        << pattern << " " << text;
    matches += expected;
  }
  // Guards against random input that hardly ever matches, with which the comparison would say
  // little about successful matches.
  EXPECT_GT(matches, 1000);
}

TEST(Glob, EndsForPatternsOfManyStars) {
  std::string pattern;
  for (int i = 0; i < 100; i++) pattern += "*a{a,b}*";
  const std::string text(2000, 'a');
  // The text has no 'x', so this fails only after the stars are used up, and trying every way to
  // share 2000 characters among 200 stars would take far too long. The alternatives keep
  // isSettled_ false, so the limit comes from behindStars_, which holds one start position for
  // each star.
  EXPECT_FALSE(zem_glob_match((pattern + "x").c_str(), text.c_str(), false));
  EXPECT_TRUE(zem_glob_match(pattern.c_str(), text.c_str(), false));
}

TEST(SimplePatterns, DifferInWhatIsSpecial) {
  for (const char* pattern : {"a*c", "a?c", "*", "***", "a*b*c", "abc*"}) {
    EXPECT_TRUE(str_wildcard_match("abc", pattern)) << pattern;
    EXPECT_TRUE(simple_glob_match("abc", pattern)) << pattern;
  }
  for (const char* pattern : {"a*d", "ab", "ab?c", "abc?", "", "[a]bc"}) {
    EXPECT_FALSE(str_wildcard_match("abc", pattern)) << pattern;
    EXPECT_FALSE(wstr_wildcard_match(u"abc", plat::ToUtf16(pattern).c_str())) << pattern;
  }
  EXPECT_TRUE(simple_glob_match("öl", "?l"));  // '?' stands for a character, not a byte
  EXPECT_FALSE(simple_glob_match("öl", "??l"));
  // U+1F600 takes two UTF-16 units, and '?' must take both.
  EXPECT_TRUE(wstr_wildcard_match(u"\U0001F600x", u"?x"));
  EXPECT_TRUE(str_wildcard_match("abc", nullptr));
  EXPECT_TRUE(wstr_wildcard_match(nullptr, u"a"));

  EXPECT_FALSE(wglob_match_star(u"a*", u"ABC", 0));
  EXPECT_TRUE(wglob_match_star(u"a*", u"ABC", BTK_STAR_ANY_CASE));
  EXPECT_TRUE(wglob_match_star(u"a?c", u"a?c", 0));
  EXPECT_FALSE(wglob_match_star(u"a?c", u"abc", 0));
}

TEST(SimplePatterns, AreRecognised) {
  EXPECT_STREQ(str_find_wildcard("a?b*c"), "*c");
  EXPECT_STREQ(str_find_wildcard("a?b"), "?b");
  EXPECT_EQ(wstr_find_wildcard(u"ab"), nullptr);
  EXPECT_FALSE(str_has_wildcard(nullptr));
  EXPECT_TRUE(str_is_all_stars("", 0) && str_is_all_stars("**", 0));
  EXPECT_FALSE(str_is_all_stars("*a", 0) || str_is_all_stars(nullptr, 0));
  EXPECT_TRUE(wstr_has_pattern_chars(u"a{"));
  // The escaped brace is skipped, and the backslash at the end has nothing to escape.
  EXPECT_FALSE(wstr_has_pattern_chars(u"a\\{b\\"));
}

// With "abbc", the first star of "a*b*c" gets nothing and the second gets "b", which makes "xybz".
// "aba" fails because only "a" is left after "ab": the start and end of a pattern can't share a
// character. "*.*" and "*" fail because their numbers of stars differ.
TEST(Renaming, PutsWhatStarsStoodFor) {
  const struct {
    const char16_t *from, *to, *name, *expected;  // null: the name doesn't match
  } cases[] = {
      {u"*.txt", u"*.bak", u"notes.txt", u"notes.bak"},
      {u"*.txt", u"*.bak", u"notes.doc", nullptr},
      {u"*.txt", u"*.bak", u"a.txt.txt", u"a.txt.bak"},
      {u"a*b*c", u"x*y*z", u"abbc", u"xybz"},
      {u"*.*", u"*", u"a.b", nullptr},
      {u"a*", u"*b", u"a$1", u"$1b"},
      {u"plain", u"new", u"plain", u"new"},
      {u"plain", u"new", u"plainer", nullptr},
      {u"ab*ba", u"*", u"aba", nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(plat::ToUtf8(c.from) + " " + plat::ToUtf8(c.name));
    char16_t* result = nullptr;
    ASSERT_EQ(wildcard_map_name(c.from, c.to, c.name, &result), c.expected != nullptr);
    if (!c.expected) continue;
    EXPECT_EQ(std::u16string(result), c.expected);
    xar_free(&result);
    // wildcard_rename isn't told this size; the longest result, "notes.bak", needs 10 units with
    // its zero.
    char16_t buffer[20];
    EXPECT_TRUE(wildcard_rename(c.from, c.to, c.name, buffer));
    EXPECT_EQ(std::u16string(buffer), c.expected);
  }

  btkStars stars;
  EXPECT_EQ(wildcard_star_positions(u"a*b*", &stars), 2u);
  EXPECT_EQ(stars.positions[1], 3u);
  // 128 characters leave no room for the terminating zero, so 127 is the longest pattern that
  // fits.
  EXPECT_EQ(wildcard_star_positions(std::u16string(128, '*').c_str(), &stars), 0u);
}

}  // namespace
