/*
 * Checks the glyphs of the stroke font through its lookup functions, letters first, then drawing
 * symbols. Glyphs are compared as lists of segments in the unit cell. The crossed box stands in
 * for characters without a drawing, so a printable character or symbol that equals it has no
 * drawing of its own.
 */
#include "mesh/dot/text/stroke_font.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <vector>

#include "mesh/dot/text/text_symbol.h"

namespace {

// Drawing units are divided by 30, so the tolerance of 1e-4 that the font allows at the border of
// its cell shrinks to about 3.3e-6 here.
constexpr float kRounding = 1e-5f;

using Segments = std::vector<std::array<float, 4>>;

// Copies the segments so that glyphs compare by value and can be keys of a map. The order of the
// lines counts too.
Segments segmentsOf(const dotGlyph* glyph) {
  Segments segments(glyph->segmentCount);
  for (int32_t i = 0; i < glyph->segmentCount; i++) {
    std::copy_n(glyph->segments[i], 4, segments[i].begin());
  }
  return segments;
}

// Checks that all lines are in the cell, and in the part of it that the glyph occupies in a
// proportional font.
void expectInCell(const dotGlyph* glyph) {
  for (const auto& [x1, y1, x2, y2] : segmentsOf(glyph)) {
    for (const float x : {x1, x2}) {
      // `left` is negative for a letter wider than 22.5 units, since 3.75 units of free space are
      // added on each side. Then the cell is the narrower limit.
      EXPECT_GE(x, std::max(0.f, glyph->left) - kRounding);
      EXPECT_LE(x, std::min(1.f, glyph->left + glyph->advance) + kRounding);
    }
    for (const float y : {y1, y2}) {
      EXPECT_GE(y, -kRounding);
      EXPECT_LE(y, 1 + kRounding);
    }
  }
}

}  // namespace

TEST(dotFont, EveryCharacterHasAGlyphOfItsOwnInItsCell) {
  const Segments missing = segmentsOf(dotFontGetGlyph(0));
  std::map<Segments, int> seen;
  for (int code = 0; code < 256; code++) {
    SCOPED_TRACE(code);
    const dotGlyph* glyph = dotFontGetGlyph(static_cast<uint8_t>(code));
    if (code == 0xa0) {
      EXPECT_FALSE(glyph);
      continue;
    }
    ASSERT_TRUE(glyph);
    expectInCell(glyph);
    const bool isPrintable = (code > ' ' && code < 0x7f) || code > 0xa0;
    // The soft hyphen is a copy of the hyphen and would fail the check for duplicates.
    if (!isPrintable || code == 0xad) continue;
    EXPECT_NE(segmentsOf(glyph), missing);
    EXPECT_TRUE(seen.emplace(segmentsOf(glyph), code).second) << seen[segmentsOf(glyph)];
  }
  EXPECT_EQ(segmentsOf(dotFontGetGlyph(0xad)), segmentsOf(dotFontGetGlyph('-')));
}

// Otherwise it would look like the ligature of o and e, whose left half is closed.
TEST(dotFont, TheAeLigatureIsOpenOnItsLeft) {
  const dotGlyph* glyph = dotFontGetGlyph(0xe6);
  const float height = 0.2f + 8.3f / 30;  // between the bowl of the a and its upper end
  float left = 1;
  for (const auto& [x1, y1, x2, y2] : segmentsOf(glyph)) {
    if ((y1 < height) != (y2 < height)) left = std::min({left, x1, x2});
  }
  EXPECT_GT(left - glyph->left, glyph->advance / 3);
}

TEST(dotFont, CapitalsStandOnTheBaseLine) {
  for (char letter = 'A'; letter <= 'Z'; letter++) {
    SCOPED_TRACE(letter);
    float low = 1, high = 0;
    for (const auto& [x1, y1, x2, y2] : segmentsOf(dotFontGetGlyph(letter))) {
      low = std::min({low, y1, y2});
      high = std::max({high, y1, y2});
    }
    // The base line is at 6 / 30 = 0.2 and capitals are 18 units high, so they end at 24 / 30 =
    // 0.8. The tail of Q may go 1.8 units lower.
    EXPECT_NEAR(low, 0.2, letter == 'Q' ? 0.06 : 1e-4);
    EXPECT_NEAR(high, 0.8, 1e-4);
  }
  EXPECT_EQ(dotFontGetGlyph(' ')->segmentCount, 0);
  // The advance includes 7.5 units of free space: a space 7.5 units wide takes 15 of 30, and the
  // carriage return needs a width of -7.5 to take no room.
  EXPECT_FLOAT_EQ(dotFontGetGlyph(' ')->advance, 0.5f);
  EXPECT_EQ(dotFontGetGlyph(0)->segmentCount, 6);
  EXPECT_FLOAT_EQ(dotFontGetGlyph(0)->advance, 1);
  EXPECT_EQ(dotFontGetGlyph('\r')->advance, 0);
}

