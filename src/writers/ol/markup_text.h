// Inside the library: texts of floating annotations for old viewers.
//
// Texts have codes: "%", the length of an argument, a letter, the argument. "10%1SD" is 10 degrees,
// "x%+2%#" x to the power of 2.
#pragma once

#include <string>

namespace ol {

// With the signs for degrees and for plus-minus in place of their codes: version 7.
std::string textWithSigns(const std::string& text);

// In the codes of version 6: "\\S2^;" is a superscript, "%%v" a separator, "%%SA" a symbol, and
// "%%Z" keeps what stands around it from being read as a code. Unbalanced codes are reported.
std::string textInOldCodes(const std::string& text);

}  // namespace ol
