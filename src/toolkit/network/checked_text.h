// Texts into a caller's room, always with their end.
#pragma once

#include <cstdint>

// 0. 1 for a text that doesn't fit: the destination is empty then.
int32_t btk_strcpy_checked(const char* source, int32_t size, char* destination);

// At most `count` characters, and never more than a room of 1,024 holds. How many there are, or -1 for a text that had
// to be cut.
int32_t btk_snprintf_1k(char* destination, int32_t count, const char* format, ...);
