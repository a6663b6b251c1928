/*
 * Builds larger operations on single reads and writes of a pfa: reading items, one formatted line
 * or a whole file, copying up to a count or a marker, decompressing, and scanning values spread
 * over lines. Copying and decompressing move data block by block through readBlock and writeBlock.
 * A search for a marker reads too far, so the surplus goes into the stream's held text, and the
 * next read of the source continues right behind the marker.
 */
#include <algorithm>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "toolkit/codecs/compress.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/stream_tools.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/scan.h"

namespace {

constexpr int32_t kBlock = 65536;
constexpr uint8_t kCompressed[2] = {0x1F, 0x9D};

struct FreeMemory {
  void operator()(void* block) const { freemem(block); }
};

// Reads the next block of a file, with up to `most` bytes. Returns PFA_E_QUIT at the end of the
// file.
int32_t readBlock(pfa* file, int64_t most, std::string* block) {
  int32_t got = 0;
  block->resize(std::min<int64_t>(most, kBlock));
  const int32_t status =
      pfa_read_file(file, static_cast<int32_t>(block->size()), &got, block->data());
  block->resize(got);
  return status;
}

int32_t writeBlock(pfa* file, std::string_view block) {
  return pfa_write_file(file, static_cast<int32_t>(block.size()), block.data());
}

// Returns 0 with the source just behind the marker, which is not copied, or PFA_E_NOT_FOUND with
// isAtEnd set to 1 once the whole source is copied. A failed read or write leaves isAtEnd at 0, so
// callers can tell the two apart.
int32_t copyThrough(pfa* from, pfa* to, const uint8_t cookie[2], int32_t* isAtEnd) {
  if (isAtEnd) *isAtEnd = 0;
  const std::string marker(cookie, cookie + 2);
  std::string block, text;
  int32_t status;
  while ((status = readBlock(from, kBlock, &block)) == 0) {
    text += block;
    const size_t found = text.find(marker);
    // A last byte that could begin the marker waits for the next block. If 65535 other bytes
    // precede 1F 9D, the first block ends in 1F: found is npos, sure is 65535, and the next search
    // finds the marker at 0.
    const size_t sure = std::min(found, text.size() - (text.back() == marker[0] ? 1 : 0));
    if (const int32_t written = writeBlock(to, std::string_view(text).substr(0, sure)))
      return written;
    text.erase(0, sure);
    if (found == std::string::npos) continue;
    // Now text starts with the marker. What follows it was read too early and must go before the
    // bytes already held, to keep their order.
    from->stream->held.insert(0, text, marker.size());
    return PFA_E_NO_ERROR;
  }
  if (status == PFA_E_QUIT) status = writeBlock(to, text);
  if (status != 0) return status;
  if (isAtEnd) *isAtEnd = 1;
  return PFA_E_NOT_FOUND;
}

}  // namespace

// ---- Reading

int32_t pfa_fread(void* buffer, int32_t size, int32_t count, pfa* file) {
  const int64_t bytes = int64_t{size} * count;
  if (size < 1 || count < 1 || bytes > std::numeric_limits<int32_t>::max()) return 0;
  int32_t got = 0;
  // Counts complete items only: ten bytes read as items of four give 2, although all ten are
  // consumed.
  return pfa_read_file(file, static_cast<int32_t>(bytes), &got, buffer) == 0 ? got / size : 0;
}

// Takes one line of at most 260 bytes off the file and scans only that, so whatever the format
// leaves unused is gone for the next call. Success means that at least one value was stored, not
// that all were.
int32_t pfa_fscanf(pfa* file, const char* format, ...) {
  char line[261];
  int32_t got = 0;
  const int32_t status = pfa_read_line(file, sizeof line - 1, &got, line);
  if (status != 0 && status != PFA_E_QUIT) return status;
  line[got] = 0;
  va_list arguments;
  va_start(arguments, format);
  const int stored = btk_vsscanf(line, format, arguments);
  va_end(arguments);
  return stored > 0 ? status : int32_t{PFA_E_ERROR};
}

