// Drawing symbols in texts from the host, rewritten for annotation texts (text_codes.h).
//
// The host has two ways to write them: characters of its symbol font, between the characters 1 and
// 2, and Unicode characters. Texts are UTF-8.
#pragma once

#include <string>
#include <string_view>

// One character of the host's symbol font. One that it doesn't have is reported and stands for
// itself.
void dtarnSymbolWrite(char symbol, std::string* output);

// Both kinds of symbols; line feeds become "%n".
std::string dtarnTextConvertSymbolCodes(std::string_view text);

// Unicode symbols only, from wide text: the rest is copied, whatever it means.
std::string dtarnWstringConvertSymbols(const char16_t* text);

// The symbol font only.
std::string dtarnNoteTextConvertSymbols(std::string_view text);

// ---- For those who go through a text character by character. What was read leaves `text`.

// The next character, as one of the symbol font.
void dtarnTextCharConvert(std::string_view* text, std::string* output);

// False, and nothing happens, when the next character is no Unicode symbol.
bool dtarnTextSymbolCharConvert(std::string_view* text, std::string* output);

// Wide text from the host as valid UTF-8: halves of characters become U+FFFD.
std::string dtarnTextNarrow(const char16_t* text);
