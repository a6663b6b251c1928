/*
 * Checks the parsing and layout of annotation texts and the lines that are drawn for them. Trees
 * from dotTextCreateBlock are examined directly. For drawings, StrokedText puts a text into a
 * small mesh, dotTextStroke or dotOctreeStrokeTexts adds the lines, and these are converted back
 * to layout units for comparison. Tables cover known sizes, positions and faults, while random
 * texts from fixed seeds cover deep nesting and malformed input.
 */
#include "mesh/dot/text/text_block.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/text/stroke_font.h"
#include "mesh/dot/text/text_stroke.h"
#include "mesh/dot/vertex.h"

namespace {

constexpr float kRounding = 1e-4f;

// Frees the tree even if a failed ASSERT leaves the test early.
struct FreeBlock {
  void operator()(dotTextNode* root) const { dotTextFreeBlock(root); }
};
using Block = std::unique_ptr<dotTextNode, FreeBlock>;

// A text in a mesh of its own, and the lines that are drawn for it.
class StrokedText {
 public:
  explicit StrokedText(const std::string& text, uint8_t kind = 0) {
    lod = dotLodCreate();
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree, set);
    dotLodSetAddLod(set, lod);
    group = dotLodGetGroup(lod, nullptr, kind);
    // A character is 2 wide along x and 3 high along z, and the anchor isn't at zero, so swapped
    // axes or a forgotten offset show up. inLayout() undoes exactly these numbers.
    const float origin[3] = {10, 20, 30}, axisX[3] = {2, 0, 0}, axisY[3] = {0, 0, 3};
    dotVertex* anchor = dotOctreeAddVertex(octree, 0, origin, nullptr, nullptr, nullptr);
    record = dotGroupAddText(octree, group, anchor, axisX, axisY, text.c_str());
  }
  // Deletes the mesh as a whole, hence the ban on copies: a second destructor would delete the
  // same octree again.
  ~StrokedText() { dotOctreeDelete(octree); }
  StrokedText(const StrokedText&) = delete;
  StrokedText& operator=(const StrokedText&) = delete;

  // Converts a line to the units of the layout, with y down from the anchor.
  static std::array<float, 4> inLayout(const dotLine* line) {
    const float* a = line->ends[0]->coord->pos;
    const float* b = line->ends[1]->coord->pos;
    // The point (14, 20, 27) becomes (2, 1), two characters to the right of the anchor and one
    // below it.
    return {(a[0] - 10) / 2, (30 - a[2]) / 3, (b[0] - 10) / 2, (30 - b[2]) / 3};
  }

  // The smallest x and y, then the greatest x and y.
  std::array<float, 4> box() const {
    // Without any lines the box stays inverted, with its minimum above its maximum.
    std::array<float, 4> box = {1e9f, 1e9f, -1e9f, -1e9f};
    for (const dotLine* line = group->lines; line; line = line->next) {
      const auto [x1, y1, x2, y2] = inLayout(line);
      box = {std::min({box[0], x1, x2}), std::min({box[1], y1, y2}), std::max({box[2], x1, x2}),
             std::max({box[3], y1, y2})};
    }
    return box;
  }

  dotOctree* octree = dotOctreeCreate();
  dotLod* lod;
  dotGroup* group;
  dotText* record;
};

// Checks the layout: the children of a node must lie inside it, side by side or in lines.
void expectConsistent(const dotTextNode* node) {
  for (const dotTextNode* child = node->firstChild; child; child = child->next) {
    EXPECT_EQ(child->parent, node);
    EXPECT_GE(child->x, -kRounding);
    EXPECT_GE(child->y, -kRounding);
    EXPECT_LE(child->x + child->width, node->width + kRounding);
    EXPECT_LE(child->y + child->height, node->height + kRounding);
    for (const dotTextNode* other = child->next; other; other = other->next) {
      // The earlier child must end before the later one begins, in x or in y. The order of the
      // list matters: a later child to the left of an earlier one passes only if it is below.
      const bool apart = child->x + child->width <= other->x + kRounding ||
                         child->y + child->height <= other->y + kRounding;
      EXPECT_TRUE(apart) << "children overlap";
    }
    // Base lines lie at 0.8 of the height. Beside a letter of size 1 at y = 0, one of size 0.5
    // must be at y = 0.4, as 0.4 + 0.8 * 0.5 = 0.8. Bars between compartments are exempt.
    if (child->glyph && child->next && child->next->glyph &&
        !((child->flags | child->next->flags) & DOT_TEXT_SEPARATOR)) {
      EXPECT_NEAR(child->y + 0.8f * child->height, child->next->y + 0.8f * child->next->height,
                  kRounding)
          << "base lines differ";
    }
    expectConsistent(child);
  }
}

