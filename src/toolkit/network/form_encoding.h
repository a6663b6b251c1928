// Encodes texts for the addresses and bodies of HTML forms: "a b&c" becomes "a+b%26c". Only
// programs outside the repository use this header.
#pragma once

#include <cstddef>

#include "toolkit/strings/string.h"

// btkCGIEncode encodes a text, btkCGIDecode decodes one. If `text` is null, they return false and
// change nothing.
bool btkCGIEncode(const char* text, btkString& encoded);
bool btkCGIDecode(const char* text, btkString& decoded);

// Decodes 16-bit text from an HTML form, such as "a+b%26c" for "a b&c", and stores the result in
// `buffer` as UTF-8. Reads up to `end`, or up to the terminating zero if `end` is null. Returns the
// number of bytes without the terminating zero, or -1 if the text contains half of a surrogate
// pair. Decoding stops at the first character that doesn't fit into the buffer; if the buffer is
// null, the bytes are only counted.
int64_t btkCGIDecodeW(const char16_t* text, const char16_t* end, char* buffer, size_t size);
