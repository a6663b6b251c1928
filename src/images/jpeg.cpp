// Reads and writes JPEG pictures with libjpeg.
#include <cstdio>
// jpeglib.h uses the type FILE, so <cstdio> must come first.
#include <jerror.h>
#include <jpeglib.h>

#include <algorithm>
#include <initializer_list>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "images/error_exit.h"
#include "images/formats.h"

namespace {

int quality = 90;
int jpegResolution = 0;

void printMessage(j_common_ptr info) {
  char text[JMSG_LENGTH_MAX];
  info->err->format_message(info, text);
  dpgPrint("%s\n", text);
}

[[noreturn]] void exitOnError(j_common_ptr info) {
  info->err->output_message(info);
  longjmp(static_cast<dpiErrorExit*>(info->client_data)->back, 1);
}

// Called by libjpeg for each of its messages. libjpeg only warns about damaged data and fills the
// gap with grey. Such a picture must not be passed on, so these warnings are treated as errors.
void refuseDamage(j_common_ptr info, int level) {
  constexpr int kWarning = -1;
  const auto damages = {JWRN_JPEG_EOF, JWRN_HIT_MARKER, JWRN_HUFF_BAD_CODE, JWRN_MUST_RESYNC};
  const int code = info->err->msg_code;
  if (level == kWarning && std::find(damages.begin(), damages.end(), code) != damages.end()) {
    exitOnError(info);
  }
}

// A compressor or decompressor of libjpeg. The destructor releases the library's memory, even after
// an error.
template <class Info>
struct Codec {
  Codec() {
    info.err = jpeg_std_error(&errors);
    info.client_data = &exit;
    errors.error_exit = exitOnError;
    errors.emit_message = refuseDamage;
    errors.output_message = printMessage;
  }
  ~Codec() { jpeg_destroy(reinterpret_cast<j_common_ptr>(&info)); }
  Codec(const Codec&) = delete;

  Info info = {};
  jpeg_error_mgr errors;
  dpiErrorExit exit;
};

bool readHeader(Codec<jpeg_decompress_struct>* codec, FILE* stream) {
  jpeg_decompress_struct* info = &codec->info;
  return stream && dpiAttempt(&codec->exit, [=] {
           jpeg_create_decompress(info);
           jpeg_stdio_src(info, stream);
           jpeg_read_header(info, TRUE);
         });
}

// Returns the number of scans in a picture, and moves back to the start of the file. A progressive
// picture has about ten. Each scan takes time for the whole picture, though it can have only a few
// bytes.
int countScans(FILE* stream) {
  enum { FILL = 0xFF, STUFFED = 0, TEM = 1, RST0 = 0xD0, SOI = 0xD8, EOI = 0xD9, SOS = 0xDA };
  int count = 0;
  for (int byte = getc(stream); byte != EOF; byte = getc(stream)) {
    if (byte != FILL) continue;
    while (byte == FILL) byte = getc(stream);
    if (byte == EOI) break;
    if (byte == STUFFED || byte == TEM || (byte >= RST0 && byte <= SOI)) continue;
    if (byte == SOS) count++;
    // All other markers are followed by the length of their data, which includes the length itself.
    const int high = getc(stream), length = high * 256 + getc(stream);
    if (length > 2) fseek(stream, length - 2, SEEK_CUR);
  }
  rewind(stream);
  return count;
}

JSAMPROW allocateRow(j_common_ptr info, JDIMENSION width, int components) {
  return info->mem->alloc_sarray(info, JPOOL_IMAGE, width * components, 1)[0];
}

// Returns the colour of a pixel with one to four samples: grey, red, green and blue, or the shares
// of paper that cyan, magenta, yellow and black ink leave white. `isInk` says that the four samples
// are the shares of ink instead.
dpiPixel colourOf(const uint8_t* sample, int count, bool isInk) {
  if (count == 1) return {sample[0], sample[0], sample[0]};
  if (count == 3) return {sample[0], sample[1], sample[2]};
  const auto white = [=](int i) { return isInk ? 255 - sample[i] : sample[i]; };
  const auto mixed = [=](int i) { return static_cast<uint8_t>(white(i) * white(3) / 255); };
  return {mixed(0), mixed(1), mixed(2)};
}

// Reads all rows; libjpeg returns them from the top down.
void readRows(jpeg_decompress_struct* info, dpiImage* image) {
  jpeg_start_decompress(info);
  const int components = info->output_components;
  JSAMPROW row = allocateRow(reinterpret_cast<j_common_ptr>(info), info->output_width, components);
  while (info->output_scanline < info->output_height) {
    if (jpeg_read_scanlines(info, &row, 1) != 1) continue;
    dpiPixel* pixel = image->row(image->height - static_cast<int32_t>(info->output_scanline));
    for (const uint8_t* sample = row; sample < row + image->width * components;
         sample += components) {
      // Programs that write the Adobe marker store the white shares.
      *pixel++ = colourOf(sample, components, !info->saw_Adobe_marker);
    }
  }
  jpeg_finish_decompress(info);
}

void writeRows(jpeg_compress_struct* info, FILE* stream, const dpiImage& image) {
  jpeg_create_compress(info);
  jpeg_stdio_dest(info, stream);
  info->image_width = image.width;
  info->image_height = image.height;
  info->input_components = 3;
  info->in_color_space = JCS_RGB;
  jpeg_set_defaults(info);
  jpeg_set_quality(info, quality, TRUE);
  if (jpegResolution > 0) {
    info->density_unit = 1;  // dots per inch
    info->X_density = info->Y_density = static_cast<UINT16>(jpegResolution);
  }
  jpeg_start_compress(info, TRUE);
  JSAMPROW row = allocateRow(reinterpret_cast<j_common_ptr>(info), image.width, 3);
  for (int32_t y = image.height - 1; y >= 0; y--) {
    uint8_t* sample = row;
    for (const dpiPixel* pixel = image.row(y); pixel < image.row(y) + image.width; pixel++) {
      *sample++ = pixel->red;
      *sample++ = pixel->green;
      *sample++ = pixel->blue;
    }
    jpeg_write_scanlines(info, &row, 1);
  }
  jpeg_finish_compress(info);
}

}  // namespace

