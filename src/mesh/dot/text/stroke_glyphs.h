// Inside the library: the drawings of the stroke font, as text.
#pragma once

// A line for each glyph: its name, the width of the drawing when it isn't that of the strokes, and
// strokes of points "x,y". A ";" ends a stroke. Units are a thirtieth of the cell.
//
//   0,0 9,18       straight on to 9,18
//   ~9,18  ^9,18   a quarter of an ellipse that leaves level, or upright
//   9,18>  9,18#   ends with an arrow head; fills the closed stroke
//   (6)@0,3        a circle of radius 6 about 0,3 (about 0,0 without a place)
//   "AB".5@0,3     letters at half size, their middle at 0,3
//   ring  ring@0,3 the strokes of a line further up, moved by 0,3
//
// In letters 0,0 is the left end of the base line; capitals are 18 high, small letters 12. The
// second part of a composed letter, "É E acute", stands above the first, or hangs below it.
extern const char* const dotLetterDrawings;

// In symbols 0,0 is the middle of the cell, at half the height of capitals. Their names are the
// characters of the symbol font, or the codes of the symbols that are written by their code.
//
// From E001 the codes are our own, for signs that Unicode lacks: surface texture (E001 to E004),
// continuous feature, spotface, dimension origin, arc length, spherical diameter, datum targets
// (E00A to E00C), datum feature, projection (first angle, third angle), size modifiers (E010 to
// E01D), welds (E01E to E027).
extern const char* const dotSymbolDrawings;
