// Inside the library: the stroke font, letters and drawing symbols made of straight lines.
//
// A glyph lives in a unit cell with y up: capitals stand on 0.2 and reach 0.8. Letters are drawn
// for cells that are about two thirds as wide as high, symbols for square ones. The drawings, one
// line of text for each glyph, are in stroke_glyphs.cpp.
#pragma once

#include <cstdint>

struct dotGlyph {
  int32_t segmentCount;
  const float (*segments)[4];  // x1, y1, x2, y2
  float left;                  // in a proportional font the glyph takes the cell from here
  float advance;               // and as much of its width
};

// By the byte of ISO 8859-1. Null for the no-break space, which isn't drawn at all; a box with a
// cross for control characters.
const dotGlyph* dotFontGetGlyph(uint8_t byte);

// By the character that follows a symbol escape.
const dotGlyph* dotFontGetSymbol(uint8_t byte);

// By the number that dotTextFindExtraGlyph gives; 0 is the box with a cross.
const dotGlyph* dotFontGetExtra(int32_t number);

// The bar between the compartments of a frame.
const dotGlyph* dotFontGetSeparator();
