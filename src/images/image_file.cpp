/*
 * Opens, recognises, checks, loads and saves picture files, and leaves the work on each format to
 * the functions in kFormats. A load opens a regular file, finds its type from its first bytes and
 * partly from its name, compares the type with what the caller accepts, and then calls the reader.
 * A save looks up the writer before it creates the target, and finishes the stream afterwards. The
 * dpiImageFile owns its stream, so code that closes the stream early must set the pointer to null,
 * or the destructor would close it again.
 */
#include "images/image_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <fstream>
#include <string_view>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "images/formats.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"

namespace {

using namespace std::string_view_literals;

// Both functions return 0 on success. In `save`, `target` has the open stream and `source` the
// picture. `writeError` is for failures that show up only when the stream is finished.
struct Format {
  int (*load)(dpiImageFile* file);
  int (*save)(dpiImageFile* target, const dpiImageFile* source);
  int32_t writeError;
};

// The functions that read and write each format, and the error for a failed write. The index is
// DPI_FILE_...; null means that the format can't be read or written.
constexpr Format kFormats[] = {
    {dpiTgaLoad, dpiTgaSave, 6046}, {dpiGifLoad, nullptr, 0},
    {dpiTiffLoad, nullptr, 0},      {dpiJpegLoad, dpiJpegSave, 6015},
    {dpiBmpLoad, dpiBmpSave, 6003}, {dpiSgiLoad, dpiSgiSave, 6028},
    {dpiSvtLoad, dpiSvtSave, 6046}, {dpiVtxLoad, dpiVtxSave, 6046},
    {dpiBslLoad, dpiBslSave, 6046}, {dpiTx3Load, dpiTx3Save, 6046},
    {nullptr, nullptr, 0},          {nullptr, nullptr, 0},
    {nullptr, dpiPngSave, 6015},
};

// Upper and lower case count as equal here. PCX and DIB have a type but no reader or writer, so
// dpiImageFileCheck just compares their first bytes with kPictureMarks. SVT isn't listed, and
// dpiImageFileCheck looks for that ending itself.
constexpr struct {
  const char* extension;
  dpiFileType type;
} kExtensions[] = {
    {"jpg", DPI_FILE_JPEG}, {"jpeg", DPI_FILE_JPEG}, {"tga", DPI_FILE_TGA}, {"gif", DPI_FILE_GIF},
    {"tif", DPI_FILE_TIFF}, {"bmp", DPI_FILE_BMP},   {"dib", DPI_FILE_DIB}, {"pcx", DPI_FILE_PCX},
    {"tx3", DPI_FILE_TX3},  {"tx4", DPI_FILE_TX3},   {"vtx", DPI_FILE_VTX}, {"rgba", DPI_FILE_SGI},
    {"rgb", DPI_FILE_SGI},  {"inta", DPI_FILE_SGI},  {"int", DPI_FILE_SGI}, {"png", DPI_FILE_PNG},
};

bool isAccepted(const dpiImageFile& file, uint32_t accepted) {
  const char* name = file.name.c_str();
  // VTX passes even if `accepted` is 0. DPI_ACCEPT_OTHERS doesn't include SVT, which needs its own
  // flag.
  if (file.type == DPI_FILE_VTX) return true;
  if (file.type == DPI_FILE_SVT) {
    if (accepted & DPI_ACCEPT_SVT) return true;
    dpgError(6018, 1, "File [%s] is an svt texture file\n", name);
    return false;
  }
  if (accepted & DPI_ACCEPT_OTHERS) return true;
  dpgError(6017, 1, "File [%s] is not a kivor texture file\n", name);
  return false;
}

std::unique_ptr<dpiImageFile> openToRead(const char* name) {
  auto file = std::make_unique<dpiImageFile>(name);
  // The test comes before opening, because opening a pipe that has no writer would block.
  if (plat::IsRegular(name)) file->stream = dfuFileOpenRead(name, nullptr, DFU_PLAIN);
  if (file->stream) return file;
  dpgError(6016, 1, "Failed to open file [%s]\n", name);
  return nullptr;
}

// The first bytes of picture files, also of formats that this module can't read. A '?' stands for
// any byte.
constexpr std::string_view kPictureMarks[] = {
    "GIF8"sv,
    "\x89PNG\r\n\x1A\n"sv,
    "\xFF\xD8\xFF"sv,              // JPEG
    "\0\0\0\x0CjP  "sv,            // JPEG 2000
    "BM????\0\0\0\0"sv,            // BMP
    "\x28\0\0\0????????\x01\0"sv,  // DIB: a BMP file without its first header
    "II*\0"sv,                     // TIFF
    "MM\0*"sv,                     // TIFF
    "\x0A?\x01\x01"sv,
    "\x0A?\x01\x02"sv,
    "\x0A?\x01\x04"sv,
    "\x0A?\x01\x08"sv,  // PCX
    "\x01\xDA"sv,       // SGI
    "KVR-VTX2"sv,
    "KVR-BSL2"sv,
    "\xFF\xFF\xFF\xFF"sv,  // tx3
    "RIFF????WEBP"sv,
    "8BPS"sv,  // PSD
    "DDS "sv,
    "\x76\x2F\x31\x01"sv,  // OpenEXR
    "#?RADIANCE"sv,
    "P5\n"sv,
    "P6\n"sv,  // PNM
};

// dpiImageFileIdentify returns this result as its type, which works because the -1 of an error
// equals DPI_FILE_UNKNOWN.
int refuseFormat(const char* name) {
  return dpgError(6023, 1, "File [%s] is an unrecognised file format\n", name);
}

bool beginsLikePicture(dfuFile* stream) {
  std::string start;
  // 16 bytes are enough, since the longest mark, that of DIB, has 14. A longer mark would never
  // match unless this number grows too.
  for (int byte; start.size() < 16 && (byte = dfuFileReadChar(stream)) >= 0;) {
    start += static_cast<char>(byte);
  }
  return std::any_of(
      std::begin(kPictureMarks), std::end(kPictureMarks), [&](std::string_view mark) {
        // The size must be compared first: std::equal reads as many bytes of `start` as the mark
        // has, and a short file gives fewer.
        return start.size() >= mark.size() &&
               std::equal(mark.begin(), mark.end(), start.begin(),
                          [](char wanted, char found) { return wanted == '?' || wanted == found; });
      });
}

}  // namespace

