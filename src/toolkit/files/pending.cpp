// Operations of this room that aren't built yet, each done in a plain way, on files of the system and without
// versions. When one is, its definition moves there and goes from here.

#include <cstdio>
#include <utility>

#include "toolkit/files/handle_stream.h"
#include "toolkit/files/stream.h"

namespace {

FILE* streamOf(pfa* file) { return static_cast<FILE*>(file->stream->handle); }

// Checks for an error first, so a read that fails after some bytes still counts as failed.
// Otherwise only a read of zero bytes tells the end: a last, shorter piece is a success, and the
// call after it gives PFA_E_QUIT.
int32_t statusOf(FILE* stream, int32_t got) {
  if (ferror(stream)) return PFA_E_ERROR;
  return got == 0 ? PFA_E_QUIT : PFA_E_NO_ERROR;
}

}  // namespace

pfa* pfa_fopen_name(const char* name, const char* mode, int32_t /*choice*/) {
  FILE* const stream = fopen(name, mode);
  if (!stream) return nullptr;
  auto* const file = new pfa;
  file->stream = new pfa_stream;
  file->stream->handle = stream;
  return file;
}
// Clears the caller's variable first, so it doesn't keep pointing to a freed record; null is
// accepted. fclose writes out what is still buffered, so a failure can mean lost data, but the
// memory is freed either way.
int32_t pfa_dispose(pfa** variable) {
  pfa* const file = std::exchange(*variable, nullptr);
  if (!file) return PFA_E_NO_ERROR;
  const bool isClosed = fclose(streamOf(file)) == 0;
  delete file->stream;
  delete file;
  return isClosed ? PFA_E_NO_ERROR : PFA_E_ERROR;
}

int32_t pfa_read_file(pfa* file, int32_t count, int32_t* got, void* buffer) {
  *got = static_cast<int32_t>(fread(buffer, 1, count, streamOf(file)));
  return statusOf(streamOf(file), *got);
}
int32_t pfa_read_line(pfa* file, int32_t count, int32_t* got, char* buffer) {
  int32_t length = 0;
  while (length < count) {
    const int byte = getc(streamOf(file));
    if (byte == EOF) break;
    buffer[length++] = static_cast<char>(byte);
    if (byte == '\n') break;
  }
  // For a line of three bytes, newline included, a count of 4 leaves room for the zero and a count
  // of 3 doesn't, so callers must go by `got`.
  if (length < count) buffer[length] = 0;
  *got = length;
  return statusOf(streamOf(file), length);
}
int32_t pfa_write_file(pfa* file, int32_t count, const void* buffer) {
  const bool isWritten = fwrite(buffer, 1, count, streamOf(file)) == static_cast<size_t>(count);
  return isWritten ? PFA_E_NO_ERROR : PFA_E_CANT_WRITE;
}

int32_t pfa_flush(pfa* file) {
  return fflush(streamOf(file)) == 0 ? PFA_E_NO_ERROR : PFA_E_CANT_WRITE;
}

// ---- Streams over handles

struct PF_File_Ptr {
  FILE* file;
};

// Opening for writing empties an existing file. On failure `stream` is left untouched.
int32_t pfu_fopen(char* path, int32_t access, int32_t, int32_t, PF_File_Ptr** stream) {
  FILE* const file = fopen(path, access & PFU_WRITE ? "w" : "r");
  if (!file) return PFU_NOT_FOUND;
  *stream = new PF_File_Ptr{file};
  return PFU_SUCCESS;
}

int32_t pfu_fclose(PF_File_Ptr** stream) {
  const bool isClosed = fclose((*stream)->file) == 0;
  delete std::exchange(*stream, nullptr);
  return isClosed ? PFU_SUCCESS : PFU_IO_ERROR;
}

int32_t pfu_fputs(PF_File_Ptr* stream, const char* text) {
  return fputs(text, stream->file) >= 0 ? PFU_SUCCESS : PFU_IO_ERROR;
}

int32_t pfu_fputc(PF_File_Ptr* stream, int character) {
  return putc(character, stream->file) != EOF ? PFU_SUCCESS : PFU_IO_ERROR;
}

// A last line without a newline is stored and terminated but comes with PFU_END_OF_FILE, so
// callers must look at the text even then.
int32_t pfu_fgets(PF_File_Ptr* stream, char* line, int32_t room) {
  for (int32_t length = 0; length < room; length++) {
    const int byte = getc(stream->file);
    line[length] = byte == EOF ? 0 : static_cast<char>(byte);
    if (byte == EOF) return ferror(stream->file) ? PFU_IO_ERROR : PFU_END_OF_FILE;
    // Newline and zero must both fit: three letters need a room of 5. With 4 the result is
    // PFU_TOO_LONG, and the text has no zero.
    if (byte == '\n' && length + 1 < room) {
      line[length + 1] = 0;
      return PFU_SUCCESS;
    }
  }
  return PFU_TOO_LONG;
}
