#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>

#include "foundation/dfu/file.h"
#include "foundation/dfu/file_private.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"

namespace {

constexpr int kRawDeflate = -MAX_WBITS;       // a gzip member without its header
constexpr int kZlibWrapped = MAX_WBITS;       // a stream with the zlib header
constexpr int kWholeMember = 16 + MAX_WBITS;  // a gzip member
constexpr int64_t kGzipHeaderSize = 10;       // if the header has no optional fields
constexpr uint8_t kGzipMagic[2] = {0x1f, 0x8b};
constexpr int64_t kSkipByReading = 127;  // up to this distance, read: that also works on pipes

// ---- Raw bytes, from the read source or the C stream

dfuReadSourceHooks source() {
  dfuReadSourceHooks hooks;
  dfuReadSourceGetHooks(&hooks);
  return hooks;
}

int64_t rawRead(dfuFile* file, void* buffer, int64_t count) {
  if (file->source) {
    auto read = source().read;
    return read ? read(file->source, buffer, count) : -1;
  }
  return file->stream ? fread_unlocked(buffer, 1, count, file->stream) : 0;
}

bool rawSeek(dfuFile* file, int64_t offset, int whence) {
  if (file->source) {
    auto seek = source().seek;
    return seek && seek(file->source, offset, whence) == 0;
  }
  return file->stream && plat::Seek(file->stream, offset, whence);
}

int64_t rawTell(dfuFile* file) {
  if (file->source) {
    auto tell = source().tell;
    return tell ? tell(file->source) : -1;
  }
  return file->stream ? ftello(file->stream) : -1;
}

// ---- The compressed section

bool isCompressed(const dfuFile* file) { return file->flags & DFU_COMPRESSED; }

void resetSection(dfuFile* file, int64_t start) {
  file->flags &= ~(DFU_COMPRESSED | DFU_CHAR_HELD | DFU_TOKEN_HELD);
  file->sectionStart = start;
  file->size = -1;
  file->readFailed = false;
  file->bufferStart = 0;
  file->bufferCursor = file->bufferFill = 0;
}

void needBuffers(dfuFile* file) {
  if (!file->buffer) file->buffer = static_cast<uint8_t*>(dpgMalloc(kFileBufferSize));
  if (!file->input) file->input = static_cast<uint8_t*>(dpgMalloc(kFileBufferSize));
}

// Creates the zlib decompressor, which starts at the current position in the file. `windowBits` is
// the argument for zlib's inflateInit2. `limit` is the number of compressed bytes, or 0 for all up
// to the end of the file. Returns false after reporting an error.
bool startInflate(dfuFile* file, int windowBits, int64_t limit) {
  needBuffers(file);
  file->flags |= DFU_COMPRESSED;
  file->sectionLimit = limit;
  file->inflate = static_cast<z_stream*>(dpgCalloc(1, sizeof(z_stream)));
  if (inflateInit2(file->inflate, windowBits) == Z_OK) return true;
  free(file->inflate);
  file->inflate = nullptr;
  dpgError(2000, 1, "Failed to initialize compress for file [%s]\n", file->name);
  return false;
}

// Reports that the compressed data are damaged. `seeking` tells whether the caller only skipped
// bytes; the error then has another number. `code` is the error code of zlib. Returns -1, which
// callers return as their byte count.
int failInflate(dfuFile* file, bool seeking, int code) {
  file->readFailed = true;
  return dpgError(seeking ? 2004 : 2013, 1, "inflate failed %d in file [%s]\n", code, file->name);
}

// Decompresses the next bytes into the stream's buffer. Returns their number, 0 at the end, or -1
// when the data are damaged or incomplete. `seeking` tells whether the caller only skips bytes.
int64_t decompress(dfuFile* file, bool seeking) {
  if (file->readFailed) return -1;
  if (file->gzip) {
    int count = gzread(file->gzip, file->buffer, kFileBufferSize);
    if (count > 0) return count;
    int code = Z_OK;
    gzerror(file->gzip, &code);
    return code == Z_OK || code == Z_STREAM_END ? 0 : failInflate(file, seeking, code);
  }
  z_stream* stream = file->inflate;
  if (!stream) return 0;
  stream->next_out = file->buffer;
  stream->avail_out = kFileBufferSize;
  for (;;) {
    if (stream->avail_in > 0) {
      int code = inflate(stream, seeking ? Z_SYNC_FLUSH : Z_NO_FLUSH);
      int64_t produced = kFileBufferSize - stream->avail_out;
      if (code == Z_STREAM_END) return produced;
      if (code != Z_OK) return failInflate(file, seeking, code);
      if (produced > 0) return produced;
    }
    int64_t wanted = kFileBufferSize;
    if (file->sectionLimit > 0) {
      wanted = std::min<int64_t>(wanted, file->sectionLimit - stream->total_in);
    }
    int64_t count = wanted > 0 ? rawRead(file, file->input, wanted) : 0;
    if (count <= 0) {
      int code = inflate(stream, Z_NO_FLUSH);  // only tells whether the stream is complete
      return code == Z_STREAM_END ? 0 : failInflate(file, seeking, code);
    }
    stream->next_in = file->input;
    stream->avail_in = count;
  }
}

// Fills the stream's buffer with the next decompressed bytes of the current section (a compressed
// part of the file) and returns true. When there are none, returns false and leaves the cursor at
// the end of the buffer. `seeking` tells whether the caller only skips bytes.
bool nextBuffer(dfuFile* file, bool seeking) {
  int64_t count = decompress(file, seeking);
  if (count < 0) {  // decompress has overwritten the buffer
    file->bufferStart += file->bufferFill;
    file->bufferFill = 0;
  }
  if (count <= 0) {
    file->bufferCursor = file->bufferFill;
    return false;
  }
  file->bufferStart += file->bufferFill;
  file->bufferFill = count;
  file->bufferCursor = 0;
  return true;
}

bool readCompressed(dfuFile* file, char* to, int64_t size) {
  if (size > 0 && (file->flags & DFU_CHAR_HELD)) {
    *to++ = file->heldChar;
    file->flags &= ~DFU_CHAR_HELD;
    file->bufferCursor++;
    size--;
  }
  while (size > 0) {
    if (file->bufferCursor == file->bufferFill && !nextBuffer(file, false)) return false;
    int64_t step = std::min<int64_t>(size, file->bufferFill - file->bufferCursor);
    memcpy(to, file->buffer + file->bufferCursor, step);
    file->bufferCursor += step;
    to += step;
    size -= step;
  }
  return true;
}

// Goes back to the start of the current section (a compressed part of the file), so that it can be
// read again. Returns false on failure.
bool restart(dfuFile* file) {
  if (file->gzip) {
    if (gzrewind(file->gzip) != 0) return false;
  } else if (file->inflate) {
    if (!rawSeek(file, file->sectionStart, SEEK_SET)) return false;
    // inflateReset keeps the format for which the decompressor was created: with or without a zlib
    // header.
    if (inflateReset(file->inflate) != Z_OK) {
      dfuFileEndInflate(file);
      dpgError(2003, 1, "Failed to initialize compress for file [%s] (ii)\n", file->name);
      return false;
    }
    file->inflate->avail_in = 0;
  }
  file->readFailed = false;
  file->bufferStart = 0;
  file->bufferCursor = file->bufferFill = 0;
  return true;
}

int64_t position(const dfuFile* file) { return file->bufferStart + file->bufferCursor; }

bool seekCompressed(dfuFile* file, int64_t offset, int whence) {
  if (!file->buffer) return false;  // the stream was opened for writing
  int64_t target = offset;
  if (whence == SEEK_CUR) target += position(file);
  if (whence == SEEK_END) {
    if (file->size < 0) {
      file->flags &= ~DFU_CHAR_HELD;
      while (nextBuffer(file, true)) continue;
      file->size = position(file);
    }
    target += file->size;
  }
  if (target < 0) return false;
  file->flags &= ~DFU_CHAR_HELD;
  if (target < file->bufferStart && !restart(file)) return false;
  while (target > file->bufferStart + file->bufferFill) {
    if (!nextBuffer(file, true)) return false;
  }
  file->bufferCursor = target - file->bufferStart;
  return true;
}

// Ends reading the current section (a part of the file), so that another one can be read, and
// reopens the file if necessary. Returns false after reporting an error.
bool startReopen(dfuFile* file) {
  if (!file || !(file->flags & DFU_READ)) {
    dpgError(2011, 1, "Bad file passed to dfuFileReadReopen\n");
    return false;
  }
  if (file->gzip) gzclose(file->gzip);
  file->gzip = nullptr;
  dfuFileEndInflate(file);
  if (!file->source && !file->stream) file->stream = plat::Fopen(file->name, "rb");
  if (file->source || file->stream) return true;
  dpgError(2012, 1, "Failed to reopen file [%s]\n", file->name);
  return false;
}

bool atGzipMember(dfuFile* file, bool* isGzip) {
  uint8_t magic[2];
  if (rawRead(file, magic, 2) != 2) return false;
  *isGzip = memcmp(magic, kGzipMagic, 2) == 0;
  const bool isPipe = !file->source && ftello(file->stream) < 0;
  if (!isPipe) return rawSeek(file, file->sectionStart, SEEK_SET);
  return ungetc(magic[1], file->stream) != EOF && ungetc(magic[0], file->stream) != EOF;
}

// Opens the file of a stream once more, so that reading it doesn't change the stream's position.
// Returns a descriptor, or -1 on failure.
int openAgain(FILE* stream) {
  const std::string name = "/proc/self/fd/" + std::to_string(fileno(stream));
  const int descriptor = open(name.c_str(), O_RDONLY | O_CLOEXEC);
  return descriptor < 0 ? dfuDuplicate(stream) : descriptor;
}

// The section that begins at file->sectionStart is a gzip member, a part of the file that is
// compressed on its own. Opens it with zlib's own functions for reading files. Returns false after
// reporting an error.
bool openMember(dfuFile* file) {
  bool callers = file->flags & DFU_CALLERS_STREAM;
  if (callers && ftello(file->stream) < 0) return startInflate(file, kWholeMember, 0);  // a pipe
  int descriptor = callers ? openAgain(file->stream) : plat::Open(file->name, O_RDONLY);
  if (descriptor < 0 || lseek(descriptor, file->sectionStart, SEEK_SET) < 0) {
    if (descriptor >= 0) close(descriptor);
    dpgError(2001, 1, "Failed to reopen file [%s]\n", file->name);
    return false;
  }
  file->gzip = gzdopen(descriptor, "rb");
  if (!file->gzip) {
    close(descriptor);
    dpgError(2002, 1, "Failed to reopen file [%s]\n", file->name);
    return false;
  }
  needBuffers(file);
  file->flags |= DFU_COMPRESSED;
  return true;
}

}  // namespace

