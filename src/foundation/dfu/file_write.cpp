/*
 * Writes raw bytes, numbers, strings and formatted text to a dfuFile, and can store parts of the
 * file as gzip members. Bytes pass through put(), which picks their destination: a section
 * collected in memory, an open gzip stream or the plain stdio stream. A section reaches the stream
 * only when dfuFileEndSection compresses it as a whole, which reopening also does before it starts
 * the next part. The first failure stays in file->writeError, and reopening fails from then on.
 */
#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

#include "foundation/dfu/file.h"
#include "foundation/dfu/file_private.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "platform/plat/lasting.h"

namespace {

// Stores errno as the stream's write error, unless an earlier error is already stored. Always
// returns false.
bool fail(dfuFile* file) {
  // errno may be 0 after a failure, and a stored 0 would mean that nothing failed, so EIO replaces
  // it.
  if (!file->writeError) file->writeError = errno ? errno : EIO;
  return false;
}

bool put(dfuFile* file, const void* data, size_t size) {
  size_t done = 0;
  // The section must be tested first: file->stream is open as well while a section is collected,
  // and uncompressed bytes would otherwise land in the file.
  if (file->section) {
    file->section->append(static_cast<const char*>(data), size);
    done = size;
  } else if (file->gzip) {
    const char* bytes = static_cast<const char*>(data);
    while (done < size) {
      // gzwrite takes and returns an int, so write at most 1 GB at a time.
      int step = gzwrite(file->gzip, bytes + done, std::min<size_t>(size - done, 1 << 30));
      if (step <= 0) break;
      done += step;
    }
  } else if (file->stream && (file->flags & DFU_WRITE)) {
    done = fwrite_unlocked(data, 1, size, file->stream);
  } else {
    // `done` stays 0 here, so fail() stores EBADF, while a write of 0 bytes still succeeds.
    errno = EBADF;
  }
  // Counts bytes before compression, including the part of a failed write that got through.
  file->written += done;
  return done == size || fail(file);
}

// Writes a number in the byte order that was set for the stream. Returns 0, or -1 on failure.
template <class T>
int putNumber(dfuFile* file, T number) {
  char* bytes = reinterpret_cast<char*>(&number);
  // `number` is this function's own copy, so it can be reversed in place.
  if (file->flags & DFU_SWAPPING) std::reverse(bytes, bytes + sizeof number);
  return dfuStatus(put(file, bytes, sizeof number));
}

// Completes the gzip member that is being written, a part of the file that is compressed on its
// own. A failure is stored in file->writeError.
void endMember(dfuFile* file) {
  dfuFileEndSection(file);
  if (!file->gzip) return;
  if (gzclose(file->gzip) != Z_OK) fail(file);
  file->gzip = nullptr;
}

bool closeStream(dfuFile* file) {
  if (!file->stream || (file->flags & DFU_CALLERS_STREAM)) return true;
  int result = fclose(file->stream);
  // fclose ends the stream even when it fails, so the pointer must not be used again.
  file->stream = nullptr;
  return result == 0 || fail(file);
}

bool failReopen(dfuFile* file, int code) {
  // Must come first, while errno still holds the cause.
  fail(file);
  dpgError(code, 1, "Failed to reopen file [%s]\n", file->name);
  return false;
}

bool storeSize(dfuFile* file, int64_t* sizeOut) {
  // "rb+" keeps the existing contents, where "wb" would empty the file.
  if (!file->stream) file->stream = plat::FopenOwn(file->name, "rb+");
  if (!file->stream || fseeko(file->stream, 0, SEEK_END) != 0) return failReopen(file, 2015);
  *sizeOut = ftello(file->stream);
  return true;
}

bool startSection(dfuFile* file, int64_t offset) {
  if (!file->stream && !(file->stream = plat::FopenOwn(file->name, "rb+"))) {
    return failReopen(file, 2018);
  }
  // A negative offset means the end of the file. A pipe can't seek and sets ESPIPE, which is
  // accepted because its bytes can only follow each other anyway.
  if (fseeko(file->stream, std::max<int64_t>(offset, 0), offset < 0 ? SEEK_END : SEEK_SET) != 0 &&
      errno != ESPIPE) {
    return failReopen(file, 2018);
  }
  return true;
}

bool reopen(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut, bool keepStream) {
  if (!file || !(file->flags & DFU_WRITE)) {
    dpgError(2014, 1, "Bad file passed to dfuFileWriteReopen\n");
    return false;
  }
  // Has to precede the flush and storeSize, so that the finished member is in the file and counts
  // towards its size.
  endMember(file);
  file->flags &= ~DFU_COMPRESSED;
  if (file->stream && fflush(file->stream) != 0) fail(file);
  if (file->writeError) return false;

  if (sizeOut && !storeSize(file, sizeOut)) return false;
  if (!keepStream && !closeStream(file)) return false;
  const bool isCompressed = flags & DFU_COMPRESSED;
  // A compressed section on a kept stream goes to the end of the file, whatever `offset` says.
  if (!startSection(file, isCompressed && keepStream ? -1 : offset)) return false;
  if (!isCompressed) return true;
  // The file owns this string until dfuFileEndSection takes it over.
  file->section = new std::string;
  file->flags |= DFU_COMPRESSED;
  return true;
}

// Strings that dfuTakeBuffer returns, so that their memory is used again; shared by all threads.
// They keep their old contents, since growing an empty string would first fill it with zeros.
std::mutex buffersLock;
plat::Lasting<std::vector<std::string>> buffers;

void giveBuffer(std::string buffer) {
  constexpr size_t kMost = 8, kSmallest = 64 << 10, kLargest = 4 << 20;
  // Small buffers aren't worth keeping and huge ones would hold too much memory. With 8 buffers of
  // at most 4 MB, the list keeps 32 MB at most.
  if (buffer.capacity() < kSmallest || buffer.capacity() > kLargest) return;
  const std::lock_guard held(buffersLock);
  if (buffers->size() < kMost) buffers->push_back(std::move(buffer));
}

std::string takeUsedBuffer() {
  const std::lock_guard held(buffersLock);
  if (buffers->empty()) return {};
  std::string buffer = std::move(buffers->back());
  buffers->pop_back();
  return buffer;
}

}  // namespace

