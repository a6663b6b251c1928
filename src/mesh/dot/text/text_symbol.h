// Drawing symbols among the Unicode characters, and how annotation texts write them.
#pragma once

#include <cstdint>

// The character of the host's symbol font for a code point; -1 for a symbol that is written by its
// code, 0 for an ordinary character.
int32_t dotTextGetSymbolCode(uint32_t codePoint);

// Writes the four digits of a symbol's code and a zero; nothing for an ordinary character.
void dotTextGetSymbolText(uint32_t codePoint, char buffer[5]);

// The glyph of a symbol that is written by its code; 0 when there is none.
int32_t dotTextFindExtraGlyph(uint32_t codePoint);