// Well-formed texts of characters, symbols, scripts, frames and lines.
std::string randomText(std::mt19937* random, int depth) {
  static const char* const pieces[] = {"A", "bg", "%1Sj", "12.5", "%%", " ", "%2C.5x%c", "%1C2Y%c"};
  const auto pick = [&](int count) { return static_cast<int>((*random)() % count); };
  // The text is never empty, which makes inner.back() below valid.
  std::string text = "a";
  // Adds one to six pieces.
  for (int i = pick(6); i >= 0; i--) {
    // At depth 0 a single letter ends the recursion. Cases that use `inner` more than once repeat
    // the same text.
    const std::string inner = depth ? randomText(random, depth - 1) : "z";
    switch (pick(9)) {
      case 0:
        text += "%[" + inner + "%|" + inner + "%]";
        break;
      case 1:
        text += "%(" + inner + "%)";
        break;
      case 2:
        text += "%<|" + inner + "%>";
        break;
      case 3:
        text += "%{" + inner + "%_" + inner + "%n" + inner + "%}";
        break;
      case 4:
        // The last character of `inner` merely selects one of two letters, so no half of a code
        // can get into the subscript.
        text += "%+2%-" + std::string(1, inner.back() == '%' ? 'i' : 'k') + "%#";
        break;
      default:
        text += pieces[pick(std::size(pieces))];
    }
  }
  return text;
}

}  // namespace

