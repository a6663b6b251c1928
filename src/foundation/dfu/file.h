// File streams: plain, gzip-compressed, or made of sections at known offsets.
//
// Every format is written and read through dfuFile. Test each section and the close: a stream
// remembers its first failed write, and dfuFileWriteReopen, dfuFileClose and dfuFileFinish fail
// from then on, also when the disk filled up behind a buffer. Reading decompresses by itself.
//
// file.cpp opens and closes, file_read.cpp and file_write.cpp do the rest.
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
  DFU_COMPRESSED = 0x40,      // write gzip; in reading: this section is compressed
  DFU_PLAIN = 0x80,           // without effect
  DFU_SWAP = 0x100,           // asks for big-endian items
  DFU_IGNORE_CASE = 0x400,    // tokens: keywords in any case
  DFU_ESCAPES = 0x800,        // tokens: backslashes in quoted strings
  DFU_JOIN_STRINGS = 0x1000,  // tokens: adjacent quoted strings are one
  DFU_CALLERS_STREAM = 0x10000,
  DFU_SWAPPING = 0x20000,
  DFU_CHAR_HELD = 0x40000,
  DFU_TOKEN_HELD = 0x80000,
};

// Names of a tokenizer's keywords; the last entry's name is "".
struct dfuKeyword {
  int32_t id;
  int32_t length;  // filled in by the tokenizer
  const char* name;
};

// What the tokenizers keep in their stream.
struct dfuTokenState {
  uint8_t* classes;  // 256 character classes
  int32_t commentCount;
  char (*commentStarts)[2];
  char (*commentEnds)[2];
  int32_t line;
  int32_t type;
  int32_t id;
  int32_t openElement;
  char attribute[40];  // the name of the last one, cut to fit
  double number;
  int32_t integer;
  char* text;
  int32_t textLength;
  int32_t textCapacity;
  dfuKeyword* keywords;
};

// Positions within a compressed section are uncompressed and count from its start. Those of plain
// streams count from the start of the file.
struct dfuFile {
  char* name;  // "<pipe>" for a nameless stream
  uint32_t flags;
  int64_t sectionStart;  // in the file
  int64_t size;          // -1 until known
  FILE* stream;          // null while a named file is written as gzip
  void* source;          // of the read-source hooks
  gzFile_s* gzip;
  std::string* section;  // of a file written in sections: what will be compressed when it ends
  z_stream_s* inflate;
  int64_t bufferStart;
  int32_t bufferCursor;  // -1 for a character held in front of the buffer
  int32_t bufferFill;
  int64_t written;       // bytes that the write functions took
  int64_t sectionLimit;  // compressed bytes of the section; 0: up to the end
  uint8_t* buffer;
  uint8_t* input;
  uint8_t heldChar;
  bool readFailed;    // the compressed data was damaged or cut short
  int writeError;     // errno of the first failed write, else 0
  char* printBuffer;  // of dfuFilePrintf
  size_t printCapacity;
  dfuTokenState token;
};

void dfuInit();  // registers the modules "dfu" and "zlib" once

// ---- Opening and closing

// A file by name, or the caller's open `stream` (writing only), which stays open at the close.
// Writing makes the missing folders of the name. Null when it can't be opened.
dfuFile* dfuFileOpen(const char* name, FILE* stream, uint32_t flags);
dfuFile* dfuFileOpenRead(const char* name, FILE* stream, uint32_t flags);
dfuFile* dfuFileOpenWrite(const char* name, uint32_t flags);

// 0, or -1 when anything that was written didn't reach the file: errno tells why. Frees the stream in
// any case.
int dfuFileClose(dfuFile* file);

// Closes a written file that must be whole: unless it is `good` and no write failed, the file is
// removed, and false is returned. errno is the cause of the first failed write, 0 when none failed.
bool dfuFileFinish(dfuFile* file, bool good);

// The errno of the first write that failed, 0 while all went well. Buffered bytes may still fail.
int dfuFileWriteError(const dfuFile* file);

// zlib's open for the names that this system uses. Null for an empty name or mode.
gzFile_s* dfuGzOpen(const char* name, const char* mode);

// ---- Reading. 0 or -1 unless said otherwise.

// `count` items of `size` bytes; -1 when fewer are left.
int dfuFileRead(dfuFile* file, int64_t count, int64_t size, void* buffer);
int dfuFileReadChar(dfuFile* file);  // -1 at the end
int dfuFileUngetChar(dfuFile* file, int character);

// Up to and including a line feed; CR LF becomes LF. Returns the length. -1, and the rest is lost,
// when the input ends before a line feed.
int dfuFileReadLine(dfuFile* file, int size, char* buffer);

int dfuFileSkip(dfuFile* file, int64_t count);
int dfuFileSeek(dfuFile* file, int64_t offset, int whence);  // backwards in gzip: from the start
int64_t dfuFileTell(dfuFile* file);
int64_t dfuFileSize(dfuFile* file);

// True when reading ended at damaged data or a device error and not at the end of the input.
bool dfuFileReadFailed(const dfuFile* file);

// The C stream's error flag; always 1 for a compressed stream. Not the way to test writing.
int dfuFileError(const dfuFile* file);

// Goes on reading at `offset` of the file: a zlib stream of `limit` bytes (0: up to the end), or
// whatever is found there, plain or gzip.
int dfuFileReadReopen(dfuFile* file, int zlibSection, int64_t offset, int64_t limit);
int dfuFileReadReopenSource(dfuFile* file, int mode, int64_t offset, int64_t limit);

// ---- Writing. 0, or -1 when not everything was written.

int dfuFileWrite(dfuFile* file, int64_t count, int64_t size, const void* buffer);

// All of a section at once, without copying it. The text should come from dfuTakeBuffer, which is
// empty but has room: fresh memory would cost more time than what is written there.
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

// Ends the section and starts another one at `offset` (-1: the end): a gzip member with
// DFU_COMPRESSED in `flags`, which stays in memory until it ends, else plain, also over what is
// there. `sizeOut`, when given, gets the length of the file so far. The second form keeps the file
// open between sections and starts gzip members always at the end.
int dfuFileWriteReopen(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut);
int dfuFileWriteReopenSection(dfuFile* file, uint32_t flags, int64_t offset, int64_t* sizeOut);

// Replaces `source` by its gzip-compressed copy `destination`. The source stays when that fails.
int dfuFileCompressMove(const char* destination, const char* source);

// ---- Reading from somewhere else than files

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

// ---- The optional one-byte value of a structure object, held in the pooled allocator

uint8_t dfuByteValueGet(const uint8_t* value);  // 0 for null
void dfuByteValueSet(uint8_t** value, uint8_t byte);
void dfuByteValueFree(uint8_t** value);
