// Inside the library: what the sources of the file streams share.
#pragma once

#include "foundation/dfu/file.h"

constexpr int32_t kFileBufferSize = 8192;

enum dfuMonitorBit : uint32_t {
  DFU_MONITOR_OPEN = 0x1,
  DFU_MONITOR_REMOVE = 0x10,
  DFU_MONITOR_REMOVED = 0x100,
};
extern int32_t dfuModule;

// The answer of a function whose result is 0 or -1.
inline int dfuStatus(bool done) { return done ? 0 : -1; }

// Looks at what begins at file->sectionStart and gets ready to read it. False when that fails
// (reported).
bool dfuFileDetectSection(dfuFile* file);

// Ends what decompresses the current section.
void dfuFileEndInflate(dfuFile* file);

// Compresses and writes the section that was collected in memory, if any. A failure stays in
// file->writeError.
void dfuFileEndSection(dfuFile* file);

// A duplicate of the stream's descriptor, or -1. It shares the position and isn't inherited.
int dfuDuplicate(FILE* stream);
