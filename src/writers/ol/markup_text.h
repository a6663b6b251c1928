// Inside the library: converts the texts of floating annotations for old viewers.
//
// Texts contain codes: "%", the length of an argument, a letter, and the argument. "10%1SD" is 10
// degrees, "x%+2%#" is x to the power of 2.
#pragma once

#include <string>

namespace ol {

// Replaces the codes "%1SD" and "%1SP" in the text of an annotation by the degree sign and the
// plus-minus sign. Shape files of version 7 contain the signs themselves.
std::string textWithSigns(const std::string& text);

// Converts all codes in the text of an annotation to those of shape files of version 6. There
// "\\S2^;" is a superscript, "%%v" a separator and "%%SA" a symbol; "%%Z" keeps the characters
// around it from being read as a code. Unbalanced codes are reported.
std::string textInOldCodes(const std::string& text);

}  // namespace ol
