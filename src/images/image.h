// Pictures in memory: the textures and images to which appearances refer.
//
// Row 0 is the bottom of the picture, and a pixel always has four bytes, whatever the kind of
// picture. image_file.h reads and writes picture files.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

enum dpiImageKind : int32_t {
  DPI_ALPHA = 1,    // has transparency; otherwise every pixel is opaque
  DPI_COLOUR = 2,   // has colours; otherwise it is grey and only `red` is used
  DPI_LIBRARY = 4,  // is a texture library and has `entries`
};

struct dpiPixel {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;
  uint8_t alpha = 255;
};

// A texture in a texture library, a file with many textures of the same size. They share one array
// of pixels: each texture uses only some bits of every pixel, and `type` (dpiBslType) says which.
struct dpiLibraryEntry {
  int32_t type;
  std::string name;
};

struct dpiImage {
  int32_t kind = DPI_ALPHA | DPI_COLOUR;
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 4;             // bytes of a pixel according to the file of a texture library
  std::vector<dpiPixel> pixels;  // width x height; empty if there is no picture
  std::vector<dpiLibraryEntry> entries;

  dpiPixel* row(int32_t y) { return pixels.data() + static_cast<int64_t>(y) * width; }
  const dpiPixel* row(int32_t y) const { return pixels.data() + static_cast<int64_t>(y) * width; }
};

void dpiInit();  // registers the monitor module; further calls do nothing

void dpiImageToGrey(dpiImage* image);

struct dpiResampling {
  double scale[2] = {1, 1};  // steps in the old picture for each new pixel, in x and y
  double angle = 0;          // degrees
  double offset[2] = {0, 0};
  // How the picture continues beyond its edge: true repeats its last pixel, false the whole
  // picture.
  bool clamp = false;
  bool flip[2] = {false, false};
};
// Replaces the picture by a scaled, rotated, moved or flipped version of itself. Returns 0, or -1
// if there is no picture or a scale is 0.
int dpiImageResample(dpiImage* image, const dpiResampling& way);