TEST(dotFont, AccentsStandClearOfTheirLetters) {
  const struct {
    const char* name;
    uint8_t letter;
    uint8_t accented;
  } cases[] = {{"ring", 'A', 0xc5}, {"acute", 'e', 0xe9}, {"diaeresis", 'O', 0xd6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Segments letter = segmentsOf(dotFontGetGlyph(c.letter));
    const Segments accented = segmentsOf(dotFontGetGlyph(c.accented));
    ASSERT_GT(accented.size(), letter.size());
    // The letter is drawn before its accent, so the list starts with the same segments and the
    // rest is the accent. The accented glyph also takes the letter's width, which keeps the
    // coordinates equal.
    EXPECT_TRUE(std::equal(letter.begin(), letter.end(), accented.begin()));
    float top = 0;
    for (const auto& [x1, y1, x2, y2] : letter) top = std::max({top, y1, y2});
    for (size_t i = letter.size(); i < accented.size(); i++) {
      EXPECT_GT(std::min(accented[i][1], accented[i][3]), top + 0.02f);
    }
  }
}

TEST(dotFont, EverySymbolHasAGlyph) {
  const Segments missing = segmentsOf(dotFontGetExtra(0));
  std::set<int32_t> glyphs;
  int characters = 0;
  for (uint32_t code = 0; code < 0x20000; code++) {
    const int32_t symbol = dotTextGetSymbolCode(code);
    char text[5] = "-";
    dotTextGetSymbolText(code, text);
    if (symbol == 0) {
      ASSERT_STREQ(text, "-") << code;
      continue;
    }
    SCOPED_TRACE(text);
    EXPECT_EQ(std::stoul(text, nullptr, 16), code);
    const int32_t number = dotTextFindExtraGlyph(code);
    // A symbol code of -1 means that no byte of the symbol font stands for this symbol, so its
    // glyph is found by number.
    EXPECT_EQ(number != 0, symbol == -1);
    const dotGlyph* glyph =
        number ? dotFontGetExtra(number) : dotFontGetSymbol(static_cast<uint8_t>(symbol));
    EXPECT_NE(segmentsOf(glyph), missing);
    expectInCell(glyph);
    EXPECT_TRUE(number == 0 || glyphs.insert(number).second);
    characters += number == 0;
  }
  EXPECT_EQ(characters, 35);
  EXPECT_EQ(glyphs.size(), 72u);
  // If 72 different numbers have 72 as their greatest, there is no gap from 1 on. The next number
  // falls back to the crossed box.
  EXPECT_EQ(*glyphs.rbegin(), 72);
  EXPECT_EQ(segmentsOf(dotFontGetExtra(73)), missing);

  EXPECT_EQ(dotTextGetSymbolCode(0xb0), 0x24);
  EXPECT_EQ(dotTextGetSymbolCode(0x2122), -1);
  EXPECT_EQ(dotTextGetSymbolCode('A'), 0);
}

// These letters are used in tolerance frames and dimensions.
TEST(dotFont, SymbolsStandAtTheLettersThatTextsUse) {
  const auto widthAndHeight = [](char letter) {
    // The box starts inside out, so that the first segment sets all four sides.
    float box[4] = {1, 1, 0, 0};
    for (const auto& [x1, y1, x2, y2] : segmentsOf(dotFontGetSymbol(letter))) {
      box[0] = std::min({box[0], x1, x2});
      box[1] = std::min({box[1], y1, y2});
      box[2] = std::max({box[2], x1, x2});
      box[3] = std::max({box[3], y1, y2});
    }
    return std::pair(box[2] - box[0], box[3] - box[1]);
  };
  EXPECT_EQ(widthAndHeight('u').second, 0) << "straightness is a level line";
  EXPECT_EQ(dotFontGetSymbol('b')->segmentCount, 2) << "perpendicularity";
  EXPECT_EQ(dotFontGetSymbol('f')->segmentCount, 2) << "parallelism";
  EXPECT_EQ(dotFontGetSymbol('P')->segmentCount, 3) << "plus-minus";
  EXPECT_LT(widthAndHeight('D').first, 0.25f) << "degree";
  EXPECT_NEAR(widthAndHeight('e').first, widthAndHeight('e').second, 1e-4) << "roundness";
}
