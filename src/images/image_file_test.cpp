/*
 * Tests reading, checking and writing of picture files through the public functions. The input
 * comes from three sources: sample files in PICTURES, files that the module has just written, and
 * contents put together byte by byte with helpers such as bytes, littleEndian and bitmap. Results
 * are compared as pixels, as text or as exact file contents, and failures by the code or text of
 * the last error. The tests share one folder and reuse names in it, so each writes a file before
 * it reads it. The last error is shared too and has to be cleared before the call under test.
 */
#include "images/image_file.h"

#include <gtest/gtest.h>
#include <png.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <zlib.h>

#include <random>

#include "foundation/dpg/error.h"
#include "images/test_pictures.h"
#include "platform/plat/test_folder.h"

namespace {

// Names are appended to `folder.path` without a separator, so the path must end with one.
const TestFolder folder;

// Clearing the last error first makes sure that a code read afterwards belongs to this load. The
// status and the pointer must also agree: a file with 0, null with -1.
std::unique_ptr<dpiImageFile> load(const std::string& path, uint32_t accepted = DPI_ACCEPT_ALL) {
  dpgErrorClearLast();
  std::unique_ptr<dpiImageFile> file;
  const int status = dpiImageFileLoad(path.c_str(), &file, accepted);
  EXPECT_EQ(status, file ? 0 : -1);
  return file;
}

// Returns the greatest difference between two colour values, or 256 if the sizes differ.
int difference(const dpiImage& a, const dpiImage& b) {
  // Two channel values differ by 255 at most, so 256 exceeds every tolerance. The kinds aren't
  // compared here; the tests do that themselves.
  if (a.width != b.width || a.height != b.height || a.pixels.size() != b.pixels.size()) return 256;
  int greatest = 0;
  for (size_t i = 0; i < a.pixels.size(); i++) {
    const dpiPixel &p = a.pixels[i], &q = b.pixels[i];
    greatest = std::max({greatest, abs(p.red - q.red), abs(p.green - q.green), abs(p.blue - q.blue),
                         abs(p.alpha - q.alpha)});
  }
  return greatest;
}

// Returns the pixels as text, such as "1,2,3,255 4,5,6,255 ", starting at the top left corner.
std::string shown(const dpiImage& image) {
  std::string text;
  // Row 0 is the bottom, so the loop starts at the last row to give the text in reading order.
  for (int y = image.height - 1; y >= 0; y--) {
    for (int x = 0; x < image.width; x++) {
      const dpiPixel& p = image.row(y)[x];
      // An alpha of 255 is left out, and other values follow a slash: an opaque pixel is "1,2,3 ",
      // a fully transparent one "1,2,3/0 ".
      text += std::to_string(p.red) + "," + std::to_string(p.green) + "," + std::to_string(p.blue) +
              (p.alpha == 255 ? "" : "/" + std::to_string(p.alpha)) + " ";
    }
  }
  return text;
}

// The pair of pointers lets values above 127 be converted to char, which braces around the numbers
// themselves would reject as narrowing. Zero bytes are kept, whereas a plain literal would end at
// the first one.
std::string bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

// The type decides the length: an int gives four bytes, a uint16_t two. The bytes are copied as
// they lie in memory, so the name holds on little-endian machines.
template <class T>
std::string littleEndian(T number) {
  return {reinterpret_cast<const char*>(&number), sizeof number};
}

// The headers of a BMP file, followed by `rest`, which ends with the pixels.
std::string bitmap(int width, int height, int bits, int compression, const std::string& rest) {
  // The pixels start at 14 + 40 = 54, or at 66 if three colour masks of four bytes each come
  // before them. The size of the file is given as 0. A negative height means that the top row
  // comes first. The 20 zeros fill the second header up to its 40 bytes.
  return "BM" + littleEndian(0) + littleEndian(0) + littleEndian(compression ? 66 : 54) +
         littleEndian(40) + littleEndian(width) + littleEndian(height) + bytes({1, 0, bits, 0}) +
         littleEndian(compression) + std::string(20, 0) + rest;
}

}  // namespace

// ---- Files of other programs

