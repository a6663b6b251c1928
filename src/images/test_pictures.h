// Inside tests: creates pictures.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "images/image.h"

// A pixel of the picture that the files in testdata contain, counted from the top left corner.
inline dpiPixel testPixel(int x, int y) {
  return {static_cast<uint8_t>(x * 14), static_cast<uint8_t>(y * 20),
          static_cast<uint8_t>((x + y) * 8)};
}

inline dpiImage testPicture(int width, int height) {
  dpiImage image;
  image.kind = DPI_COLOUR;
  image.width = width;
  image.height = height;
  for (int y = height - 1; y >= 0; y--) {
    for (int x = 0; x < width; x++) image.pixels.push_back(testPixel(x, y));
  }
  return image;
}

inline std::string bigEndian(uint32_t number) {
  std::string bytes;
  for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(number >> shift);
  return bytes;
}

// Returns a tx3 file. `channels` are the numbers of bits of the channels, `rows` the encoded rows.
inline std::string tx3Picture(uint32_t encoding, const std::vector<uint32_t>& channels,
                              const std::string& rows, uint32_t width, uint32_t height) {
  uint32_t header[16] = {0xFFFFFFFF, width, height, static_cast<uint32_t>(channels.size())};
  header[6] = encoding;
  std::string bytes;
  for (const uint32_t word : header) bytes += bigEndian(word);
  for (const uint32_t bits : channels) bytes += bigEndian(bits);
  return bytes + rows;
}
