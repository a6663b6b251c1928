// Converts drawing symbols in the host's texts to codes of annotation texts (text_codes.h).
//
// The host writes symbols in two ways: as characters of its symbol font, between a character 1 and
// a character 2, and as Unicode characters. Texts are UTF-8.
#pragma once

#include <string>
#include <string_view>

// In the texts of the output, a code stands for each drawing symbol, such as a diameter sign.
// Appends this code for a character of the host's symbol font to `output`. An unknown character is
// reported and written as it is.
void dtarnSymbolWrite(char symbol, std::string* output);

// In the texts of the output, a code stands for each drawing symbol, such as a diameter sign.
// Converts a text of the host to this form. The symbols in it can be characters of the host's
// symbol font or Unicode characters. A line feed becomes "%n".
std::string dtarnTextConvertSymbolCodes(std::string_view text);
std::string dtarnWstringConvertSymbols(const char16_t* text);  // the same for UTF-16

// Converts a text of the host to a text of the output. Only characters of the host's symbol font
// are replaced by codes. Unicode symbols, such as a diameter sign, are copied like ordinary
// characters.
std::string dtarnNoteTextConvertSymbols(std::string_view text);

// ---- Functions that convert one character and remove it from `text`

// Removes the first character from `text` and takes it for one of the host's symbol font. Appends
// the code that stands for this symbol in the output to `output`.
void dtarnTextCharConvert(std::string_view* text, std::string* output);

// If the first character of `text` is a Unicode symbol, removes it from `text` and appends its code
// to `output`. Returns false and changes nothing if it is another character.
bool dtarnTextSymbolCharConvert(std::string_view* text, std::string* output);

// Converts UTF-16 text from the host to valid UTF-8. An incomplete surrogate pair becomes U+FFFD.
std::string dtarnTextNarrow(const char16_t* text);