std::string dfuTakeBuffer() {
  std::string buffer = takeUsedBuffer();
  buffer.clear();
  return buffer;
}

void dfuFileEndSection(dfuFile* file) {
  if (!file->section) return;
  constexpr int kLevel = 6;  // the default level of zlib
  // Detaches the section first, so that it is freed on every way out and later writes no longer go
  // to it.
  const std::unique_ptr<std::string> section(std::exchange(file->section, nullptr));
  const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> compressor(
      libdeflate_alloc_compressor(kLevel), libdeflate_free_compressor);
  if (!compressor) throw std::bad_alloc();
  // The upper bound for this input, so the compressor can't run out of room.
  const size_t room = libdeflate_gzip_compress_bound(compressor.get(), section->size());
  std::string member = takeUsedBuffer();
  if (member.capacity() < room) member.clear();  // don't copy old contents to the new memory
  // A used buffer may be longer than `room`; only its first `size` bytes are written.
  if (member.size() < room) member.resize(room);
  const size_t size = libdeflate_gzip_compress(compressor.get(), section->data(), section->size(),
                                               member.data(), room);
  // Bypasses put(), which would count these bytes in file->written a second time.
  if (fwrite(member.data(), 1, size, file->stream) != size) fail(file);
  giveBuffer(std::move(member));
  giveBuffer(std::move(*section));
}

int dfuFileWriteError(const dfuFile* file) { return file ? file->writeError : EBADF; }

int dfuFileWrite(dfuFile* file, int64_t count, int64_t size, const void* buffer) {
  if (count == 0 || size == 0) return 0;
  if (count < 0 || size < 0) return -1;
  // Items of other sizes, such as records of 12 bytes, are written unchanged.
  bool swap = (file->flags & DFU_SWAPPING) && (size == 2 || size == 4 || size == 8);
  if (!swap) return dfuStatus(put(file, buffer, count * size));

  const char* from = static_cast<const char*>(buffer);
  // Items are swapped in this copy, as the caller's buffer is const. Sizes 2, 4 and 8 divide 4096
  // evenly: 1000 doubles go out as 512 and then 488.
  char block[4096];
  while (count > 0) {
    int64_t items = std::min<int64_t>(count, sizeof block / size);
    memcpy(block, from, items * size);
    for (char* item = block; item < block + items * size; item += size) {
      std::reverse(item, item + size);
    }
    if (!put(file, block, items * size)) return -1;
    from += items * size;
    count -= items;
  }
  return 0;
}

// Moves `bytes` into an empty section without copying them; in other cases they are written like
// any others. Failures show only in file->writeError.
void dfuFileWriteSection(dfuFile* file, std::string bytes) {
  if (!file->section || !file->section->empty()) {
    put(file, bytes.data(), bytes.size());
    return;
  }
  *file->section = std::move(bytes);
  file->written += static_cast<int64_t>(file->section->size());
}

int dfuFileWriteByte(dfuFile* file, uint8_t byte) { return dfuStatus(put(file, &byte, 1)); }
int dfuFileWriteChar(dfuFile* file, char character) { return dfuStatus(put(file, &character, 1)); }
int dfuFileWriteShort(dfuFile* file, int16_t number) { return putNumber(file, number); }
int dfuFileWriteUShort(dfuFile* file, uint16_t number) { return putNumber(file, number); }
int dfuFileWriteInt(dfuFile* file, int32_t number) { return putNumber(file, number); }
int dfuFileWriteUInt(dfuFile* file, uint32_t number) { return putNumber(file, number); }
int dfuFileWriteFloat(dfuFile* file, float number) { return putNumber(file, number); }
int dfuFileWriteDouble(dfuFile* file, double number) { return putNumber(file, number); }
int dfuFileWriteString(dfuFile* file, const char* text) {
  return dfuStatus(put(file, text, strlen(text)));
}

int dfuFilePrintf(dfuFile* file, const char* format, ...) {
  if (!file->printBuffer) {
    file->printCapacity = 8192;
    file->printBuffer = static_cast<char*>(dpgMalloc(file->printCapacity));
  }
  // Runs twice at most. For 10000 characters the first pass returns 10000, the buffer grows to
  // 10001 bytes and the second pass fits. The larger buffer stays with the file for later calls.
  for (;;) {
    va_list arguments;
    // vsnprintf uses up the argument list, so each pass starts a new one.
    va_start(arguments, format);
    int length = vsnprintf(file->printBuffer, file->printCapacity, format, arguments);
    va_end(arguments);
    if (length < 0) return dfuStatus(fail(file));
    // A length equal to the capacity is too long, since the terminating zero needs a byte too.
    if (static_cast<size_t>(length) < file->printCapacity) {
      return dfuStatus(put(file, file->printBuffer, length));
    }
    file->printCapacity = length + 1;
    file->printBuffer = static_cast<char*>(dpgRealloc(file->printBuffer, file->printCapacity));
  }
}

// Closes the stream and opens the file again by name, except for a stream that belongs to the
// caller.
int dfuFileWriteReopen(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut) {
  return dfuStatus(reopen(file, flags, offset, sizeOut, false));
}

int dfuFileWriteReopenSection(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut) {
  return dfuStatus(reopen(file, flags, offset, sizeOut, true));
}
