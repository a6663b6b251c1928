// Reading and writing streams, with conversion between the line ends of files and of memory.
#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/win/error.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/report/messages.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/format_text.h"

namespace {

// ---- Line ends

// Converts bytes for writing to a file: in text mode each line feed becomes CR LF. Returns the
// number of bytes stored in `to`, which is at most twice `count`.
int32_t convertForWrite(int32_t mode, char* to, const char* from, int32_t count) {
  if (mode != PFU_TEXT) {
    std::copy_n(from, count, to);
    return count;
  }
  char* end = to;
  for (const char* byte = from; byte < from + count; byte++) {
    if (*byte == '\r') continue;
    if (*byte == '\n') *end++ = '\r';
    *end++ = *byte;
  }
  return static_cast<int32_t>(end - to);
}

struct Converted {
  int32_t produced;
  int32_t consumed;
};

Converted convertForRead(int32_t mode, char* to, int32_t room, const char* from, int32_t count) {
  Converted done = {0, 0};
  while (done.produced < room && done.consumed < count) {
    const char* begin = from + done.consumed;
    const int32_t most = std::min(room - done.produced, count - done.consumed);
    const void* dropped = mode == PFU_TEXT ? memchr(begin, '\r', most) : nullptr;
    const auto kept =
        dropped ? static_cast<int32_t>(static_cast<const char*>(dropped) - begin) : most;
    memcpy(to + done.produced, begin, kept);
    done.produced += kept;
    done.consumed += kept + (dropped ? 1 : 0);
  }
  return done;
}

// ---- Buffers

int32_t sizeOf(const PF_File_Ptr* stream) { return static_cast<int32_t>(stream->buffer.size()); }

void empty(PF_File_Ptr* stream) {
  stream->count = stream->position = 0;
  stream->state = pfuState::Idle;
}

// Returns whether the buffer holds bytes that a connection has received. They can't be read again,
// so they stay there while something is written.
bool hasReceived(const PF_File_Ptr* stream) {
  return stream->kind == PFU_INET_Socket && stream->state == pfuState::Reading && stream->count > 0;
}

// Returns how many bytes of text can still be put into the buffer. That is half of the free room,
// since converted line ends may double the length.
int32_t roomOf(const PF_File_Ptr* stream) {
  return hasReceived(stream) ? 0 : (sizeOf(stream) - stream->count) / 2;
}

// Takes up to `count` bytes that were read ahead out of the buffer, and stores them in `to`, which
// has room for `room` bytes. In text mode, carriage returns are left out. Returns the number of
// bytes stored.
int32_t take(PF_File_Ptr* stream, char* to, int32_t room, int32_t count) {
  const char* from = stream->buffer.data() + stream->position;
  const Converted done = convertForRead(stream->mode, to, room, from, count);
  stream->count -= done.consumed;
  stream->position += done.consumed;
  return done.produced;
}

// Returns the length of the first line in the buffer, with its line feed. If the line feed hasn't
// been read yet, returns the length of everything in the buffer.
int32_t lineLength(const PF_File_Ptr* stream) {
  const char* begin = stream->buffer.data() + stream->position;
  const void* end = memchr(begin, '\n', stream->count);
  return end ? static_cast<int32_t>(static_cast<const char*>(end) - begin) + 1 : stream->count;
}

int32_t refill(PF_File_Ptr* stream) {
  int32_t got = 0;
  const int32_t status = pfu_read_internal(stream, sizeOf(stream), &got, stream->buffer.data());
  if (status != PFU_SUCCESS && status != PFU_END_OF_FILE) return status;
  stream->state = pfuState::Reading;
  stream->count = got;
  stream->position = 0;
  return status;
}

// Returns whether everything in a file has been read. Always false for pipes and sockets, since
// checking could wait for new data.
bool isAtEnd(PF_File_Ptr* stream) {
  if (stream->kind != PFU_FILE || stream->count > 0) return false;
  if (sizeOf(stream) > 0) return refill(stream) == PFU_END_OF_FILE;
  int64_t position;
  if (!win::SetFilePointerEx(stream->handle, 0, &position, win::FROM_HERE)) return false;
  char next;
  int32_t got;
  const int32_t status = pfu_read_internal(stream, 1, &got, &next);
  win::SetFilePointerEx(stream->handle, position, nullptr, win::FROM_START);
  return status == PFU_END_OF_FILE;
}

// Reads `count` bytes without using the buffer, or less at the end of the file. For binary data
// from a file or pipe this is a single system call, which may also return less before the end.
// `got` becomes the number of bytes that were read. Returns a pfuStatus.
int32_t readDirect(PF_File_Ptr* stream, int32_t count, int32_t* got, char* to) {
  *got = 0;
  if (stream->mode != PFU_TEXT && stream->kind != PFU_INET_Socket) {
    return pfu_read_internal(stream, count, got, to);
  }
  std::string raw(count, 0);
  int32_t status = PFU_SUCCESS;
  while (*got < count && status == PFU_SUCCESS) {
    int32_t read = 0;
    status = pfu_read_internal(stream, count - *got, &read, raw.data());
    *got += convertForRead(stream->mode, to + *got, count - *got, raw.data(), read).produced;
  }
  return status;
}

int32_t checkReading(const PF_File_Ptr* stream, const char* routine) {
  return stream->access & PFU_READ ? PFU_SUCCESS
                                   : pfuMisuse(routine, "read from a file which is not read-open.");
}

int32_t checkWriting(const PF_File_Ptr* stream, const char* routine) {
  return stream->access & PFU_WRITE
             ? PFU_SUCCESS
             : pfuMisuse(routine, "write to a file which is not write-open.");
}

int32_t sendAll(win::Socket socket, int32_t count, const char* bytes) {
  int32_t done = 0;
  while (done < count) {
    const int sent = btk_send(socket, bytes + done, count - done, 0);
    if (sent <= 0) break;
    done += sent;
  }
  return done;
}

}  // namespace

