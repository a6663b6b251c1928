// Inside the library: the readers and writers of the formats, and what they share.
//
// A reader finds `file->stream` open at its start and fills `file->image`. A writer puts
// `source->image` into `target->stream`; whether all of it reached the disk is seen at the close.
// Both answer 0 or -1, reported.
#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/dfu/file.h"
#include "foundation/dpg/monitor.h"
#include "images/image_file.h"

enum dpiMonitorBit : uint32_t {
  DPI_MONITOR_LOADED = 0x1,
  DPI_MONITOR_OPEN = 0x2,
  DPI_MONITOR_FORMAT = 0x10000,
  DPI_MONITOR_DUMP = 0x20000,  // the last colour table and picture, into the working folder
};
extern int32_t dpiModule;

int dpiBmpLoad(dpiImageFile* file);
int dpiBslLoad(dpiImageFile* file);
int dpiGifLoad(dpiImageFile* file);
int dpiJpegLoad(dpiImageFile* file);
int dpiSgiLoad(dpiImageFile* file);
int dpiSvtLoad(dpiImageFile* file);
int dpiTgaLoad(dpiImageFile* file);
int dpiTiffLoad(dpiImageFile* file);
int dpiTx3Load(dpiImageFile* file);
int dpiVtxLoad(dpiImageFile* file);

int dpiBmpSave(dpiImageFile* target, const dpiImageFile* source);
int dpiBslSave(dpiImageFile* target, const dpiImageFile* source);
int dpiJpegSave(dpiImageFile* target, const dpiImageFile* source);
int dpiPngSave(dpiImageFile* target, const dpiImageFile* source);
int dpiSgiSave(dpiImageFile* target, const dpiImageFile* source);
int dpiSvtSave(dpiImageFile* target, const dpiImageFile* source);
int dpiTgaSave(dpiImageFile* target, const dpiImageFile* source);
int dpiTx3Save(dpiImageFile* target, const dpiImageFile* source);
int dpiVtxSave(dpiImageFile* target, const dpiImageFile* source);

bool dpiJpegIdentify(dfuFile* stream);  // leaves it at its start

// Reads the picture through without keeping it. False after a report.
bool dpiPngCheck(const dpiImageFile* file);

// Error 6046 with the name of the file. Returns -1.
int dpiRefuse(const dpiImageFile* file, const char* reason);

int64_t dpiBytesLeft(dfuFile* stream);  // 0 when that can't be told

// Sets the size of the picture and makes room for its pixels. Every reader comes through here: a
// size that the file can't fill is refused before memory is asked for. `pixelsPerByte`
// is the most that the format can make of one byte. 0 or -1.
int dpiImageAllocStorage(dpiImageFile* file, int64_t width, int64_t height, int64_t pixelsPerByte);
constexpr int64_t DPI_COMPRESSED = 1
                                   << 14;  // pixelsPerByte that no real compressed picture reaches

// With DPI_MONITOR_DUMP.
void dpiDumpPalette(const void* table, size_t size);
void dpiDumpPicture(const dpiImage& image);

template <class T>
bool dpiRead(dfuFile* stream, T* number) {
  return dfuFileRead(stream, 1, sizeof *number, number) == 0;
}
