/*
 * Reads, writes and positions files through the calls of their location, and converts text on the
 * way if the stream has a transcoder. On the usual path a read or write passes refusal(), turn()
 * and the settling of the stream, in that order, before data moves. The shared state is in the
 * file's stream: `direction` tells what was done last, `held` has bytes that come before whatever
 * is read next, and `failure` keeps the first failed write. Changes of a file's position go
 * through reposition(), which finishes written text and drops what was read ahead.
 */
#include "toolkit/files/stream.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <string_view>

#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/streams/text_stream.h"
#include "toolkit/files/streams/transcoder.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/formatted.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/runtime/print.h"

pfa_stream::pfa_stream() = default;
pfa_stream::~pfa_stream() = default;

namespace {

// Returns 0 if the file can be used, so callers can test the result directly. It then also
// guarantees that `file->stream` isn't null, which the helpers below rely on.
int32_t refusal(const pfa* file) {
  if (!pfa_is_valid(file) || pfa_is_dir(file)) return PFA_E_NOT_VALID;
  return pfa_is_open(file) && file->stream ? PFA_E_NO_ERROR : PFA_E_INACTIVE;
}

void forgetReadAhead(pfa* file) {
  pfa_stream* const stream = file->stream;
  stream->held.clear();
  stream->direction = PFA_ANEW;
  if (!stream->transcoder) return;
  int64_t position = 0;
  pfaloc_call_FLP(file, PfaGetFilePosition, &position);
  stream->transcoder->restart(position);
}

template <class Move>
int32_t reposition(pfa* file, Move move) {
  if (const int32_t status = refusal(file)) return status;
  // Text still in the encoder belongs to the old position, so it goes out before the move. If that
  // fails, the move is still made and the status of the write is returned afterwards.
  const int32_t written = pfaFinishText(file);
  const int32_t moved = move();
  if (moved == 0) forgetReadAhead(file);
  return written ? written : moved;
}

// Has to be called before a read after a write, and the other way round. `direction` says what
// comes next. C streams then need their position to be set; that also drops characters that were
// read ahead. Terminals have no position. Returns a pfaStatus.
int32_t turn(pfa* file, pfaDirection direction) {
  pfa_stream* const stream = file->stream;
  if (stream->direction == direction) return PFA_E_NO_ERROR;
  int64_t position = 0;
  // The position asked for is the reader's, not that of the bytes read ahead. In a UTF-16 file
  // with a mark it is 4 after one character, even if the whole file is in the transcoder, so a
  // write lands on the second character.
  if (stream->direction != PFA_ANEW && pfa_get_file_position(file, &position) == 0) {
    if (const int32_t status = pfa_set_file_position(file, position)) return status;
  }
  // Assigned after the move, because setting the position resets it to PFA_ANEW.
  stream->direction = direction;
  if (direction == PFA_WRITING) stream->isRemote = pfa_is_remote_mounted(file);
  return PFA_E_NO_ERROR;
}

// ---- Reading

class Reader {
 public:
  Reader(pfa* file, bool isLine, int32_t count, char* text)
      : file_(file), stream_(*file->stream), isLine_(isLine), count_(count), text_(text) {}

  int32_t read(int32_t* got) {
    takeHeld();
    int32_t status = PFA_E_NO_ERROR;
    // Held bytes may already fill the buffer or end the line. Then the file isn't touched, which
    // matters for a terminal that would wait for input.
    if (!isComplete()) status = stream_.transcoder ? readText() : readBytes();
    if (isLine_ && length_ == count_) holdCutCharacter();
    *got = length_;
    // Data read before the end counts as success, and the next call, with nothing left, returns
    // PFA_E_QUIT.
    return status == PFA_E_QUIT && length_ > 0 ? PFA_E_NO_ERROR : status;
  }

 private:
  bool isComplete() const {
    return length_ == count_ || (isLine_ && length_ > 0 && text_[length_ - 1] == '\n');
  }

