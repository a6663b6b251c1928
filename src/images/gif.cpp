// GIF pictures, versions 87a and 89a. Only the first image of a file is read, and transparency is
// ignored.
//
//   header      "GIF89a", width, height, flags, background, aspect; then the global colour table
//   0x21        an extension: its label, then sub-blocks
//   0x2C        an image: left, top, width, height, flags, its own colour table; then the initial
//               code size and the compressed indices in sub-blocks
//   0x3B        end of the file
//   sub-blocks  a length from 1 to 255 and as many bytes; a length of 0 ends the sequence
#include <algorithm>
#include <array>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "images/formats.h"

namespace {

enum Result : int {
  OK,
  BAD_FILE,
  BAD_READ,
  UNEXPECTED_END,
  BAD_CODE,
  BAD_FIRST_CODE,
  BAD_SIZE = 7
};
constexpr const char* kResults[] = {
    "Ok",           "Bad file",       "Bad read",     "Unexpected end",
    "Bad LZW code", "Bad first code", "Memory error", "Bad symbol size"};

enum Flag : uint8_t { TABLE_SIZE = 0x07, INTERLACED = 0x40, HAS_TABLE = 0x80 };

#pragma pack(push, 1)
struct GifHeader {
  char signature[6];
  uint16_t width, height;
  uint8_t flags, background, aspect;
};
struct Descriptor {
  uint16_t left, top, width, height;
  uint8_t flags;
};
struct PlainText {
  uint16_t left, top, width, height;
  uint8_t cellWidth, cellHeight, foreground, background;
};
struct GraphicControl {
  uint8_t flags;
  uint16_t delay;
  uint8_t transparent;
};
#pragma pack(pop)

// ---- Compressed indices

// Reads codes of growing width from the sub-blocks of an image, the lowest bits first.
class CodeReader {
 public:
  explicit CodeReader(dfuFile* stream) : stream_(stream) {}

  int read(int width) {  // returns -1 at the end of the data
    while (bitCount_ < width) {
      if (blockLeft_ == 0) blockLeft_ = std::max(dfuFileReadChar(stream_), 0);
      const int byte = blockLeft_ > 0 ? dfuFileReadChar(stream_) : -1;
      if (byte < 0) return -1;
      blockLeft_--;
      bits_ |= static_cast<uint32_t>(byte) << bitCount_;
      bitCount_ += 8;
    }
    const int code = static_cast<int>(bits_ & ((1u << width) - 1));
    bits_ >>= width;
    bitCount_ -= width;
    return code;
  }

  int blockLeft() const { return blockLeft_; }

 private:
  dfuFile* stream_;
  int blockLeft_ = 0;
  uint32_t bits_ = 0;
  int bitCount_ = 0;
};

// Stores the pixels of an image row by row, from the top down, or in the four passes of an
// interlaced image.
class RowWriter {
 public:
  RowWriter(dpiImage* image, const uint8_t (*colours)[3], bool isInterlaced)
      : image_(image), colours_(colours), pass_(isInterlaced ? 0 : kAllRows) {}

  bool isComplete() const { return y_ >= image_->height; }

  void put(uint8_t index) {
    if (isComplete()) return;
    const uint8_t* colour = colours_[index];
    image_->row(image_->height - y_ - 1)[x_] = {colour[0], colour[1], colour[2]};
    if (++x_ < image_->width) return;
    x_ = 0;
    y_ += kPasses[pass_].step;
    while (y_ >= image_->height && pass_ < kLastPass) y_ = kPasses[++pass_].start;
  }

 private:
  static constexpr struct {
    int32_t start, step;
  } kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}, {0, 1}};
  static constexpr int kLastPass = 3;
  static constexpr int kAllRows = 4;

  dpiImage* image_;
  const uint8_t (*colours_)[3];
  int pass_;
  int32_t x_ = 0;
  int32_t y_ = 0;
};

