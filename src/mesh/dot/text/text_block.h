// Annotation texts, laid out as nested boxes and measured. Their strokes: text_stroke.h.
//
// Texts are UTF-8 with codes: "%", digits that say how many characters of argument follow, a
// letter, the argument.
//
//   %%                     percent sign
//   %n or a line feed, %_  new line, new line under a rule
//   %+ %- %#               superscript, subscript, back
//   %[ %]  %( %)  %< %>    frames: square, round, pointed
//   %{ %}                  invisible frame
//   %|                     bar between the compartments of a frame
//   %2C.5 %c               size factor, back
//   %1Fp %1Ff              proportional, fixed font
//   %1jl %1jc %1jr         lines to the left, to the centre, to the right
//   %I %i  %U %u           italic, underlined
//   %1Sm                   character of the symbol font
//   %1S, byte 2, "2192"    symbol by its code
//
// In a layout x runs to the right and y down; the units are a character's width and height.
#pragma once

#include <cstdint>

struct dotGlyph;

enum dotTextFlag : uint32_t {
  DOT_TEXT_PROPORTIONAL = 0x1,
  DOT_TEXT_SUPERSCRIPT = 0x2,
  DOT_TEXT_SUBSCRIPT = 0x4,
  DOT_TEXT_SEPARATOR = 0x10,
  DOT_TEXT_LINE = 0x20,
  DOT_TEXT_UNDERLINE = 0x40,  // of a line: the rule above it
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
  DOT_TEXT_START_BAR = 0x100000,  // a pointed end with a vertical line
  DOT_TEXT_END_BAR = 0x200000,
  DOT_TEXT_START_ARROW = 0x400000,   // a frame that touches the arrow before it
  DOT_TEXT_START_CIRCLE = 0x800000,  // a frame after a circle
  DOT_TEXT_BOX = 0xf00,              // any start
};

// Where a node stands in relation to the siblings before it: their right edge, then ...
enum dotTextPlacement : uint8_t {
  DOT_PLACE_TOP = 0,
  DOT_PLACE_MIDDLE = 1,
  DOT_PLACE_BOTTOM = 2,
  DOT_PLACE_LINE_RIGHT = 3,  // or below them
  DOT_PLACE_LINE_CENTRE = 4,
  DOT_PLACE_LINE_LEFT = 5,
  DOT_PLACE_SUPERSCRIPT = 6,
  DOT_PLACE_SUBSCRIPT = 7,
  DOT_PLACE_STACKED = 8,   // right below the previous one
  DOT_PLACE_BASELINE = 9,  // on the previous one's baseline
};

// A character or a node that holds others.
struct dotTextNode {
  dotTextNode* next;
  dotTextNode* previous;
  dotTextNode* firstChild;
  dotTextNode* lastChild;
  dotTextNode* parent;
  const dotGlyph* glyph;  // of a character
  float x;                // top left corner, from the parent's
  float y;
  float width;
  float height;           // of a box before its layout: the size of its characters
  float spare;            // 1 in the root
  float italicAngle;      // degrees
  float underlineOffset;  // part of the height, from the bottom
  uint32_t flags;         // DOT_TEXT_...
  uint8_t placement;      // DOT_PLACE_...
  float arrowWidth;       // with DOT_TEXT_START_ARROW: of the arrow before the frame
};

// `symbolWidening`: by how much symbols are wider than letters, so that they stand in square cells.
// Faults of the text are reported; there is always a tree.
dotTextNode* dotTextCreateBlock(const char* text, float symbolWidening);
void dotTextLayoutBlock(dotTextNode* node);  // its children must be laid out
void dotTextFreeBlock(dotTextNode* root);

// The size of a text in characters of `width` x `height`. 0, or -1 without a text.
int dotTextGetCharSize(const char* text, float width, float height, float size[2]);
