#include "toolkit/codecs/compress.h"

#include <cstddef>
#include <vector>

#include "toolkit/codecs/compress_format.h"

namespace {

// Compressed data refers to a dictionary of strings that occurred before. When the data changes, a
// new dictionary can be started. That is only possible in a stream whose first chunk has at least
// this many bytes.
constexpr int32_t kRenewingChunk = 128000;
// When a new dictionary of strings is due, it is started with the next chunk that has more than
// this many bytes. Smaller chunks are still compressed with the old one.
constexpr int32_t kRenewalChunk = 64000;

// Maps strings of bytes to codes. A string is identified by the code for all its bytes except the
// last, and by that last byte.
class Dictionary {
 public:
  // Returns the code that stands for a string in the compressed data, or 0 if the string has none
  // yet. The string consists of the string with the code `prefix` and of `byte`. The result is a
  // reference, by which the caller can set the code.
  uint16_t& codeOf(uint32_t prefix, uint8_t byte) {
    const uint32_t key = prefix << 8 | byte;
    uint32_t slot = key * 2654435761u >> (32 - kSlotBits);  // Knuth's multiplicative hash
    while (slots_[slot].code != 0 && slots_[slot].key != key) slot = (slot + 1) % slots_.size();
    slots_[slot].key = key;
    return slots_[slot].code;
  }
  void clear() { slots_.assign(slots_.size(), {}); }

 private:
  struct Slot {
    uint32_t key;
    uint16_t code;
  };
  static constexpr int kSlotBits = 17;  // at most half of the slots are used
  std::vector<Slot> slots_ = std::vector<Slot>(size_t{1} << kSlotBits);
};

}  // namespace

struct compress_state {
  Dictionary dictionary;
  int32_t nextEntry;
  uint32_t prefix;  // code of the longest match so far
  bool isRenewing;
  bool isRenewalDue = false;
  int32_t bestRatio = 0;  // best compression ratio of a chunk since the dictionary is full

  int32_t width = LZW_FIRST_WIDTH;
  int32_t groupCodes = 0;  // number of codes in the current group
  uint32_t bits = 0;       // bits that haven't been written yet
  int32_t bitCount = 0;

  bool isFull() const { return nextEntry == LZW_CODES; }
  bool isWidthDue() const { return width < LZW_LAST_WIDTH && nextEntry > (1 << width) - 1; }
};

namespace {

uint8_t* writeCode(compress_state& stream, uint32_t code, uint8_t* output) {
  stream.bits |= code << stream.bitCount;
  stream.bitCount += stream.width;
  for (; stream.bitCount >= 8; stream.bitCount -= 8, stream.bits >>= 8)
    *output++ = static_cast<uint8_t>(stream.bits);
  stream.groupCodes = (stream.groupCodes + 1) % 8;
  return output;
}

uint8_t* fillGroup(compress_state& stream, uint8_t* output) {
  while (stream.groupCodes != 0) output = writeCode(stream, 0, output);
  return output;
}

uint8_t* start(compress_state** state, bool isRenewing, uint8_t* output) {
  *state = new compress_state{.dictionary = {},
                              .nextEntry = isRenewing ? LZW_CLEAR + 1 : LZW_CLEAR,
                              .prefix = 0,
                              .isRenewing = isRenewing};
  *output++ = 0x1F;
  *output++ = 0x9D;
  *output++ = static_cast<uint8_t>(LZW_LAST_WIDTH | (isRenewing ? LZW_HAS_CLEAR : 0));
  return output;
}

uint8_t* renew(compress_state& stream, uint8_t* output) {
  output = writeCode(stream, stream.prefix, output);
  output = writeCode(stream, LZW_CLEAR, output);
  output = fillGroup(stream, output);
  stream.dictionary.clear();
  stream.nextEntry = LZW_CLEAR + 1;
  stream.width = LZW_FIRST_WIDTH;
  stream.isRenewalDue = false;
  stream.bestRatio = 0;
  return output;
}

// Called after each chunk: `length` bytes were compressed to `written` bytes. If that is a worse
// ratio than before, the data has probably changed. So the dictionary of known strings will be
// replaced by a new one.
void checkRatio(compress_state& stream, int32_t length, int32_t written) {
  if (!stream.isRenewing || !stream.isFull() || written == 0) return;
  const int32_t ratio = length / written;
  if (ratio == 0 || ratio < stream.bestRatio) {
    stream.isRenewalDue = true;
  } else {
    stream.bestRatio = ratio;
  }
}

uint8_t* compressByte(compress_state& stream, uint8_t byte, uint8_t* output) {
  uint16_t& code = stream.dictionary.codeOf(stream.prefix, byte);
  if (code != 0) {
    stream.prefix = code;
    return output;
  }
  // The compressed data consists of codes, which stand for strings of bytes. When a code has become
  // too large for the current number of bits, all further codes get one bit more. The decompressor
  // learns each new code one step later than this function. So the next code is still written with
  // the old number of bits.
  const bool isWidthDue = stream.isWidthDue();
  output = writeCode(stream, stream.prefix, output);
  if (isWidthDue) {
    output = fillGroup(stream, output);
    stream.width++;
  }
  if (!stream.isFull()) code = static_cast<uint16_t>(stream.nextEntry++);
  stream.prefix = byte;
  return output;
}

}  // namespace

int32_t compress_buffer(uint8_t* output, const uint8_t* input, compress_state** state,
                        int32_t length, int32_t mode) {
  if (length < 1) return 0;
  uint8_t* end = output;
  const uint8_t* const inputEnd = input + length;
  if (!*state) {
    end = start(state, mode == COMPRESS_RENEWING && length >= kRenewingChunk, end);
    (*state)->prefix = *input++;
  } else if ((*state)->isRenewalDue && length > kRenewalChunk) {
    end = renew(**state, end);
    (*state)->prefix = *input++;
  }
  while (input < inputEnd) end = compressByte(**state, *input++, end);

  const auto written = static_cast<int32_t>(end - output);
  checkRatio(**state, length, written);
  return written;
}

int32_t compress_buffer_end(uint8_t* output, compress_state** state) {
  if (!*state) return 0;
  compress_state& stream = **state;
  uint8_t* end = writeCode(stream, stream.prefix, output);
  if (stream.isWidthDue()) end = fillGroup(stream, end);
  if (stream.bitCount > 0) *end++ = static_cast<uint8_t>(stream.bits);
  delete *state;
  *state = nullptr;
  return static_cast<int32_t>(end - output);
}
