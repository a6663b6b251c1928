// Converts one character between two open converters, for code that processes text character by
// character. text/one_character.h does the same for encodings.
#pragma once

#include <unicode/ucnv.h>

#include <cstddef>

#include "toolkit/core/status.h"

// Converts a character and moves both positions behind it. The character may have 8 bytes, for
// btk_mbc_convert_step4 only 4. On failure the result is false, `status` tells why, and both
// positions are unchanged: there was no valid character, the target lacks it, or `room` is too
// small.
bool btk_mbc_convert_step(char** to, size_t room, UConverter* target, const char** from,
                          size_t length, UConverter* source, btkStatus* status);
bool btk_mbc_convert_step4(char** to, size_t room, UConverter* target, const char** from,
                           size_t length, UConverter* source, btkStatus* status);

// Convert one character to and from a 16-bit unit. It passes through the system's narrow encoding,
// so `target` of btk_mbc_to_wchar and `source` of btk_wchar_to_mbc must be converters for that
// encoding.
bool btk_mbc_to_wchar(char16_t* character, UConverter* target, const char** from, size_t length,
                      UConverter* source, btkStatus* status);
bool btk_wchar_to_mbc(char** to, size_t room, UConverter* target, char16_t character,
                      UConverter* source, btkStatus* status);
