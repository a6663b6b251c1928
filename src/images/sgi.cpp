// Reads and writes SGI pictures with one byte for each channel. Numbers are big-endian.
//
//   header  512 bytes: 474, storage, dimension, width, height and channels with 16 bits each, the
//           smallest and the greatest value (0 and 255) with 32 bits each, then zeros
//   table   only if run-length encoded: offset of each row, channel by channel
//   planes  for each channel its rows, from the bottom up
//
// The channels are grey, or red, green and blue. If there is one more channel, it is alpha.
#include <algorithm>
#include <vector>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {

constexpr uint16_t kMagic = 474;
constexpr int64_t kHeaderSize = 512;
enum Storage : uint16_t { PLAIN = 1, DEEP_PLAIN = 2, RUNS = 257, DEEP_RUNS = 258 };

struct SgiHeader {
  uint16_t magic, storage, dimension, width, height, channels;
};

using Channel = uint8_t dpiPixel::*;

Channel channelOf(int channel, int count) {
  if (count == 2 && channel == 1) return &dpiPixel::alpha;
  constexpr Channel kChannels[] = {&dpiPixel::red, &dpiPixel::green, &dpiPixel::blue,
                                   &dpiPixel::alpha};
  return kChannels[channel];
}

// Reads a run-length encoded row. Each run begins with a byte n; its lower seven bits are the
// length. If bit 7 is set, as many bytes follow; otherwise one byte follows and is repeated.
bool unpackRow(dfuFile* stream, std::vector<uint8_t>* row) {
  for (auto to = row->begin(); to != row->end();) {
    const int head = dfuFileReadChar(stream);
    if (head < 0) return false;
    const int64_t count = std::min<int64_t>(head & 0x7F, row->end() - to);
    if (count == 0) continue;
    if (head & 0x80) {
      if (dfuFileRead(stream, count, 1, &*to) != 0) return false;
    } else {
      const int value = dfuFileReadChar(stream);
      if (value < 0) return false;
      std::fill_n(to, count, static_cast<uint8_t>(value));
    }
    to += count;
  }
  return true;
}

int failRead(const dpiImageFile* file) {
  return dpgError(6027, 1, "Read error while reading file [%s]\n", file->name.c_str());
}

}  // namespace

int dpiSgiLoad(dpiImageFile* file) {
  dfuFile* stream = file->stream;
  dfuFileSetByteOrder(stream, DFU_SWAP);
  SgiHeader header;
  if (dfuFileRead(stream, 6, 2, &header) != 0) return failRead(file);
  const bool isDeep = header.storage == DEEP_PLAIN || header.storage == DEEP_RUNS;
  if (isDeep && file->isCopied) return 0;  // viewers can read it
  if (header.storage != PLAIN && header.storage != RUNS) {
    return dpgError(6026, 1, "SGI file is of unknown type, cannot convert.\n");
  }
  if (header.channels < 1 || header.channels > 4) {
    return dpiRefuse(file, "has a number of channels that can't be read");
  }
  if (dfuFileSeek(stream, kHeaderSize, SEEK_SET) != 0) return failRead(file);
  const int64_t rowCount = int64_t{header.height} * header.channels;
  std::vector<uint32_t> starts;
  if (header.storage == RUNS) {
    if (rowCount * 4 > dpiBytesLeft(stream)) return failRead(file);
    starts.resize(rowCount);
    if (dfuFileRead(stream, rowCount, 4, starts.data()) != 0) return failRead(file);
  }

  dpiImage& image = file->image;
  image.kind = header.channels - 1;
  // The size of a picture is refused if the file is too short for it. In a compressed file, two
  // bytes can stand for 127 pixels, and several rows may use the same bytes. So even a short file
  // can hold a large picture.
  const int64_t pixelsPerByte = header.storage == RUNS ? DPI_COMPRESSED : 1;
  if (dpiImageAllocStorage(file, header.width, header.height, pixelsPerByte) != 0) return -1;
  std::vector<uint8_t> row(image.width);
  for (int64_t i = 0; i < rowCount; i++) {
    const bool isRead =
        header.storage == RUNS
            ? dfuFileSeek(stream, starts[i], SEEK_SET) == 0 && unpackRow(stream, &row)
            : dfuFileRead(stream, row.size(), 1, row.data()) == 0;
    if (!isRead) return failRead(file);
    const auto channel = static_cast<int>(i / image.height);
    const Channel value = channelOf(channel, header.channels);
    dpiPixel* pixels = image.row(static_cast<int32_t>(i % image.height));
    for (int32_t x = 0; x < image.width; x++) {
      pixels[x].*value = row[x];
      if (channel == 0) pixels[x].green = pixels[x].blue = row[x];
    }
  }
  return 0;
}

int dpiSgiSave(dpiImageFile* target, const dpiImageFile* source) {
  const dpiImage& image = source->image;
  if (image.width > UINT16_MAX || image.height > UINT16_MAX) {
    return dpiRefuse(target, "can't be written: SGI has no pictures of that size");
  }
  const int channels = 1 + (image.kind & (DPI_ALPHA | DPI_COLOUR));
  const SgiHeader header = {kMagic,
                            PLAIN,
                            3,
                            static_cast<uint16_t>(image.width),
                            static_cast<uint16_t>(image.height),
                            static_cast<uint16_t>(channels)};
  constexpr uint32_t kValues[] = {0, 255};
  constexpr uint8_t kZeros[kHeaderSize - sizeof header - sizeof kValues] = {};
  dfuFileSetByteOrder(target->stream, DFU_SWAP);
  dfuFileWrite(target->stream, 6, 2, &header);
  dfuFileWrite(target->stream, 2, 4, kValues);
  dfuFileWrite(target->stream, sizeof kZeros, 1, kZeros);
  for (int channel = 0; channel < channels; channel++) {
    const Channel value = channelOf(channel, channels);
    for (const dpiPixel& pixel : image.pixels) dfuFileWriteByte(target->stream, pixel.*value);
  }
  return 0;
}
