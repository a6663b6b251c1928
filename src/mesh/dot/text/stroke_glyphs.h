// Inside the library: the drawings of the stroke font, as text.
#pragma once

// Each line draws one glyph: its name, its width unless the strokes determine it, and strokes as
// lists of points "x,y". A ";" ends a stroke. The unit is a thirtieth of the cell.
//
//   0,0 9,18       straight line to 9,18
//   ~9,18  ^9,18   quarter of an ellipse to 9,18 that starts horizontally, or vertically
//   9,18>  9,18#   ends the stroke with an arrow head; fills the closed stroke
//   (6)@0,3        circle of radius 6 around 0,3 (around 0,0 without "@...")
//   "AB".5@0,3     letters at half size, centred at 0,3
//   ring  ring@0,3 the strokes of the glyph "ring" from an earlier line, moved by 0,3
//
// In letters, 0,0 is the left end of the base line; capital letters are 18 high, small ones 12. In
// a composed letter such as "É E acute", the accent is placed above the letter or hangs below it.
extern const char* const dotLetterDrawings;

// In symbols, 0,0 is the centre of the cell, at half the height of capital letters. A symbol's name
// is its character in the host's symbol font or, if it has none, its code in hexadecimal digits.
//
// Codes from E001 are private, for signs that Unicode lacks: surface texture (E001 to E004),
// continuous feature, spotface, dimension origin, arc length, spherical diameter, datum targets
// (E00A to E00C), datum feature, projection (first angle, third angle), size modifiers (E010 to
// E01D), welds (E01E to E027).
extern const char* const dotSymbolDrawings;
