// Copying and formatting into buffers of the caller, always with a terminating zero. Only programs
// outside the repository use this header.
#pragma once

#include <cstdint>

// Copies a text into a buffer of `size` bytes. Returns 0 on success. If the text doesn't fit,
// returns 1 and makes the destination empty.
int32_t btk_strcpy_checked(const char* source, int32_t size, char* destination);

// Formats a text like snprintf, with at most `count` characters and never more than 1023, plus a
// terminating zero. Returns the length, or -1 if the text was cut.
int32_t btk_snprintf_1k(char* destination, int32_t count, const char* format, ...);
