// Converts drawing symbols in the host's texts to codes of annotation texts (text_codes.h).
//
// The host writes symbols in two ways: as characters of its symbol font, between a character 1 and
// a character 2, and as Unicode characters. Texts are UTF-8.
#pragma once

#include <string>
#include <string_view>

// Writes the code for a character of the host's symbol font. If the font doesn't have the
// character, that is reported, and the character is written as it is.
void dtarnSymbolWrite(char symbol, std::string* output);

// Converts both kinds of symbols. A line feed becomes "%n".
std::string dtarnTextConvertSymbolCodes(std::string_view text);

// Converts wide text, but only Unicode symbols. Characters of the symbol font are copied like
// ordinary ones.
std::string dtarnWstringConvertSymbols(const char16_t* text);

// Converts only characters of the symbol font.
std::string dtarnNoteTextConvertSymbols(std::string_view text);

// ---- Functions that convert one character and remove it from `text`

// Converts the next character as one of the host's symbol font.
void dtarnTextCharConvert(std::string_view* text, std::string* output);

// Converts the next character if it is a Unicode symbol. Otherwise returns false and changes
// nothing.
bool dtarnTextSymbolCharConvert(std::string_view* text, std::string* output);

// Converts wide text from the host to valid UTF-8. Halves of surrogate pairs become U+FFFD.
std::string dtarnTextNarrow(const char16_t* text);
