// VTX textures: "KVR-VTX2", then blocks. Each block contains its length, so readers can skip
// unknown ones.
//
//   block     a 16-bit token, the length of the content, and the content. The upper two bits of the
//             token tell how many bytes the length has (0: one, 1: two, 2: four)
//   sections  HEADER and TEXTURE, which contain further blocks, and END
//   pixels    from the bottom up: red, green and blue, or grey; then alpha if the kind has it
#include <algorithm>
#include <vector>

#include "foundation/dpg/error.h"
#include "images/formats.h"

namespace {

constexpr uint16_t kTokenMask = 0x2FFF;
enum Token : uint16_t {
  HEADER = 3,
  END = 5,
  TEXTURE = 96,
  VERSION = 0x2002,
  DATE = 0x2003,
  TIME = 0x2004,
  SCALE = 0x2005,
  FLAG = 0x2006,
  KIND = 0x2060,
  COMPONENT_WIDTH = 0x2061,
  SIZE = 0x2062,
  PIXELS = 0x68,  // plus the kind of the picture
};

int64_t bytesPerPixel(int32_t kind) {
  return (kind & DPI_COLOUR ? 3 : 1) + (kind & DPI_ALPHA ? 1 : 0);
}

// ---- Reading

struct Block {
  uint16_t token = 0;
  int64_t length = 0;
  int64_t end = 0;  // offset of the next block
};

class VtxReader {
 public:
  explicit VtxReader(dpiImageFile* file)
      : file_(file), stream_(file->stream), fileEnd_(dfuFileSize(stream_)) {}

  bool read() {
    dfuFileSeek(stream_, 8, SEEK_SET);
    Block block;
    // A file without an END block is accepted if all its blocks are complete.
    while (dfuFileTell(stream_) < fileEnd_) {
      if (!readHead(fileEnd_, &block)) return false;
      if (block.token == END) return true;
      if (!readSection(block) || dfuFileSeek(stream_, block.end, SEEK_SET) != 0) return false;
    }
    return true;
  }

 private:
  // Reads the head of a block: the token, which says what the block contains, and the length of the
  // content. Returns false if the block doesn't end before `limit`, the end of the enclosing block.
  bool readHead(int64_t limit, Block* block) {
    uint16_t identity;
    if (!dpiRead(stream_, &identity)) return damaged();
    block->token = identity & kTokenMask;
    uint8_t byte;
    uint16_t shortLength;
    uint32_t longLength;
    bool isRead = false;
    switch (identity >> 14) {
      case 0:
        isRead = dpiRead(stream_, &byte);
        block->length = byte;
        break;
      case 1:
        isRead = dpiRead(stream_, &shortLength);
        block->length = shortLength;
        break;
      case 2:
        isRead = dpiRead(stream_, &longLength);
        block->length = longLength;
        break;
      default:
        dpgError(6040, 1, "Got incorrect identity tag, value %d.\n", identity >> 14);
        return false;
    }
    if (!isRead) return damaged();
    block->end = dfuFileTell(stream_) + block->length;
    return block->end <= limit || damaged();
  }

  bool readSection(const Block& section) {
    const auto length = static_cast<uint32_t>(section.length);
    bool (VtxReader::*readItem)(const Block&) = nullptr;
    if (section.token == HEADER) {
      dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "Reading header section of length %u.\n", length);
      readItem = &VtxReader::readHeaderItem;
    } else if (section.token == TEXTURE) {
      dpgMonitor(dpiModule, DPI_MONITOR_FORMAT, "Reading texture section of length %u.\n", length);
      readItem = &VtxReader::readTextureItem;
      file_->image = dpiImage();
      componentWidth_ = 1;
    } else {
      dpgWarning(3, "Skipping block with token %d, length %u\n", section.token, length);
      return true;
    }
    Block item;
    while (dfuFileTell(stream_) < section.end) {
      if (!readHead(section.end, &item) || !(this->*readItem)(item)) return false;
    }
    return true;
  }

  bool readHeaderItem(const Block& item) {
    uint8_t flag;
    switch (item.token) {
      case VERSION:
        return readValue(item, &file_->version);
      case DATE:
        return readValue(item, &file_->date);
      case TIME:
        return readValue(item, &file_->time);
      case SCALE:
        return readValue(item, &file_->scale);
      case FLAG:
        if (!readValue(item, &flag)) return false;
        file_->flag = flag != 0;
        return true;
      default:
        return unexpected(6044);
    }
  }

