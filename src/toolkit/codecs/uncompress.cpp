#include <algorithm>
#include <vector>

#include "toolkit/codecs/compress.h"
#include "toolkit/codecs/compress_format.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/errors.h"

namespace {

constexpr int32_t kNoCode = -1;

// Each code in the compressed data stands for a string of bytes, which the dictionary has. An entry
// of the dictionary describes its string as that of another code, `prefix`, with one more byte at
// the end.
struct Entry {
  uint16_t prefix;
  uint16_t length;
  uint8_t first, last;
};

}  // namespace

struct uncompress_state {
  std::vector<Entry> entries = std::vector<Entry>(LZW_CODES);
  int32_t nextEntry = LZW_CLEAR;
  int32_t previous = kNoCode;  // previous code
  bool isDamaged = false;

  int32_t headerBytes = 0;
  uint8_t flags = 0;  // third byte of the header

  int32_t width = LZW_FIRST_WIDTH;
  int32_t groupBytes = 0;  // number of bytes read of the current group
  int32_t skipped = 0;     // number of padding bytes that are still to come
  uint32_t bits = 0;       // bits that haven't been used yet
  int32_t bitCount = 0;

  bool hasClear() const { return flags & LZW_HAS_CLEAR; }
};

namespace {

class Output {
 public:
  explicit Output(uint8_t** block) : block_(block), room_(*block ? getmem_size(*block) : 0) {}

  // Makes room for `length` more bytes of the result and returns their address. Returns null if the
  // result would exceed 2 GB or there is no memory.
  uint8_t* add(uint32_t length) {
    if (used_ + length > room_ && !grow(used_ + length)) return nullptr;
    used_ += length;
    return *block_ + used_ - length;
  }
  int32_t used() const { return static_cast<int32_t>(used_); }

 private:
  bool grow(uint64_t needed) {
    if (needed > INT32_MAX) return false;
    const uint64_t room = std::min<uint64_t>(INT32_MAX, std::max(needed * 2, uint64_t{4096}));
    void* block = *block_ ? relocmem(*block_, static_cast<uint32_t>(room))
                          : getmem_null(static_cast<uint32_t>(room));
    if (!block) return false;
    *block_ = static_cast<uint8_t*>(block);
    room_ = room;
    return true;
  }

  uint8_t** block_;
  uint64_t room_;
  uint64_t used_ = 0;
};

void startGroup(uncompress_state& stream, int32_t width) {
  stream.skipped = stream.width - stream.groupBytes;
  stream.groupBytes = 0;
  stream.bits = 0;
  stream.bitCount = 0;
  stream.width = width;
}

void clearDictionary(uncompress_state& stream) {
  stream.nextEntry = LZW_CLEAR + 1;
  stream.previous = kNoCode;
  startGroup(stream, LZW_FIRST_WIDTH);
}

// Each code in the compressed data stands for a string in the dictionary, which grows with each
// code. Adds the next string: the previous one and the first byte of the current one. `code` is the
// code of the current string, which may be this new string itself.
void addEntry(uncompress_state& stream, int32_t code) {
  const Entry& previous = stream.entries[stream.previous];
  const uint8_t last = code == stream.nextEntry ? previous.first : stream.entries[code].first;
  stream.entries[stream.nextEntry++] = {static_cast<uint16_t>(stream.previous),
                                        static_cast<uint16_t>(previous.length + 1), previous.first,
                                        last};
}

bool writeString(const uncompress_state& stream, int32_t code, Output& output) {
  const int32_t length = stream.entries[code].length;
  uint8_t* text = output.add(length);
  if (!text) return false;
  for (int32_t i = length - 1; i >= 0; i--) {
    text[i] = stream.entries[code].last;
    code = stream.entries[code].prefix;
  }
  return true;
}

bool expand(uncompress_state& stream, int32_t code, Output& output) {
  if (code == LZW_CLEAR && stream.hasClear()) {
    if (stream.width < LZW_LAST_WIDTH) return false;  // only a full dictionary can be cleared
    clearDictionary(stream);
    return true;
  }
  const bool hasNew = stream.previous != kNoCode && stream.nextEntry < LZW_CODES;
  if (code >= (hasNew ? stream.nextEntry + 1 : stream.nextEntry)) return false;
  if (hasNew) addEntry(stream, code);
  stream.previous = code;
  if (!writeString(stream, code, output)) return false;

  if (stream.width < LZW_LAST_WIDTH && stream.nextEntry > (1 << stream.width) - 1) {
    if (stream.width >= (stream.flags & LZW_WIDTH_BITS)) return false;
    startGroup(stream, stream.width + 1);
  }
  return true;
}

void readHeader(uncompress_state& stream, uint8_t byte) {
  if (++stream.headerBytes < LZW_HEADER) return;
  stream.flags = byte;
  if (stream.hasClear()) stream.nextEntry = LZW_CLEAR + 1;
  for (int32_t i = 0; i < 256; i++)
    stream.entries[i] = {0, 1, static_cast<uint8_t>(i), static_cast<uint8_t>(i)};
}

// Reads the next byte of the compressed data, and decodes a code when it is complete. Codes have
// more than 8 bits, so a byte completes at most one. Returns false when a code can't be decoded.
bool readByte(uncompress_state& stream, uint8_t byte, Output& output) {
  if (stream.skipped > 0) {
    stream.skipped--;
    return true;
  }
  stream.groupBytes = stream.groupBytes % stream.width + 1;
  stream.bits |= uint32_t{byte} << stream.bitCount;
  stream.bitCount += 8;
  if (stream.bitCount < stream.width) return true;
  const auto code = static_cast<int32_t>(stream.bits & ((1u << stream.width) - 1));
  stream.bits >>= stream.width;
  stream.bitCount -= stream.width;
  return expand(stream, code, output);
}

}  // namespace

int32_t uncompress_buffer(const uint8_t* input, uint32_t length, uint8_t** output,
                          uncompress_state** state) {
  if (!*state) *state = new uncompress_state;
  uncompress_state& stream = **state;
  Output result(output);
  for (uint32_t i = 0; i < length && !stream.isDamaged; i++) {
    if (stream.headerBytes < LZW_HEADER) {
      readHeader(stream, input[i]);
    } else {
      stream.isDamaged = !readByte(stream, input[i], result);
    }
  }
  if (!stream.isDamaged) return result.used();
  dbg_err_crash("uncompress_buffer", "bad things happened");
  return -1;
}

bool uncompress_buffer_end(uncompress_state** state) {
  const bool isWhole = *state && !(*state)->isDamaged && (*state)->headerBytes == LZW_HEADER;
  delete *state;
  *state = nullptr;
  return isWhole;
}
