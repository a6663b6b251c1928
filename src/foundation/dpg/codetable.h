// Inside the library: conversion tables of character sets. They are optional files of
// an installation: ROOT/etc/charset/NAME.m2u converts bytes to wide characters,
// NAME.u2m converts back.
//
//   M2U  10 bytes "KS-M2U0100", 1 unused, 1 with the value 2, 4 length, then blocks of 256
//        entries of 16 bits
//   U2M  10 bytes "KS-U2M0100", 1 number of bytes per entry, 1 with the value 1,
//        4 number of pages, 4 length of the data,
//        one block number for each page of 256 characters, then the blocks
//
// Integers are little-endian. A table is read when it is first needed, and then kept.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

constexpr char16_t kByteOrderMark = 0xFEFF;  // no character, so conversions leave it out

// Loads the table that converts a character set to wide characters. Returns 0 when that succeeds or
// the set has no table file, and -1 for an invalid file or when there is no installation folder.
int dpgCodeTableLoadM2U(int32_t set);
int dpgCodeTableLoadU2M(int32_t set);

// Converts `text` from the character set `set` with its table. Returns false when the set has no
// table; a missing file isn't looked for again. Bytes without a counterpart become '?'.
bool dpgCodeTableToWide(int32_t set, std::string_view text, std::u16string* wide);
bool dpgCodeTableFromWide(int32_t set, std::u16string_view wide, std::string* text);