// Opens the file and closes it again, even after a failed read. On success the caller owns the
// block and releases it with freemem; on failure length and encoding are not set.
int32_t pfa_read_whole_block(pfa* file, const char* mode, int32_t choice, char** block,
                             int32_t* length, int32_t* encoding) {
  if (!block) return PFA_E_INVALID_INPUT;
  *block = nullptr;
  if (const int32_t status = pfa_fopen_a(file, choice, mode)) return status;

  // The largest block that is used. The first block is a little larger than the file: the last
  // read, which only finds the end of the file, needs some room, too.
  constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
  int64_t size = 0;
  if (pfa_get_file_size(file, &size) != 0) size = 0;
  int64_t room = std::clamp<int64_t>(size + 2, kBlock, kMost);
  std::unique_ptr<char, FreeMemory> text(static_cast<char*>(getmem_null(room)));
  int32_t total = 0;
  int32_t status = text ? PFA_E_NO_ERROR : PFA_E_NO_SPACE;
  while (status == 0) {
    const auto free = static_cast<int32_t>(room - total - 1);
    if (free > 0) {
      int32_t got = 0;
      status = pfa_read_file(file, free, &got, text.get() + total);
      total += got;
    } else if (room == kMost) {
      status = PFA_E_NO_SPACE;
    } else {
      // Text can grow when it is converted: 100000 characters of one byte that take two in UTF-8
      // outgrow the first 100002 bytes, and doubling to 200004 is enough.
      room = std::min(room * 2, kMost);
      text.reset(static_cast<char*>(relocmem(text.release(), room)));
    }
  }
  if (status == PFA_E_QUIT) status = PFA_E_NO_ERROR;
  const int32_t found = pfa_get_encode(file);
  const int32_t closed = pfa_close(file);
  if (status == 0) status = closed;
  if (status != 0) return status;
  // Length includes the closing zero, so abc gives 4. Raw bytes get no zero, and one byte of room
  // was kept free for it above.
  if (found != ENC_T_RAW) text.get()[total++] = 0;
  if (length) *length = total;
  if (encoding) *encoding = found;
  *block = text.release();
  return PFA_E_NO_ERROR;
}

// ---- Copying

int32_t pfa_copy_bytes(pfa* from, pfa* to, int64_t count) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  // If the source ends early, the result is PFA_E_ERROR, but the bytes read until then have been
  // written.
  for (std::string block; count > 0; count -= static_cast<int64_t>(block.size())) {
    if (readBlock(from, count, &block) != 0 || writeBlock(to, block) != 0) return PFA_E_ERROR;
  }
  return pfa_flush(to) > 0 ? PFA_E_ERROR : PFA_E_NO_ERROR;  // -1: there is nothing to flush
}

int32_t pfa_copy_through_cookie(pfa* from, pfa* to, const uint8_t cookie[2], int32_t* isAtEnd) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  if (from->location == to->location) return copyThrough(from, to, cookie, isAtEnd);
  dbg_err_crash(__func__, "tried to call with different locations %d and %d", from->location,
                to->location);
  return PFA_E_NOT_VALID;
}

int32_t pfa_copy_through_cookie_any(pfa* from, pfa* to, int32_t* isAtEnd) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  return copyThrough(from, to, kCompressed, isAtEnd);
}

