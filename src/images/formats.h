// Inside the library: the readers and writers of all formats, and helpers for them.
//
// A reader gets `file->stream` open at the start of the file and fills `file->image`. A writer
// writes `source->image` to `target->stream`; errors of the disk are detected when the stream is
// closed. Both return 0 on success, or -1 after they have reported an error.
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
  // For debugging: writes the colour table and the picture that were read last to files in the
  // working folder.
  DPI_MONITOR_DUMP = 0x20000,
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

bool dpiJpegIdentify(dfuFile* stream);  // leaves the stream at its start

// Reads a PNG picture completely without storing it. Returns false, after it has reported an error,
// if it is damaged.
bool dpiPngCheck(const dpiImageFile* file);

// Reports error 6046: the name of the file, followed by `reason`, such as "is damaged". Always
// returns -1.
int dpiRefuse(const dpiImageFile* file, const char* reason);

// Refuses a picture of a sound kind that the reader can't decode. If the file will only be copied,
// there is no need to, so the result is 0 then, without pixels.
int dpiRefuseKind(const dpiImageFile* file, const char* reason);

int64_t dpiBytesLeft(dfuFile* stream);  // returns 0 if the size is unknown

// Sets the size of the picture and allocates its pixels. Every reader must use this function, since
// it refuses a size for which the file is too short before it allocates any memory. `pixelsPerByte`
// is the greatest number of pixels that one byte of this format can produce. Returns 0 on success,
// or -1 after it has reported an error.
int dpiImageAllocStorage(dpiImageFile* file, int64_t width, int64_t height, int64_t pixelsPerByte);
constexpr int64_t DPI_COMPRESSED = 1
                                   << 14;  // pixelsPerByte that no real compressed picture reaches

// For debugging: these functions write a colour table or the pixels of a picture to a file in the
// working folder, but only if DPI_MONITOR_DUMP is on.
void dpiDumpPalette(const void* table, size_t size);
void dpiDumpPicture(const dpiImage& image);

template <class T>
bool dpiRead(dfuFile* stream, T* number) {
  return dfuFileRead(stream, 1, sizeof *number, number) == 0;
}
