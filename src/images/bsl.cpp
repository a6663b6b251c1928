// Texture libraries: many small textures of the same size in one array of pixels, where each
// texture uses some bits of every pixel.
//
//   "KVR-BSL2", width, height, bytes of a pixel (4)
//   size of the directory, that is of everything before the pixels; number of textures
//   for each texture: length of what follows, type, name with a terminating zero
//   pixels
//
// Numbers have 32 bits and are little-endian. The type of a texture says which bits of a pixel it
// uses:
//
//   0 to 5  a grey texture with 4 bits: the upper or lower half of byte 1, 2 or 3
//   7       4 bits each for blue (lower half of byte 2), green and red (byte 3)
//   8       like 7, and alpha in the upper half of byte 2
#include <algorithm>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "images/formats.h"

namespace {

constexpr int32_t kDepth = 4;

bool isGrey(int32_t type) { return type >= 0 && type <= DPI_BSL_LAST_GREY; }
bool isKnown(int32_t type) {
  return isGrey(type) || type == DPI_BSL_COLOUR || type == DPI_BSL_COLOUR_ALPHA;
}

// Returns, as a mask, the bits of a pixel that a texture of this type uses. The mask covers bytes 1
// to 3; byte 3 is the lowest. Returns 0 for an unknown type.
uint32_t bitsOf(int32_t type) {
  if (isGrey(type)) return 0xF00000u >> 4 * type;
  return type == DPI_BSL_COLOUR ? 0xFFF : type == DPI_BSL_COLOUR_ALPHA ? 0xFFFF : 0;
}

// A grey texture uses four bits of one byte in each pixel. byteOf returns the index of this byte,
// shiftOf the lowest of the four bits.
int byteOf(int32_t type) { return 1 + type / 2; }
int shiftOf(int32_t type) { return type % 2 == 0 ? 4 : 0; }

// Rounds a value to four bits. A value exactly between two steps is rounded down.
int quantise(int value) {
  if ((value & 15) <= 7) return value / 16;
  return std::min((value + 7) / 16, 15);
}

std::string baseName(const std::string& path) {
  char* base = nullptr;
  dpgFileNameSplit(path.c_str(), nullptr, &base, nullptr);
  const dpgOwned<char> owned(base);
  return base ? base : "";
}

bool readEntry(dfuFile* stream, dpiLibraryEntry* entry) {
  int32_t length;  // length of type and name
  if (!dpiRead(stream, &length) || !dpiRead(stream, &entry->type)) return false;
  if (length < 5 || length - 4 > dpiBytesLeft(stream)) return false;
  entry->name.resize(length - 4);
  if (dfuFileRead(stream, length - 4, 1, entry->name.data()) != 0) return false;
  entry->name.resize(strlen(entry->name.c_str()));
  return true;
}

// Stores a pixel of a texture in `to`, a pixel of the texture library. Several textures share each
// pixel of the library, and `type` says which of its bits belong to this texture.
void putPixel(const dpiPixel& from, int32_t type, uint8_t* to) {
  if (isGrey(type)) {
    const int grey = quantise((51 * from.red + 180 * from.green + 25 * from.blue) / 256);
    uint8_t& byte = to[byteOf(type)];
    byte = static_cast<uint8_t>((byte & 0xF0 >> shiftOf(type)) | grey << shiftOf(type));
    return;
  }
  const int upper = type == DPI_BSL_COLOUR_ALPHA ? quantise(from.alpha) << 4 : to[2] & 0xF0;
  to[2] = static_cast<uint8_t>(upper | quantise(from.blue));
  to[3] = static_cast<uint8_t>(quantise(from.green) << 4 | quantise(from.red));
}

dpiPixel getPixel(const uint8_t* from, int32_t type) {
  if (isGrey(type)) {
    const auto grey = static_cast<uint8_t>((from[byteOf(type)] >> shiftOf(type) & 15) * 16);
    return {grey, grey, grey};
  }
  return {static_cast<uint8_t>(from[3] << 4), static_cast<uint8_t>(from[3] & 0xF0),
          static_cast<uint8_t>(from[2] << 4),
          static_cast<uint8_t>(type == DPI_BSL_COLOUR_ALPHA ? from[2] & 0xF0 : 255)};
}

}  // namespace

