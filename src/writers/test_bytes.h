// Helpers for tests of the writers: they read the bytes of a file.
#pragma once

#include <gtest/gtest.h>
#include <zlib.h>

#include <cstdint>
#include <string>
#include <string_view>

// Returns the little-endian number of `count` bytes at the offset `at`.
inline uint32_t numberAt(std::string_view bytes, size_t at, int count = 4) {
  uint32_t value = 0;
  for (int i = 0; i < count; i++) value |= uint32_t{uint8_t(bytes[at + i])} << (8 * i);
  return value;
}

inline std::string hexOf(std::string_view bytes) {
  std::string hex;
  for (const char c : bytes) {
    for (const int shift : {4, 0}) hex += "0123456789abcdef"[uint8_t(c) >> shift & 0xF];
  }
  return hex;
}

// Decompresses a text that consists of exactly one gzip member.
inline std::string inflated(std::string_view member) {
  z_stream stream = {};
  inflateInit2(&stream, MAX_WBITS + 16);  // 16: gzip
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(member.data()));
  stream.avail_in = static_cast<uInt>(member.size());
  std::string result(100000, '\0');
  stream.next_out = reinterpret_cast<Bytef*>(result.data());
  stream.avail_out = static_cast<uInt>(result.size());
  EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END);
  EXPECT_EQ(stream.avail_in, 0u);
  result.resize(stream.total_out);
  inflateEnd(&stream);
  return result;
}