// ---- One call of the system

int32_t pfu_write_internal(PF_File_Ptr* stream, int32_t count, const char* bytes, int32_t* done) {
  if (done) *done = 0;
  const int32_t status = checkWriting(stream, "pfu_write_internal");
  if (status != PFU_SUCCESS) return status;
  uint32_t written = 0;
  if (stream->kind == PFU_INET_Socket) {
    written = sendAll(stream->socket, count, bytes);
  } else {
    win::WriteFile(stream->handle, bytes, count, &written);
  }
  if (done) *done = static_cast<int32_t>(written);
  return pfuResult(written == static_cast<uint32_t>(count));
}

int32_t pfu_read_internal(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes) {
  *got = 0;
  const int32_t status = checkReading(stream, "pfu_read_internal");
  if (status != PFU_SUCCESS) return status;
  if (stream->kind == PFU_INET_Socket) {
    const int received = btk_recv(stream->socket, bytes, count, 0);
    if (received < 0) return pfu_status_from_errno();
    *got = received;
  } else {
    uint32_t read = 0;
    if (!win::ReadFile(stream->handle, bytes, count, &read) &&
        win::GetLastError() != win::ERROR_PIPE_ENDED) {
      return pfu_status_from_errno();
    }
    *got = static_cast<int32_t>(read);
  }
  return *got > 0 ? PFU_SUCCESS : PFU_END_OF_FILE;
}

// ---- Writing

int32_t pfu_fflush(PF_File_Ptr* stream) {
  if (!stream) return pfu_report_null_file("pfu_fflush");
  if (stream->state == pfuState::Writing) {
    int32_t done;
    const int32_t status = pfu_write_internal(stream, stream->count - stream->position,
                                              stream->buffer.data() + stream->position, &done);
    stream->position += done;
    if (status != PFU_SUCCESS) return status;
  }
  if (!hasReceived(stream)) empty(stream);
  return PFU_SUCCESS;
}

// Puts bytes into the buffer, or writes them at once if they don't fit. Returns a pfuStatus.
static int32_t put(PF_File_Ptr* stream, int32_t count, const char* bytes) {
  if (count <= roomOf(stream)) {
    char* end = stream->buffer.data() + stream->count;
    stream->count += convertForWrite(stream->mode, end, bytes, count);
    stream->state = pfuState::Writing;
    return PFU_SUCCESS;
  }
  if (stream->mode != PFU_TEXT) return pfu_write_internal(stream, count, bytes, nullptr);
  std::string converted(2 * size_t{static_cast<uint32_t>(count)}, 0);
  const int32_t length = convertForWrite(stream->mode, converted.data(), bytes, count);
  return pfu_write_internal(stream, length, converted.data(), nullptr);
}

