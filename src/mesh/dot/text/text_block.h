// Annotation texts: parses them into nested boxes and computes their layout. text_stroke.h draws
// them.
//
// Texts are UTF-8 with codes. A code is "%", digits that give the length of the argument (none for
// no argument), a letter, and the argument.
//
//   %%                     percent sign
//   %n or a line feed, %_  new line, new line below a horizontal rule
//   %+ %- %#               superscript, subscript, end of either
//   %[ %]  %( %)  %< %>    frames with square, round, pointed ends
//   %{ %}                  invisible frame
//   %|                     bar between the compartments of a frame
//   %2C.5 %c               size factor, end of it
//   %1Fp %1Ff              proportional, fixed font
//   %1jl %1jc %1jr         align lines left, centred, right
//   %I %i  %U %u           italic on and off, underlined on and off
//   %1Sm                   character of the symbol font
//   %1S, byte 2, "2192"    symbol with this code
//
// In a layout x runs to the right and y down. Lengths are relative to the width and height of a
// character.
#pragma once

#include <cstdint>
#include <string>

struct dotGlyph;

enum dotTextFlag : uint32_t {
  DOT_TEXT_PROPORTIONAL = 0x1,
  DOT_TEXT_SUPERSCRIPT = 0x2,
  DOT_TEXT_SUBSCRIPT = 0x4,
  DOT_TEXT_SEPARATOR = 0x10,
  DOT_TEXT_LINE = 0x20,
  DOT_TEXT_UNDERLINE = 0x40,  // for a line: it has a rule above it
  DOT_TEXT_ITALIC = 0x80,
  DOT_TEXT_START_POINTED = 0x100,
  DOT_TEXT_START_INVISIBLE = 0x200,
  DOT_TEXT_START_ROUND = 0x400,
  DOT_TEXT_START_SQUARE = 0x800,
  DOT_TEXT_END_POINTED = 0x1000,
  DOT_TEXT_END_INVISIBLE = 0x2000,
  DOT_TEXT_END_ROUND = 0x4000,
  DOT_TEXT_END_SQUARE = 0x8000,
  DOT_TEXT_SYMBOL = 0x20000,
  DOT_TEXT_START_BAR = 0x100000,  // pointed end with a vertical bar
  DOT_TEXT_END_BAR = 0x200000,
  DOT_TEXT_START_ARROW = 0x400000,   // frame that touches the arrow before it
  DOT_TEXT_START_CIRCLE = 0x800000,  // a frame after a circle
  DOT_TEXT_BOX = 0xf00,  // mask: any of the DOT_TEXT_START_... flags for the shape of a frame
};

// Where a node is placed in relation to the previous nodes of the same parent. Usually it starts at
// their right edge, and the placement decides its height.
enum dotTextPlacement : uint8_t {
  DOT_PLACE_TOP = 0,
  DOT_PLACE_MIDDLE = 1,
  DOT_PLACE_BOTTOM = 2,
  DOT_PLACE_LINE_RIGHT = 3,  // below the previous nodes, aligned with their right edge
  DOT_PLACE_LINE_CENTRE = 4,
  DOT_PLACE_LINE_LEFT = 5,
  DOT_PLACE_SUPERSCRIPT = 6,
  DOT_PLACE_SUBSCRIPT = 7,
  DOT_PLACE_STACKED = 8,   // directly below the previous node
  DOT_PLACE_BASELINE = 9,  // on the baseline of the previous node
};

// A node of the layout: a character, or a box that contains other nodes.
struct dotTextNode {
  dotTextNode* next;
  dotTextNode* previous;
  dotTextNode* firstChild;
  dotTextNode* lastChild;
  dotTextNode* parent;
  const dotGlyph* glyph;  // null unless the node is a character
  float x;                // top left corner relative to the parent
  float y;
  float width;
  float height;           // before the layout of a frame: the size of its characters
  float spare;            // unused; 1 in the root
  float italicAngle;      // degrees
  float underlineOffset;  // height above the bottom, relative to the height of the character
  uint32_t flags;         // DOT_TEXT_...
  uint8_t placement;      // DOT_PLACE_...
  float arrowWidth;       // width of the arrow before the frame, with DOT_TEXT_START_ARROW
};

// Returns the first letters of a text that the font lacks, up to the next one that it has, or an
// empty text. A '?' is drawn for each of them.
std::string dotTextFindUndrawable(const char* text);

// Parses and lays out a text. Symbols are wider than letters, so that their cells are square:
// `symbolWidening` is the difference, relative to the width of a letter (dotTextSymbolWidening).
// Errors in the text are reported, but the function always returns a tree.
dotTextNode* dotTextCreateBlock(const char* text, float symbolWidening);
// Computes the size of a node and the positions of its children, which must be laid out already.
void dotTextLayoutBlock(dotTextNode* node);
void dotTextFreeBlock(dotTextNode* root);

// Computes the size of a text whose characters have the size `width` x `height`. Returns 0, or -1
// if `text` is null.
int dotTextGetCharSize(const char* text, float width, float height, float size[2]);
