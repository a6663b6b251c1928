// Pictures in memory: the textures and images that appearances refer to.
//
// Row 0 is the bottom of the picture, and a pixel has four bytes whatever the kind. Files of
// pictures: image_file.h.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

enum dpiImageKind : int32_t {
  DPI_ALPHA = 1,    // else every pixel is opaque
  DPI_COLOUR = 2,   // else the picture is grey: `red` counts
  DPI_LIBRARY = 4,  // a texture library, which has `entries`
};

struct dpiPixel {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;
  uint8_t alpha = 255;
};

// One texture of a library and the bits of each pixel that it occupies (bsl.cpp).
struct dpiLibraryEntry {
  int32_t type;
  std::string name;
};

struct dpiImage {
  int32_t kind = DPI_ALPHA | DPI_COLOUR;
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 4;             // bytes of a pixel, as a library's file states them
  std::vector<dpiPixel> pixels;  // width × height; empty without a picture
  std::vector<dpiLibraryEntry> entries;

  dpiPixel* row(int32_t y) { return pixels.data() + static_cast<int64_t>(y) * width; }
  const dpiPixel* row(int32_t y) const { return pixels.data() + static_cast<int64_t>(y) * width; }
};

void dpiInit();  // registers the monitor module once

void dpiImageToGrey(dpiImage* image);

struct dpiResampling {
  double scale[2] = {1, 1};  // steps in the old picture, x and y
  double angle = 0;          // degrees
  double offset[2] = {0, 0};
  bool clamp = false;  // beyond the edge: its last pixel, not the picture again
  bool flip[2] = {false, false};
};
// Fills the picture anew from what it shows. 0, or -1 without a picture or with a scale of 0.
int dpiImageResample(dpiImage* image, const dpiResampling& way);