TEST(dpiImageFile, ReadsWhatAnotherProgramWrote) {
  // The samples show one of three pictures: testPicture itself, a grey ramp, or a black and white
  // pattern.
  enum Picture { COLOUR, GREY, BITS };
  const struct {
    const char* name;
    dpiFileType type;
    Picture picture;
    int tolerance;
  } cases[] = {
      {"colour.bmp", DPI_FILE_BMP, COLOUR, 0},       {"colour_v4.bmp", DPI_FILE_BMP, COLOUR, 0},
      {"palette.bmp", DPI_FILE_BMP, COLOUR, 0},      {"bits.bmp", DPI_FILE_BMP, BITS, 0},
      {"colour.gif", DPI_FILE_GIF, COLOUR, 0},       {"interlaced.gif", DPI_FILE_GIF, COLOUR, 0},
      {"packed.tga", DPI_FILE_TGA, COLOUR, 0},       {"palette.tga", DPI_FILE_TGA, COLOUR, 0},
      {"grey.tga", DPI_FILE_TGA, GREY, 0},           {"packed.rgb", DPI_FILE_SGI, COLOUR, 0},
      {"plain.rgb", DPI_FILE_SGI, COLOUR, 0},        {"colour.tif", DPI_FILE_TIFF, COLOUR, 0},
      {"colour.jpg", DPI_FILE_JPEG, COLOUR, 3},      {"grey.jpg", DPI_FILE_JPEG, GREY, 1},
      {"progressive.jpg", DPI_FILE_JPEG, COLOUR, 3}, {"ink.jpg", DPI_FILE_JPEG, COLOUR, 6},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto file = load(std::string(PICTURES "/") + c.name);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->type, c.type);
    // The black and white BMP still counts as coloured; just the grey samples have kind 0.
    EXPECT_EQ(file->image.kind, c.picture == GREY ? 0 : DPI_COLOUR);
    dpiImage expected = testPicture(19, 13);
    for (int y = 0; y < 13 && c.picture != COLOUR; y++) {
      for (int x = 0; x < 19; x++) {
        // The ramp reaches 18 * 10 + 12 * 5 = 240 and so fits into a byte. The pattern has fields
        // three pixels wide and one high: in the top row, x = 0 to 2 is white and x = 3 to 5 is
        // black.
        const auto grey = static_cast<uint8_t>(c.picture == GREY ? x * 10 + y * 5
                                               : (x / 3 + y) % 2 ? 0
                                                                 : 255);
        // `y` counts from the top here, but rows count from the bottom, so y = 0 belongs to row
        // 12. Alpha keeps its default of 255.
        expected.row(12 - y)[x] = {grey, grey, grey};
      }
    }
    // JPEG loses detail, so its samples are the ones with a tolerance above 0.
    EXPECT_LE(difference(file->image, expected), c.tolerance);
  }
}

// The picture is white except for a black rectangle, so most rows take a single bit.
TEST(dpiImageFile, ReadsLargeFaxPicturesOfFewBytes) {
  // 16 million pixels from a small file test the limit in dpiImageAllocStorage: if the reader
  // allowed too few pixels per byte, this valid picture would be refused.
  const auto file = load(PICTURES "/fax.tif");
  ASSERT_TRUE(file);
  ASSERT_EQ(file->image.pixels.size(), 4000u * 4000);
  EXPECT_EQ(std::count_if(file->image.pixels.begin(), file->image.pixels.end(),
                          [](const dpiPixel& pixel) { return pixel.red == 0; }),
            20 * 30);
}

// The colours of a transparent pixel are those of the file, whether the file has them as they are
// (2) or multiplied by alpha (1).
TEST(dpiImageFile, ReadsColoursOfTransparentTiff) {
  const auto tiff = [](const std::string& pixels, uint32_t extraSample) {
    // The header takes 8 bytes and names 24 as the offset of the directory. The two pixels fill
    // bytes 8 to 15, and the four sample sizes of two bytes each fill 16 to 23, so the directory
    // follows directly. Other pixel counts would shift these offsets.
    std::string content =
        "II*" + bytes({0, 24, 0, 0, 0}) + pixels + bytes({8, 0, 8, 0, 8, 0, 8, 0});
    const uint32_t fields[][3] = {{256, 1, 2},   // width
                                  {257, 1, 1},   // height
                                  {258, 4, 16},  // bits of each sample, at offset 16
                                  {262, 1, 2},   // red, green and blue
                                  {273, 1, 8},   // offset of the pixels
                                  {277, 1, 4},   // samples of a pixel
                                  {279, 1, 8},   // bytes of all pixels
                                  {338, 1, extraSample}};
    content += littleEndian(static_cast<uint16_t>(std::size(fields)));
    for (const auto& [tag, count, value] : fields) {
      // An entry has 12 bytes: two for the tag, two for the type, four for the count and four for
      // the value. `3 << 16` puts type 3, a 16-bit number, behind the tag.
      content += littleEndian(tag | 3 << 16) + littleEndian(count) + littleEndian(value);
    }
    // Four zero bytes in place of the offset of a next directory say that there is none.
    return content + std::string(4, '\0');
  };
  // In the second file the colours are multiplied by 128 / 255: 200 becomes 100, 100 becomes 50
  // and 50 becomes 25. Dividing again gives 100 * 255 / 128 = 199.2, hence the tolerance of 1
  // below. The opaque pixel is the same in both files.
  const std::string paths[] = {
      folder.write("own.tif", tiff(bytes({200, 100, 50, 128, 9, 8, 7, 255}), 2)),
      folder.write("multiplied.tif", tiff(bytes({100, 50, 25, 128, 9, 8, 7, 255}), 1))};
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    const auto file = load(path);
    ASSERT_TRUE(file);
    // Starting from the loaded image takes over its width and height, so the comparison below is
    // about the pixels.
    dpiImage expected = file->image;
    expected.pixels = {{200, 100, 50, 128}, {9, 8, 7, 255}};
    EXPECT_LE(difference(file->image, expected), 1);
  }
}

