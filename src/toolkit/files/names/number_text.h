// Numbers as short texts and as bytes.
#pragma once

#include <cstdint>

// -32768 to 32767 without leading zeros or a '+'; 0 for anything else.
int16_t wstr_to_short(const char16_t* text);

// Single precision in 4 bytes, the lowest first, or the highest first when they are swapped.
void float_to_bytes(double value, uint8_t* bytes, bool isSwapped);
void float_from_bytes(const uint8_t* bytes, double* value, bool isSwapped);

// "2.5E-1", with 7 to 14 digits behind the point. Three or more zeros at the end go. `text` has room for 26
// characters. Always 0.
int32_t format_double_exp(double value, int32_t digits, char letter, bool forcesPoint,
                          bool beginsWithComma, char* text);
