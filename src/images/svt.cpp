// SVT textures: squares with a side of 64, 128 or 256 pixels and no header. A pixel has 32 bits,
// little-endian:
//
//   bits 24-31 red, 16-23 green, 9-15 the upper seven bits of blue; 8 is set if the pixel is opaque
#include <cmath>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {
constexpr uint32_t kOpaque = 0x100;
}

// There is no header to read, so the side comes from the file size alone: 16384 bytes are 4096
// pixels, which gives a side of 64.
int dpiSvtLoad(dpiImageFile* file) {
  const int64_t size = dfuFileSize(file->stream);
  const int64_t count = size / 4;
  const auto side = static_cast<int64_t>(sqrt(static_cast<double>(count)));
  // Multiplying back also catches sizes that the division by 4 rounded down: 16386 bytes give a
  // side of 64 too, but 64 * 64 * 4 is 16384. An empty file passes here with side 0 and is refused
  // by the next check.
  if (side * side * 4 != size) {
    return dpgError(6029, 1, "SVT file is not a prefect square %d, %d, %d\n",
                    static_cast<int>(size), static_cast<int>(count), static_cast<int>(side));
  }
  if (side != 64 && side != 128 && side != 256) {
    return dpgError(6030, 1, "SVT Source file is invalid size. Size is %d\n",
                    static_cast<int>(side));
  }
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "SVT image info - width %d height %d\n",
             static_cast<int>(side), static_cast<int>(side));

  if (dpiImageAllocStorage(file, side, side, 1) != 0) return -1;
  file->image.kind = DPI_COLOUR;
  for (dpiPixel& pixel : file->image.pixels) {
    uint32_t word;
    if (!dpiRead(file->stream, &word)) {
      return dpgError(6031, 1, "Reading line %d\n", static_cast<int>(count));
    }
    const bool isOpaque = word & kOpaque;
    // The mask keeps the opacity flag out of blue, whose lowest bit it would otherwise become.
    pixel = {static_cast<uint8_t>(word >> 24), static_cast<uint8_t>(word >> 16),
             static_cast<uint8_t>(word >> 8 & 0xFE), static_cast<uint8_t>(isOpaque ? 255 : 0)};
    // One transparent pixel is enough to give the whole picture an alpha channel.
    if (!isOpaque) file->image.kind |= DPI_ALPHA;
  }
  return 0;
}

int dpiSvtSave(dpiImageFile* target, const dpiImageFile* source) {
  for (const dpiPixel& pixel : source->image.pixels) {
    // Blue loses its lowest bit to make room for the flag, so 0x41 is loaded again as 0x40.
    const uint32_t colour = pixel.red << 24 | pixel.green << 16 | (pixel.blue & 0xFE) << 8;
    // Alpha shrinks to one bit: 127 comes back as 0, 128 as 255.
    dfuFileWriteUInt(target->stream, colour | (pixel.alpha >= 128 ? kOpaque : 0));
  }
  return 0;
}