TEST(dpiImageFile, ReadsWhatItWrote) {
  // The tolerances follow from the formats. TGA, for instance, keeps alpha in seven bits, so an
  // odd value such as 127 comes back as 126.
  const struct {
    const char* name;
    dpiFileType type;
    int32_t kind;
    int tolerance;
  } cases[] = {
      {"a.bmp", DPI_FILE_BMP, DPI_COLOUR, 0},
      {"a.jpg", DPI_FILE_JPEG, DPI_COLOUR, 30},  // colours have half the resolution
      {"a.rgb", DPI_FILE_SGI, DPI_COLOUR, 0},
      {"a.rgba", DPI_FILE_SGI, DPI_COLOUR | DPI_ALPHA, 0},
      {"a.int", DPI_FILE_SGI, 0, 0},
      {"a.inta", DPI_FILE_SGI, DPI_ALPHA, 0},
      {"a.svt", DPI_FILE_SVT, DPI_COLOUR, 1},
      {"a.tga", DPI_FILE_TGA, DPI_COLOUR, 0},
      {"b.tga", DPI_FILE_TGA, DPI_COLOUR | DPI_ALPHA, 1},
      {"c.tga", DPI_FILE_TGA, 0, 0},
      {"a.vtx", DPI_FILE_VTX, DPI_COLOUR, 0},
      {"b.vtx", DPI_FILE_VTX, DPI_COLOUR | DPI_ALPHA, 0},
      {"c.vtx", DPI_FILE_VTX, 0, 0},
      {"d.vtx", DPI_FILE_VTX, DPI_ALPHA, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dpiImageFile source("source");
    // An SVT file states no size. Its pixels must form a square that isn't too small, so it gets a
    // larger picture than the other formats.
    source.image = c.type == DPI_FILE_SVT ? testPicture(64, 64) : testPicture(19, 13);
    source.image.kind = c.kind;
    for (size_t i = 0; (c.kind & DPI_ALPHA) && i < source.image.pixels.size(); i++) {
      // 19 x 13 = 247 pixels, so each gets an alpha of its own, from 0 to 246, and mixed up pixels
      // would be noticed.
      source.image.pixels[i].alpha = static_cast<uint8_t>(i);
    }
    const std::string path = folder.path + c.name;
    ASSERT_EQ(dpiImageFileSave(path.c_str(), &source, c.type), 0);
    const auto file = load(path);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->type, c.type);
    EXPECT_EQ(file->image.kind, c.kind);
    // For kinds without colour, dpiImageFileSave has made `source.image` itself grey, so the
    // loaded file is compared with the grey picture and not with the coloured one from
    // testPicture.
    EXPECT_LE(difference(file->image, source.image), c.tolerance);
  }
}

TEST(dpiImageFile, WritesPng) {
  // The resolution is a setting of the whole module, so it is set back to 0 at the end for the
  // tests that follow.
  dpiPngSetResolution(72);
  for (const int32_t kind : {int32_t{DPI_COLOUR}, DPI_COLOUR | DPI_ALPHA}) {
    dpiImageFile source("source");
    source.image = testPicture(19, 13);
    source.image.kind = kind;
    // A single pixel that isn't opaque shows that alpha reaches the file with the pixel it belongs
    // to.
    if (kind & DPI_ALPHA) source.image.pixels[7].alpha = 100;
    const std::string path = folder.path + "a.png";
    ASSERT_EQ(dpiImageFileSave(path.c_str(), &source, DPI_FILE_PNG), 0);

    // The module can't load PNG, so libpng reads the file back.
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&png, path.c_str()));
    // This must be looked at before the next line replaces it: here `format` still describes the
    // file, afterwards it is the layout that is requested.
    EXPECT_EQ(png.format, kind & DPI_ALPHA ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB);
    png.format = PNG_FORMAT_RGBA;
    // The contents don't matter, as they are overwritten; testPicture just provides pixels of the
    // right size.
    dpiImage read = testPicture(png.width, png.height);
    // libpng delivers the top row first. A negative row length makes it fill the buffer from the
    // end, so that the bottom row lands in row 0.
    const int upwards = -4 * static_cast<int>(png.width);
    ASSERT_TRUE(png_image_finish_read(&png, nullptr, read.pixels.data(), upwards, nullptr));
    EXPECT_EQ(difference(read, source.image), 0);
    // PNG counts pixels per metre: 72 / 0.0254 = 2834.6, written as 2834 in both directions.
    EXPECT_NE(folder.read("a.png").find("pHYs" + bigEndian(2834) + bigEndian(2834)),
              std::string::npos);
  }
  dpiPngSetResolution(0);
}

