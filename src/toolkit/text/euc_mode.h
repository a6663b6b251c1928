// Text of Japanese systems whose narrow text is EUC. Unless btk_set_euc_mode(1) was called, "EUC" is UTF-8 here.
#pragma once

#include <cstddef>
#include <cstdint>

int32_t btk_euc_mode();
void btk_set_euc_mode(int32_t mode);
bool btk_c_locale_flag();  // whether the process had the locale "C" when the mode was set

// A unit for each byte, or four bytes for each unit, and the 0 have room; the answer counts the 0. What can't be
// converted becomes a blank.
int64_t btk_euc_to_wcs(const char* source, char16_t* destination);
int64_t btk_wcs_to_euc(char* destination, const char16_t* source);

// As mbstowcs: at most `room` units, the answer without the 0, which is there when it has room. -1: something can't
// be converted. Without a destination the text is only measured.
int64_t btk_euc_to_wcs_n(char16_t* destination, const char* source, size_t room);
int64_t btk_wcs_to_euc_n(char* destination, const char16_t* source, size_t room);

// Between it and the toolkit's narrow text: 0, the bytes that are needed when there are fewer, or -1.
int64_t btk_mbs_to_euc(const char* source, char* destination, size_t size);
int64_t btk_euc_to_mbs(const char* source, char* destination, size_t size);