  bool readTextureItem(const Block& item) {
    dpiImage& image = file_->image;
    uint8_t kind;
    switch (item.token) {
      case KIND:
        if (!readValue(item, &kind)) return false;
        image.kind = kind & (DPI_ALPHA | DPI_COLOUR);
        return true;
      case COMPONENT_WIDTH:
        return readValue(item, &componentWidth_);
      case SIZE:
        return readValue(item, &size_);
      default:
        if ((item.token & PIXELS) != PIXELS) return unexpected(6042);
        if (item.token == PIXELS + image.kind) return readPixels(item);
        dpgError(6043, 1, "VTX texture type does not match pixel description type.\n");
        return false;
    }
  }

  bool readPixels(const Block& item) {
    if (componentWidth_ != 1) {
      dpgError(6041, 1, "VTX texture width not 8.\n");
      return false;
    }
    dpiImage& image = file_->image;
    const int64_t pixelSize = bytesPerPixel(image.kind);
    if (dpiImageAllocStorage(file_, size_[0], size_[1], 1) != 0) return false;
    if (static_cast<int64_t>(image.pixels.size()) * pixelSize != item.length) return damaged();
    for (dpiPixel& pixel : image.pixels) {
      uint8_t bytes[4];
      if (dfuFileRead(stream_, pixelSize, 1, bytes) != 0) return damaged();
      const bool hasColour = image.kind & DPI_COLOUR;
      pixel = {bytes[0], bytes[hasColour ? 1 : 0], bytes[hasColour ? 2 : 0],
               image.kind & DPI_ALPHA ? bytes[pixelSize - 1] : uint8_t{255}};
    }
    return true;
  }

  template <class T>
  bool readValue(const Block& item, T* value) {
    if (item.length != sizeof *value) return damaged();
    return dfuFileRead(stream_, sizeof *value, 1, value) == 0 || damaged();
  }

  bool damaged() const {
    dpiRefuse(file_, "is damaged or cut short");
    return false;
  }

  static bool unexpected(int code) {
    dpgError(code, 1, "VTX got unexpected token.\n");
    return false;
  }

  dpiImageFile* file_;
  dfuFile* stream_;
  const int64_t fileEnd_;
  uint8_t componentWidth_ = 1;
  uint32_t size_[2] = {0, 0};
};

// ---- Writing

// Returns the size in bytes of a block's head: the token, which says what the block contains, and
// the length of its content, which takes one, two or four bytes.
int64_t headSize(int64_t length) { return length < 0x100 ? 3 : length < 0x10000 ? 4 : 6; }

void putHead(dfuFile* stream, int token, int64_t length) {
  const int64_t size = headSize(length);
  const int widthCode = size == 3 ? 0 : size == 4 ? 1 : 2;
  dfuFileWriteUShort(stream, static_cast<uint16_t>(token | widthCode << 14));
  dfuFileWrite(stream, size - 2, 1, &length);
}

template <class T>
void putValue(dfuFile* stream, Token token, const T& value) {
  putHead(stream, token, sizeof value);
  dfuFileWrite(stream, sizeof value, 1, &value);
}

}  // namespace

int dpiVtxLoad(dpiImageFile* file) { return VtxReader(file).read() ? 0 : -1; }

int dpiVtxSave(dpiImageFile* target, const dpiImageFile* source) {
  dfuFile* stream = target->stream;
  dfuFileWriteString(stream, "KVR-VTX2");
  putHead(stream, HEADER, target->flag ? 20 : 16);
  putValue(stream, VERSION, target->version);
  putValue(stream, DATE, target->date);
  putValue(stream, TIME, target->time);
  if (target->flag) putValue(stream, FLAG, uint8_t{1});

  const dpiImage& image = source->image;
  const int32_t kind = image.kind & (DPI_ALPHA | DPI_COLOUR);
  const int64_t pixelSize = bytesPerPixel(kind);
  const int64_t pixelBytes = static_cast<int64_t>(image.pixels.size()) * pixelSize;
  constexpr int64_t kFixedItems = 4 + 4 + 11;  // blocks for kind, component width and size
  putHead(stream, TEXTURE, kFixedItems + headSize(pixelBytes) + pixelBytes);
  putValue(stream, KIND, static_cast<uint8_t>(kind));
  putValue(stream, COMPONENT_WIDTH, uint8_t{1});
  const uint32_t size[2] = {static_cast<uint32_t>(image.width),
                            static_cast<uint32_t>(image.height)};
  putValue(stream, SIZE, size);
  putHead(stream, PIXELS + kind, pixelBytes);
  for (const dpiPixel& pixel : image.pixels) {
    const uint8_t bytes[] = {pixel.red, pixel.green, pixel.blue};
    dfuFileWrite(stream, kind & DPI_COLOUR ? 3 : 1, 1, bytes);
    if (kind & DPI_ALPHA) dfuFileWriteByte(stream, pixel.alpha);
  }
  putHead(stream, END, 0);
  return 0;
}
