// Converting numbers to short texts and to bytes.
#pragma once

#include <cstdint>

// Accepts -32768 to 32767 without leading zeros or a '+'. Returns 0 for anything else.
int16_t wstr_to_short(const char16_t* text);

// Stores the value in single precision, as 4 bytes in little-endian order, or in big-endian order
// if `isSwapped`.
void float_to_bytes(double value, uint8_t* bytes, bool isSwapped);
void float_from_bytes(const uint8_t* bytes, double* value, bool isSwapped);

// Writes numbers such as "2.5E-1" with 7 to 14 digits after the point. If three or more zeros end
// the number, they are removed. `text` needs room for 26 characters. Always returns 0.
int32_t format_double_exp(double value, int32_t digits, char letter, bool forcesPoint,
                          bool beginsWithComma, char* text);