  void takeHeld() {
    std::string& held = stream_.held;
    if (held.empty()) return;
    const size_t lineFeed = isLine_ ? held.find('\n') : std::string::npos;
    const size_t end = lineFeed == std::string::npos ? held.size() : lineFeed + 1;
    const size_t most = std::min<size_t>(end, count_ - length_);
    held.copy(text_ + length_, most);
    held.erase(0, most);
    length_ += static_cast<int32_t>(most);
  }

  int32_t readBytes() {
    int32_t got = 0;
    const int32_t status = pfaloc_call_FLPPI(file_, isLine_ ? PfaFgets : PfaReadFile,
                                             text_ + length_, &got, count_ - length_);
    length_ += got;
    return status;
  }

  // If the text ends within a character, keeps its first bytes for the next read. A character that
  // is longer than the whole buffer is cut.
  void holdCutCharacter() {
    // With 8 bytes of room and three characters of 3 bytes each, the cut is 2: the length becomes
    // 6 and 2 bytes are held.
    const int32_t cut = pfaCutBytes({text_, static_cast<size_t>(length_)});
    if (cut == length_) return;
    length_ -= cut;
    // Put in front, since bytes may still be held that follow them in the file.
    stream_.held.insert(0, text_ + length_, cut);
  }

  // Alternates between taking converted text from the transcoder and feeding it a new block, until
  // the request is complete. If a whole character doesn't fit, a line that has begun ends early
  // and leaves the character in the transcoder, while other reads cut it.
  int32_t readText() {
    pfaTranscoder& transcoder = *stream_.transcoder;
    for (;;) {
      length_ += transcoder.give(text_ + length_, count_ - length_, isLine_);
      if (isComplete()) return PFA_E_NO_ERROR;
      if (transcoder.isEmpty()) {
        const int32_t status = takeBlock(&transcoder);
        if (status != 0) return status;
      } else {  // the next character is longer than the free room
        if (isLine_ && length_ > 0) return PFA_E_NO_ERROR;
        // `held` is empty here, as leftovers would have completed the request. With 1 byte of
        // room, a character of 2 bytes gives its first byte now and its second on the next read.
        stream_.held = transcoder.giveCharacter();
        takeHeld();
      }
    }
  }

  // Reads the next block of the file and gives it to `transcoder`, which converts the text from the
  // file's encoding. A terminal is read line by line, so that the first line is returned at once.
  // Returns a pfaStatus.
  int32_t takeBlock(pfaTranscoder* transcoder) {
    int64_t position;
    const bool isFile = pfaloc_call_FLP(file_, PfaGetFilePosition, &position) == 0;
    char block[pfaTranscoder::kBlock];
    int32_t got = 0;
    const int32_t status = pfaloc_call_FLPPI(file_, isFile ? PfaReadFile : PfaFgets, block, &got,
                                             static_cast<int32_t>(sizeof block));
    if (status != 0 && status != PFA_E_QUIT) return status;
    const bool isLast = status == PFA_E_QUIT;
    if (!transcoder->take({block, static_cast<size_t>(got)}, isLast)) return PFA_E_ERROR;
    // The last block can still contain text, so the end is reported only if the transcoder has
    // nothing to give.
    return isLast && transcoder->isEmpty() ? PFA_E_QUIT : PFA_E_NO_ERROR;
  }

  pfa* const file_;
  pfa_stream& stream_;
  const bool isLine_;
  const int32_t count_;
  char* const text_;
  int32_t length_ = 0;
};

int32_t readPiece(pfa* file, bool isLine, int32_t count, int32_t* got, char* text) {
  int32_t length = 0;
  if (!got) got = &length;
  *got = 0;
  // Checked before the count, so that reading 0 bytes succeeds on a closed file but not on an
  // invalid record or a folder.
  if (!pfa_is_valid(file) || pfa_is_dir(file)) return PFA_E_NOT_VALID;
  if (count == 0) return PFA_E_NO_ERROR;
  if (const int32_t status = refusal(file)) return status;
  if (count < 0 || !text) return PFA_E_INVALID_INPUT;
  if (const int32_t status = turn(file, PFA_READING)) return status;
  if (const int32_t status = pfaSettleForReading(file)) return status;
  return Reader(file, isLine, count, text).read(got);
}

}  // namespace

