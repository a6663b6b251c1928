// Inside the library: code tables of character sets, from files that an installation may bring
// along: ROOT/etc/charset/NAME.m2u (bytes to wide characters) and NAME.u2m (back).
//
//   M2U  10 bytes "KS-M2U0100", 1 unused, 1 (2), 4 length, then blocks of 256 entries of 16 bits
//   U2M  10 bytes "KS-U2M0100", 1 bytes per entry, 1 (1), 4 pages, 4 length of the data,
//        one block number for each page of 256 characters, then the blocks
//
// Integers are little-endian. A table is read when a conversion first needs it and then kept.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

constexpr char16_t kByteOrderMark = 0xFEFF;  // no character: a set without it gets no '?'

// 0 when the table is there or has no file, -1 for a file that is none and without an installation.
int dpgCodeTableLoadM2U(int32_t set);
int dpgCodeTableLoadU2M(int32_t set);

// False when `set` has no table; a file that is missing then isn't looked for again. What has no
// mapping becomes '?'.
bool dpgCodeTableToWide(int32_t set, std::string_view text, std::u16string* wide);
bool dpgCodeTableFromWide(int32_t set, std::u16string_view wide, std::string* text);
