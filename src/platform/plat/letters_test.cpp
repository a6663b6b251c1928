/*
 * Checks comparison, folding, division into characters and joining of marks with texts from many
 * languages, and with bytes that aren't valid UTF-8, which must come through unchanged.
 */
#include "platform/plat/letters.h"

#include <gtest/gtest.h>

TEST(Letters, CaseOfAllLanguages) {
  const struct {
    const char* name;
    const char* capitals;
    const char* small;
  } cases[] = {
      {"German", "GRÖSSE.PRT", "grösse.prt"},
      {"Ukrainian", "ҐАНОК", "ґанок"},
      {"Greek, with two forms of a letter", "ΆΞΟΝΑΣ", "άξονας"},
      {"with another number of bytes", "ȺB", "ⱥb"},
      {"without capitals", "正面図", "正面図"},
      {"no text", "A\xFF", "a\xFF"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_TRUE(plat::IsSameInAnyCase(c.capitals, c.small));
    EXPECT_EQ(plat::Folded(c.capitals), plat::Folded(c.small));
    // Lowered doesn't go through upper case as Folded does, so the sigma at the end of the Greek
    // word keeps its form.
    EXPECT_EQ(plat::Lowered(c.small), c.small);
    // The capitals run out before the "x", and a text that is the beginning of another comes
    // first.
    EXPECT_LT(plat::CompareInAnyCase(c.capitals, std::string(c.small) + "x"), 0);
    const std::string text = std::string(c.small) + ".2";
    std::string_view rest = text;
    // The length removed is counted in `rest`, not in the capitals: "Ⱥ" has two bytes, but "ⱥ" has
    // three.
    EXPECT_EQ(plat::TakeStartInAnyCase(&rest, c.capitals), 0);
    EXPECT_EQ(rest, ".2");
  }
  EXPECT_FALSE(plat::IsSameInAnyCase("I", "ı")) << "letters beyond ASCII never equal those of it";
  // U+212A is the Kelvin sign, whose lower case is "k". MapCase keeps a letter beyond ASCII when
  // its counterpart would be ASCII.
  EXPECT_FALSE(plat::IsSameInAnyCase("k", "\u212A"));
  EXPECT_EQ(plat::Lowered("Größe"), "größe");
}

TEST(Letters, CharactersAreTakenWhole) {
  // The last two bytes begin a character of three bytes but don't complete it, so each is taken
  // alone.
  std::string_view text = "a\u4E2D\xE4\xB8";
  std::string taken;
  while (!text.empty()) (taken += plat::TakeCharacter(&text)) += '|';
  EXPECT_EQ(taken, "a|\u4E2D|\xE4|\xB8|");
}

TEST(Letters, MarksJoinTheirLetters) {
  const struct {
    const char* name;
    const char* apart;
    const char* joined;
  } cases[] = {
      {"French", "e\u0301te\u0301", "\u00E9t\u00E9"},
      {"Japanese", "\u304B\u3099", "\u304C"},
      {"Russian", "\u0438\u0306", "\u0439"},
      {"Greek", "\u0391\u0301", "\u0386"},
      {"Vietnamese, with two marks", "\u0110a\u0323\u0306c", "\u0110\u1EB7c"},
      {"Korean", "\u1112\u1161\u11AB", "\uD55C"},
      {"Hindi, which gets longer", "\u0958", "\u0915\u093C"},
      {"a mark without a letter", "\u0301", "\u0301"},
      {"no text", "e\u0301\xFF", "\u00E9\xFF"},
      {"empty", "", ""},
  };
  // In the Hindi case one UTF-16 unit becomes two. The first attempt overflows a buffer as long as
  // the input, and Composed converts again with the length it was told.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(plat::Composed(c.apart), c.joined);
  }
}