dpiImageFile::dpiImageFile(const char* fileName) : name(fileName) {
  // The member `time` hides the function of that name, hence the `::`.
  const time_t now = ::time(nullptr);
  tm local = {};
  localtime_r(&now, &local);
  date[0] = static_cast<uint8_t>(local.tm_mday);
  date[1] = static_cast<uint8_t>(local.tm_mon + 1);
  date[2] = static_cast<uint8_t>(local.tm_year);
  time[0] = static_cast<uint8_t>(local.tm_hour);
  time[1] = static_cast<uint8_t>(local.tm_min);
}

dpiImageFile::~dpiImageFile() { dfuFileClose(stream); }

int32_t dpiFileTypeFromExtension(const char* name) {
  const char* dot = strrchr(name, '.');
  // Without a dot the whole name is compared, so a bare "jpg" counts as JPEG.
  const char* extension = dot ? dot + 1 : name;
  for (const auto& known : kExtensions) {
    if (dpgStricmp(known.extension, extension) == 0) return known.type;
  }
  return DPI_FILE_UNKNOWN;
}

bool dpiFileTypeIsWritten(int32_t type) {
  return type >= 0 && type < static_cast<int32_t>(std::size(kFormats)) && kFormats[type].save &&
         type != DPI_FILE_TX3;  // its writer always fails
}

bool dpiImageFileIsPng(const char* name) {
  constexpr std::string_view kMark = "\x89PNG\r\n\x1A\n";
  char start[kMark.size()] = {};
  // If the file is missing or shorter than the mark, `start` keeps zeros, which don't match. The
  // answer is then false without an error message.
  if (plat::IsRegular(name)) std::ifstream(name, std::ios::binary).read(start, sizeof start);
  return kMark == std::string_view(start, sizeof start);
}

bool dpiImageFileCheck(const char* name) {
  dpiInit();
  const int32_t type = dpiFileTypeFromExtension(name);
  // Either sign is enough. A PNG picture named a.jpg is checked as PNG, and a text named a.png is
  // refused as a bad PNG.
  const bool isPng = type == DPI_FILE_PNG || dpiImageFileIsPng(name);
  // SVT files have no mark at their start, so only their reader can tell whether they are pictures.
  const bool isSvt =
      std::string_view(name).ends_with(".svt") || std::string_view(name).ends_with(".SVT");
  // The name decides whether a reader runs at all, but the content decides which one: a BMP file
  // named a.jpg goes to the BMP reader. DPI_FILE_UNKNOWN is -1 and must be ruled out before it is
  // used as an index.
  const bool isLoaded = !isPng && (isSvt || (type != DPI_FILE_UNKNOWN && kFormats[type].load));
  const std::unique_ptr<dpiImageFile> file =
      isLoaded ? dpiImageFileOpen(name, DPI_ACCEPT_ALL) : openToRead(name);
  if (!file) return false;
  if (isPng) return dpiPngCheck(file.get());
  // This must be set before the reader runs, because dpiRefuseKind looks at it to let kinds pass
  // that can't be converted.
  file->isCopied = true;
  if (isLoaded) return kFormats[file->type].load(file.get()) == 0;
  if (beginsLikePicture(file->stream)) return true;
  refuseFormat(name);
  return false;
}

