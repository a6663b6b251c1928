// Converts text of Japanese systems whose narrow text is in the encoding EUC.
//
// Unless btk_set_euc_mode(1) was called, the functions with "euc" in their names use UTF-8 instead.
#pragma once

#include <cstddef>
#include <cstdint>

int32_t btk_euc_mode();
void btk_set_euc_mode(int32_t mode);
// Returns true if the locale of the process was "C" when btk_set_euc_mode was called.
bool btk_c_locale_flag();

// Converts EUC text to 16-bit units; btk_wcs_to_euc does the reverse. Both return the length of the
// result including the terminating zero, for which there must be room, too. Otherwise
// btk_euc_to_wcs needs room for one unit for each byte of the source, and btk_wcs_to_euc for four
// bytes for each unit. Characters that can't be converted become blanks.
int64_t btk_euc_to_wcs(const char* source, char16_t* destination);
int64_t btk_wcs_to_euc(char* destination, const char16_t* source);

// Converts EUC text to 16-bit units, as mbstowcs of the C library would. Writes at most `room`
// units and returns their number without the terminating zero, which is written only if there is
// room. Returns -1 if a character can't be converted. If the destination is null, the text is only
// measured.
int64_t btk_euc_to_wcs_n(char16_t* destination, const char* source, size_t room);
int64_t btk_wcs_to_euc_n(char* destination, const char16_t* source, size_t room);

// Converts the toolkit's narrow text to EUC; btk_euc_to_mbs does the reverse. Both return 0 on
// success, the required number of bytes if `size` is too small, or -1 if a character can't be
// converted.
int64_t btk_mbs_to_euc(const char* source, char* destination, size_t size);
int64_t btk_euc_to_mbs(const char* source, char* destination, size_t size);
