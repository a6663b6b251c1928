// Reads TIFF pictures with libtiff: the first picture of a file.
#include <tiffio.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <memory>

#include "foundation/dpg/error.h"
#include "images/formats.h"
#include "platform/plat/path.h"

namespace {

std::string textOf(const char* module, const char* format, va_list arguments) {
  char text[1024];
  vsnprintf(text, sizeof text, format, arguments);
  return module ? std::string(module) + ":" + text : text;
}

// libtiff calls these functions to report errors and warnings. They return 1, so that it doesn't
// also call the process-wide handlers, which belong to the program that has loaded this library.
int reportError(TIFF*, void*, const char* module, const char* format, va_list arguments) {
  dpgError(module ? 6035 : 6036, 2, "TIFF:%s.\n", textOf(module, format, arguments).c_str());
  return 1;
}

int reportWarning(TIFF*, void*, const char* module, const char* format, va_list arguments) {
  dpgWarning(2, "TIFF:%s.\n", textOf(module, format, arguments).c_str());
  return 1;
}

struct CloseTiff {
  void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using Tiff = std::unique_ptr<TIFF, CloseTiff>;

// Opens a TIFF file. `most` is the largest piece of memory in bytes that libtiff may allocate,
// whatever the file contains.
Tiff openTiff(const std::string& name, int64_t most) {
  TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
  if (!options) return nullptr;
  TIFFOpenOptionsSetMaxSingleMemAlloc(options, most);
  TIFFOpenOptionsSetErrorHandlerExtR(options, reportError, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options, reportWarning, nullptr);
  Tiff tiff(TIFFOpenExt(plat::ExistingPath(name).c_str(), "r", options));
  TIFFOpenOptionsFree(options);
  return tiff;
}

int32_t kindOf(TIFF* tiff, int samples) {
  if (samples >= 4) return DPI_COLOUR | DPI_ALPHA;
  if (samples == 3) return DPI_COLOUR;
  uint16_t* colours[3];
  const bool hasMap = TIFFGetField(tiff, TIFFTAG_COLORMAP, &colours[0], &colours[1], &colours[2]);
  return (hasMap ? DPI_COLOUR : 0) + (samples == 2 ? DPI_ALPHA : 0);
}

// Returns how many pixels one byte can produce. Fax compression can store a whole row in a single
// bit, however long the row is.
int64_t pixelsPerByte(TIFF* tiff, int64_t width) {
  uint16_t compression = COMPRESSION_NONE;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_COMPRESSION, &compression);
  constexpr int64_t kWidest = 1 << 16;
  const bool isFax = compression == COMPRESSION_CCITTFAX3 || compression == COMPRESSION_CCITTFAX4;
  return isFax ? std::max(DPI_COMPRESSED, 8 * std::min(width, kWidest)) : DPI_COMPRESSED;
}

// libtiff returns colours that are multiplied by the pixel's alpha. In a picture, alpha doesn't
// change the colours, so divides them by it again. Pictures that don't say what their fourth sample
// is are left as they are, since libtiff hasn't changed them.
void divideByAlpha(TIFF* tiff, dpiImage* image) {
  uint16_t count = 0;
  const uint16_t* extra = nullptr;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &count, &extra);
  if (!(image->kind & DPI_COLOUR) || count == 0 || extra[0] == EXTRASAMPLE_UNSPECIFIED) return;
  for (dpiPixel& pixel : image->pixels) {
    if (pixel.alpha == 0 || pixel.alpha == 255) continue;
    for (uint8_t* part : {&pixel.red, &pixel.green, &pixel.blue}) {
      *part = static_cast<uint8_t>(std::min(255, (*part * 255 + pixel.alpha / 2) / pixel.alpha));
    }
  }
}

}  // namespace

int dpiTiffLoad(dpiImageFile* file) {
  const Tiff tiff =
      openTiff(file->name, dpiBytesLeft(file->stream) * DPI_COMPRESSED * int64_t{sizeof(dpiPixel)});
  if (!tiff) return -1;
  char reason[1024] = "";
  if (!TIFFRGBAImageOK(tiff.get(), reason)) {  // such as numbers with a decimal point
    return dpiRefuseKind(file, ("can't be read: " + std::string(reason)).c_str());
  }
  uint32_t width = 0;
  uint32_t height = 0;
  uint16_t samples = 1;
  TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
  TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, &samples);

  dpiImage& image = file->image;
  image.kind = kindOf(tiff.get(), samples);
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "TIF image info - width %u height %u, type %x:%x\n",
             width, height, samples, image.kind);
  if (dpiImageAllocStorage(file, width, height, pixelsPerByte(tiff.get(), width)) != 0) return -1;
  constexpr int kStopAtDamage = 1;
  if (!TIFFReadRGBAImage(tiff.get(), width, height,
                         reinterpret_cast<uint32_t*>(image.pixels.data()), kStopAtDamage)) {
    return -1;
  }
  divideByAlpha(tiff.get(), &image);
  return 0;
}
