// Reads tx3 pictures, which a program for conceptual design writes. Numbers are big-endian.
//
//   header    16 words of 32 bits: 0xFFFFFFFF, width, height, number of channels, ..., encoding
//             (word 6), ..., flags for the extras (word 9), ...
//   channels  number of bits of each channel, 32 bits
//   extras    texts and numbers according to the flags in word 9
//   rows      from the top down
//
// With encoding 2, a row contains alpha, red, green and blue of each pixel. With other encodings it
// contains a record for each channel: the number of its bytes (one byte, or 0 followed by 16 bits),
// then the bytes. A channel of more than 8 bits contains several components of each pixel.
#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {

enum HeaderWord { WIDTH = 1, HEIGHT = 2, CHANNELS = 3, ENCODING = 6, EXTRAS = 9, WORD_COUNT = 16 };
enum Encoding : uint32_t { IN_RUNS = 0, PLAIN = 2, RUNS_TOO = 4 };

bool skipText(dfuFile* stream) {
  uint16_t length;
  return dpiRead(stream, &length) && length <= dpiBytesLeft(stream) &&
         dfuFileSkip(stream, length) == 0;
}

bool skipExtras(dfuFile* stream, uint32_t flags) {
  constexpr int kText = -1;
  constexpr struct {
    uint32_t flag;
    int size;
  } kExtras[] = {{0x2, kText}, {0x8, 8},  {0x10, kText}, {0x20, 4},
                 {0x40, 4},    {0x80, 4}, {0x100, 14}};
  return std::all_of(std::begin(kExtras), std::end(kExtras), [=](const auto& extra) {
    if (!(flags & extra.flag)) return true;
    return extra.size == kText ? skipText(stream) : dfuFileSkip(stream, extra.size) == 0;
  });
}

// Reads one channel of a row of pixels, such as its red values, from the file into `row`. Each
// pixel in `row` has `pixelSize` bytes. The channel fills `size` of them, beginning with byte
// `first`. Returns false if the file doesn't have exactly one value for each pixel.
bool readChannel(dfuFile* stream, int first, int size, int pixelSize, std::vector<uint8_t>* row) {
  const int byte = dfuFileReadChar(stream);
  uint16_t length = static_cast<uint16_t>(byte);
  if (byte < 0 || (byte == 0 && !dpiRead(stream, &length))) return false;
  if (length != row->size() / pixelSize * size) return false;
  for (size_t at = first; at < row->size(); at += pixelSize) {
    if (dfuFileRead(stream, size, 1, &(*row)[at]) != 0) return false;
  }
  return true;
}

bool readRow(dfuFile* stream, const std::vector<uint32_t>& channels, std::vector<uint8_t>* row) {
  if (channels.empty()) return dfuFileRead(stream, row->size(), 1, row->data()) == 0;
  const int pixelSize = static_cast<int>(std::reduce(channels.begin(), channels.end()) / 8);
  int first = 0;
  return std::all_of(channels.begin(), channels.end(), [&](uint32_t bits) {
    const int size = static_cast<int>(bits / 8);
    return readChannel(stream, std::exchange(first, first + size), size, pixelSize, row);
  });
}

dpiPixel pixelFrom(const uint8_t* bytes, int size) {
  if (size == 1) return {bytes[0], bytes[0], bytes[0]};
  if (size == 3) return {bytes[0], bytes[1], bytes[2]};
  return {bytes[1], bytes[2], bytes[3], bytes[0]};
}

int failHeader(const dpiImageFile* file) {
  return dpgError(6038, 1, "Failed to read tx3 header of file [%s]\n", file->name.c_str());
}

}  // namespace

int dpiTx3Load(dpiImageFile* file) {
  dfuFile* stream = file->stream;
  dfuFileSetByteOrder(stream, DFU_SWAP);
  uint32_t header[WORD_COUNT];
  if (dfuFileRead(stream, WORD_COUNT, 4, header) != 0) return failHeader(file);
  const uint32_t encoding = header[ENCODING];
  if (encoding != IN_RUNS && encoding != PLAIN && encoding != RUNS_TOO) {
    return dpgError(6039, 1, "Unsupported tx3 encoding found in file [%s]\n", file->name.c_str());
  }
  if (header[CHANNELS] > 4) return dpiRefuse(file, "has a number of channels that can't be read");
  std::vector<uint32_t> channels(header[CHANNELS]);
  if (dfuFileRead(stream, channels.size(), 4, channels.data()) != 0 ||
      !skipExtras(stream, header[EXTRAS])) {
    return failHeader(file);
  }
  if (encoding == PLAIN) channels.clear();
  const bool areBytes = std::all_of(channels.begin(), channels.end(), [](uint32_t bits) {
    return bits > 0 && bits <= 32 && bits % 8 == 0;
  });
  const uint32_t depth = encoding == PLAIN ? 32 : std::reduce(channels.begin(), channels.end());
  if (!areBytes || (depth != 8 && depth != 24 && depth != 32)) {
    return dpiRefuse(file, "has pixels of a size that can't be read");
  }

  dpiImage& image = file->image;
  image.kind = depth == 32 ? DPI_ALPHA | DPI_COLOUR : depth == 24 ? DPI_COLOUR : 0;
  if (dpiImageAllocStorage(file, header[WIDTH], header[HEIGHT], 1) != 0) return -1;
  const int pixelSize = static_cast<int>(depth / 8);
  std::vector<uint8_t> row(static_cast<size_t>(image.width) * pixelSize);
  for (int32_t y = image.height - 1; y >= 0; y--) {
    if (!readRow(stream, channels, &row)) {
      return dpgError(6037, 1, "IC_Img_QIVA: Read Line %d failed\n", y);
    }
    for (int32_t x = 0; x < image.width; x++) {
      image.row(y)[x] = pixelFrom(&row[x * pixelSize], pixelSize);
    }
  }
  return 0;
}

int dpiTx3Save(dpiImageFile*, const dpiImageFile*) { return -1; }