int32_t dpiImageFileIdentify(dfuFile* stream) {
  const auto refuse = [stream] { return refuseFormat(stream->name); };
  std::string start;
  // Eight bytes are the length of the longest signatures below. A shorter file gives a shorter
  // `start`, which simply matches fewer of them.
  while (start.size() < 8) {
    const int byte = dfuFileReadChar(stream);
    if (byte < 0) break;
    start += static_cast<char>(byte);
  }
  if (dfuFileSeek(stream, 0, SEEK_SET) != 0) return refuse();
  const auto begins = [&start](std::string_view magic) { return start.starts_with(magic); };
  const std::string_view name = stream->name;

  // The order matters. A file named x.tga that begins with "GIF" is a GIF, but one that begins
  // with "II" is a TGA, since the name is tested before the TIFF marks.
  if (begins("GIF")) return DPI_FILE_GIF;
  if (begins("BM")) return DPI_FILE_BMP;
  if (begins("\x01\xDA")) return DPI_FILE_SGI;
  if (begins("KVR-VTX2")) return DPI_FILE_VTX;
  if (begins("KVR-BSL2")) return DPI_FILE_BSL;
  // TGA files have no signature, so the extension of the name decides.
  if (name.ends_with("tga") || name.ends_with("TGA")) return DPI_FILE_TGA;
  if (begins("II") || begins("MM")) return DPI_FILE_TIFF;
  // Like TGA files, SVT files don't begin with bytes that identify the format, so the extension of
  // the name decides.
  if (name.ends_with("svt") || name.ends_with("SVT")) return DPI_FILE_SVT;
  // This comes after the test for SVT names, because an SVT file has no header and its first pixel
  // may well be four bytes of 0xFF.
  if (begins("\xFF\xFF\xFF\xFF")) return DPI_FILE_TX3;
  return dpiJpegIdentify(stream) ? DPI_FILE_JPEG : refuse();
}

std::unique_ptr<dpiImageFile> dpiImageFileOpen(const char* name, uint32_t accepted) {
  dpiInit();
  std::unique_ptr<dpiImageFile> file = openToRead(name);
  if (!file) return nullptr;
  file->type = dpiImageFileIdentify(file->stream);
  if (file->type == DPI_FILE_UNKNOWN || !isAccepted(*file, accepted)) return nullptr;
  dpgMonitor(dpiModule, DPI_MONITOR_OPEN, "Open image file [%s] type: %d\n", name, file->type);
  return file;
}

std::unique_ptr<dpiImageFile> dpiImageFileOpenSave(const char* name, int32_t type) {
  dpiInit();
  if (type < 0 || type >= static_cast<int32_t>(std::size(kFormats)) || !kFormats[type].save) {
    dpgError(6020, 1, "Attempt to save an unknown file type for [%s]\n", name);
    return nullptr;
  }
  auto file = std::make_unique<dpiImageFile>(name);
  file->type = type;
  file->stream = dfuFileOpenWrite(name, 0);
  if (file->stream) return file;
  dpgError(6021, 1, "Failed to open file [%s] for writing\n", name);
  return nullptr;
}

int dpiImageFileLoad(const char* name, std::unique_ptr<dpiImageFile>* out, uint32_t accepted) {
  *out = nullptr;
  std::unique_ptr<dpiImageFile> file = dpiImageFileOpen(name, accepted);
  if (!file || kFormats[file->type].load(file.get()) != 0) return -1;
  // The picture is complete in memory, so the file needn't stay open as long as the picture lives.
  dfuFileClose(file->stream);
  file->stream = nullptr;

  const dpiImage& image = file->image;
  if (image.pixels.empty()) {
    dpgMonitor(dpiModule, DPI_MONITOR_LOADED,
               "Loaded image file [%s] FileType: %d (no image data)\n", name, file->type);
  } else {
    dpgMonitor(dpiModule, DPI_MONITOR_LOADED,
               "Loaded image file [%s] FileType: %d image: %d %dx%dX%d\n", name, file->type,
               image.kind, image.width, image.height, image.depth);
    dpiDumpPicture(image);
  }
  *out = std::move(file);
  return 0;
}

int dpiImageFileSave(const char* name, dpiImageFile* source, int32_t type) {
  if (!source || source->image.pixels.empty()) return -1;
  const std::unique_ptr<dpiImageFile> target = dpiImageFileOpenSave(name, type);
  if (!target) return -1;
  // Without colours, the writers get three equal channels. A library is left alone, as its
  // channels hold bits of several textures and an average would destroy them. The source itself is
  // changed, but not if the target couldn't be opened.
  if (!(source->image.kind & (DPI_COLOUR | DPI_LIBRARY))) dpiImageToGrey(&source->image);

  const bool isWritten = kFormats[type].save(target.get(), source) == 0;
  // dfuFileFinish takes over the stream, so the member is set to null first. If the writer failed,
  // it has reported the reason itself and no second error follows. Otherwise the failure arose
  // while finishing, and errno tells why.
  if (dfuFileFinish(std::exchange(target->stream, nullptr), isWritten)) return 0;
  if (!isWritten) return -1;
  return dpgError(kFormats[type].writeError, 1, "Failed in writing to destination file [%s]: %s\n",
                  name, plat::ErrorText(errno).c_str());
}