TEST(dpiImageFile, ChecksPicturesThatAreCopied) {
  dpiImageFile source("source");
  source.image = testPicture(19, 13);
  ASSERT_EQ(dpiImageFileSave((folder.path + "whole.png").c_str(), &source, DPI_FILE_PNG), 0);
  const std::string whole = folder.read("whole.png");
  // An empty message means that the file must pass. The PNG that lacks its last 12 bytes has lost
  // just its end chunk, with length, name and checksum, and is still refused. The five bytes named
  // a.pcx pass because no reader exists for PCX, so the mark at the start is enough.
  const struct {
    const char* name;
    std::string bytes;
    const char* message;
  } cases[] = {
      {"a.png", whole, ""},
      {"a.png", whole.substr(0, 60), "a.png] is damaged\n"},
      {"a.png", whole.substr(0, whole.size() - 12), "a.png] is damaged\n"},
      {"a.png", "oak", "a.png] is no PNG picture\n"},
      {"a.jpg", whole, ""},  // viewers look at the content, too
      {"a.bmp", "oak", "a.bmp] is an unrecognised file format\n"},
      {"a.bmp", bitmap(1, 1, 16, 0, "ab"), ""},  // viewers know more kinds than this module
      {"a.pcx", "oak", "a.pcx] is an unrecognised file format\n"},
      {"a.pcx", {'\x0A', 5, 1, 8, 0}, ""},
      {"a.tiff", {'I', 'I', '*', '\0', 8}, ""},
      {"a.rgb", bytes({1, 218, 0, 2, 0, 3, 0, 1, 0, 1, 0, 1}), ""},  // 16 bits a channel
      {"a.svt", std::string(64 * 64 * 4, 'a'), ""},
      {"a.svt", "oak", "SVT file is not a prefect square 3, 0, 0\n"},
      {"keys.txt", "oak", "keys.txt] is an unrecognised file format\n"},
  };
  for (const auto& c : cases) {
    // Several cases share a name, so the size of the contents tells them apart in the output.
    SCOPED_TRACE(c.name + std::to_string(c.bytes.size()));
    dpgErrorClearLast();
    EXPECT_EQ(dpiImageFileCheck(folder.write(c.name, c.bytes).c_str()), !*c.message);
    EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with(c.message)) << dpgErrorGetLastText();
    // Every text ends with an empty message, so the line above proves nothing for files that pass.
    // This one demands that they leave no error text at all.
    EXPECT_EQ(*dpgErrorGetLastText() != 0, *c.message != 0);
  }
}

// A text of 8 MB takes 8 kB in the file.
TEST(dpiImageFile, TextsBesidePicturesTakeNoMemory) {
  dpiImageFile source("source");
  source.image = testPicture(19, 13);
  ASSERT_EQ(dpiImageFileSave((folder.path + "a.png").c_str(), &source, DPI_FILE_PNG), 0);
  std::string picture = folder.read("a.png");
  const std::string text(7900000, 'A');
  // compress() needs room for the worst case, which compressBound gives. It then sets `size` to
  // the length really used.
  std::string packed(compressBound(text.size()), '\0');
  uLongf size = packed.size();
  ASSERT_EQ(compress(reinterpret_cast<Bytef*>(packed.data()), &size,
                     reinterpret_cast<const Bytef*>(text.data()), text.size()),
            Z_OK);
  // The chunk consists of its type zTXt, the keyword "k", the zero that ends it, compression
  // method 0 and the packed text.
  const std::string data = "zTXtk" + std::string(2, '\0') + packed.substr(0, size);
  const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(data.data()), data.size());
  // The length of a PNG chunk doesn't count the four letters of the type, but the checksum covers
  // them.
  const std::string chunk = bigEndian(data.size() - 4) + data + bigEndian(sum);
  // The signature has 8 bytes and the first chunk 4 + 4 + 13 + 4 = 25. That chunk must stay first,
  // so the texts go behind it.
  constexpr size_t kFirstChunkEnd = 33;
  for (int i = 0; i < 100; i++) picture.insert(kFirstChunkEnd, chunk);
  rusage before, after;
  getrusage(RUSAGE_SELF, &before);
  EXPECT_TRUE(dpiImageFileCheck(folder.write("texts.png", picture).c_str()));
  getrusage(RUSAGE_SELF, &after);
  // Unpacked, the 100 texts would take 790 MB, and the limit is 100 MB. ru_maxrss is the peak so
  // far and doesn't sink, so the difference shows how far the check raised it.
  EXPECT_LT(after.ru_maxrss - before.ru_maxrss, 100 << 10) << "in kB";
}

