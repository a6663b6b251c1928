// The codes in annotation texts that several converters write. mesh/dot/text/text_block.h explains
// all codes.
#pragma once

#include <string>
#include <string_view>

constexpr char kCodeStart[] = "%f%1Fp";  // in front of every text

constexpr char kCodeBoxOpen[] = "%[";
constexpr char kCodeBoxClose[] = "%]";

// Returns the code that opens a box around `text`, which may have codes of its own. A "<" or "(" at
// the beginning of the text would be taken for a part of the code, so another code without any
// effect comes between them.
inline std::string dtarnCodeBoxOpen(std::string_view text) {
  const bool isMistaken = text.starts_with('<') || text.starts_with('(');
  return isMistaken ? std::string(kCodeBoxOpen) + "%c" : kCodeBoxOpen;
}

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