bool dfuFileDetectSection(dfuFile* file) {
  bool isGzip = false;
  if (!atGzipMember(file, &isGzip)) {
    dpgError(2000, 1, "Failed to read header section for file  [%s]\n", file->name);
    return false;
  }
  file->flags &= ~DFU_COMPRESSED;
  return !isGzip || openMember(file);
}

void dfuFileEndInflate(dfuFile* file) {
  if (!file->inflate) return;
  inflateEnd(file->inflate);
  free(file->inflate);
  file->inflate = nullptr;
}

int dfuFileReadReopen(dfuFile* file, int zlibSection, int64_t offset, int64_t limit) {
  if (!startReopen(file)) return -1;
  resetSection(file, offset);
  if (!rawSeek(file, offset, SEEK_SET)) return -1;
  return dfuStatus(zlibSection ? startInflate(file, kZlibWrapped, limit)
                               : dfuFileDetectSection(file));
}

int dfuFileReadReopenSource(dfuFile* file, int, int64_t offset, int64_t limit) {
  if (!startReopen(file)) return -1;
  resetSection(file, offset);
  bool isGzip = false;
  if (!rawSeek(file, offset, SEEK_SET) || !atGzipMember(file, &isGzip)) {
    return dpgError(2001, 1, "Failed to read header section for file  [%s]\n", file->name);
  }
  if (!isGzip) return 0;
  if (!file->source) return dfuStatus(openMember(file));
  file->sectionStart += kGzipHeaderSize;
  return dfuStatus(rawSeek(file, file->sectionStart, SEEK_SET) &&
                   startInflate(file, kRawDeflate, limit));
}