int32_t pfa_read_file(pfa* file, int32_t count, int32_t* got, void* buffer) {
  return readPiece(file, false, count, got, static_cast<char*>(buffer));
}

int32_t pfa_read_line(pfa* file, int32_t count, int32_t* got, char* buffer) {
  int32_t length = 0;
  const int32_t status = readPiece(file, true, count, &length, buffer);
  // A line that fills the buffer gets no terminating zero, so callers need the length. If nothing
  // was read, a buffer with room holds an empty string.
  if (buffer && length < count) buffer[length] = 0;
  if (got) *got = length;
  return status;
}

// Returns whether bytes can be read or written without preparing anything. That is so if the last
// operation had the same direction (reading or writing), and the text needs no conversion.
static bool passesBytes(const pfa_stream& stream, pfaDirection direction) {
  return stream.direction == direction && stream.isSettled && !stream.transcoder &&
         !stream.isMarkDue && stream.held.empty();
}

int32_t pfa_fgetc(pfa* file) {
  if (refusal(file) != 0) return -1;
  if (passesBytes(*file->stream, PFA_READING)) {
    const int32_t next = pfaloc_call_FL(file, PfaFgetc);
    if (next >= 0) return next;  // otherwise the location may not have the method
  }
  // Unsigned, so that the byte 0xFF comes back as 255 and can't be taken for -1.
  uint8_t byte;
  int32_t got;
  const int32_t status = pfa_read_file(file, 1, &got, &byte);
  if (status == 0) return byte;
  if (status != PFA_E_QUIT) dbg_err_crash(__func__, "couldn't read 1 char");
  return -1;
}

int32_t pfa_ungetc(int32_t byte, pfa* file) {
  if (const int32_t status = refusal(file)) return status;
  if (byte == -1) return PFA_E_INVALID_INPUT;  // -1 means the end of the file and can't be put back
  if (const int32_t status = turn(file, PFA_READING)) return status;
  pfa_stream& stream = *file->stream;
  const char character = static_cast<char>(byte);
  // Held bytes are delivered before those of the transcoder, so it is asked only if none are held.
  // If it accepts the byte, the position goes back too. Otherwise the byte is put in front of
  // `held`, and of several such bytes the last comes out first.
  const bool isLastGiven =
      stream.transcoder && stream.held.empty() && stream.transcoder->putBack(character);
  if (!isLastGiven) stream.held.insert(0, 1, character);
  return PFA_E_NO_ERROR;
}

// ---- Writing

// Stores the status of a write in the stream if it is the first one that failed, so that pfa_close
// can return it. Returns `status`.
static int32_t noted(pfa* file, int32_t status) {
  if (file->stream->failure == 0) file->stream->failure = status;
  return status;
}

int32_t pfaWriteBytes(pfa* file, std::string_view bytes) {
  return noted(
      file, pfaloc_call_FLPII(file, PfaWriteFile, bytes.data(), static_cast<int32_t>(bytes.size()),
                              int32_t{file->stream->isRemote}));
}

namespace {

int32_t writeText(pfa* file, std::string_view text, bool isLast) {
  // The body runs once even for empty text, because with `isLast` the encoder may still have bytes
  // to deliver. encode() takes what it has used off the front of `text`, which ends the loop.
  do {
    std::string bytes;
    if (!file->stream->transcoder->encode(&text, isLast, &bytes)) {
      return noted(file, PFA_E_INVALID_INPUT);
    }
    if (bytes.empty()) continue;
    if (const int32_t status = pfaWriteBytes(file, bytes)) return status;
  } while (!text.empty());
  return PFA_E_NO_ERROR;
}

}  // namespace

