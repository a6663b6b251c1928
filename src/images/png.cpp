// Writes PNG pictures with libpng, and checks existing ones before they are passed on.
#include <png.h>

#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "images/error_exit.h"
#include "images/formats.h"

namespace {

// In dots per inch; with zero or less, no resolution is written.
int pngResolution = 0;

// libpng requires that its error handler doesn't return, so this one jumps to the dpiErrorExit
// handed over when the png structure was created.
[[noreturn]] void exitOnError(png_structp png, png_const_charp message) {
  dpgPrint("%s\n", message);
  longjmp(static_cast<dpiErrorExit*>(png_get_error_ptr(png))->back, 1);
}

void printWarning(png_structp, png_const_charp message) { dpgPrint("%s\n", message); }

// Keeps libpng's structures outside the function that a jump may leave, so the destructor can
// release them after success and failure alike. It also copes with pointers that are still null.
struct Writer {
  Writer() = default;
  ~Writer() { png_destroy_write_struct(&png, &info); }
  Writer(const Writer&) = delete;

  png_structp png = nullptr;
  png_infop info = nullptr;
  dpiErrorExit exit;
};

// The caller provides `row`, with up to four bytes for each pixel, because a jump out of this
// function would skip the destructor of a buffer created here.
void writePicture(Writer* writer, FILE* stream, const dpiImage& image, uint8_t* row) {
  png_structp png = writer->png =
      png_create_write_struct(PNG_LIBPNG_VER_STRING, &writer->exit, exitOnError, printWarning);
  // Without a png structure, png_error can't be used, so the jump is made directly.
  if (!png) longjmp(writer->exit.back, 1);
  writer->info = png_create_info_struct(png);
  if (!writer->info) png_error(png, "Not enough memory");

  const bool hasAlpha = image.kind & DPI_ALPHA;
  png_init_io(png, stream);
  png_set_IHDR(png, writer->info, image.width, image.height, 8,
               hasAlpha ? PNG_COLOR_TYPE_RGBA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (pngResolution > 0) {
    // PNG stores whole pixels per metre: 300 dots per inch give 300 / 0.0254 = 11811.02, cut to
    // 11811.
    const auto perMetre = static_cast<png_uint_32>(pngResolution / 0.0254);
    png_set_pHYs(png, writer->info, perMetre, perMetre, PNG_RESOLUTION_METER);
  }
  png_write_info(png, writer->info);
  // PNG wants the top row first, while row 0 of the image is the bottom one.
  for (int32_t y = image.height - 1; y >= 0; y--) {
    uint8_t* to = row;
    for (const dpiPixel* pixel = image.row(y); pixel < image.row(y) + image.width; pixel++) {
      *to++ = pixel->red;
      *to++ = pixel->green;
      *to++ = pixel->blue;
      if (hasAlpha) *to++ = pixel->alpha;
    }
    png_write_row(png, row);
  }
  png_write_end(png, nullptr);
}

struct Checker {
  Checker() = default;
  ~Checker() { png_destroy_read_struct(&png, &info, nullptr); }
  Checker(const Checker&) = delete;

  png_structp png = nullptr;
  png_infop info = nullptr;
  dpiErrorExit exit;
};

void readHeader(Checker* checker, FILE* stream) {
  // Prints nothing, since dpiPngCheck reports the failure itself.
  const auto leave = [](png_structp png, png_const_charp) {
    longjmp(static_cast<dpiErrorExit*>(png_get_error_ptr(png))->back, 1);
  };
  png_structp png = checker->png = png_create_read_struct(
      PNG_LIBPNG_VER_STRING, &checker->exit, leave, [](png_structp, png_const_charp) {});
  if (png) checker->info = png_create_info_struct(png);
  // Reached with a null info if either structure couldn't be created.
  if (!checker->info) longjmp(checker->exit.back, 1);
  // Texts beside the picture can be 1,000 times as large as in the file, so none is read.
  constexpr png_uint_32 kNone = 1;
  // Zero would mean no limit to libpng. The limit must be set before png_read_info, which already
  // reads the chunks ahead of the pixels.
  png_set_chunk_cache_max(png, kNone);
  png_init_io(png, stream);
  png_read_info(png, checker->info);
}

// Decodes the whole picture just to let libpng find errors; every row overwrites the last. The
// header must have been read before.
void readRows(const Checker& checker, uint8_t* row) {
  // An interlaced picture takes seven passes over its full height, any other takes one.
  const int passes = png_set_interlace_handling(checker.png);
  const png_uint_32 height = png_get_image_height(checker.png, checker.info);
  for (int pass = 0; pass < passes; pass++) {
    for (png_uint_32 y = 0; y < height; y++) png_read_row(checker.png, row, nullptr);
  }
  // Reads on to the end chunk, so a file cut off after its last row fails too.
  png_read_end(checker.png, nullptr);
}

}  // namespace

bool dpiPngCheck(const dpiImageFile* file) {
  Checker checker;
  if (dpiAttempt(&checker.exit, [&] { readHeader(&checker, file->stream->stream); })) {
    // The size is known only once the header is read, and the buffer lives outside both attempts,
    // so a jump can't skip its release.
    std::vector<uint8_t> row(png_get_rowbytes(checker.png, checker.info));
    if (dpiAttempt(&checker.exit, [&] { readRows(checker, row.data()); })) return true;
  }
  dpiRefuse(file, dpiImageFileIsPng(file->name.c_str()) ? "is damaged" : "is no PNG picture");
  return false;
}

void dpiPngSetResolution(int dpi) { pngResolution = dpi; }

int dpiPngSave(dpiImageFile* target, const dpiImageFile* source) {
  const dpiImage& image = source->image;
  Writer writer;
  // Four bytes for each pixel suffice with or without alpha. The cast comes first so that the
  // product can't overflow an int.
  std::vector<uint8_t> row(static_cast<size_t>(image.width) * 4);
  if (dpiAttempt(&writer.exit,
                 [&] { writePicture(&writer, target->stream->stream, image, row.data()); })) {
    return 0;
  }
  return dpgError(6015, 1, "Failed in writing to destination file [%s]\n", target->name.c_str());
}