int dfuFileRead(dfuFile* file, int64_t count, int64_t size, void* buffer) {
  if (count <= 0 || size <= 0) return 0;
  int64_t total = count * size;
  char* bytes = static_cast<char*>(buffer);
  const bool whole = isCompressed(file) ? readCompressed(file, bytes, total)
                                        : rawRead(file, bytes, total) == total;
  if (!whole) return -1;
  if ((file->flags & DFU_SWAPPING) && (size == 2 || size == 4 || size == 8)) {
    for (char* item = bytes; item < bytes + total; item += size) std::reverse(item, item + size);
  }
  return 0;
}

int dfuFileReadChar(dfuFile* file) {
  if (file->stream && !isCompressed(file)) return getc_unlocked(file->stream);
  uint8_t character;
  return dfuFileRead(file, 1, 1, &character) == 0 ? character : -1;
}

int dfuFileUngetChar(dfuFile* file, int character) {
  if (file->source && !isCompressed(file)) return dfuStatus(rawSeek(file, -1, SEEK_CUR));
  if (!isCompressed(file)) {
    return dfuStatus(file->stream && ungetc(character, file->stream) != EOF);
  }
  if ((file->flags & DFU_CHAR_HELD) || position(file) == 0) return -1;
  file->heldChar = character;
  file->flags |= DFU_CHAR_HELD;
  file->bufferCursor--;
  return 0;
}