int32_t pfaFinishText(pfa* file) {
  const pfa_stream& stream = *file->stream;
  const bool isWaiting = stream.direction == PFA_WRITING && stream.transcoder;
  return isWaiting ? writeText(file, "", true) : PFA_E_NO_ERROR;
}

int32_t pfa_write_file(pfa* file, int32_t count, const void* buffer) {
  // Comes before the refusal, so that writing nothing succeeds even without an open file.
  if (count == 0) return PFA_E_NO_ERROR;
  if (const int32_t status = refusal(file)) return status;
  if (count < 0 || !buffer) return PFA_E_INVALID_INPUT;
  if (const int32_t status = turn(file, PFA_WRITING)) return status;
  if (const int32_t status = pfaSettleForWriting(file)) return status;
  const std::string_view text(static_cast<const char*>(buffer), count);
  return file->stream->transcoder ? writeText(file, text, false) : pfaWriteBytes(file, text);
}

// Bypasses settling and conversion, so the bytes are passed to the location unchanged whatever the
// stream's encoding. Unlike in pfa_write_file, a count of 0 is no shortcut here and still needs an
// open file and a buffer.
int32_t pfa_write_raw(pfa* file, int32_t count, const void* buffer) {
  if (const int32_t status = refusal(file)) return status;
  if (count < 0 || !buffer) return PFA_E_INVALID_INPUT;
  if (const int32_t status = turn(file, PFA_WRITING)) return status;
  return pfaWriteBytes(file, {static_cast<const char*>(buffer), static_cast<size_t>(count)});
}

int32_t pfa_fputs(pfa* file, const char* text) {
  if (!text) return PFA_E_INVALID_INPUT;
  const size_t length = strlen(text);
  if (length > std::numeric_limits<int32_t>::max()) return PFA_E_INVALID_INPUT;
  return pfa_write_file(file, static_cast<int32_t>(length), text);
}

int32_t pfa_fputc(int32_t byte, pfa* file) {
  const char character = static_cast<char>(byte);
  const bool isPlain = refusal(file) == 0 && passesBytes(*file->stream, PFA_WRITING);
  return isPlain ? pfaWriteBytes(file, {&character, 1}) : pfa_write_file(file, 1, &character);
}

int32_t pfa_printf(pfa* file, const char* format,
                   ...){BTK_WITH_ARGUMENTS(pfa_vprintf(file, format, arguments))}

int32_t pfa_vprintf(pfa* file, const char* format, va_list arguments) {
  if (!pfa_is_valid(file) || !format) return PFA_E_NOT_VALID;
  if (!btk_is_format(format)) return PFA_E_ERROR;
  const std::optional<std::string> text = btkFormatted(format, arguments);
  return text ? pfa_write_file(file, static_cast<int32_t>(text->size()), text->data())
              : int32_t{PFA_E_ERROR};
}

int32_t pfa_flush(pfa* file) {
  if (const int32_t status = refusal(file)) return status;
  const int32_t status = pfaloc_call_FL(file, PfaFlushFile);
  return status > 0 ? noted(file, status) : status;  // -1: there is nothing to flush
}

// ---- Positions

namespace {

// The highest position in a file that is reported if the program has limited the size of files to 2
// GB (get_limit_filesize_to_2GB_in_PFA).
constexpr int64_t kMostAllowed = std::numeric_limits<int32_t>::max();

std::string nameOf(pfa* file) {
  pfaLongNarrow name;
  return pfa_get_full_name_long(file, name) == 0 ? name : "";
}

}  // namespace

