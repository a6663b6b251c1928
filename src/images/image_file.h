// Files of pictures: told apart by what they hold, read whole, written in another format.
//
//   std::unique_ptr<dpiImageFile> file;
//   if (dpiImageFileLoad("oak.bmp", &file, DPI_ACCEPT_ALL) == 0) {
//     dpiImageFileSave("oak.png", file.get(), dpiFileTypeFromExtension("oak.png"));
//   }
//
// Failures are reported where they are found. A picture is in memory once, whatever its format.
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
  DPI_FILE_PCX = 10,  // known by name only
  DPI_FILE_DIB = 11,  // known by name only
  DPI_FILE_PNG = 12,  // written and checked, not loaded
};

// What a caller takes besides VTX textures.
enum dpiAcceptFlag : uint32_t {
  DPI_ACCEPT_SVT = 0x2,
  DPI_ACCEPT_OTHERS = 0x4,
  DPI_ACCEPT_ALL = 0x7,
};

struct dpiImageFile {
  explicit dpiImageFile(const char* name);  // made now
  ~dpiImageFile();                          // closes the stream
  dpiImageFile(const dpiImageFile&) = delete;

  uint8_t version[2] = {2, 1};
  uint8_t date[3];  // day, month from 1, years since 1900
  uint8_t time[2];  // hour, minute
  bool flag = false;
  float scale = 1;
  std::string name;
  dfuFile* stream = nullptr;
  int32_t type = DPI_FILE_VTX;
  dpiImage image;
};

int32_t dpiFileTypeFromExtension(const char* name);  // DPI_FILE_...

// Whether pictures can be saved as this type (DPI_FILE_...).
bool dpiFileTypeIsWritten(int32_t type);

// Whether the file holds a picture that can't be loaded for its format alone.
bool dpiImageFileIsPng(const char* name);

// For a picture that is passed on as it is. False, after a report, when it can't be read as what
// its name says, or doesn't begin like any known picture when nobody here reads its kind.
bool dpiImageFileCheck(const char* name);

// ---- In single steps

// The format of the file that is open at its start, and stays there; DPI_FILE_UNKNOWN after a report.
int32_t dpiImageFileIdentify(dfuFile* stream);

// A file whose stream is open and whose type is known, without a picture. Null after a report, which
// also tells of a type that isn't among `accepted` (dpiAcceptFlag).
std::unique_ptr<dpiImageFile> dpiImageFileOpen(const char* name, uint32_t accepted);

// A new file that is open for writing; null after a report. For a type that isn't written the file on
// disk stays as it is.
std::unique_ptr<dpiImageFile> dpiImageFileOpenSave(const char* name, int32_t type);

// ---- Whole files

// 0 or -1. `out` becomes null on failure.
int dpiImageFileLoad(const char* name, std::unique_ptr<dpiImageFile>* out, uint32_t accepted);

// 0 or -1. Nothing stays of a file that failed. The pixels of a grey picture become equal in red,
// green and blue.
int dpiImageFileSave(const char* name, dpiImageFile* source, int32_t type);

void dpiJpegSetQuality(int quality);  // 90 until then
void dpiJpegSetResolution(int dpi);   // 0: not written
void dpiPngSetResolution(int dpi);    // 0: not written

// ---- Texture libraries: small textures of one size, each in some bits of the same pixels

enum dpiBslType : int32_t {
  DPI_BSL_LAST_GREY = 5,  // 0 to 5: 4 bits of grey
  DPI_BSL_COLOUR = 7,     // 12 bits
  DPI_BSL_COLOUR_ALPHA = 8,
};

std::unique_ptr<dpiImageFile> dpiBslCreate(const char* name, int32_t width, int32_t height,
                                           int32_t depth);
// Puts the picture of `source` in as a texture of `type`, in place of those that occupy its bits.
// 0 or -1.
int dpiBslMerge(dpiImageFile* library, int32_t type, const dpiImageFile* source);
// A texture as a picture of its own; null when there is no such entry.
std::unique_ptr<dpiImageFile> dpiBslExtract(int32_t entry, const dpiImageFile* library);
