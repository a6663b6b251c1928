// Drawing symbols among the Unicode characters, and how annotation texts encode them.
#pragma once

#include <cstdint>

// Returns the character of the host's symbol font for a code point, -1 for a symbol that isn't in
// this font and is written as its code, or 0 for an ordinary character.
int32_t dotTextGetSymbolCode(uint32_t codePoint);

// Writes the four hexadecimal digits of a symbol's code and a terminating zero. Writes nothing for
// an ordinary character.
void dotTextGetSymbolText(uint32_t codePoint, char buffer[5]);

// Returns the number of the glyph for a symbol that the host's symbol font doesn't contain, or 0 if
// there is no such glyph.
int32_t dotTextFindExtraGlyph(uint32_t codePoint);
