// Converts single characters with two of ICU's converters, which the caller has opened. This is for
// code that processes text character by character. The functions in one_character.h open the
// converters themselves.
#pragma once

#include <unicode/ucnv.h>

#include <cstddef>

#include "toolkit/core/status.h"

// Converts the character at `*from` with two open converters and writes it to `*to`. Both positions
// are moved behind the character. It may have up to 8 bytes, for btk_mbc_convert_step4 only 4.
//
// Returns false on failure, and `status` tells why: there is no valid character, the target
// encoding lacks it, or `room` is too small. Both positions are unchanged then.
bool btk_mbc_convert_step(char** to, size_t room, UConverter* target, const char** from,
                          size_t length, UConverter* source, btkStatus* status);
bool btk_mbc_convert_step4(char** to, size_t room, UConverter* target, const char** from,
                           size_t length, UConverter* source, btkStatus* status);

// Converts one character to a 16-bit unit; btk_wchar_to_mbc does the reverse. On the way, both
// convert the character to the system's narrow encoding. So `target` of btk_mbc_to_wchar and
// `source` of btk_wchar_to_mbc must be converters for that encoding. Both functions return false on
// failure, and `status` tells why.
bool btk_mbc_to_wchar(char16_t* character, UConverter* target, const char** from, size_t length,
                      UConverter* source, btkStatus* status);
bool btk_wchar_to_mbc(char** to, size_t room, UConverter* target, char16_t character,
                      UConverter* source, btkStatus* status);
