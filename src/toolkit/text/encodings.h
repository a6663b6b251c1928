// Whole texts from one encoding to another: `u16` and `u8` are Unicode, `native` the system's narrow
// text, `mbs` the session's, `native_wcs` the 16-bit codes of a session without Unicode.
#pragma once

#include <cstddef>
#include <cstdint>

enum btkConvertStatus : int {
  BTK_CONVERT_OK = 0,
  BTK_CONVERT_BAD_ARGUMENT = 35,
  BTK_CONVERT_BAD_INDEX = 66,
  BTK_CONVERT_FULL = 68,  // what fits is written
  BTK_CONVERT_ILLEGAL = 368,
};

// `room` counts the terminator, `length` doesn't. Without a destination the text is only measured. The
// source ends at its first zero, or after `count` units unless that is -1.
template <class To, class From>
using btkDecoder = int(To* destination, size_t room, size_t* length, const From* source,
                       int64_t count);

// `substitute` stands for what the target lacks, which then sets `isLossy`; 0 stops there.
template <class To, class From>
using btkEncoder = int(To* destination, size_t room, size_t* length, const From* source,
                       int64_t count, uint32_t substitute, int* isLossy);

btkDecoder<char16_t, char> mbs_to_u16_buf, native_to_u16_buf;
btkDecoder<char, char> mbs_to_u8_buf, native_to_u8_buf;
btkDecoder<char16_t, char16_t> native_wcs_to_unicode;
btkDecoder<char, char16_t> native_wcs_to_u8_buf;

btkEncoder<char, char16_t> u16_to_mbs_buf, u16_to_native_buf;
btkEncoder<char, char> u8_to_mbs_buf, u8_to_native_buf;
btkEncoder<char16_t, char16_t> unicode_to_native_wcs;
btkEncoder<char16_t, char> u8_to_native_wcs_buf;
