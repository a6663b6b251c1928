// One character from converter to converter, for whoever walks a text by characters; one_character.h does it by
// encodings.
#pragma once

#include <unicode/ucnv.h>

#include <cstddef>

#include "toolkit/core/status.h"

// Both positions move behind the character. It has 8 bytes at most, or 4; false, with the reason and both
// positions as they were, when there is none, the target lacks it or `room` is too small.
bool btk_mbc_convert_step(char** to, size_t room, UConverter* target, const char** from,
                          size_t length, UConverter* source, btkStatus* status);
bool btk_mbc_convert_step4(char** to, size_t room, UConverter* target, const char** from,
                           size_t length, UConverter* source, btkStatus* status);

// The same for a 16-bit character, which travels as the system's narrow text: that is the encoding of `target` in
// the first, of `source` in the second.
bool btk_mbc_to_wchar(char16_t* character, UConverter* target, const char** from, size_t length,
                      UConverter* source, btkStatus* status);
bool btk_wchar_to_mbc(char** to, size_t room, UConverter* target, char16_t character,
                      UConverter* source, btkStatus* status);