// A negative size means that the data starts at a mark somewhere in the source and runs to its
// end; without a mark the source is copied unchanged. Otherwise the data starts at the current
// position and takes size bytes, and what follows stays unread.
int32_t pfa_uncompress_file(pfa* from, pfa* to, int64_t size) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to) || pfa_is_dir(from)) return PFA_E_NOT_VALID;
  if (!pfa_access(from, 0)) return PFA_E_NOT_FOUND;
  if (!pfa_access(from, 4)) return PFA_E_NO_ACCESS;
  if (size < 0) {
    int32_t isAtEnd = 0;
    const int32_t status = pfa_copy_through_cookie_any(from, to, &isAtEnd);
    if (isAtEnd) return PFA_E_NO_ERROR;
    if (status != 0) return PFA_E_ERROR;
    // The search dropped the mark, but the decompressor needs it at the head of its data.
    from->stream->held.insert(0, reinterpret_cast<const char*>(kCompressed), sizeof kCompressed);
  }
  const bool isCounted = size >= 0;
  if (!isCounted) size = std::numeric_limits<int64_t>::max();

  uncompress_state* state = nullptr;
  uint8_t* output = nullptr;
  int32_t status = PFA_E_NO_ERROR;
  for (std::string block; size > 0 && status == 0; size -= static_cast<int64_t>(block.size())) {
    status = readBlock(from, size, &block);
    if (status != 0) break;
    const int32_t length = uncompress_buffer(reinterpret_cast<const uint8_t*>(block.data()),
                                             static_cast<uint32_t>(block.size()), &output, &state);
    status = length < 0 ? PFA_E_ERROR : pfa_write_file(to, length, output);
  }
  const bool isWhole = uncompress_buffer_end(&state);
  freemem(output);
  if (status != 0 && status != PFA_E_QUIT) return status;
  // Reaching the end of the file is normal if the size is open, but means missing data if it was
  // given.
  const bool isCut = status == PFA_E_QUIT && isCounted;
  return isWhole && !isCut ? PFA_E_NO_ERROR : PFA_E_ERROR;
}

// ---- Scanning values on several lines

struct pfa_line_scanner {
  // The text never grows beyond capacity. A call first reads lines until it holds lowWater bytes
  // or the file ends.
  const int32_t capacity, lowWater;
  std::string text;  // text that hasn't been scanned yet
  bool isAtEnd;

  void addLine(pfa* file) {
    std::string line(capacity - text.size(), 0);
    int32_t got = 0;
    isAtEnd = pfa_read_line(file, static_cast<int32_t>(line.size()), &got, line.data()) != 0;
    text.append(line, 0, got);
  }

  // Drops the white space before the next value, which makes room for more text.
  void dropBlanks() { text.erase(0, text.find_first_not_of(" \t\n\v\f\r")); }

  int scan(const char* format, va_list arguments) {
    char* const start = text.data();
    btkSinkContext source = {nullptr, start, start, start + text.size()};
    int64_t consumed = 0;
    const int stored =
        btk_scanf_stream_low(&source, &btk_memory_sink_ops, format, arguments, &consumed);
    // After 0 the same text meets the next call again; after -1 it stays, so that another line can
    // be added to it.
    if (stored > 0) text.erase(0, consumed);
    return stored;
  }
};

int32_t pfa_line_scanner_create(pfa_line_scanner** scanner, int32_t capacity, int32_t lowWater) {
  if (!scanner || lowWater < 1 || lowWater >= capacity) return PFA_E_INVALID_INPUT;
  *scanner = new pfa_line_scanner{capacity, lowWater, {}, false};
  return PFA_E_NO_ERROR;
}

int32_t pfa_line_scanner_free(pfa_line_scanner** scanner) {
  if (!scanner || !*scanner) return PFA_E_INVALID_INPUT;
  delete *scanner;
  *scanner = nullptr;
  return PFA_E_NO_ERROR;
}

// Returns the number of stored values less one: 0 for one value, 1 for two, -1 for none.
int32_t pfa_line_scanner_scanf(pfa* file, pfa_line_scanner* scanner, const char* format, ...) {
  if (!pfa_is_open(file) || pfa_is_dir(file) || !scanner) return -1;
  const auto left = [scanner] { return static_cast<int32_t>(scanner->text.size()); };
  while (!scanner->isAtEnd && left() < scanner->lowWater) scanner->addLine(file);
  int stored;
  for (;;) {
    // A scan uses up its argument list, so each attempt needs a fresh one.
    va_list arguments;
    va_start(arguments, format);
    stored = scanner->scan(format, arguments);
    va_end(arguments);
    // `stored` is -1 if the text ended before the first value. Then another line is needed, unless
    // the file has ended or the scanner is full.
    if (stored >= 0 || scanner->isAtEnd) break;
    if (left() == scanner->capacity) scanner->dropBlanks();
    if (left() == scanner->capacity) break;
    scanner->addLine(file);
  }
  return std::max(stored, 0) - 1;
}