// Decompresses the indices of an image (LZW). Each code stands for the string of an earlier code
// and one more byte. Codes below `clear` are single bytes.
Result decode(CodeReader* codes, int codeSize, RowWriter* rows) {
  constexpr int kMostCodes = 4096;
  if (codeSize < 2 || codeSize > 8) return BAD_SIZE;
  const int clear = 1 << codeSize;
  const int end = clear + 1;
  std::array<uint16_t, kMostCodes> prefix;
  std::array<uint8_t, kMostCodes> suffix;
  std::array<uint8_t, kMostCodes + 1> string;  // in reverse order
  int width = codeSize + 1;
  int next = end + 1;
  int previous = -1;
  uint8_t first = 0;  // first byte of the previous string
  for (;;) {
    const int code = codes->read(width);
    if (code < 0) return rows->isComplete() ? OK : UNEXPECTED_END;  // some lack the end code
    if (code == end) return OK;
    if (code == clear) {
      width = codeSize + 1;
      next = end + 1;
      previous = -1;
      continue;
    }
    if (code > next) return BAD_CODE;
    if (code == next && previous < 0) return BAD_FIRST_CODE;

    int length = 0;
    int rest = code;
    if (code == next) {  // this code stands for the previous string followed by its own first byte
      string[length++] = first;
      rest = previous;
    }
    for (; rest > end; rest = prefix[rest]) string[length++] = suffix[rest];
    string[length++] = first = static_cast<uint8_t>(rest);
    while (length > 0) rows->put(string[--length]);

    if (previous >= 0 && next < kMostCodes) {
      prefix[next] = static_cast<uint16_t>(previous);
      suffix[next] = first;
      next++;
      if (next == 1 << width && width < 12) width++;
    }
    previous = code;
  }
}

// ---- Extensions

bool skipBlocks(dfuFile* stream) {
  int length;
  while ((length = dfuFileReadChar(stream)) > 0) {
    if (dfuFileSkip(stream, length) != 0) return false;
  }
  return length == 0;
}

// Prints a text from the file, which is stored in pieces (sub-blocks) of at most 255 bytes. Control
// characters become blanks, so that the text can't imitate other lines of the output.
void printBlocks(dfuFile* stream) {
  int length;
  while ((length = dfuFileReadChar(stream)) > 0) {
    std::string text(length, ' ');
    if (dfuFileRead(stream, length, 1, text.data()) != 0) break;
    for (char& c : text) {
      if (static_cast<uint8_t>(c) < ' ') c = ' ';
    }
    dpgPrint("%s", text.c_str());
  }
  dpgPrint("\n");
}

// Reads the first piece (sub-block) of an extension, a block of a GIF file with additional data,
// into `fields`. `length` gets the length of the piece. What doesn't fit into `fields` is skipped.
// Returns false if the piece is too short.
template <class T>
bool readFields(dfuFile* stream, int* length, T* fields) {
  *length = dfuFileReadChar(stream);
  return *length >= static_cast<int>(sizeof *fields) && dpiRead(stream, fields) &&
         dfuFileSkip(stream, *length - sizeof *fields) == 0;
}

void readPlainText(dfuFile* stream) {
  int length;
  PlainText text;
  if (!readFields(stream, &length, &text)) {
    dpgError(6010, 1, "Reading GIF plain text block\n");
    return;
  }
  dpgPrint("PLAIN TEXT BLOCK: This block requires %u bytes\n", length);
  dpgPrint("Text location at (%u,%u)\n", text.left, text.top);
  dpgPrint("Grid dimensions are %u by %u\n", text.width, text.height);
  dpgPrint("Cell dimensions are %u by %u\n", text.cellWidth, text.cellHeight);
  dpgPrint("Foregound colour is %u\n", text.foreground);
  dpgPrint("Background colour is %u\n", text.background);
  printBlocks(stream);
}

void readGraphicControl(dfuFile* stream) {
  constexpr const char* kDisposals[] = {"No disposal specified", "Do not dispose",
                                        "Dispose to background colour",
                                        "Dispose to previous graphic"};
  enum : uint8_t { HAS_TRANSPARENT = 1, NEEDS_INPUT = 2 };
  int length;
  GraphicControl control;
  if (!readFields(stream, &length, &control)) {
    dpgError(6011, 1, "Reading GIF control block\n");
    return;
  }
  const size_t disposal = control.flags >> 2 & 7;
  dpgPrint("CONTROL BLOCK: This block requires %u bytes\n", length);
  dpgPrint("%s\n",
           disposal < std::size(kDisposals) ? kDisposals[disposal] : "Unknown disposal procedure");
  if (control.flags & NEEDS_INPUT) {
    dpgPrint("User input required - delay for %u seconds\n", control.delay);
  } else {
    dpgPrint("No user input required\n");
  }
  if (control.flags & HAS_TRANSPARENT) {
    dpgPrint("Transparent colour: %u\n", control.transparent);
  } else {
    dpgPrint("No transparent_colour\n");
  }
  skipBlocks(stream);
}

