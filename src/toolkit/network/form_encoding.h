// Texts in the addresses and bodies of HTML forms: "a b&c" travels as "a+b%26c".
#pragma once

#include <cstddef>

#include "toolkit/strings/string.h"

// False, with the result as it was, for null.
bool btkCGIEncode(const char* text, btkString& encoded);
bool btkCGIDecode(const char* text, btkString& decoded);

// From 16-bit text, up to `end` or, when that is null, to its 0. Answers the number of bytes, or -1 for half of a pair.
// It stops in front of what has no room with the 0 behind it; without a buffer it only counts.
int64_t btkCGIDecodeW(const char16_t* text, const char16_t* end, char* buffer, size_t size);