TEST(dotTextBlock, SizesOfTexts) {
  // Widths add up by cells: in "%[A%|B%]" each end of the frame takes a half, and A, the bar and B
  // take one each, 4 in all. Some literals are split because a hexadecimal escape would swallow a
  // digit or a "B" that follows it.
  const struct {
    const char* text;
    float width;  // in the fixed font
    float height;
  } cases[] = {
      {"", 0, 0},
      {"AB", 2, 1},
      {"100%%", 4, 1},
      {"A\xc2\xa0"
       "B",
       2, 1},                          // the no-break space takes no room
      {"\xc3\x84\xe2\x82\xac", 2, 1},  // two characters, though five bytes
      {"A%+2%#B", 2.5, 1},
      {"x%+2%-3%#", 1.5, 1},
      {"x%+%1C2upper%-low%c%#y", 7, 2},  // a tolerance at full size
      {"A\nBCD", 3, 2},
      {"A%nBCD%n", 3, 3},
      {"%n", 0, 2},
      {"%[A%]", 2, 1},
      {"%<A%>", 3, 1},
      {"%(A%)", 2.6f, 1},
      {"%{A%}", 1, 1},
      {"%[%]", 1, 1},
      {"%[A%|B%]", 4, 1},
      {"%2C.5AB%cC", 2, 1},
      {"%1C0A%3C1e9B", 2, 1},  // absurd sizes are ignored
      {"%1Sj", 1.5, 1},        // symbols stand in square cells
      {"%1S\x02"
       "2192A",
       2.5, 1},
      {"%f%LS{0.32}%1jcA", 1, 1},
      {"%${Some Font::Some Font}A%BB%b", 2, 1},
      {"A%", 1, 1},
      {"A%12", 1, 1},
      {"%3ZabcA", 1, 1},
      {"%99999999999999999999ZabcA", 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    float size[2];
    // Characters of 2 x 3 give a symbol half a character of extra width, hence the 1.5 for "%1Sj".
    ASSERT_EQ(dotTextGetCharSize(c.text, 2, 3, size), 0);
    EXPECT_NEAR(size[0], 2 * c.width, kRounding);
    EXPECT_NEAR(size[1], 3 * c.height, kRounding);
  }
  // A null text must leave the caller's values as they are.
  float size[2] = {7, 7};
  EXPECT_EQ(dotTextGetCharSize(nullptr, 2, 3, size), -1);
  EXPECT_EQ(size[0], 7);
}

TEST(dotTextBlock, ProportionalTextIsAsWideAsItsLetters) {
  // At size 1 a proportional letter is as wide as its advance, and the layout adds no gaps, so the
  // plain sum is the expected width.
  const std::string text = "Gap 12.5";
  float expected = 0;
  for (const char letter : text) expected += dotFontGetGlyph(letter)->advance;
  float size[2];
  ASSERT_EQ(dotTextGetCharSize(("%1Fp" + text).c_str(), 1, 1, size), 0);
  EXPECT_NEAR(size[0], expected, kRounding);
}

TEST(dotTextBlock, ScriptsStandAtHalfHeight) {
  const Block block(dotTextCreateBlock("A%+2%-3%#B", 0));
  // The root's children are A, 2, 3 and B in this order: the stacked subscript is a sibling of the
  // superscript, not its child.
  const dotTextNode* letter = block->firstChild;
  const dotTextNode* above = letter->next;
  const dotTextNode* below = above->next;
  EXPECT_FLOAT_EQ(above->y + above->height, 0.5f);
  EXPECT_FLOAT_EQ(below->y, 0.5f);
  EXPECT_FLOAT_EQ(below->x, above->x);
  EXPECT_FLOAT_EQ(below->next->height, 1);
  // B starts at 1 + 0.5, because the stacked scripts together take the width of one.
  EXPECT_FLOAT_EQ(below->next->x, 1.5f);
}

TEST(dotTextBlock, LinesFollowTheJustification) {
  // The lines are 4 and 1 wide, so the second starts at (4 - 1) / 2 = 1.5 if centred and at 3 if
  // aligned right. In the last text the later code wins.
  const struct {
    const char* text;
    float x;  // of the second line
  } cases[] = {{"ABCD%nE", 0}, {"%1jcABCD%nE", 1.5}, {"%1jrABCD%nE", 3}, {"%1jr%1jlABCD%nE", 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const Block block(dotTextCreateBlock(c.text, 0));
    // The line break has wrapped "ABCD" in a line too, so the root's last child is the second
    // line.
    EXPECT_FLOAT_EQ(block->lastChild->x, c.x);
    EXPECT_FLOAT_EQ(block->lastChild->y, 1);
  }
}

TEST(dotTextBlock, NestedTextsKeepTheirParts) {
  // The standard fixes the sequence of this generator, so a text that fails turns up again in the
  // next run.
  std::mt19937 random(1);
  for (int i = 0; i < 150; i++) {
    const std::string text = (i % 2 ? "%1Fp" : "") + randomText(&random, 3);
    SCOPED_TRACE(text);
    const int32_t errors = dpgErrorGetCount();
    // The widening of 0.5 fits the 2 x 3 characters of StrokedText. With another value the drawn
    // box couldn't be compared with this block.
    const Block block(dotTextCreateBlock(text.c_str(), 0.5f));
    // The generated texts are well formed, so the parser has nothing to report.
    EXPECT_EQ(dpgErrorGetCount(), errors);
    expectConsistent(block.get());

    // The lines fill the box that is reserved for them and don't exceed it.
    StrokedText stroked(text);
    dotTextStroke(stroked.octree, stroked.group, stroked.record);
    const auto [left, top, right, bottom] = stroked.box();
    EXPECT_GE(left, -0.01f);
    EXPECT_GE(top, -0.01f);
    EXPECT_LE(right, block->width + 0.01f);
    EXPECT_LE(bottom, block->height + 0.01f);
    // Stops at the first bad text, whose output would otherwise be buried.
    if (HasFailure()) break;
  }
}

TEST(dotTextBlock, FaultsOfATextAreReportedAndPassedOver) {
  const struct {
    const char* text;
    int32_t code;
    const char* message;
  } cases[] = {
      {"A%]B", 7001, "Found end box without a matching start box [A%]B]\n"},
      {"A%#B", 7003, "Termination of subscript when not in this mode [A%#B]\n"},
      {"%(AB", 7004, "Block termination missing [%(AB]\n"},
  };
  for (const auto& c : cases) {
    // Without this, a case that reports nothing would be judged by an earlier error.
    dpgErrorClearLast();
    const Block block(dotTextCreateBlock(c.text, 0));
    EXPECT_EQ(dpgErrorGetLastCode(), c.code);
    EXPECT_STREQ(dpgErrorGetLastText(), c.message);
  }
}

TEST(dotTextBlock, SurvivesAnyText) {
  // Most of these texts contain faults. The level is set to 1 again at the end, for the tests that
  // follow.
  dpgMessage.errorLevel = 0;
  std::mt19937 random(2);
  // The repeated percent sign makes codes frequent. The two bytes of the umlaut are picked
  // separately, so invalid UTF-8 occurs too.
  const std::string characters =
      "%%%%%%1239aS\x02"
      "24+-#<{([>})]CcFpIiUujlrn_|L$\n\xc3\xa4 .";
  for (int i = 0; i < 1000; i++) {
    std::string text(random() % 120, ' ');
    for (char& character : text) character = characters[random() % characters.size()];
    StrokedText stroked(text);
    EXPECT_EQ(dotOctreeStrokeTexts(stroked.octree), 0);
    const Block block(dotTextCreateBlock(text.c_str(), 0.5f));
    ASSERT_TRUE(std::isfinite(block->width) && std::isfinite(block->height)) << text;
  }
  std::string deep;
  // Builds 200,000 open frames, each inside the one before. Code that calls itself once per level
  // could exhaust the stack, while building the tree or when `block` is freed at the end.
  for (int i = 0; i < 200000; i++) deep += "%[";
  const Block block(dotTextCreateBlock(deep.c_str(), 0));
  dpgMessage.errorLevel = 1;
}

TEST(dotTextBlock, LettersAndTheirAccentsMayBeTwoCharacters) {
  const Block composed(dotTextCreateBlock("caf\u00E9", 0));
  const Block decomposed(dotTextCreateBlock("cafe\u0301", 0));
  EXPECT_EQ(decomposed->width, composed->width);
  // Compares addresses: both spellings must lead to the same glyph of the font.
  EXPECT_EQ(decomposed->lastChild->glyph, composed->lastChild->glyph);
  EXPECT_EQ(dotTextFindUndrawable("cafe\u0301?"), "");
  // The slashed O is in Latin-1, and a real question mark counts as drawable. The result ends at
  // the first space, so the last letter isn't repeated in it.
  EXPECT_EQ(dotTextFindUndrawable("%f%1Fp\u00D8?\u6B6F\u8ECA 40 \u8ECA"), "\u6B6F\u8ECA");
}

TEST(dotTextStroke, LettersKeepTheirShapeInAProportionalFont) {
  // A "t" has a bar of the same length in both fonts.
  const auto barOf = [](const char* text) {
    StrokedText stroked(text);
    dotTextStroke(stroked.octree, stroked.group, stroked.record);
    float longest = 0;
    for (const dotLine* line = stroked.group->lines; line; line = line->next) {
      const auto [x1, y1, x2, y2] = StrokedText::inLayout(line);
      // The bar is the line with the greatest horizontal extent.
      longest = std::max(longest, std::fabs(x2 - x1));
    }
    return longest;
  };
  // If the strokes were stretched to the proportional width, the length of the bar would change by
  // the factor of the advance.
  EXPECT_NEAR(barOf("%1Fpt"), barOf("t"), kRounding);
}

TEST(dotTextStroke, FramesAndBarsAreDrawnAsLaidOut) {
  // Accepts a line in either direction, since the order of its ends makes no difference to the
  // drawing.
  const auto has = [](const StrokedText& text, std::array<float, 4> wanted) {
    for (const dotLine* line = text.group->lines; line; line = line->next) {
      const std::array<float, 4> at = StrokedText::inLayout(line);
      const std::array<float, 4> back = {at[2], at[3], at[0], at[1]};
      const auto near = [](float a, float b) { return std::fabs(a - b) < 1e-3f; };
      for (const auto& way : {at, back}) {
        if (std::equal(way.begin(), way.end(), wanted.begin(), near)) return true;
      }
    }
    return false;
  };
  // The first bar's cell runs from 1.5 (half for the frame's end, one for A) to 2.5, so the bar
  // stands at 2. The inner frame with the rule spans 2.5 to 3.5, yet its rule must reach the bars
  // at 2 and 4. The underline is at 1 - 0.1 = 0.9.
  const struct {
    const char* name;
    const char* text;
    std::array<float, 4> line;
  } cases[] = {
      {"top of a frame", "%[A%|B%]", {0, 0, 4, 0}},
      {"its end", "%[A%|B%]", {4, 0, 4, 1}},
      {"bar in the middle of its cell", "%[A%|B%]", {2, 0, 2, 1}},
      {"tip", "%<A%>", {0.5, 0, 0, 0.5}},
      {"other tip", "%<A%>", {3, 0.5, 2.5, 1}},
      {"bar of a pointed end", "%<|A%>", {0.5, 0, 0.5, 1}},
      {"rule of a fraction", "%{%1jc11%_4%}", {0, 1, 2, 1}},
      {"rule that meets the bars", "%[A%|%{b%_c%}%|D%]", {2, 1, 4, 1}},
      {"underline", "%UA", {0, 0.9f, 1, 0.9f}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    StrokedText stroked(c.text);
    dotTextStroke(stroked.octree, stroked.group, stroked.record);
    EXPECT_TRUE(has(stroked, c.line));
  }
}

TEST(dotTextStroke, ArrowTouchesTheFrameBehindIt) {
  // An octal escape ends after three digits, so "2190", the code of the leftwards arrow, remains
  // text.
  const std::string sign = "%1S\0022190";
  const struct {
    const char* name;
    std::string text;
  } cases[] = {
      {"fixed font", sign + "%[<A%]"},
      {"proportional font", "%1Fp" + sign + "%[<A%]"},
      {"a narrow symbol in the frame", "%1Fp" + sign + "%[<%1Sf%]"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // In the third text a second symbol follows inside the frame, which must still use the width
    // of the arrow before it.
    const Block block(dotTextCreateBlock(c.text.c_str(), 0.5f));
    const dotTextNode* arrow = block->firstChild;
    const dotGlyph* glyph = arrow->glyph;
    // The tail is the rightmost point of the arrow's strokes, as a fraction of its width. The
    // frame must start there, not at the right edge of the arrow's cell.
    float tail = 0;
    for (int32_t i = 0; i < glyph->segmentCount; i++) {
      tail = std::max({tail, glyph->segments[i][0], glyph->segments[i][2]});
    }
    EXPECT_NEAR(arrow->x + tail * arrow->width, arrow->next->x, 1e-3f);
  }
}

TEST(dotTextStroke, ReplacesTheTextsOfAMeshByPlainLines) {
  StrokedText stroked("I", DOT_VERTEX_NORMAL);
  EXPECT_EQ(dotOctreeStrokeTexts(stroked.octree), 0);
  EXPECT_FALSE(stroked.group->texts);
  EXPECT_FALSE(stroked.group->lines) << "lines have no normals";
  // The lines are expected in the group of kind 0 of the same lod, and an "I" consists of just
  // one.
  const dotGroup* plain = dotLodGetGroup(stroked.lod, nullptr, 0);
  ASSERT_TRUE(plain->lines);
  EXPECT_FALSE(plain->lines->next);
}

TEST(dotTextStroke, TextsOfTolerancesAreHigher) {
  StrokedText plain("I"), stretched("I");
  // With this style the text is 1.3 times as high. Both boxes are measured down from the anchor,
  // so their lowest points show the factor directly.
  stretched.record->style = 5;
  for (StrokedText* text : {&plain, &stretched}) {
    dotTextStroke(text->octree, text->group, text->record);
  }
  EXPECT_NEAR(stretched.box()[3], 1.3f * plain.box()[3], kRounding);
}