void readApplication(dfuFile* stream) {
  int length;
  char application[11];  // a name of 8 bytes and a code of 3
  if (!readFields(stream, &length, &application)) {
    dpgError(6012, 1, "Reading GIF application block\n");
    return;
  }
  dpgPrint("APPLICATION BLOCK\n_________________\n");
  dpgPrint("Application identification string: %.8s\n", application);
  skipBlocks(stream);
}

void readExtension(dfuFile* stream) {
  const int label = dfuFileReadChar(stream);
  switch (label) {
    case 0x01:
      return readPlainText(stream);
    case 0xF9:
      return readGraphicControl(stream);
    case 0xFE:
      dpgPrint("COMMENT BLOCK\n_____________\n");
      return printBlocks(stream);
    case 0xFF:
      return readApplication(stream);
    default:
      dpgPrint("Skipping unknown extension type %.2X\n", label);
      skipBlocks(stream);
  }
}

// ---- The file

void monitorPosition(dfuFile* stream, const char* what) {
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "%sCurrent file position is %d\n", what,
             static_cast<int>(dfuFileTell(stream)));
}

bool readTable(dfuFile* stream, int flags, uint8_t (*colours)[3]) {
  if (!(flags & HAS_TABLE)) return true;
  const int count = 2 << (flags & TABLE_SIZE);
  if (dfuFileRead(stream, count, 3, colours) != 0) return false;
  monitorPosition(stream, "Read palette, ");
  dpiDumpPalette(colours, 256 * sizeof *colours);
  return true;
}

Result readImage(dpiImageFile* file, uint8_t (*colours)[3]) {
  dfuFile* stream = file->stream;
  Descriptor image;
  if (!dpiRead(stream, &image)) return BAD_READ;
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT,
             "GIF image info :-  left = %d, top = %d, wid = %d, dep= %d, flags = %x\n", image.left,
             image.top, image.width, image.height, image.flags);
  monitorPosition(stream, "");
  if (!readTable(stream, image.flags, colours)) return BAD_READ;
  const int codeSize = dfuFileReadChar(stream);
  if (codeSize < 0) return BAD_FILE;

  file->image.kind = DPI_COLOUR;
  if (dpiImageAllocStorage(file, image.width, image.height, DPI_COMPRESSED) != 0) return BAD_FILE;
  CodeReader codes(stream);
  RowWriter rows(&file->image, colours, image.flags & INTERLACED);
  const Result result = decode(&codes, codeSize, &rows);
  if (result != OK) return result;
  dfuFileSkip(stream, codes.blockLeft());
  skipBlocks(stream);  // skips the rest of the image's sub-blocks
  return OK;
}

Result readFile(dpiImageFile* file) {
  dfuFile* stream = file->stream;
  GifHeader header;
  uint8_t colours[256][3] = {};
  if (!dpiRead(stream, &header)) return BAD_READ;
  dpgMonitor(dpiModule, DPI_MONITOR_FORMAT,
             "GIF header info :-  sig = %.6s, swid = %d, sdep= %d, flags = %x, backgrd = %d, "
             "asp = %x.\n",
             header.signature, header.width, header.height, header.flags, header.background,
             header.aspect);
  monitorPosition(stream, "");
  if (!readTable(stream, header.flags, colours)) return BAD_READ;

  for (;;) {
    const int block = dfuFileReadChar(stream);
    if (block == 0x21) {
      readExtension(stream);
    } else if (block == 0x2C) {
      if (!file->image.pixels.empty()) {
        dpgWarning(3, "Gif file %s has got multiple images in it, reading only the first\n",
                   file->name.c_str());
        return OK;
      }
      const Result result = readImage(file, colours);
      if (result != OK) return result;
    } else if (block != 0) {
      return file->image.pixels.empty() ? BAD_FILE : OK;
    }
  }
}

}  // namespace

int dpiGifLoad(dpiImageFile* file) {
  const Result result = readFile(file);
  if (result == OK) return 0;
  return dpgError(6013, 1, "Error occured during loading, - %s\n", kResults[result]);
}
