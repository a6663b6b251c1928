// The codes in annotation texts that several converters write. mesh/dot/text/text_block.h explains
// all codes.
#pragma once

constexpr char kCodeStart[] = "%f%1Fp";  // in front of every text

constexpr char kCodeBoxOpen[] = "%[";
constexpr char kCodeBoxClose[] = "%]";
constexpr char kCodeBar[] = "%|";
constexpr char kCodeRowsOpen[] = "%{";  // around boxes that are one above the other
constexpr char kCodeRowsClose[] = "%}";
constexpr char kCodeNewLine[] = "%n";
constexpr char kCodePercent[] = "%%";

// Codes that put one text above another, such as two tolerances. They are written in this order:
// kCodeUpper, the upper text, kCodeLower, the lower text, kCodeScriptEnd.
constexpr char kCodeUpper[] = "%+%1C2";
constexpr char kCodeLower[] = "%-";
constexpr char kCodeScriptEnd[] = "%c%#";

constexpr char kCodeSymbol[] = "%1S";  // followed by a character of the symbol font
constexpr char kCodePlusMinus[] = "%1SP";
constexpr char kCodeDegree[] = "%1SD";
