// Inside the library: the stroke font, letters and drawing symbols made of straight lines.
//
// A glyph is defined in a unit cell with y up: capital letters reach from y = 0.2 to 0.8. Letters
// are designed for cells that are about two thirds as wide as high, symbols for square cells. The
// drawings, one line of text for each glyph, are in stroke_glyphs.cpp.
#pragma once

#include <cstdint>

struct dotGlyph {
  int32_t segmentCount;
  const float (*segments)[4];  // x1, y1, x2, y2
  float left;                  // left edge of the glyph in a proportional font
  float advance;               // width of the glyph in a proportional font
};

// Returns the glyph of a character of ISO 8859-1. Null for the no-break space, which isn't drawn
// and takes no room; a crossed box for control characters.
const dotGlyph* dotFontGetGlyph(uint8_t byte);

// Returns the glyph of the symbol font for a character.
const dotGlyph* dotFontGetSymbol(uint8_t byte);

// Returns the glyph for a number from dotTextFindExtraGlyph; a crossed box for 0 or an unknown
// number.
const dotGlyph* dotFontGetExtra(int32_t number);

// Returns the bar between the compartments of a frame.
const dotGlyph* dotFontGetSeparator();
