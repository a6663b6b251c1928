// Codes of annotation texts that several converters write. mesh/dot/text/text_block.h tells what
// all of them do.
#pragma once

constexpr char kCodeStart[] = "%f%1Fp";  // in front of every text

constexpr char kCodeBoxOpen[] = "%[";
constexpr char kCodeBoxClose[] = "%]";
constexpr char kCodeBar[] = "%|";
constexpr char kCodeRowsOpen[] = "%{";  // of boxes that stand one above the other
constexpr char kCodeRowsClose[] = "%}";
constexpr char kCodeNewLine[] = "%n";
constexpr char kCodePercent[] = "%%";

// One text above another at the full size of characters: upper, lower, end.
constexpr char kCodeUpper[] = "%+%1C2";
constexpr char kCodeLower[] = "%-";
constexpr char kCodeScriptEnd[] = "%c%#";

constexpr char kCodeSymbol[] = "%1S";  // followed by a character of the symbol font
constexpr char kCodePlusMinus[] = "%1SP";
constexpr char kCodeDegree[] = "%1SD";
