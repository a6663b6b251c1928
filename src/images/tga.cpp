// TGA pictures, raw or run-length encoded.
//
//   header      18 bytes, see TgaHeader below; the format has no signature
//   id          idLength bytes
//   colour map  mapLength entries of mapBits bits
//   rows        raw, or in packets: a byte n, then n + 1 pixels; if bit 7 of n is set, one pixel
//               that is repeated (n & 0x7F) + 1 times
//
// Alpha is stored as 128 + alpha / 2, and as 0 for an opaque pixel, since many programs leave the
// byte at 0 for opaque pictures.
#include <algorithm>
#include <cstring>
#include <vector>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {

enum ImageType : uint8_t {
  MAPPED = 1,
  TRUE_COLOUR = 2,
  GREY = 3,
  PACKED = 8,  // flag that is added to one of the other types
};
enum Descriptor : uint8_t { RIGHT_TO_LEFT = 0x10, TOP_DOWN = 0x20 };

#pragma pack(push, 1)
struct TgaHeader {
  uint8_t idLength = 0;
  uint8_t hasMap = 0;
  uint8_t imageType = 0;
  uint16_t mapStart = 0;
  uint16_t mapLength = 0;
  uint8_t mapBits = 0;
  uint16_t origin[2] = {0, 0};
  uint16_t width = 0;
  uint16_t height = 0;
  uint8_t depth = 0;
  uint8_t descriptor = 0;
};
#pragma pack(pop)
static_assert(sizeof(TgaHeader) == 18);

struct Colour {
  uint8_t red, green, blue;
};

uint8_t alphaFrom(uint8_t stored) { return static_cast<uint8_t>(stored < 128 ? 255 : stored * 2); }
uint8_t storedAlpha(uint8_t alpha) { return alpha == 255 ? 0 : alpha / 2 + 128; }

// Converts a colour with 15, 16, 24 or 32 bits. With 15 or 16 bits, each component has five.
Colour colourFrom(const uint8_t* bytes, int bits) {
  if (bits > 16) return {bytes[2], bytes[1], bytes[0]};
  const int value = bytes[0] | bytes[1] << 8;
  return {static_cast<uint8_t>(value >> 7 & 0xF8), static_cast<uint8_t>(value >> 2 & 0xF8),
          static_cast<uint8_t>(value << 3 & 0xF8)};
}

int32_t kindOf(const TgaHeader& header) {
  if (header.depth == 1 || (header.depth == 8 && !header.hasMap)) return 0;
  return header.depth == 32 ? DPI_COLOUR | DPI_ALPHA : DPI_COLOUR;
}

bool isSupported(const TgaHeader& header) {
  const auto isOneOf = [](int bits, std::initializer_list<int> known) {
    return std::find(known.begin(), known.end(), bits) != known.end();
  };
  const bool isMapped = (header.imageType & ~PACKED) == MAPPED;
  return isOneOf(header.depth, {1, 8, 15, 16, 24, 32}) && (!isMapped || header.depth == 8) &&
         (!header.hasMap || isOneOf(header.mapBits, {15, 16, 24, 32}));
}

class TgaReader {
 public:
  TgaReader(dpiImageFile* file, const TgaHeader& header)
      : stream_(file->stream),
        image_(file->image),
        header_(header),
        pixelSize_((header.depth + 7) / 8) {}

  bool readMap() {
    for (int i = 0; i < 256; i++) {
      const auto grey = static_cast<uint8_t>(header_.hasMap ? 0 : i);
      map_[i] = {grey, grey, grey};
    }
    if (header_.hasMap) {
      const int size = (header_.mapBits + 7) / 8;
      for (int i = 0; i < header_.mapLength; i++) {
        uint8_t entry[4];
        if (dfuFileRead(stream_, size, 1, entry) != 0) return false;
        if (header_.mapStart + i < 256)
          map_[header_.mapStart + i] = colourFrom(entry, header_.mapBits);
      }
    }
    dpiDumpPalette(map_, sizeof map_);
    return true;
  }

  bool readRow(int32_t y) {
    if (!(header_.imageType & PACKED ? unpackLine() : readBytes(line_.data(), line_.size()))) {
      return false;
    }
    dpiPixel* row = image_.row(y);
    for (int32_t x = 0; x < image_.width; x++) row[x] = pixelAt(x);
    if (header_.descriptor & RIGHT_TO_LEFT) std::reverse(row, row + image_.width);
    return true;
  }

 private:
  bool readBytes(uint8_t* to, size_t size) { return dfuFileRead(stream_, size, 1, to) == 0; }

