// Encodes texts for the addresses and bodies of HTML forms: "a b&c" becomes "a+b%26c".
#pragma once

#include <cstddef>

#include "toolkit/strings/string.h"

// Encodes or decodes a text. If `text` is null, the result is false and the other text unchanged.
bool btkCGIEncode(const char* text, btkString& encoded);
bool btkCGIDecode(const char* text, btkString& decoded);

// Decodes 16-bit text up to `end`, or up to its terminating zero if `end` is null. Returns the
// number of bytes without the terminating zero, or -1 if the text contains half of a surrogate
// pair. Decoding stops at the first character that doesn't fit into the buffer; if the buffer is
// null, the bytes are only counted.
int64_t btkCGIDecodeW(const char16_t* text, const char16_t* end, char* buffer, size_t size);
