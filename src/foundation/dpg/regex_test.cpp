/*
 * Checks the matcher against tables of expected positions, against the POSIX matcher of the C
 * library, and with texts on which a naive backtracking search would take very long. The table,
 * random and speed tests go through search(), which turns a match, a mismatch or a compile error
 * into a string, so that one comparison covers all three. The tests for recompiling and for
 * pattern lists call the library directly, because they look at what an expression keeps between
 * calls.
 */
#include "foundation/dpg/regex.h"

#include <gtest/gtest.h>
#include <regex.h>

#include <random>

#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"

namespace {

// Lets \` and \' match at the ends of the text, since search() passes a complete text and not a
// part of a longer one.
constexpr uint32_t kWholeBuffer = ME_REGEX_BUFFER_START | ME_REGEX_BUFFER_END;

// Returns the groups of a match as "0-3 1-2", where the first is the whole match's place in `text`;
// "" when nothing matches.
std::string search(const char* pattern, const std::string& text, uint32_t compileFlags = 0,
                   uint32_t searchFlags = kWholeBuffer) {
  meRegex expression;
  const int status = meRegexComp(&expression, pattern, compileFlags);
  if (status != ME_REGEX_OK) return "error " + std::to_string(status);
  const int length = static_cast<int>(text.size());
  // The last start is `length` and not length - 1, so that an empty match at the very end can be
  // found too.
  if (!meRegexExec(&expression, text.data(), length, 0, length, searchFlags)) return "";
  std::string result;
  // Groups count from the start of the match: \(.\)\1 in "abba" gives "1-3 0-1", where the group
  // is the "b" at position 1. An unused group prints as "-1--1".
  for (const meRegexGroup& group : expression.groups) {
    if (!result.empty()) result += ' ';
    result += std::to_string(group.start) + "-" + std::to_string(group.end);
  }
  return result;
}

TEST(meRegex, Search) {
  // Some cases fix rules that are easily broken: a\|ab takes the longer alternative, not the first
  // one. A * with nothing before it, or only an assertion, is an ordinary character, and so is a ^
  // that doesn't begin a sequence. ^ doesn't match after a line feed, but $ does match before one.
  const struct {
    const char* pattern;
    const char* text;
    const char* groups;
  } cases[] = {
      {"a*", "baaa", "0-0"},
      {"x\\(ab\\)*y", "xababy", "0-6 3-5"},
      {"\\(a\\|ab\\)c", "abc", "0-3 0-2"},
      {"a\\|ab", "ab", "0-2"},
      {"\\(a*\\)*b", "cb", "1-2 0-0"},
      {"\\(a\\)\\|b", "b", "0-1 -1--1"},
      {"[[:upper:]]", "qQ", "1-2"},
      {"[[:blank:]]", "a\n", "1-2"},
      {"[^]a]", "]ab", "2-3"},
      {"[a\\d-]*", "x", "0-0"},
      {"[a\\d-]+", "xa-1b", "1-4"},
      {"[\\x41-\\x43]+", "xABCD", "1-4"},
      {"^b", "a\nb", ""},
      {"a$", "ba\nb", "1-2"},
      {"a^", "a^", "0-2"},
      {"*a", "*a", "0-2"},
      {"^*a", "*a", "0-2"},
      {"a\\{2,3\\}", "aaaa", "0-3"},
      {"a\\{2\\}b\\{,1\\}c\\{1,\\}", "xaabcc", "1-6"},
      {"\\{", "{", "0-1"},
      {"\\(.\\)\\1", "abba", "1-3 0-1"},
      {"\\(a*\\)b\\1$", "aabaaa", ""},
      {"\\(a*\\)b\\1$", "aabaa", "0-5 0-2"},
      {"\\<b\\w*", "ab bc", "3-5"},
      {"\\w\\>", "ab bc", "1-2"},
      {"\\Bb", "b ab", "3-4"},
      {"\\`a", "a", "0-1"},
      {"b\\'", "bab", "2-3"},
      {"\\s\\S", "a b", "1-3"},
      {"", "a", "0-0"},
      {"a.b", "a\nb", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(search(c.pattern, c.text), c.groups) << c.pattern << " in " << c.text;
  }
  EXPECT_EQ(search("[a-c]D", "xBd", ME_REGEX_IGNORE_CASE), "1-3");
  // Without the buffer flags neither assertion can hold, so both alternatives fail although the
  // letters are there.
  EXPECT_EQ(search("\\`a\\|b\\'", "ab", 0, 0), "");
  // A backward search tries position 3 first, then 2, and so reports the last "a".
  EXPECT_EQ(search("a", "aba", 0, ME_REGEX_BACKWARD), "2-3");
  // Byte 0 belongs to no byte set, so not even a dot matches it.
  EXPECT_EQ(search(".", std::string(1, '\0')), "");
}

TEST(meRegex, Errors) {
  std::string nested;
  // The parser allows 19 open groups, so the twentieth \( fails before the missing \) could be
  // noticed.
  for (int i = 0; i < 20; i++) nested += "\\(";
  const struct {
    std::string pattern;
    int error;
  } cases[] = {
      {"a\\", ME_REGEX_ENDS_IN_ESCAPE},     {"\\x4", ME_REGEX_ENDS_IN_ESCAPE},
      {"[a", ME_REGEX_OPEN_BRACKET},        {"[a-", ME_REGEX_OPEN_BRACKET},
      {"\\(a", ME_REGEX_OPEN_GROUP},        {"[b-a]", ME_REGEX_BAD_RANGE},
      {"\\x4g", ME_REGEX_BAD_HEX},          {"\\x00", ME_REGEX_BAD_HEX},
      {"a\\)", ME_REGEX_NO_GROUP_TO_CLOSE}, {"a\\{x\\}", ME_REGEX_BAD_INTERVAL},
      {"a\\{1,2", ME_REGEX_BAD_INTERVAL},   {"\\1", ME_REGEX_BAD_REFERENCE},
      {nested, ME_REGEX_TOO_LARGE},         {"\\(a\\{9999\\}\\)\\{9999\\}", ME_REGEX_TOO_LARGE},
  };
  // The text doesn't matter here, because search() returns the error before it runs the
  // expression. In the last case one copy of the group takes 9999 + 2 steps, so the limit of
  // 100,000 is passed within the tenth copy.
  for (const auto& c : cases) {
    EXPECT_EQ(search(c.pattern.c_str(), "a"), "error " + std::to_string(c.error)) << c.pattern;
  }
}

// The same random expression in two notations.
struct Pair {
  std::string own;
  std::string posix;
};

// Builds both notations from the same random choices. Alternatives and repeated parts are put in
// groups, so that joining two parts can't change how either is read: "a" and "b" become \(a\|b\)
// and (a|b).
Pair randomExpression(std::minstd_rand* random, int depth) {
  const auto pick = [&](unsigned count) { return (*random)() % count; };
  if (depth == 0 || pick(3) == 0) {
    const char* atoms[] = {"a", "b", ".", "[ab]", "[^a]"};
    const char* atom = atoms[pick(5)];
    return {atom, atom};
  }
  // Both halves are drawn in separate statements, which fixes the order of the random numbers. The
  // repetition below uses only the left one.
  const Pair left = randomExpression(random, depth - 1);
  const Pair right = randomExpression(random, depth - 1);
  switch (pick(3)) {
    case 0:
      return {left.own + right.own, left.posix + right.posix};
    case 1:
      return {"\\(" + left.own + "\\|" + right.own + "\\)",
              "(" + left.posix + "|" + right.posix + ")"};
    default: {
      const std::string repeat(1, "*+?"[pick(3)]);
      return {"\\(" + left.own + "\\)" + repeat, "(" + left.posix + ")" + repeat};
    }
  }
}

TEST(meRegex, FindsWhatAnotherMatcherFinds) {
  // The fixed seed gives the same 1000 expressions in each run, so a failure can be repeated.
  std::minstd_rand random(1);
  for (int i = 0; i < 1000; i++) {
    const Pair pattern = randomExpression(&random, 3);
    // Texts have 0 to 7 letters. The "c" is matched only by the dot and [^a].
    std::string text(random() % 8, 'a');
    for (char& c : text) c = "abc"[random() % 3];
    regex_t posix;
    ASSERT_EQ(regcomp(&posix, pattern.posix.c_str(), REG_EXTENDED), 0);
    regmatch_t match;
    std::string expected;
    // Asks for the whole match only. The groups couldn't be compared directly, as POSIX counts
    // them from the start of the text.
    if (regexec(&posix, text.c_str(), 1, &match, 0) == 0) {
      expected = std::to_string(match.rm_so) + "-" + std::to_string(match.rm_eo);
    }
    regfree(&posix);
    const std::string found = search(pattern.own.c_str(), text);
    // Cuts off the groups after the first space. Without a space, find returns npos and the whole
    // string stays, also the empty one for no match.
    ASSERT_EQ(found.substr(0, found.find(' ')), expected) << pattern.posix << " in " << text;
  }
}

TEST(meRegex, RepeatedRepetitionsStayFast) {
  EXPECT_EQ(search("\\(\\(a*\\)*\\)*b", std::string(2000, 'a')), "");
  EXPECT_EQ(search("\\(.*\\)\\(.*\\)\\(.*\\)\\(.*\\)\\(.*\\)\\1\\2b", std::string(200, 'a')), "");
  // From an earlier start the group would hold at least "ab", but only "b" follows the underscore;
  // so the match begins at 252.
  EXPECT_EQ(search("\\(.*\\)_\\1$", std::string(252, 'a').append("b_b")), "252-255 0-1")
      << "a file name";
}

TEST(meRegex, TheSamePatternIsCompiledOnce) {
  meRegex expression;
  meRegexComp(&expression, "a", 0);
  const auto* steps = expression.steps.data();
  EXPECT_EQ(meRegexComp(&expression, "a", 0), ME_REGEX_OK);
  // The same buffer shows that the second call kept the steps. A change of the case flag, as
  // below, must compile again.
  EXPECT_EQ(expression.steps.data(), steps);
  EXPECT_EQ(meRegexExec(&expression, "A", 1, 0, 1, 0), 0);
  meRegexComp(&expression, "a", ME_REGEX_IGNORE_CASE);
  EXPECT_EQ(meRegexExec(&expression, "A", 1, 0, 1, 0), 1);
  // The last start, 2, lies beyond the text of one byte, so the call finds nothing, although
  // position 0 would match.
  EXPECT_EQ(meRegexExec(&expression, "A", 1, 0, 2, 0), 0);
  meRegexFree(&expression);
  EXPECT_EQ(meRegexExec(&expression, "A", 1, 0, 1, 0), 0);
}

TEST(dpgRegex, PatternLists) {
  meRegex* list = RegexFromStr("*.prt,, part?.asm ", ",", false);
  ASSERT_NE(list, nullptr);
  // Empty entries and outer spaces are dropped, and each pattern becomes a group. The ? turns into
  // a lead byte plus its continuation bytes, so it takes one whole UTF-8 character.
  EXPECT_EQ(list->pattern, "\\(.*\\.prt\\)\\|\\(part[^\\n\\x80-\\xBF][\\x80-\\xBF]*\\.asm\\)");
  EXPECT_EQ(dpgRegexMatch(list, "bolt.prt"), 1);
  EXPECT_EQ(dpgRegexMatch(list, "part1.asm"), 1);
  EXPECT_EQ(dpgRegexMatch(list, "bolt.prt.bak"), 0);
  EXPECT_EQ(dpgRegexMatch(list, "BOLT.PRT"), 0);
  dpgRegexFree(&list);
  EXPECT_EQ(list, nullptr);
  EXPECT_EQ(dpgRegexMatch(list, "x"), -1);

  list = RegexFromStr("ISO+DIM", ",", true);
  EXPECT_EQ(dpgRegexMatch(list, "iso+dim"), 1);
  // Would match if the + were taken as a repetition instead of a plain character.
  EXPECT_EQ(dpgRegexMatch(list, "isoodim"), 0);
  dpgRegexFree(&list);

  list = RegexFromStr("側?図,ВИД ?", ",", true);
  EXPECT_EQ(dpgRegexMatch(list, "側面図"), 1);
  EXPECT_EQ(dpgRegexMatch(list, "側図"), 0);
  EXPECT_EQ(dpgRegexMatch(list, "側面面図"), 0);
  EXPECT_EQ(dpgRegexMatch(list, "Вид А"), 1);
  dpgRegexFree(&list);

  EXPECT_EQ(RegexFromStr("a[", ",", true), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 1);

  // With this variable set, the text is used as a regular expression. As a wildcard pattern, "a.*"
  // would need a dot and couldn't match "ABC".
  dpgPutenv("KSTEL_REGEX_DONT_MODIFY_STR=1");
  list = RegexFromStr("a.*", ",", true);
  dpgPutenv("KSTEL_REGEX_DONT_MODIFY_STR=");
  EXPECT_EQ(dpgRegexMatch(list, "ABC"), 1);
  dpgRegexFree(&list);
}

}  // namespace
