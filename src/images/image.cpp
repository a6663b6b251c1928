/*
 * Allocates pixel storage for the format readers after checking the size, turns pictures grey,
 * resamples them, and provides the module's error and dump functions. dpiInit has to run first,
 * since monitor output goes through the module number that it stores in dpiModule. Resampling
 * works backwards: for a new pixel, rotate and the other settings give a point of the old picture,
 * and pixelAt turns both coordinates into valid indexes.
 */
#include "images/image.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "images/formats.h"

int32_t dpiModule = 0;

namespace {

constexpr int64_t kMostPixels = int64_t{1} << 28;  // 1 GB of memory

struct Place {
  double x, y;
};

// The picture is rotated counter-clockwise around its centre. Returns which point of the original
// picture is then seen at `p`.
Place rotate(const dpiImage& image, double degrees, Place p) {
  const int width = image.width;
  const int height = image.height;
  // Quarter turns do without sine and cosine, so whole coordinates stay whole. With a width of 4
  // and 90 degrees, (0, 0) gives (0, 3). If the picture isn't square, the result may lie outside
  // it; pixelAt deals with that.
  if (degrees == 0 || degrees == 360) return p;
  if (degrees == 90) return {p.y, width - p.x - 1};
  if (degrees == 180) return {width - p.x - 1, height - p.y - 1};
  if (degrees == 270) return {height - p.y - 1, p.x};
  const double angle = degrees * 3.1415927 / -180;
  const double c = cos(angle);
  const double s = sin(angle);
  const double dx = p.x - width / 2;
  const double dy = p.y - height / 2;
  return {trunc((fabs(height * s) + fabs(width * c)) * 0.5) + dx * c - dy * s,
          trunc((fabs(height * c) + fabs(width * s)) * 0.5) + dy * c + dx * s};
}

// For a size of 4, -1 becomes 0 with `clamp` and 3 without it, while 5 becomes 3 or 1. `size` must
// be at least 1.
int32_t pixelAt(double coordinate, int32_t size, bool clamp) {
  if (coordinate < 0 || coordinate > size - 1) {
    if (clamp) return coordinate < 0 ? 0 : size - 1;
    coordinate = fmod(coordinate, size);
    if (coordinate < 0) coordinate += size;
  }
  // Adding `size` to a tiny negative coordinate can give exactly `size`, which is outside the
  // picture.
  return std::min(static_cast<int32_t>(coordinate), size - 1);
}

void dump(const char* what, const char* name, int code, const void* bytes, size_t size) {
  if (!dpgMonitorIsOn(dpiModule, DPI_MONITOR_DUMP)) return;
  dpgMonitor(dpiModule, DPI_MONITOR_DUMP, "Writing %s data to file %s\n", what, name);
  FILE* file = dpgFopen(name, "wb+");
  if (!file || fwrite(bytes, 1, size, file) != size) {
    dpgError(code, 1, "Failed to open %s save file\n", name);
  }
  if (file) fclose(file);
}

}  // namespace

void dpiInit() {
  if (dpiModule) return;
  dfuInit();
  dpiModule = dpgMonitorModuleRegister("dpi");
  dpgMonitorModuleSetInfo(
      dpiModule, "Image Library", DPG_VERSION,
      "1 loaded pictures, 2 opened files, 10000 formats, 20000 write what was read");
}

int dpiRefuse(const dpiImageFile* file, const char* reason) {
  return dpgError(6046, 1, "Image file [%s] %s\n", file->name.c_str(), reason);
}

// For a file that is only checked, 0 counts as success, so a kind that can't be converted still
// passes. A real load gets the error.
int dpiRefuseKind(const dpiImageFile* file, const char* reason) {
  return file->isCopied ? 0 : dpiRefuse(file, reason);
}

int64_t dpiBytesLeft(dfuFile* stream) {
  return std::max<int64_t>(dfuFileSize(stream) - dfuFileTell(stream), 0);
}

// The limit by file size keeps a few bytes from claiming a huge picture. With 1000 bytes and one
// pixel per byte, 50 x 20 passes, but 51 x 20 fails, as 51 exceeds 1000 / 20.
int dpiImageAllocStorage(dpiImageFile* file, int64_t width, int64_t height, int64_t pixelsPerByte) {
  const int64_t most = std::min(kMostPixels, dfuFileSize(file->stream) * pixelsPerByte);
  // `most` is the largest allowed number of pixels. It is divided by the height, since the product
  // of two sizes from a damaged file could overflow.
  if (width <= 0 || height <= 0 || width > most / height) {
    return dpiRefuse(file, "states a size that it can't have");
  }
  dpiImage& image = file->image;
  image.width = static_cast<int32_t>(width);
  image.height = static_cast<int32_t>(height);
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "Allocating 24-bit storage\n");
  // After clear(), resize() makes every pixel opaque black, even if the image held a picture
  // before.
  image.pixels.clear();
  image.pixels.resize(width * height);
  return 0;
}

void dpiDumpPalette(const void* table, size_t size) {
  dump("palette", "PALETTE", 6024, table, size);
}

void dpiDumpPicture(const dpiImage& image) {
  dump("raw picture", "PICTURE", 6025, image.pixels.data(), image.pixels.size() * sizeof(dpiPixel));
}

void dpiImageToGrey(dpiImage* image) {
  for (dpiPixel& pixel : image->pixels) {
    // Adding 1 rounds to the nearest value: a sum of 5 gives 2, a sum of 4 gives 1. Pixels that
    // are already grey keep their value.
    const int grey = (pixel.red + pixel.green + pixel.blue + 1) / 3;
    pixel.red = pixel.green = pixel.blue = static_cast<uint8_t>(grey);
  }
}

int dpiImageResample(dpiImage* image, const dpiResampling& way) {
  if (image->pixels.empty() || way.scale[0] == 0 || way.scale[1] == 0) return -1;
  std::vector<dpiPixel> pixels(image->pixels.size());
  auto to = pixels.begin();
  for (int32_t y = 0; y < image->height; y++) {
    for (int32_t x = 0; x < image->width; x++) {
      Place from = rotate(*image, way.angle, {x * way.scale[0], y * way.scale[1]});
      from.x += way.offset[0];
      from.y += way.offset[1];
      // Without `clamp`, columns 0 to 3 of a picture 4 wide then read 0, 3, 2, 1. An offset of -3
      // makes that 3, 2, 1, 0.
      if (way.flip[0]) from.x = -from.x;
      if (way.flip[1]) from.y = -from.y;
      *to++ = image->row(
          pixelAt(from.y, image->height, way.clamp))[pixelAt(from.x, image->width, way.clamp)];
    }
  }
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "Setting 24-bit storage\n");
  image->pixels = std::move(pixels);
  return 0;
}
