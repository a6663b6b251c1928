// File streams: plain, gzip-compressed, or made of sections at known offsets.
//
// All formats are read and written through dfuFile. Check the result after each section and when
// closing: a stream remembers its first failed write, and dfuFileWriteReopen, dfuFileClose and
// dfuFileFinish fail from then on, even if the disk became full while bytes were still buffered.
// Reading decompresses automatically.
//
// file.cpp opens and closes streams, file_read.cpp reads and file_write.cpp writes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

struct gzFile_s;
struct z_stream_s;

enum dfuFileFlag : uint32_t {
  DFU_READ = 0x1,
  DFU_WRITE = 0x2,
  DFU_PARSER = 0x4,           // an ASCII token parser is attached
  DFU_XML = 0x8,              // an XML tokenizer is attached
  DFU_TEXT = 0x10,            // text mode
  DFU_COMPRESSED = 0x40,      // writing: write gzip; reading: this section is compressed
  DFU_PLAIN = 0x80,           // has no effect
  DFU_SWAP = 0x100,           // numbers are big-endian in the file
  DFU_IGNORE_CASE = 0x400,    // tokenizer: the case of keywords doesn't matter
  DFU_ESCAPES = 0x800,        // tokenizer: backslashes in quoted strings are escapes
  DFU_JOIN_STRINGS = 0x1000,  // tokenizer: adjacent quoted strings become one
  DFU_CALLERS_STREAM = 0x10000,
  DFU_SWAPPING = 0x20000,
  DFU_CHAR_HELD = 0x40000,
  DFU_TOKEN_HELD = 0x80000,
};

// A name that a tokenizer recognises, and the number that it reports for that name. A table of such
// names ends with the name "".
struct dfuKeyword {
  int32_t id;
  int32_t length;  // filled in by the tokenizer
  const char* name;
};

// The state of the tokenizer that reads a dfuFile: its settings and the last token.
struct dfuTokenState {
  uint8_t* classes;  // 256 character classes
  int32_t commentCount;
  char (*commentStarts)[2];
  char (*commentEnds)[2];
  int32_t line;
  int32_t type;
  int32_t id;
  int32_t openElement;
  bool isLatin1;       // an XML file has declared that it is in Latin-1 or windows-1252
  bool isTagNext;      // the '<' of an XML file's next tag was read, with the text before it
  char attribute[40];  // name of the last attribute, cut to fit
  double number;
  int32_t integer;
  char* text;
  int32_t textLength;
  int32_t textCapacity;
  dfuKeyword* keywords;
};

// An open file or stream. In a compressed section, positions count uncompressed bytes from the
// start of the section. In a plain stream, they count from the start of the file.
struct dfuFile {
  char* name;  // "<pipe>" for a nameless stream
  uint32_t flags;
  int64_t sectionStart;  // offset in the file
  int64_t size;          // -1 until known
  FILE* stream;          // null while gzip is written to a named file
  void* source;          // set when reading through dfuReadSourceHooks, else null
  gzFile_s* gzip;
  std::string* section;  // uncompressed bytes of the compressed section that is being written
  z_stream_s* inflate;
  int64_t bufferStart;
  int32_t bufferCursor;  // -1 when a character was put back in front of the buffer
  int32_t bufferFill;
  int64_t written;       // bytes passed to the write functions
  int64_t sectionLimit;  // compressed bytes in the section; 0: up to the end of the file
  uint8_t* buffer;
  uint8_t* input;
  uint8_t heldChar;
  bool readFailed;    // the compressed data was damaged or cut short
  int writeError;     // errno of the first failed write, or 0
  char* printBuffer;  // used by dfuFilePrintf
  size_t printCapacity;
  dfuTokenState token;
};

void dfuInit();  // registers the modules "dfu" and "zlib"; later calls do nothing

// ---- Opening and closing

// Opens a file by name: for reading, or for writing if `flags` has DFU_WRITE. If `stream` isn't
// null, uses this open stream instead, and leaves it open when the dfuFile is closed. When writing,
// missing folders of the name are created. Returns null when the file can't be opened.
dfuFile* dfuFileOpen(const char* name, FILE* stream, uint32_t flags);
dfuFile* dfuFileOpenRead(const char* name, FILE* stream, uint32_t flags);
dfuFile* dfuFileOpenWrite(const char* name, uint32_t flags);

// Closes and frees the stream. Returns 0, or -1 with errno when any write to it has failed.
int dfuFileClose(dfuFile* file);

// Closes a written file that is only useful when it is complete, and returns true. If `good` is
// false or any write has failed, removes the file and returns false; errno is then that of the
// first failed write, or 0 if none failed.
bool dfuFileFinish(dfuFile* file, bool good);

// Returns the errno of the first failed write, or 0. Bytes that are still buffered may fail later.
int dfuFileWriteError(const dfuFile* file);

