// Converts text of Japanese systems whose narrow text is EUC. Unless btk_set_euc_mode(1) was
// called, "EUC" means UTF-8 here.
#pragma once

#include <cstddef>
#include <cstdint>

int32_t btk_euc_mode();
void btk_set_euc_mode(int32_t mode);
// True if the locale of the process was "C" when the mode was set.
bool btk_c_locale_flag();

// The following functions return the length of the result including the terminating zero. The
// destination must have one unit for each byte, or four bytes for each unit, and room for the
// terminating zero. Characters that can't be converted become blanks.
int64_t btk_euc_to_wcs(const char* source, char16_t* destination);
int64_t btk_wcs_to_euc(char* destination, const char16_t* source);

// Work like mbstowcs: they write at most `room` units and return their number without the
// terminating zero, which is written only if there is room. They return -1 if a character can't be
// converted. If the destination is null, the text is only measured.
int64_t btk_euc_to_wcs_n(char16_t* destination, const char* source, size_t room);
int64_t btk_wcs_to_euc_n(char* destination, const char16_t* source, size_t room);

// Convert between EUC and the toolkit's narrow text. They return 0 on success, the required number
// of bytes if `size` is too small, or -1 if a character can't be converted.
int64_t btk_mbs_to_euc(const char* source, char* destination, size_t size);
int64_t btk_euc_to_mbs(const char* source, char* destination, size_t size);
