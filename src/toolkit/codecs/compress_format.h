// Inside the library: constants of the format that compress.h describes.
#pragma once

#include <cstdint>

enum lzwFormat : int32_t {
  LZW_HEADER = 3,  // length of the header in bytes
  LZW_WIDTH_BITS = 0x1F,
  LZW_HAS_CLEAR = 0x80,
  LZW_FIRST_WIDTH = 9,
  LZW_LAST_WIDTH = 16,
  LZW_CLEAR = 256,  // also the first free entry if the stream has no clear code
  LZW_CODES = 65536,
};