// Remembers a failed write, or that the text of a refused one has been written after all.
// `isRefused` tells that nothing of the text was written.
static void noteLoss(PF_File_Ptr* stream, std::string_view text, int32_t status, bool isRefused) {
  const bool isFirst = stream->firstLoss == PFU_SUCCESS || stream->refused == text;
  if (isFirst) stream->firstLoss = status;
  stream->refused = isFirst && isRefused ? text : "";
}

int32_t pfu_fwrite(PF_File_Ptr* stream, int32_t count, const char* bytes) {
  constexpr char kName[] = "pfu_fwrite";
  if (!stream) return pfu_report_null_file(kName);
  const int32_t refusal = checkWriting(stream, kName);
  if (refusal != PFU_SUCCESS) return refusal;
  if (stream->state == pfuState::Reading && !hasReceived(stream)) {
    return pfuMisuse(kName, "attempt to write after reading without fseek.");
  }
  if (count <= 0) return PFU_SUCCESS;
  int32_t status = count > roomOf(stream) ? pfu_fflush(stream) : int32_t{PFU_SUCCESS};
  const bool isRefused = status != PFU_SUCCESS;
  if (!isRefused) status = put(stream, count, bytes);
  if (status != PFU_SUCCESS || stream->firstLoss != PFU_SUCCESS) {
    noteLoss(stream, {bytes, static_cast<size_t>(count)}, status, isRefused);
  }
  return status;
}

int32_t pfu_fputs(PF_File_Ptr* stream, const char* text) {
  return pfu_fwrite(stream, static_cast<int32_t>(strlen(text)), text);
}

int32_t pfu_fputc(PF_File_Ptr* stream, int character) {
  const char byte = static_cast<char>(character);
  return pfu_fwrite(stream, 1, &byte);
}

int32_t pfu_vfprintf(PF_File_Ptr* stream, const char* format, va_list arguments) {
  const char* text =
      btk_is_format(format) ? str_vprintf_alloc(nullptr, format, arguments) : nullptr;
  return text ? pfu_fputs(stream, text) : pfuMisuse("pfu_vfprintf", "zem_vsprintf () failed.");
}

int32_t pfu_fprintf(PF_File_Ptr* stream, const char* format,
                    ...){BTK_WITH_ARGUMENTS(pfu_vfprintf(stream, format, arguments))}

// ---- Reading

int32_t pfu_fread(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes) {
  constexpr char kName[] = "pfu_fread";
  *got = 0;
  if (!stream) return pfu_report_null_file(kName);
  int32_t status = checkReading(stream, kName);
  if (status != PFU_SUCCESS) return status;
  if (stream->state == pfuState::Writing) {
    return pfuMisuse(kName, "attempt to read after write without an fseek");
  }
  *got = take(stream, bytes, count, stream->count);
  if (*got >= count) return PFU_SUCCESS;

  const int32_t rest = count - *got;
  bytes += *got;
  int32_t more = 0;
  if (rest > sizeOf(stream) / 2) {
    status = readDirect(stream, rest, &more, bytes);
  } else {
    do {  // once more if only characters were read that the conversion drops
      status = refill(stream);
      if (status == PFU_SUCCESS) more = take(stream, bytes, rest, stream->count);
    } while (status == PFU_SUCCESS && more == 0);
  }
  *got += more;
  return status;
}

int32_t pfu_fgetc(PF_File_Ptr* stream, char* byte) {
  int32_t got;
  char read;
  const int32_t status = pfu_fread(stream, 1, &got, &read);
  if (status == PFU_SUCCESS) *byte = read;
  return status;
}

int32_t pfu_fgets(PF_File_Ptr* stream, char* line, int32_t room) {
  int32_t status = PFU_SUCCESS;
  int32_t length = 0;
  while (status == PFU_SUCCESS && (length == 0 || line[length - 1] != '\n')) {
    if (length + 1 >= room) {
      status = length > 0 && isAtEnd(stream) ? PFU_END_OF_FILE : PFU_TOO_LONG;
    } else if (stream && stream->state == pfuState::Reading && stream->count > 0) {
      length += take(stream, line + length, room - 1 - length, lineLength(stream));
    } else {
      status = pfu_fgetc(stream, &line[length]);
      if (status == PFU_SUCCESS) length++;
    }
  }
  if (room > 0) line[length] = 0;
  return status;
}
