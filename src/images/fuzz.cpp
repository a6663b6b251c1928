// Tests the readers with damaged pictures of every format; see foundation/fuzz/fuzz.h.
#include "foundation/fuzz/fuzz.h"

#include "images/image_file.h"
#include "images/test_pictures.h"

namespace {

// Tests whether a picture file with any content can be read safely. `bytes` is the content, and
// kType is the format to test. TGA and SVT files are recognised only by their names, so the test
// file gets the right extension.
template <dpiFileType kType>
void read(const std::string& bytes) {
  constexpr const char* kEnding = kType == DPI_FILE_TGA   ? ".tga"
                                  : kType == DPI_FILE_SVT ? ".svt"
                                                          : "";
  const std::string path = fuzz::folder + "input" + kEnding;
  fuzz::store(path, bytes);
  std::unique_ptr<dpiImageFile> file;
  // Refusing damaged input is a normal outcome, so the test just ends here; only a picture that
  // was accepted goes on to the steps below.
  if (dpiImageFileLoad(path.c_str(), &file, DPI_ACCEPT_ALL) != 0) return;
  if (file->image.kind & DPI_LIBRARY) {
    // For a library without textures this is -1, an index for which dpiBslExtract returns null.
    const int32_t last = static_cast<int32_t>(file->image.entries.size()) - 1;
    dpiBslExtract(last, file.get());
    // The library is its own source, so the sizes match and each pixel is converted in place.
    dpiBslMerge(file.get(), DPI_BSL_COLOUR, file.get());
  }
  dpiImageFileSave((fuzz::folder + "copy").c_str(), file.get(), DPI_FILE_BMP);
}

// PNG has a check but no reader that stores pixels, so it can't go through read().
void check(const std::string& bytes) {
  const std::string path = fuzz::folder + "input.png";
  fuzz::store(path, bytes);
  dpiImageFileCheck(path.c_str());
}

std::string picture(const char* name) { return fuzz::load(std::string(PICTURES "/") + name); }

std::string saved(dpiFileType type) {
  dpiImageFile file("saved");
  file.image = testPicture(type == DPI_FILE_SVT ? 64 : 9, type == DPI_FILE_SVT ? 64 : 5);
  // Each sample overwrites this file, so its content must be loaded before the next one is saved.
  const std::string path = fuzz::folder + "sample";
  dpiImageFileSave(path.c_str(), &file, type);
  return fuzz::load(path);
}

// Makes a library with two textures. Type 0 uses the bits 0xF00000 and DPI_BSL_COLOUR 0xFFF; as
// these don't overlap, the second merge keeps the first texture. The picture must be 6 by 4 like
// the library, or dpiBslMerge refuses it.
std::string library() {
  const auto library = dpiBslCreate("library", 6, 4, 4);
  dpiImageFile file("oak.bmp");
  file.image = testPicture(6, 4);
  dpiBslMerge(library.get(), 0, &file);
  dpiBslMerge(library.get(), DPI_BSL_COLOUR, &file);
  const std::string path = fuzz::folder + "sample";
  dpiImageFileSave(path.c_str(), library.get(), DPI_FILE_BSL);
  return fuzz::load(path);
}

std::vector<fuzz::Reader> makeReaders() {
  return {
      {"bmp", read<DPI_FILE_BMP>, {picture("bits.bmp"), picture("palette.bmp")}},
      {"bsl", read<DPI_FILE_BSL>, {library()}},
      {"gif", read<DPI_FILE_GIF>, {picture("interlaced.gif")}},
      {"jpeg", read<DPI_FILE_JPEG>, {picture("colour.jpg"), picture("progressive.jpg")}},
      {"png", check, {saved(DPI_FILE_PNG)}},
      {"sgi", read<DPI_FILE_SGI>, {picture("packed.rgb"), picture("plain.rgb")}},
      {"svt", read<DPI_FILE_SVT>, {saved(DPI_FILE_SVT)}},
      {"tga", read<DPI_FILE_TGA>, {picture("packed.tga"), picture("palette.tga")}},
      {"tiff", read<DPI_FILE_TIFF>, {picture("colour.tif")}},
      {"tx3", read<DPI_FILE_TX3>, {tx3Picture(0, {24}, "\6abcdef\6ghijkl", 2, 2)}},
      {"vtx", read<DPI_FILE_VTX>, {saved(DPI_FILE_VTX)}},
  };
}

}  // namespace

// Passes makeReaders uncalled, because saved() and library() write to fuzz::folder and so mustn't
// run before fuzz::run is entered.
int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