void dpiJpegSetQuality(int value) { quality = value; }
void dpiJpegSetResolution(int dpi) { jpegResolution = dpi; }

bool dpiJpegIdentify(dfuFile* stream) {
  Codec<jpeg_decompress_struct> codec;
  codec.errors.output_message = [](j_common_ptr) {};
  const bool isJpeg = readHeader(&codec, stream->stream);
  return dfuFileSeek(stream, 0, SEEK_SET) == 0 && isJpeg;
}

int dpiJpegLoad(dpiImageFile* file) {
  const auto fail = [file] {
    return dpgError(6014, 1, "Read error while reading file [%s]\n", file->name.c_str());
  };
  constexpr int kMostScans = 100;
  if (countScans(file->stream->stream) > kMostScans) return fail();
  Codec<jpeg_decompress_struct> codec;
  jpeg_decompress_struct* info = &codec.info;
  if (!readHeader(&codec, file->stream->stream)) return fail();
  const bool isGrey = info->out_color_space == JCS_GRAYSCALE;
  if (!isGrey && info->out_color_space != JCS_RGB && info->out_color_space != JCS_CMYK) {
    return dpiRefuseKind(file, "has colours of a kind that can't be read");
  }
  dpiImage* image = &file->image;
  image->kind = isGrey ? 0 : DPI_COLOUR;
  if (dpiImageAllocStorage(file, info->image_width, info->image_height, DPI_COMPRESSED) != 0) {
    return -1;
  }
  return dpiAttempt(&codec.exit, [=] { readRows(info, image); }) ? 0 : fail();
}

int dpiJpegSave(dpiImageFile* target, const dpiImageFile* source) {
  Codec<jpeg_compress_struct> codec;
  if (dpiAttempt(&codec.exit,
                 [&] { writeRows(&codec.info, target->stream->stream, source->image); })) {
    return 0;
  }
  return dpgError(6015, 1, "Failed in writing to destination file [%s]\n", target->name.c_str());
}
