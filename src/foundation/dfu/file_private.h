// Inside the library: declarations that the source files of file streams share.
#pragma once

#include "foundation/dfu/file.h"

constexpr int32_t kFileBufferSize = 8192;

enum dfuMonitorBit : uint32_t {
  DFU_MONITOR_OPEN = 0x1,
  DFU_MONITOR_REMOVE = 0x10,
  DFU_MONITOR_REMOVED = 0x100,
};
extern int32_t dfuModule;

// Converts a success flag to the result 0 or -1.
inline int dfuStatus(bool done) { return done ? 0 : -1; }

// Detects whether the bytes from the position file->sectionStart on are gzip-compressed or plain,
// and starts reading them. Returns false after reporting an error.
bool dfuFileDetectSection(dfuFile* file);

// Frees the zlib decompressor of the current section, the part of the file that is being read.
void dfuFileEndInflate(dfuFile* file);

// Compresses the bytes that were collected in memory for the current section (a part of the file)
// and writes them to the file. Does nothing when there are none. A failure is stored in
// file->writeError.
void dfuFileEndSection(dfuFile* file);

// Returns a duplicate of the stream's file descriptor, or -1 on failure. Both descriptors share the
// position in the file. Child programs don't inherit the duplicate.
int dfuDuplicate(FILE* stream);