int dfuFileReadLine(dfuFile* file, int size, char* buffer) {
  if (size < 2) return -1;
  int length = 0;
  while (length < size - 1) {
    int character = dfuFileReadChar(file);
    if (character < 0) return -1;
    if (character == '\n' && length > 0 && buffer[length - 1] == '\r') length--;
    buffer[length++] = character;
    if (character == '\n') break;
  }
  buffer[length] = '\0';
  return length;
}

int dfuFileSkip(dfuFile* file, int64_t count) {
  if (isCompressed(file) || count > kSkipByReading || count < 0) {
    return dfuFileSeek(file, count, SEEK_CUR);
  }
  char skipped[kSkipByReading];
  return dfuFileRead(file, count, 1, skipped);
}

int dfuFileSeek(dfuFile* file, int64_t offset, int whence) {
  return dfuStatus(isCompressed(file) ? seekCompressed(file, offset, whence)
                                      : rawSeek(file, offset, whence));
}

int64_t dfuFileTell(dfuFile* file) { return isCompressed(file) ? position(file) : rawTell(file); }

int64_t dfuFileSize(dfuFile* file) {
  int64_t position = dfuFileTell(file);
  if (position < 0 || dfuFileSeek(file, 0, SEEK_END) != 0) return -1;
  file->size = dfuFileTell(file);
  return dfuFileSeek(file, position, SEEK_SET) == 0 ? file->size : -1;
}

bool dfuFileReadFailed(const dfuFile* file) {
  return file->readFailed || (file->stream && ferror(file->stream));
}

int dfuFileError(const dfuFile* file) {
  return isCompressed(file) || file->source || (file->stream && ferror(file->stream));
}