int32_t pfa_get_file_position(pfa* file, int64_t* position) {
  if (const int32_t status = refusal(file)) return status;
  if (!position) return PFA_E_INVALID_INPUT;
  const pfa_stream& stream = *file->stream;
  // The location's own position is behind the block that was read, so the transcoder works out
  // that of the next character. Without conversion the held bytes are subtracted: 13 bytes read
  // with 2 held give 11.
  if (stream.transcoder && stream.direction == PFA_READING) {
    *position = stream.transcoder->position();
    return PFA_E_NO_ERROR;
  }
  const int32_t status = pfaloc_call_FLP(file, PfaGetFilePosition, position);
  *position -= static_cast<int64_t>(stream.held.size());
  if (status != 0 || *position <= kMostAllowed || !get_limit_filesize_to_2GB_in_PFA()) {
    return status;
  }
  *position = static_cast<int32_t>(*position);
  // The position has been cut to its low 32 bits, so 3000000000 comes out as -1294967296. The
  // caller gets this value along with PFA_E_NOT_ALLOWED.
  dbg_err_info(__func__, "truncating to %d for %s", static_cast<int32_t>(*position),
               nameOf(file).c_str());
  return PFA_E_NOT_ALLOWED;
}

int32_t pfa_get_file_position_long(pfa* file, int32_t* position) {
  int64_t whole = 0;
  if (!position) return pfa_get_file_position(file, nullptr);
  if (const int32_t status = pfa_get_file_position(file, &whole)) return status;
  *position = static_cast<int32_t>(whole);
  // A value that doesn't survive the conversion is outside the range of int32_t: 3000000000 leads
  // to PFA_E_NO_SPACE.
  if (*position == whole) return PFA_E_NO_ERROR;
  dbg_err_info(__func__, "overflow in %s", nameOf(file).c_str());
  return PFA_E_NO_SPACE;
}

int32_t pfa_set_file_position(pfa* file, int64_t position) {
  if (position < 0) return PFA_E_INVALID_INPUT;
  if (position > kMostAllowed && get_limit_filesize_to_2GB_in_PFA()) {
    dbg_err_info(__func__, "large offset for %s not allowed", nameOf(file).c_str());
    return PFA_E_NOT_ALLOWED;
  }
  return reposition(file, [=]() mutable {
    // Position 0 means the start of the text, behind the byte order mark: 3 in marked UTF-8.
    // reposition() runs this after its refusal test, so the stream exists.
    if (position == 0) position = file->stream->markLength;
    return pfaloc_call_FLP(file, PfaSetFilePosition, &position);
  });
}
int32_t pfa_set_file_position_long(pfa* file, int32_t position) {
  return pfa_set_file_position(file, position);
}

int32_t pfa_rewind(pfa* file) {
  if (refusal(file) == 0 && file->stream->markLength > 0) return pfa_set_file_position(file, 0);
  return reposition(file, [=] { return pfaloc_call_FL(file, PfaRewindFile); });
}
int32_t pfa_unwind(pfa* file) {
  return reposition(file, [=] { return pfaloc_call_FL(file, PfaUnwindFile); });
}

// Moves and reads in a single call of the location. The buffer receives unconverted bytes and
// `position` counts the mark: in marked ASCII text, 6 is the fourth character. If the call
// succeeds, reposition() drops what was read ahead before.
int32_t pfa_fseek(pfa* file, void* buffer, int32_t unused, int64_t position, int32_t count) {
  return reposition(
      file, [=] { return pfaloc_call_FLPIII(file, PfaFseek, buffer, unused, position, count); });
}

int32_t pfa_rewind_dir(pfa* dir) {
  if (!pfa_is_dir(dir)) return PFA_E_NOT_VALID;
  if (!pfa_is_open(dir)) return PFA_E_INACTIVE;
  const int32_t status = pfaloc_call_FLPPPI(dir, PfaDirOpen, nullptr, nullptr, nullptr, 0);
  return status == PFA_E_NOT_CACHABLE ? int32_t{PFA_E_NO_ERROR} : status;
}