int dpiBslLoad(dpiImageFile* file) {
  dfuFile* stream = file->stream;
  int32_t header[5] = {};  // width, height, depth, directory size, number of textures
  if (dfuFileSeek(stream, 8, SEEK_SET) != 0 || dfuFileRead(stream, 5, 4, header) != 0) {
    return dpgError(6006, 1, "Failed to read image\n");
  }
  if (header[2] != kDepth) {
    return dpgError(6004, 1, "Got invalid bsl z-size (%d) only 4 valid\n", header[2]);
  }
  dpiImage& image = file->image;
  image.kind = DPI_LIBRARY;
  for (int32_t i = 0; i < header[4]; i++) {
    dpiLibraryEntry entry;
    if (!readEntry(stream, &entry)) {
      return dpgError(6005, 1, "Failed to read info of image %d\n", i);
    }
    image.entries.push_back(std::move(entry));
  }
  constexpr uint32_t kBits = DPI_MONITOR_FORMAT | DPI_MONITOR_OPEN;
  dpgMonitor(dpiModule, kBits, "BSL image info - width %d height %d, with %d images\n", header[0],
             header[1], header[4]);
  for (size_t i = 0; i < image.entries.size(); i++) {
    dpgMonitor(dpiModule, kBits, "Image %zu: type %d, name [%s]\n", i, image.entries[i].type,
               image.entries[i].name.c_str());
  }
  if (dpiImageAllocStorage(file, header[0], header[1], 1) != 0) return -1;
  if (dfuFileRead(stream, image.pixels.size() * kDepth, 1, image.pixels.data()) != 0) {
    return dpgError(6006, 1, "Failed to read image\n");
  }
  return 0;
}

int dpiBslSave(dpiImageFile* target, const dpiImageFile* source) {
  const dpiImage& image = source->image;
  if (!(image.kind & DPI_LIBRARY)) {  // an ordinary picture becomes the only texture of a library
    const auto library = dpiBslCreate(source->name.c_str(), image.width, image.height, kDepth);
    const int type = image.kind & DPI_ALPHA ? DPI_BSL_COLOUR_ALPHA : DPI_BSL_COLOUR;
    return dpiBslMerge(library.get(), type, source) == 0 ? dpiBslSave(target, library.get()) : -1;
  }
  if (image.depth != kDepth) {
    return dpgError(6007, 1, "Got invalid bsl z-size (%d) only 4 valid\n", image.depth);
  }
  dfuFile* stream = target->stream;
  int64_t directorySize = 4;
  for (const dpiLibraryEntry& entry : image.entries) directorySize += 9 + entry.name.size();
  dfuFileWriteString(stream, "KVR-BSL2");
  for (const int64_t number : {int64_t{image.width}, int64_t{image.height}, int64_t{kDepth},
                               directorySize, static_cast<int64_t>(image.entries.size())}) {
    dfuFileWriteInt(stream, static_cast<int32_t>(number));
  }
  for (const dpiLibraryEntry& entry : image.entries) {
    dfuFileWriteInt(stream, static_cast<int32_t>(entry.name.size() + 5));
    dfuFileWriteInt(stream, entry.type);
    dfuFileWrite(stream, entry.name.size() + 1, 1, entry.name.c_str());
  }
  dfuFileWrite(stream, image.pixels.size() * kDepth, 1, image.pixels.data());
  return 0;
}

std::unique_ptr<dpiImageFile> dpiBslCreate(const char* name, int32_t width, int32_t height,
                                           int32_t depth) {
  dpiInit();
  auto library = std::make_unique<dpiImageFile>(name);
  library->type = DPI_FILE_BSL;
  library->image.kind = DPI_LIBRARY;
  library->image.width = width;
  library->image.height = height;
  library->image.depth = depth;
  library->image.pixels.assign(static_cast<size_t>(width) * height, dpiPixel{0, 0, 0, 0});
  return library;
}

int dpiBslMerge(dpiImageFile* library, int32_t type, const dpiImageFile* source) {
  if (!isKnown(type)) return dpgError(6008, 1, "Invalid bsl merge type (%d)\n", type);
  dpiImage& image = library->image;
  if (source->image.width != image.width || source->image.height != image.height) {
    return dpiRefuse(source, "has another size than the library");
  }
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BSL merging image [%s] - type %d\n",
             source->name.c_str(), type);
  std::erase_if(image.entries, [type](const dpiLibraryEntry& entry) {
    if (!(bitsOf(entry.type) & bitsOf(type))) return false;
    dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "Removing image [%s], type %d\n", entry.name.c_str(),
               entry.type);
    return true;
  });
  image.entries.push_back({type, baseName(source->name)});
  for (size_t i = 0; i < image.pixels.size(); i++) {
    putPixel(source->image.pixels[i], type, reinterpret_cast<uint8_t*>(&image.pixels[i]));
  }
  return 0;
}

std::unique_ptr<dpiImageFile> dpiBslExtract(int32_t index, const dpiImageFile* library) {
  const dpiImage& image = library->image;
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "BSL extracting image [%s] - image no %d\n",
             library->name.c_str(), index);
  if (index < 0 || index >= static_cast<int32_t>(image.entries.size())) return nullptr;
  const dpiLibraryEntry& entry = image.entries[index];
  if (!isKnown(entry.type)) {
    dpgError(6009, 1, "Invalid bsl image type (%d)\n", entry.type);
    return nullptr;
  }
  auto extracted = std::make_unique<dpiImageFile>(entry.name.c_str());
  extracted->image.width = image.width;
  extracted->image.height = image.height;
  for (const dpiPixel& pixel : image.pixels) {
    extracted->image.pixels.push_back(
        getPixel(reinterpret_cast<const uint8_t*>(&pixel), entry.type));
  }
  return extracted;
}
