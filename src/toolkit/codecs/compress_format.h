// Inside the library: numbers of the format in compress.h.
#pragma once

#include <cstdint>

enum lzwFormat : int32_t {
  LZW_HEADER = 3,  // bytes
  LZW_WIDTH_BITS = 0x1F,
  LZW_HAS_CLEAR = 0x80,
  LZW_FIRST_WIDTH = 9,
  LZW_LAST_WIDTH = 16,
  LZW_CLEAR = 256,  // the first entry where no code clears
  LZW_CODES = 65536,
};
