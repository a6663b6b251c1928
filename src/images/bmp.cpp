// Reads and writes Windows bitmaps without compression.
//
//   header   54 bytes, see BmpHeader below; the rest of a longer header is skipped
//   palette  blue, green, red and 0 for each colour; none if a pixel has 24 or 32 bits
//   rows     start at pixelOffset, from the bottom up or, with a negative height, from the top down;
//            each is padded to a multiple of four bytes
//
// Pixels of 24 and 32 bits are blue, green, red and, with 32 bits, a byte that isn't used. The
// latter can also have masks for red, green and blue behind the header, which say the same.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {

#pragma pack(push, 1)
struct BmpHeader {
  char magic[2] = {'B', 'M'};
  uint32_t fileSize = 0;
  uint32_t reserved = 0;
  uint32_t pixelOffset = 54;
  uint32_t infoSize = 40;  // size of the following fields, including this one
  int32_t width = 0;
  int32_t height = 0;
  uint16_t planes = 1;
  uint16_t bits = 24;
  uint32_t compression = 0;
  uint32_t imageSize = 0;
  int32_t resolution[2] = {0, 0};
  uint32_t colourCount = 0;  // 0: as many as a pixel can distinguish
  uint32_t importantColours = 0;
};
#pragma pack(pop)
static_assert(sizeof(BmpHeader) == 54);

struct Colour {
  uint8_t blue, green, red, unused;
};

int64_t rowSize(int64_t width, int bits) { return (width * bits + 31) / 32 * 4; }

// Reads the masks behind the header, which say where the colours are in a pixel of 32 bits.
bool hasUsualMasks(dfuFile* stream) {
  uint32_t masks[3];
  return dpiRead(stream, &masks) && masks[0] == 0xFF0000 && masks[1] == 0xFF00 && masks[2] == 0xFF;
}

bool isSupported(const BmpHeader& header, dfuFile* stream) {
  constexpr uint32_t kMasked = 3;  // value of `compression`
  const int bits = header.bits;
  const bool isPlain = header.compression == 0 ||
                       (header.compression == kMasked && bits == 32 && hasUsualMasks(stream));
  return (bits == 1 || bits == 4 || bits == 8 || bits == 24 || bits == 32) && isPlain &&
         header.infoSize >= 40 && header.colourCount <= 256;
}

void unpackRow(const std::vector<uint8_t>& row, int bits, const Colour (&palette)[256],
               dpiPixel* pixels, int32_t width) {
  for (int32_t x = 0; x < width; x++) {
    if (bits >= 24) {
      const uint8_t* pixel = &row[static_cast<size_t>(x) * bits / 8];
      pixels[x] = {pixel[2], pixel[1], pixel[0]};
      continue;
    }
    const int perByte = 8 / bits;
    const int shift = 8 - bits * (x % perByte + 1);
    const Colour& colour = palette[row[x / perByte] >> shift & ((1 << bits) - 1)];
    pixels[x] = {colour.red, colour.green, colour.blue};
  }
}

}  // namespace

int dpiBmpLoad(dpiImageFile* file) {
  BmpHeader header;
  if (!dpiRead(file->stream, &header)) return dpgError(6001, 1, "Couldn't read BMP header\n");
  if (!isSupported(header, file->stream))
    return dpiRefuseKind(file, "is a bitmap of a kind that can't be read");
  const int bits = header.bits;
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT,
             "BMP image info - width %d height %d bits_per_pixel %d\n", header.width, header.height,
             bits);

  Colour palette[256] = {};
  const uint32_t count = header.colourCount ? header.colourCount : bits < 24 ? 1u << bits : 0;
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BMP building clut\n");
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BMP clutColours = %u\n", count);
  const int64_t paletteOffset = offsetof(BmpHeader, infoSize) + int64_t{header.infoSize};
  const int64_t paletteEnd = paletteOffset + count * int64_t{sizeof *palette};
  if (dfuFileSeek(file->stream, paletteOffset, SEEK_SET) != 0 ||
      dfuFileRead(file->stream, count, sizeof *palette, palette) != 0 ||
      dfuFileSeek(file->stream, std::max<int64_t>(header.pixelOffset, paletteEnd), SEEK_SET) != 0) {
    return dpgError(6001, 1, "Couldn't read BMP header\n");
  }
  dpiDumpPalette(palette, sizeof palette);

  dpiImage& image = file->image;
  image.kind = DPI_COLOUR;
  if (dpiImageAllocStorage(file, header.width, std::abs(int64_t{header.height}), 8) != 0) return -1;
  std::vector<uint8_t> row(rowSize(image.width, bits));
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BMP words per pixel row = %zu for %d pixels\n",
             row.size() / 4, image.width);
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BMP reading image -> 24 bits\n");
  for (int32_t y = 0; y < image.height; y++) {
    if (dfuFileRead(file->stream, row.size(), 1, row.data()) != 0) {
      return dpgError(6000, 1, "Reading line %d\n", y);
    }
    dpiPixel* pixels = image.row(header.height > 0 ? y : image.height - 1 - y);
    unpackRow(row, bits, palette, pixels, image.width);
  }
  return 0;
}

int dpiBmpSave(dpiImageFile* target, const dpiImageFile* source) {
  const dpiImage& image = source->image;
  std::vector<uint8_t> row(rowSize(image.width, 24));
  BmpHeader header;
  header.fileSize = static_cast<uint32_t>(sizeof header + row.size() * image.height);
  header.width = image.width;
  header.height = image.height;
  dfuFileWrite(target->stream, 1, sizeof header, &header);
  for (int32_t y = 0; y < image.height; y++) {
    uint8_t* to = row.data();
    for (const dpiPixel* p = image.row(y); p < image.row(y) + image.width; p++) {
      const bool isSeen = p->alpha >= 128;  // a transparent pixel becomes black
      *to++ = isSeen ? p->blue : 0;
      *to++ = isSeen ? p->green : 0;
      *to++ = isSeen ? p->red : 0;
    }
    dfuFileWrite(target->stream, row.size(), 1, row.data());
  }
  return 0;
}