  // Reads a row of a compressed picture. The last packet (a run or a sequence of pixels) can
  // continue in the next row.
  bool unpackLine() {
    for (size_t at = 0; at < line_.size();) {
      if (packetLeft_ == 0) {
        const int head = dfuFileReadChar(stream_);
        if (head < 0) return false;
        packetLeft_ = (head & 0x7F) + 1;
        isRun_ = head & 0x80;
        if (isRun_ && !readBytes(repeated_, pixelSize_)) return false;
      }
      const size_t count = std::min(packetLeft_, (line_.size() - at) / pixelSize_);
      if (!isRun_ && !readBytes(&line_[at], count * pixelSize_)) return false;
      for (size_t i = 0; isRun_ && i < count; i++) {
        memcpy(&line_[at + i * pixelSize_], repeated_, pixelSize_);
      }
      at += count * pixelSize_;
      packetLeft_ -= count;
    }
    return true;
  }

  dpiPixel pixelAt(int32_t x) const {
    if (header_.depth == 1) {
      const auto grey = static_cast<uint8_t>(line_[x / 8] >> (x & 7) & 1 ? 255 : 0);
      return {grey, grey, grey};
    }
    const uint8_t* bytes = &line_[x * pixelSize_];
    const Colour colour = header_.depth == 8 ? map_[*bytes] : colourFrom(bytes, header_.depth);
    return {colour.red, colour.green, colour.blue,
            header_.depth == 32 ? alphaFrom(bytes[3]) : uint8_t{255}};
  }

  dfuFile* stream_;
  dpiImage& image_;
  const TgaHeader& header_;
  const size_t pixelSize_;
  Colour map_[256];
  std::vector<uint8_t> line_ = std::vector<uint8_t>(
      header_.depth == 1 ? (header_.width + 7) / 8 : header_.width * pixelSize_);

  size_t packetLeft_ = 0;  // pixels left in the current packet
  bool isRun_ = false;
  uint8_t repeated_[4];
};

}  // namespace

int dpiTgaLoad(dpiImageFile* file) {
  TgaHeader header;
  if (!dpiRead(file->stream, &header)) return dpgError(6032, 1, "Failed to read TGA header.\n");
  const int content = header.imageType & ~PACKED;
  if (content < MAPPED || content > GREY) {
    return dpgError(6033, 1, "TGA file is of unknown type, cannot convert.\n");
  }
  if (!isSupported(header)) return dpiRefuse(file, "has pixels of a size that can't be read");

  dpiImage& image = file->image;
  image.kind = kindOf(header);
  TgaReader reader(file, header);
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT,
             "TGA Loading file, type=%d, width=%d, hight=%d, bits=%d\n", image.kind, header.width,
             header.height, header.depth);
  if (dfuFileSkip(file->stream, header.idLength) != 0 || !reader.readMap()) {
    return dpgError(6032, 1, "Failed to read TGA header.\n");
  }
  // The last argument is the number of pixels that one byte can produce: a packet of two bytes can
  // produce 128 pixels, or eight times as many if a pixel has one bit.
  if (dpiImageAllocStorage(file, header.width, header.height, 512) != 0) return -1;
  for (int32_t i = 0; i < image.height; i++) {
    const int32_t y = header.descriptor & TOP_DOWN ? image.height - 1 - i : i;
    if (!reader.readRow(y)) return dpgError(6034, 1, "Reading TGA line %d\n", y);
  }
  return 0;
}

int dpiTgaSave(dpiImageFile* target, const dpiImageFile* source) {
  const dpiImage& image = source->image;
  if (image.width > UINT16_MAX || image.height > UINT16_MAX) {
    return dpiRefuse(target, "can't be written: TGA has no pictures of that size");
  }
  const bool hasAlpha = image.kind & DPI_ALPHA;
  const bool hasColour = image.kind & (DPI_ALPHA | DPI_COLOUR);
  TgaHeader header;
  header.imageType = hasColour ? TRUE_COLOUR : GREY;
  header.width = static_cast<uint16_t>(image.width);
  header.height = static_cast<uint16_t>(image.height);
  header.depth = static_cast<uint8_t>(8 * (hasAlpha + 1 + (hasColour ? 2 : 0)));
  dfuFileWrite(target->stream, 1, sizeof header, &header);
  for (const dpiPixel& pixel : image.pixels) {
    const uint8_t bytes[] = {pixel.blue, pixel.green, pixel.red, storedAlpha(pixel.alpha)};
    dfuFileWrite(target->stream, header.depth / 8, 1, hasColour ? bytes : &pixel.red);
  }
  return 0;
}
