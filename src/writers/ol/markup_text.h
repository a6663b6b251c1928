// Inside the library: converts the texts of floating annotations for old viewers.
//
// Texts contain codes: "%", the length of an argument, a letter, and the argument. "10%1SD" is 10
// degrees, "x%+2%#" is x to the power of 2.
#pragma once

#include <string>

namespace ol {

// For version 7: replaces the codes for degrees and for plus-minus by these characters.
std::string textWithSigns(const std::string& text);

// For version 6: converts all codes. In the result "\\S2^;" is a superscript, "%%v" a separator and
// "%%SA" a symbol; "%%Z" keeps the characters around it from being read as a code. Unbalanced codes
// are reported.
std::string textInOldCodes(const std::string& text);

}  // namespace ol
