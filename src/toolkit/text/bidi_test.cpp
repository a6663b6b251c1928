/*
 * Compares reordered lines with the expected ones for fixed cases, then checks that random lines
 * keep all their characters. Both tests go through reorder(), which also checks that an unchanged
 * line comes back as the same pointer, and frees a new result.
 */
#include "toolkit/text/bidi.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "toolkit/memory/memmgr.h"

namespace {

std::u16string reorder(std::u16string text, bool isRightToLeft) {
  char16_t* result = nullptr;
  if (!bidi_reorder_line(text.data(), &result, isRightToLeft)) {
    EXPECT_EQ(result, text.data());
    return text;
  }
  const std::u16string copy = result;
  freemem(result);
  return copy;
}

// In the case with digits in front, only digits precede the first letter, so the part from right
// to left begins at 0. Its number 12 is turned to 21, and reversing the whole part makes it 12
// again, now at the end.
TEST(Bidi, Lines) {
  const struct {
    const char* name;
    bool isRightToLeft;
    std::u16string text, shown;
  } cases[] = {
      {"plain", false, u"ab (1)", u"ab (1)"},
      {"a word", false, u"ab אבג cd", u"ab גבא cd"},
      {"words with what stands between them", false, u"ab אב, גד. cd", u"ab דג ,בא. cd"},
      {"digits in front belong to the word", false, u"12אב", u"בא12"},
      {"a number stays readable", false, u"אב 12.50, ג", u"ג ,12.50 בא"},
      {"brackets turn", false, u"א(1)ב", u"ב(1)א"},
      {"an override", false, u"ab\u202Ecde\u202Cfg", u"ab\u202E\u202Cedcfg"},
      {"a mark", false, u"ab\u200Fcd", u"ab\u200Fcd"},
      {"tabs stay", false, u"אב\tגד", u"בא\tדג"},
      {"a sign's run", false, u"א\1o\2ב", u"ב\1o\2א"},
      {"pairs stay whole", false, u"\u202Ea😀b", u"\u202Eb😀a"},
      {"nothing foreign", true, u"אב", u"בא"},
      {"Latin only", true, u"abc", u"abc"},
      {"a Latin word", true, u"אב abc גד", u"דג abc בא"},
      {"the line feed stays", true, u"אב\nx", u"בא\nx"},
      {"empty", true, u"", u""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(reorder(c.text, c.isRightToLeft), c.shown);
  }
}

TEST(Bidi, LosesNoCharacter) {
  // The fixed seed makes a failing line come up again in the next run.
  std::mt19937 random(3);
  // Contains no zero, which would end a line early. The halves of the surrogate pair are drawn
  // singly, so unpaired ones occur too.
  const std::u16string units =
      u"ab1.,(א ב\t\1\2\u200E\u200F\u202A\u202B\u202C\u202D\u202E\xD83D\xDE00\n";
  const auto sorted = [](std::u16string text) {
    // Brackets are mirrored, so both kinds count as equal.
    for (char16_t& unit : text) unit = unit == ')' ? '(' : unit == 2 ? 1 : unit;
    std::sort(text.begin(), text.end());
    return text;
  };
  for (int round = 0; round < 20000; round++) {
    std::u16string text(random() % 12, 0);
    for (char16_t& unit : text) unit = units[random() % units.size()];
    ASSERT_EQ(sorted(reorder(text, round % 2)), sorted(text));
  }
}

}  // namespace
