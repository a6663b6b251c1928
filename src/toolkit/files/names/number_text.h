// Converting numbers to short texts and to bytes. Only programs outside the repository use this
// header.
#pragma once

#include <cstdint>

// Converts a text to a number from -32768 to 32767. Returns 0 for anything else, also for numbers
// with leading zeros or a '+'.
int16_t wstr_to_short(const char16_t* text);

// Converts a number to single precision and stores its 4 bytes, the lowest first, or the highest
// first if `isSwapped`.
void float_to_bytes(double value, uint8_t* bytes, bool isSwapped);
void float_from_bytes(const uint8_t* bytes, double* value, bool isSwapped);

// Writes a number such as "2.5E-1" with `digits` digits after the point, from 7 to 14. `letter` is
// written before the exponent. If three or more zeros end the number, they are removed; with
// `forcesPoint`, the point is kept even then. With `beginsWithComma`, a comma is written first.
// `text` needs room for 26 characters. Always returns 0.
int32_t format_double_exp(double value, int32_t digits, char letter, bool forcesPoint,
                          bool beginsWithComma, char* text);