// Opens a gzip file like gzopen, but accepts all names that plat/path.h describes. Returns null for
// an empty name or mode.
gzFile_s* dfuGzOpen(const char* name, const char* mode);

// ---- Reading. Functions return 0 or -1 unless stated otherwise.

// Reads `count` items of `size` bytes into `buffer`. Returns 0, or -1 when the file has fewer.
int dfuFileRead(dfuFile* file, int64_t count, int64_t size, void* buffer);
int dfuFileReadChar(dfuFile* file);  // the character; -1 at the end of the input
int dfuFileUngetChar(dfuFile* file, int character);

// Reads a line with its line feed into `buffer`, which has `size` bytes, and adds a terminating
// zero. CR LF becomes LF. Of a longer line, the rest is read by the next call. Returns the length
// without the zero. When the input ends without a line feed, returns -1 and that last line is lost.
int dfuFileReadLine(dfuFile* file, int size, char* buffer);

int dfuFileSkip(dfuFile* file, int64_t count);
int dfuFileSeek(dfuFile* file, int64_t offset, int whence);  // backwards in gzip is slow
int64_t dfuFileTell(dfuFile* file);
int64_t dfuFileSize(dfuFile* file);

// Returns true when reading stopped because of damaged data or a device error, and false when it
// reached the end of the input.
bool dfuFileReadFailed(const dfuFile* file);

// Returns a value other than 0 when reading or writing the C stream has failed. For a compressed
// stream the result is always 1 and means nothing. Don't use this to check writing; use
// dfuFileWriteError.
int dfuFileError(const dfuFile* file);

// Continues reading at the position `offset` of the file. With `zlibSection`, decompresses a zlib
// stream of `limit` bytes there (0: up to the end of the file). Otherwise detects whether the bytes
// are plain or gzip. Returns 0, or -1 on failure.
int dfuFileReadReopen(dfuFile* file, int zlibSection, int64_t offset, int64_t limit);
int dfuFileReadReopenSource(dfuFile* file, int mode, int64_t offset, int64_t limit);

// ---- Writing. Functions return 0, or -1 when not everything was written.

int dfuFileWrite(dfuFile* file, int64_t count, int64_t size, const void* buffer);

// Writes a whole section (a part of the file that is compressed or plain) at once, without copying
// its bytes. Build `bytes` in a string from dfuTakeBuffer, which returns an empty string whose
// memory is reused: allocating new memory would take longer than filling it.
void dfuFileWriteSection(dfuFile* file, std::string bytes);
std::string dfuTakeBuffer();

int dfuFileWriteByte(dfuFile* file, uint8_t byte);
int dfuFileWriteChar(dfuFile* file, char character);
int dfuFileWriteShort(dfuFile* file, int16_t number);
int dfuFileWriteUShort(dfuFile* file, uint16_t number);
int dfuFileWriteInt(dfuFile* file, int32_t number);
int dfuFileWriteUInt(dfuFile* file, uint32_t number);
int dfuFileWriteFloat(dfuFile* file, float number);
int dfuFileWriteDouble(dfuFile* file, double number);
int dfuFileWriteString(dfuFile* file, const char* text);
int dfuFilePrintf(dfuFile* file, const char* format, ...) __attribute__((format(printf, 2, 3)));

void dfuFileSetByteOrder(dfuFile* file, uint32_t flags);  // big-endian with DFU_SWAP

// Ends the current section, a part of the file that is compressed or plain, and starts another one
// at `offset` (-1: at the end of the file). With DFU_COMPRESSED in `flags` the new section is a
// gzip member, which is kept in memory until it ends; otherwise it is plain and may overwrite
// existing bytes. `sizeOut` receives the length of the file so far, unless it is null.
// dfuFileWriteReopenSection keeps the file open between sections, and always starts gzip members at
// the end of the file. Both functions return 0, or -1 on failure.
int dfuFileWriteReopen(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut);
int dfuFileWriteReopenSection(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut);

// Compresses `source` into the new file `destination` and removes `source`. Returns 0, or -1 after
// reporting an error; `source` then still exists.
int dfuFileCompressMove(const char* destination, const char* source);

// ---- Reading from something else than files

struct dfuReadSourceHooks {
  void (*prepare)(void* source);
  int64_t (*read)(void* source, void* buffer, int64_t count);
  int (*seek)(void* source, int64_t offset, int whence);
  int64_t (*tell)(void* source);
  void (*close)(void* source);
};

void dfuReadSourceSetHooks(const dfuReadSourceHooks* hooks);
void dfuReadSourceGetHooks(dfuReadSourceHooks* hooks);
void dfuReadSourceSet(void* source);
void* dfuReadSourceGet();

// ---- An optional one-byte value of a structure object, stored in the pooled allocator

uint8_t dfuByteValueGet(const uint8_t* value);  // 0 for null
void dfuByteValueSet(uint8_t** value, uint8_t byte);
void dfuByteValueFree(uint8_t** value);