// ---- Files written byte by byte

TEST(dpiImageFile, ReadsFormatsByteByByte) {
  // The header has 12 + 500 = 512 bytes and states packed rows of 5 pixels in two channels. In the
  // case that uses it, two offsets of four bytes follow, so the first channel starts at 520. Its
  // six bytes give 1, 2, 3 and two times 4, and the second channel starts at 526.
  const std::string sgiHeader = bytes({1, 218, 1, 1, 0, 3, 0, 5, 0, 1, 0, 2}) + std::string(500, 0);
  const std::string vtx = "KVR-VTX2";
  // Width and height have two bytes in the file, but just the low one is set, so both must stay
  // below 256.
  const auto tga = [](int type, int width, int height, int depth, int descriptor) {
    return bytes({0, 0, type, 0, 0, 0, 0, 0, 0, 0, 0, 0, width, 0, height, 0, depth, descriptor});
  };
  // `pixels` starts at the top left. In the case with the long packet, 0x83 repeats the value 7
  // four times although a row has three pixels, so the last one begins the second row; 1 then
  // announces two single pixels, 8 and 9. In the 16-bit case, 0x001F is blue 31, which becomes 31
  // * 8 = 248, and 0x7C00 is the same in red. Descriptor 0x10 swaps the two pixels, as the case
  // with 15 bits shows by comparison.
  const struct {
    const char* name;
    std::string file;
    std::string bytes;
    int32_t kind;
    std::string pixels;
  } cases[] = {
      {"BMP from the top down", "a.bmp", bitmap(1, -2, 24, 0, bytes({3, 2, 1, 0, 6, 5, 4, 0})), 2,
       "1,2,3 4,5,6 "},
      {"BMP with masks for the colours", "a.bmp",
       bitmap(2, 1, 32, 3,
              littleEndian(0xFF0000) + littleEndian(0xFF00) + littleEndian(0xFF) +
                  bytes({3, 2, 1, 0, 6, 5, 4, 9})),
       2, "1,2,3 4,5,6 "},
      {"alpha of a TGA", "a.tga",
       tga(2, 3, 1, 32, 0) + bytes({3, 2, 1, 0x80, 3, 2, 1, 0xFF, 3, 2, 1, 0x7F}), 3,
       "1,2,3/0 1,2,3/254 1,2,3 "},
      {"a packet that goes on in the next line, top row first", "a.tga",
       tga(11, 3, 2, 8, 0x20) + bytes({0x83, 7, 1, 8, 9}), 0,
       "7,7,7 7,7,7 7,7,7 7,7,7 8,8,8 9,9,9 "},
      {"from right to left, 5 bits a colour", "a.tga",
       tga(2, 2, 1, 16, 0x10) + bytes({0x1F, 0, 0, 0x7C}), 2, "248,0,0 0,0,248 "},
      {"a GIF without its end code", "a.gif",
       "GIF89a" + bytes({1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 9, 8, 7}) +
           bytes({0x2C, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 1, 0x0C, 0, 0x3B}),
       2, "9,8,7 "},
      {"15 bits a pixel", "a.tga", tga(2, 2, 1, 15, 0) + bytes({0x1F, 0, 0, 0x7C}), 2,
       "0,0,248 248,0,0 "},
      {"runs of an SGI file, and its alpha", "a.rgb",
       sgiHeader + bigEndian(520) + bigEndian(526) + bytes({0x83, 1, 2, 3, 2, 4, 5, 255, 0}), 1,
       "1,1,1 2,2,2 3,3,3 4,4,4 4,4,4 "},
      {"tx3 with plain pixels", "a.tx3", tx3Picture(2, {8, 8, 8, 8}, bytes({10, 20, 30, 40}), 1, 1),
       3, "20,30,40/10 "},
      {"tx3 with one channel of 24 bits", "a.tx3",
       tx3Picture(0, {24}, bytes({6, 1, 2, 3, 4, 5, 6}), 2, 1), 2, "1,2,3 4,5,6 "},
      {"tx3 with three channels, a long count", "a.tx3",
       tx3Picture(4, {8, 8, 8}, bytes({2, 1, 4, 0, 0, 2, 2, 5, 2, 3, 6}), 2, 1), 2, "1,2,3 4,5,6 "},
      {"tx3 in grey", "a.tx3", tx3Picture(0, {8}, bytes({1, 9, 1, 8}), 1, 2), 0, "9,9,9 8,8,8 "},
      {"VTX with a block that nobody knows", "a.vtx",
       vtx + bytes({7, 0x40, 2, 0, 1, 1, 96, 0, 24, 0x60, 0x20, 1, 2, 0x62, 0x20, 8}) +
           littleEndian(1) + littleEndian(2) + bytes({0x6A, 0, 6, 1, 2, 3, 4, 5, 6, 5, 0, 0}),
       2, "4,5,6 1,2,3 "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The extension matters for TGA, which is recognised by its name. The other formats here are
    // found by their first bytes.
    const auto file = load(folder.write(c.file, c.bytes));
    ASSERT_TRUE(file);
    EXPECT_EQ(file->image.kind, c.kind);
    EXPECT_EQ(shown(file->image), c.pixels);
  }
}

TEST(dpiImageFile, WritesFormatsByteByByte) {
  const auto written = [](dpiFileType type, int32_t kind, const dpiImage& image) {
    // The image is copied, because saving a kind without colours would turn it grey for the calls
    // that follow.
    dpiImageFile source("source");
    source.image = image;
    source.image.kind = kind;
    EXPECT_EQ(dpiImageFileSave((folder.path + "written").c_str(), &source, type), 0);
    return folder.read("written");
  };
  dpiImage image;
  image.width = 1;
  image.height = 2;
  // The first pixel is the bottom one. The alpha values 127 and 128 lie on both sides of the
  // middle, where a format without alpha may switch from transparent to opaque.
  image.pixels = {{1, 2, 3, 127}, {4, 5, 0x55, 128}};

  // A row of three bytes is padded to four, so the file has 54 + 2 * 4 = 62 bytes. The pixel with
  // alpha 127 is written as black, while the one with 128 keeps its colour, in the order blue,
  // green, red.
  EXPECT_EQ(written(DPI_FILE_BMP, 3, image),
            "BM" + littleEndian(62) + littleEndian(0) + littleEndian(54) + littleEndian(40) +
                littleEndian(1) + littleEndian(2) + bytes({1, 0, 24, 0}) + std::string(24, 0) +
                bytes({0, 0, 0, 0, 0x55, 5, 4, 0}));
  EXPECT_EQ(written(DPI_FILE_SVT, 3, image), bytes({0, 2, 2, 1, 0, 0x55, 5, 4}));
  // Without DPI_COLOUR the picture is made grey: (1 + 2 + 3 + 1) / 3 = 2 and (4 + 5 + 85 + 1) / 3
  // = 31. Alpha is halved and gets the top bit: 127 becomes 63 + 128 = 0xBF, and 128 becomes 64 +
  // 128 = 0xC0. The first 16 bytes are skipped, so the text starts with the depth.
  EXPECT_EQ(written(DPI_FILE_TGA, DPI_ALPHA, image).substr(16),
            bytes({32, 0, 2, 2, 2, 0xBF, 31, 31, 31, 0xC0}));
  EXPECT_EQ(written(DPI_FILE_SGI, 3, image).substr(0, 20),
            bytes({1, 218, 0, 1, 0, 3, 0, 1, 0, 2, 0, 4, 0, 0, 0, 0, 0, 0, 0, 255}));
  // After the header of 512 bytes the channels follow one another, each with the bottom row first:
  // the two reds, the two greens, the two blues and the two alphas.
  EXPECT_EQ(written(DPI_FILE_SGI, 3, image).substr(512), bytes({1, 4, 2, 5, 3, 0x55, 127, 128}));
  const std::string vtx = written(DPI_FILE_VTX, 2, testPicture(2, 2));
  // The first section starts behind the 8 bytes of the signature and has 3 + 16 bytes, so the next
  // one starts at 27. Bytes 17 to 26 aren't compared.
  EXPECT_EQ(vtx.substr(0, 17), "KVR-VTX2" + bytes({3, 0, 16, 2, 0x20, 2, 2, 1, 3}));
  EXPECT_EQ(vtx.substr(27, 14),
            bytes({96, 0, 34, 0x60, 0x20, 1, 2, 0x61, 0x20, 1, 1, 0x62, 0x20, 8}));
  // Signature, a section of 16 bytes, a section of 34 bytes, and three bytes at the end. Each
  // section begins with three bytes of its own.
  EXPECT_EQ(vtx.size(), 8 + 3 + 16 + 3 + 34 + 3u);

  const auto library = dpiBslCreate("library", 1, 1, 4);
  library->image.entries = {{0, "a"}, {1, "bcd"}};
  ASSERT_EQ(dpiImageFileSave((folder.path + "a.bsl").c_str(), library.get(), DPI_FILE_BSL), 0);
  // An entry's length counts its type and its name with the final zero: 4 + 2 = 6 for "a" and 4 +
  // 4 = 8 for "bcd". The 26 covers the number of entries and both entries with their length
  // fields: 4 + (4 + 6) + (4 + 8). The last four bytes are the single pixel.
  EXPECT_EQ(folder.read("a.bsl"),
            "KVR-BSL2" + littleEndian(1) + littleEndian(1) + littleEndian(4) + littleEndian(26) +
                littleEndian(2) + littleEndian(6) + littleEndian(0) + bytes({'a', 0}) +
                littleEndian(8) + littleEndian(1) + bytes({'b', 'c', 'd', 0}) + littleEndian(0));
  const auto read = load(folder.path + "a.bsl");
  ASSERT_TRUE(read);
  EXPECT_EQ(read->image.entries[1].name, "bcd");
}

// ---- Failures

TEST(dpiImageFile, RefusesWhatItCantRead) {
  const auto changed = [](const char* name, size_t at, const std::string& by) {
    std::ifstream file(std::string(PICTURES "/") + name, std::ios::binary);
    std::string contents(std::istreambuf_iterator<char>(file), {});
    // The replacement is cut at the end of the contents, so the file keeps its size. `at` must not
    // lie beyond the end.
    return contents.replace(at, std::min(by.size(), contents.size() - at), by);
  };
  const auto cut = [&changed](const char* name, size_t size) {
    return changed(name, 0, "").substr(0, size);
  };
  // Repeats the last scan of a progressive picture, which changes nothing in it.
  const auto withManyScans = [&changed](const char* name) {
    std::string contents = changed(name, 0, "");
    // Both searches run from the back: they find the end mark and the start of the last scan. The
    // copies go in before the end mark, since a decoder stops there.
    const size_t end = contents.rfind("\xFF\xD9"), scan = contents.rfind("\xFF\xDA");
    const std::string last = contents.substr(scan, end - scan);
    for (int i = 0; i < 100; i++) contents.insert(end, last);
    return contents;
  };
  // The changed offsets are fields of the headers: in a BMP file 18 is the width, 28 the bits of a
  // pixel and 46 the number of colours; in an SGI file 3 is the bytes per channel. The SVT of 1000
  // bytes has 250 pixels, which is no square. The one of 1024 bytes is a square of 16 x 16, but
  // too small, and gets another code. The tx3 row that is too long packs two pixels into a picture
  // one pixel wide.
  const struct {
    const char* name;
    std::string file;
    std::string bytes;
    int32_t error;
  } cases[] = {
      {"no picture", "a.txt", "some text", 6023},
      {"a TGA of another kind", "a.tga", bytes({0, 0, 32}) + std::string(15, 0), 6033},
      {"its name counts as it is spelt", "a.Tga", std::string(30, 0), 6023},
      {"half a TGA", "a.tga", cut("packed.tga", 300), 6034},
      {"half a BMP", "a.bmp", cut("colour.bmp", 500), 6000},
      {"a huge BMP", "a.bmp", changed("colour.bmp", 18, littleEndian(0x7FFFFFFF)), 6046},
      {"a BMP of 16 bits", "a.bmp", changed("colour.bmp", 28, bytes({16})), 6046},
      {"a BMP with too many colours", "a.bmp", changed("palette.bmp", 46, littleEndian(257)), 6046},
      {"two bytes a channel", "a.rgb", changed("plain.rgb", 3, bytes({2})), 6026},
      {"half an SGI file", "a.rgb", cut("packed.rgb", 700), 6027},
      {"a GIF without a picture", "a.gif", cut("colour.gif", 781) + ";", 6013},
      {"half a GIF", "a.gif", cut("colour.gif", 900), 6013},
      {"half a JPEG", "a.jpg", cut("colour.jpg", 450), 6014},
      {"a JPEG of many scans", "a.jpg", withManyScans("progressive.jpg"), 6014},
      {"half a TIFF", "a.tif", cut("colour.tif", 100), 6035},
      {"an SVT that is no square", "a.svt", std::string(1000, 0), 6029},
      {"a small SVT", "a.svt", std::string(1024, 0), 6030},
      {"a library of three bytes", "a",
       "KVR-BSL2" + littleEndian(1) + littleEndian(1) + littleEndian(3) + std::string(12, 0), 6004},
      {"an endless name", "a",
       "KVR-BSL2" + littleEndian(1) + littleEndian(1) + littleEndian(4) + littleEndian(20) +
           littleEndian(1) + littleEndian(-1) + std::string(12, 0),
       6005},
      {"an unknown encoding", "a.tx3", tx3Picture(6, {8}, "", 1, 1), 6039},
      {"tx3 of 16 bits", "a.tx3", tx3Picture(0, {16}, "", 1, 1), 6046},
      {"a row that is too long", "a.tx3", tx3Picture(0, {8}, bytes({2, 1, 1}), 1, 1), 6037},
      {"pixels of another kind", "a.vtx",
       "KVR-VTX2" + bytes({96, 0, 17, 0x62, 0x20, 8}) + littleEndian(1) + littleEndian(1) +
           bytes({0x6A, 0, 3, 1, 2, 3}),
       6043},
      {"a block beyond its section", "a.vtx", "KVR-VTX2" + bytes({3, 0, 3, 2, 0x20, 2, 2, 1}),
       6046},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_FALSE(load(folder.write(c.file, c.bytes)));
    // The code shows that the file was refused for the intended reason and not by some earlier
    // test. load() has cleared the code of the previous case.
    EXPECT_EQ(dpgErrorGetLastCode(), c.error) << dpgErrorGetLastText();
  }
}

// The pipe has no writer, so opening it for reading would block.
TEST(dpiImageFile, APipeIsNoPicture) {
  // The name ends with .png so that dpiImageFileCheck takes its way for PNG. If one of the three
  // functions opened the pipe, the test would hang instead of failing.
  const std::string pipe = folder.path + "pipe.png";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_FALSE(load(pipe));
  EXPECT_FALSE(dpiImageFileCheck(pipe.c_str()));
  EXPECT_FALSE(dpiImageFileIsPng(pipe.c_str()));
}

TEST(dpiImageFile, TakesWhatTheCallerAccepts) {
  const std::string bmp = PICTURES "/colour.bmp";
  // Zeros are enough: an SVT file is recognised by its name, and 64 x 64 pixels of four bytes have
  // a size that its reader takes.
  const std::string svt = folder.write("b.svt", std::string(64 * 64 * 4, 0));
  // The flags don't include one another: DPI_ACCEPT_SVT doesn't let a BMP pass, and
  // DPI_ACCEPT_OTHERS doesn't let an SVT pass. The two refusals have different codes.
  EXPECT_FALSE(load(bmp, DPI_ACCEPT_SVT));
  EXPECT_EQ(dpgErrorGetLastCode(), 6017);
  EXPECT_TRUE(load(bmp, DPI_ACCEPT_OTHERS));
  EXPECT_FALSE(load(svt, DPI_ACCEPT_OTHERS));
  EXPECT_EQ(dpgErrorGetLastCode(), 6018);
  EXPECT_TRUE(load(svt, DPI_ACCEPT_SVT));
}

TEST(dpiImageFile, NothingStaysOfAFileThatFails) {
  dpiImageFile source("source");
  source.image = testPicture(300, 300);
  // The generator has its default seed, so the picture is the same in every run.
  std::mt19937 noise;  // without noise, PNG would compress the picture to almost nothing
  for (dpiPixel& pixel : source.image.pixels) pixel.red = static_cast<uint8_t>(noise());
  for (const int32_t type : {DPI_FILE_TGA, DPI_FILE_JPEG, DPI_FILE_BMP, DPI_FILE_SGI, DPI_FILE_SVT,
                             DPI_FILE_VTX, DPI_FILE_BSL, DPI_FILE_TX3, DPI_FILE_PNG}) {
    SCOPED_TRACE(type);
    // This lasts for one turn of the loop. The picture has 90000 pixels, far more than fit into
    // 1000 bytes even when compressed.
    const FullDisk full(1000);
    EXPECT_EQ(dpiImageFileSave((folder.path + "full").c_str(), &source, type), -1);
    EXPECT_FALSE(folder.has("full"));
  }
  // GIF has no writer, so this fails before a file is created and reports another code.
  EXPECT_EQ(dpiImageFileSave((folder.path + "full").c_str(), &source, DPI_FILE_GIF), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 6020);
}

TEST(dpiFileTypeFromExtension, LooksBehindTheLastDot) {
  // The dot in the folder name and the inner ".tga" don't count, and neither does the case of the
  // letters.
  EXPECT_EQ(dpiFileTypeFromExtension("a.b/c.tga.JPEG"), DPI_FILE_JPEG);
  // Without a dot the whole name is looked up, and "picture" is no known extension.
  EXPECT_EQ(dpiFileTypeFromExtension("picture"), DPI_FILE_UNKNOWN);
  EXPECT_EQ(dpiFileTypeFromExtension("a.tx4"), DPI_FILE_TX3);
}
