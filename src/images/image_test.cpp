/*
 * Checks how pictures are resampled and how textures are merged into a library, using tiny
 * pictures built in memory. The resampling test compares the red values, joined into a text, with
 * the expected order. The library tests merge 2 x 1 pictures, then look at the names of the
 * remaining entries or at a pixel read back. The last test keeps merging into one library, so the
 * order of its steps matters.
 */
#include "images/image.h"

#include <gtest/gtest.h>

#include "images/image_file.h"
#include "images/test_pictures.h"

namespace {

// A picture in which red is 10 times the row (from the bottom) plus the column.
dpiImage numbered(int width, int height) {
  dpiImage image;
  image.width = width;
  image.height = height;
  // Rows are appended from the bottom up. Values stay distinct only up to ten columns, and must
  // not exceed 255.
  for (int y = 0; y < height; y++) {
    for (int x = 0; x < width; x++) image.pixels.push_back({static_cast<uint8_t>(10 * y + x)});
  }
  return image;
}

std::string reds(const dpiImage& image) {
  std::string text;
  for (const dpiPixel& pixel : image.pixels) text += std::to_string(pixel.red) + " ";
  return text;
}

}  // namespace

TEST(dpiImage, ResamplingMovesPixels) {
  const struct {
    const char* name;
    dpiResampling way;
    // Red values of a 3 x 2 picture that had 0 1 2 in the lower row and 10 11 12 in the upper one.
    const char* reds;
  } cases[] = {
      {"as it is", {}, "0 1 2 10 11 12 "},
      {"half a turn", {.angle = 180}, "12 11 10 2 1 0 "},
      {"a quarter, the picture again beyond its edge", {.angle = 90}, "0 10 0 1 11 1 "},
      {"moved, the picture again beyond its edge", {.offset = {1, 0}}, "1 2 0 11 12 10 "},
      {"moved, its last pixel beyond", {.offset = {1, 0}, .clamp = true}, "1 2 2 11 12 12 "},
      {"mirrored", {.flip = {true, false}}, "0 2 1 10 12 11 "},
      {"every second pixel", {.scale = {2, 1}}, "0 2 1 10 12 11 "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dpiImage image = numbered(3, 2);
    EXPECT_EQ(dpiImageResample(&image, c.way), 0);
    EXPECT_EQ(reds(image), c.reds);
  }
  // A scale of zero is refused, and the picture must keep its pixels.
  dpiImage image = numbered(3, 2);
  EXPECT_EQ(dpiImageResample(&image, {.scale = {1, 0}}), -1);
  EXPECT_EQ(reds(image), reds(numbered(3, 2)));
}

// ---- Texture libraries

namespace {

struct Library {
  Library() : file(dpiBslCreate("library", 2, 1, 4)) {}

  int merge(int32_t type, const dpiPixel& left, const dpiPixel& right) {
    dpiImageFile source(("/a/t" + std::to_string(type) + ".bmp").c_str());
    source.image.width = 2;
    source.image.height = 1;
    source.image.pixels = {left, right};
    return dpiBslMerge(file.get(), type, &source);
  }
  std::string names() const {
    std::string text;
    for (const dpiLibraryEntry& entry : file->image.entries) text += entry.name + " ";
    return text;
  }
  // Takes a position among the entries, not a type, and gives the left pixel, or an empty vector
  // if nothing can be extracted.
  std::vector<int> pixel(int32_t entry) const {
    const auto extracted = dpiBslExtract(entry, file.get());
    if (!extracted) return {};
    const dpiPixel& p = extracted->image.pixels[0];
    return {p.red, p.green, p.blue, p.alpha};
  }

  std::unique_ptr<dpiImageFile> file;
};

const dpiPixel kWhite = {255, 255, 255};

}  // namespace

// A new entry goes to the end. Type 3 displaces t7 but type 2 doesn't, 8 displaces both t4 and t7,
// and 6 is refused with the entries unchanged.
TEST(dpiBsl, ATextureTakesThePlaceOfThoseInItsBits) {
  const struct {
    int32_t type;
    const char* left;
  } cases[] = {
      {3, "t0 t4 t3 "}, {2, "t0 t4 t7 t2 "}, {8, "t0 t8 "}, {0, "t4 t7 t0 "}, {6, "t0 t4 t7 "}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    Library library;
    library.file->image.entries = {{0, "t0"}, {4, "t4"}, {7, "t7"}};
    EXPECT_EQ(library.merge(c.type, {}, {}), c.type == 6 ? -1 : 0);
    EXPECT_EQ(library.names(), c.left);
  }
}

TEST(dpiBsl, TexturesKeepFourBitsOfEachValue) {
  Library library;
  for (int type = 0; type < 6; type++) library.merge(type, type % 2 ? kWhite : dpiPixel(), kWhite);
  // Reading starts only after all six merges, so a merge that spoilt its neighbours' bits would
  // show here.
  for (int type = 0; type < 6; type++) {
    const int grey = type % 2 ? 240 : 0;
    EXPECT_EQ(library.pixel(type), std::vector<int>({grey, grey, grey, 255}));
  }
  // A value exactly between two steps is rounded down.
  library.merge(8, {24, 25, 248, 127}, kWhite);
  // Type 8 displaces four of the six entries, which puts it at position 2. Steps are 16 apart: 24
  // lies midway and becomes 16, 25 becomes 32, and 127 becomes 128.
  EXPECT_EQ(library.pixel(2), std::vector<int>({16, 32, 240, 128}));
  library.merge(7, {24, 25, 248}, kWhite);
  EXPECT_EQ(library.pixel(2), std::vector<int>({16, 32, 240, 255}));
  EXPECT_EQ(library.pixel(3), std::vector<int>());
}
