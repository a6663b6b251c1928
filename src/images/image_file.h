// Picture files: recognises their format by their content, reads them completely and writes them in
// another format.
//
//   std::unique_ptr<dpiImageFile> file;
//   if (dpiImageFileLoad("oak.bmp", &file, DPI_ACCEPT_ALL) == 0) {
//     dpiImageFileSave("oak.png", file.get(), dpiFileTypeFromExtension("oak.png"));
//   }
//
// All functions report errors themselves. Pictures have the same form in memory, whatever the
// format of their file.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "images/image.h"

struct dfuFile;

enum dpiFileType : int32_t {
  DPI_FILE_UNKNOWN = -1,
  DPI_FILE_TGA = 0,
  DPI_FILE_GIF = 1,
  DPI_FILE_TIFF = 2,
  DPI_FILE_JPEG = 3,
  DPI_FILE_BMP = 4,
  DPI_FILE_SGI = 5,
  DPI_FILE_SVT = 6,
  DPI_FILE_VTX = 7,
  DPI_FILE_BSL = 8,
  DPI_FILE_TX3 = 9,
  DPI_FILE_PCX = 10,  // only recognised by name
  DPI_FILE_DIB = 11,  // only recognised by name
  DPI_FILE_PNG = 12,  // can be written and checked, but not loaded
};

// The formats that a caller accepts. VTX textures are always accepted, and each flag adds others.
enum dpiAcceptFlag : uint32_t {
  DPI_ACCEPT_SVT = 0x2,
  DPI_ACCEPT_OTHERS = 0x4,
  DPI_ACCEPT_ALL = 0x7,
};

struct dpiImageFile {
  explicit dpiImageFile(const char* name);  // sets date and time to now
  ~dpiImageFile();                          // closes the stream
  dpiImageFile(const dpiImageFile&) = delete;

  uint8_t version[2] = {2, 1};
  uint8_t date[3];  // day, month (1 to 12), years since 1900
  uint8_t time[2];  // hour, minute
  bool flag = false;
  bool isCopied = false;  // viewers get the file itself, so it's only checked
  float scale = 1;
  std::string name;
  dfuFile* stream = nullptr;
  int32_t type = DPI_FILE_VTX;
  dpiImage image;
};

int32_t dpiFileTypeFromExtension(const char* name);  // DPI_FILE_...

// Whether pictures can be saved in this format (DPI_FILE_...).
bool dpiFileTypeIsWritten(int32_t type);

// Whether the file is a PNG picture, which can't be loaded.
bool dpiImageFileIsPng(const char* name);

// Checks a picture file that is going to be copied without being converted. Returns false, after it
// has reported an error, if the file can't be read in the format that its name indicates. Files of
// a format that this module can't read must at least begin like a known kind of picture.
bool dpiImageFileCheck(const char* name);

// ---- Reading and writing in steps

// Returns the format of an open file. The stream must be at the start of the file and is left
// there. Returns DPI_FILE_UNKNOWN after it has reported an error.
int32_t dpiImageFileIdentify(dfuFile* stream);

// Opens a file and determines its format, but doesn't load the picture. Returns null, after it has
// reported an error, if that fails or if the format isn't among `accepted` (dpiAcceptFlag).
std::unique_ptr<dpiImageFile> dpiImageFileOpen(const char* name, uint32_t accepted);

// Creates a file and opens it for writing. Returns null after it has reported an error. If the
// format can't be written, an existing file stays unchanged.
std::unique_ptr<dpiImageFile> dpiImageFileOpenSave(const char* name, int32_t type);

// ---- Whole files

// Loads a picture. Returns 0 on success. On failure it reports an error, sets `out` to null and
// returns -1.
int dpiImageFileLoad(const char* name, std::unique_ptr<dpiImageFile>* out, uint32_t accepted);

// Saves a picture. Returns 0 on success. On failure it reports an error, leaves no file and returns
// -1. In a grey picture, red, green and blue of each pixel are set to the same value.
int dpiImageFileSave(const char* name, dpiImageFile* source, int32_t type);

void dpiJpegSetQuality(int quality);  // initially 90
void dpiJpegSetResolution(int dpi);   // 0: the file contains no resolution
void dpiPngSetResolution(int dpi);    // 0: the file contains no resolution

// ---- Texture libraries
//
// The functions below work on texture libraries. A library contains small textures of the same
// size, and each texture uses some bits of every pixel.

enum dpiBslType : int32_t {
  DPI_BSL_LAST_GREY = 5,  // types 0 to 5 are grey textures with 4 bits
  DPI_BSL_COLOUR = 7,     // 12 bits
  DPI_BSL_COLOUR_ALPHA = 8,
};

std::unique_ptr<dpiImageFile> dpiBslCreate(const char* name, int32_t width, int32_t height,
                                           int32_t depth);
// Adds the picture of `source` to the library as a texture. `type` says which bits of the library's
// pixels the texture uses. Textures that already use some of these bits are removed from the
// library. Returns 0 on success, or -1 after it has reported an error.
int dpiBslMerge(dpiImageFile* library, int32_t type, const dpiImageFile* source);
// Copies texture number `entry`, counted from 0, out of a texture library into a picture of its
// own. Returns null if the library has no such texture.
std::unique_ptr<dpiImageFile> dpiBslExtract(int32_t entry, const dpiImageFile* library);
