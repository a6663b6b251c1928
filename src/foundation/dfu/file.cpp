/*
 * Opens, finishes and closes dfuFile streams, and holds the process-wide source that can stand in
 * for files. An open allocates a zeroed dfuFile and hands it to startWriting or startReading,
 * which attach a C stream, a gzip handle or the current source. What they attached before a
 * failure is released by dfuFileClose, which therefore has to cope with half-opened files. Closing
 * also gathers write errors: the first one is kept and reaches the caller in errno, and
 * dfuFileFinish uses the outcome to decide whether the written file may stay.
 */
#include "foundation/dfu/file.h"

#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

#include <cerrno>
#include <cstring>
#include <string>

#include "foundation/dfu/file_private.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"

int32_t dfuModule = 0;

namespace {

dfuReadSourceHooks sourceHooks = {};
// While this is set, each file opened for reading uses it, even if the caller has passed a name or
// a stream.
void* currentSource = nullptr;

// Opens the file or stream to which `file` writes. Returns false on failure.
bool startWriting(dfuFile* file, FILE* stream) {
  if (!stream) {
    if (dpgPathCreate(file->name, false) < 0) return false;
    // The stream stays null here, which later tells dfuFileClose that there is no caller's stream
    // to reposition.
    if (file->flags & DFU_COMPRESSED) return (file->gzip = dfuGzOpen(file->name, "wb"));
    return (file->stream = plat::FopenOwn(file->name, "wb"));
  }
  file->stream = stream;
  if (!(file->flags & DFU_COMPRESSED)) return true;
  // What the caller has written before comes first.
  int descriptor = fflush(stream) == 0 ? dfuDuplicate(stream) : -1;
  if (descriptor < 0) return false;
  // gzdopen takes over the descriptor only when it succeeds, so after a failure it is closed here.
  if (!(file->gzip = gzdopen(descriptor, "wb"))) close(descriptor);
  return file->gzip;
}

bool startReading(dfuFile* file, FILE* stream) {
  if (currentSource) {
    if (sourceHooks.prepare) sourceHooks.prepare(currentSource);
    file->source = currentSource;
    file->flags &= ~DFU_COMPRESSED;
    return true;
  }
  file->stream = stream ? stream : plat::FopenRegular(file->name, "rb");
  return file->stream && dfuFileDetectSection(file);
}

}  // namespace

void dfuInit() {
  if (dfuModule) return;
  dpgInit();
  dfuModule = dpgMonitorModuleRegister("dfu");
  dpgMonitorModuleSetInfo(dfuModule, "File Utility Library", DPG_VERSION,
                          "1 opened files, 10 files to remove, 100 removed files");
  dpgMonitorModuleSetInfo(dpgMonitorModuleRegister("zlib"), "General purpose compression library",
                          zlibVersion());
}

// Gives zlib a descriptor of its own, because gzclose closes the one it has and the caller's
// stream must stay open. The duplicate gets a number from 3 up, so it can't take the place of a
// closed standard stream, and it isn't inherited by programs that are executed.
int dfuDuplicate(FILE* stream) { return fcntl(fileno(stream), F_DUPFD_CLOEXEC, 3); }

gzFile_s* dfuGzOpen(const char* name, const char* mode) {
  if (!name || !*name || !mode || !*mode) return nullptr;
  const int descriptor = strchr(mode, 'r') ? plat::Open(name, O_RDONLY) : plat::OpenOwn(name, mode);
  gzFile file = descriptor < 0 ? nullptr : gzdopen(descriptor, mode);
  if (file) {
    // zlib accepts a new buffer size, here 65536 bytes, only before the first read or write.
    gzbuffer(file, 1 << 16);
  } else if (descriptor >= 0) {
    close(descriptor);
  }
  return file;
}

dfuFile* dfuFileOpen(const char* name, FILE* stream, uint32_t flags) {
  if (!name && !stream) return nullptr;
  if (stream) flags |= DFU_CALLERS_STREAM;
  if (!name) name = "<pipe>";
  dpgMonitor(dfuModule, DFU_MONITOR_OPEN, "Opening file \"%s\" (%x)\n", name, flags);

  dfuFile* file = static_cast<dfuFile*>(dpgCalloc(1, sizeof(dfuFile)));
  file->name = dpgStrdup(name);
  file->flags = flags;
  file->size = -1;
  dfuFileSetByteOrder(file, flags);
  if (flags & DFU_WRITE ? startWriting(file, stream) : startReading(file, stream)) return file;

  // Closing may change errno, but the caller needs the reason why opening failed.
  int error = errno;
  dfuFileClose(file);
  errno = error;
  return nullptr;
}

dfuFile* dfuFileOpenRead(const char* name, FILE* stream, uint32_t flags) {
  return dfuFileOpen(name, stream, flags | DFU_READ);
}

dfuFile* dfuFileOpenWrite(const char* name, uint32_t flags) {
  return dfuFileOpen(name, nullptr, flags | DFU_WRITE);
}

int dfuFileClose(dfuFile* file) {
  if (!file) return -1;
  dpgMonitor(dfuModule, DFU_MONITOR_OPEN, "Closing file \"%s\"\n", file->name);

  // Comes before writeError is read, because a compressed section may be held in memory until it
  // ends and can fail as late as that.
  dfuFileEndSection(file);
  int error = file->writeError;
  // Keeps the first failure: an earlier write error isn't replaced by one from closing. EIO stands
  // in when a step fails without setting errno, so that a failure is never reported as 0.
  const auto check = [&error](bool good) {
    if (!good && error == 0) error = errno ? errno : EIO;
  };
  const bool isMoved = file->gzip && file->stream && (file->flags & DFU_WRITE);
  if (file->gzip) check(gzclose(file->gzip) == Z_OK);
  if (isMoved) {  // the caller's stream goes on behind the compressed bytes, except in a pipe
    // The duplicate descriptor shares its file offset with the stream, so zlib has moved it while
    // the stream still assumes the old position. With 100 bytes before and 40 compressed ones, end
    // is 140. In a pipe lseek fails, and the negative end counts as success.
    const off_t end = lseek(fileno(file->stream), 0, SEEK_CUR);
    check(end < 0 || fseeko(file->stream, end, SEEK_SET) == 0);
  }
  dfuFileEndInflate(file);
  if (file->stream) {
    bool callers = file->flags & DFU_CALLERS_STREAM;
    // A stream that belongs to the caller stays open. It is flushed, because only then is it known
    // whether all writes succeeded.
    check(callers ? !(file->flags & DFU_WRITE) || fflush(file->stream) == 0
                  : fclose(file->stream) == 0);
  }

  // Members that were never allocated are null from dpgCalloc, and free ignores null.
  free(file->name);
  free(file->buffer);
  free(file->input);
  free(file->printBuffer);
  free(file->token.classes);
  free(file->token.commentStarts);
  free(file->token.commentEnds);
  free(file->token.text);
  free(file);
  if (error == 0) return 0;
  errno = error;
  return -1;
}

bool dfuFileFinish(dfuFile* file, bool good) {
  if (!file) return false;
  // Copied now, because dfuFileClose frees the name.
  std::string name = file->flags & DFU_CALLERS_STREAM ? "" : file->name;
  const int error = dfuFileClose(file) == 0 ? 0 : errno;
  if (error == 0 && good) return true;
  struct stat information;  // remove only an ordinary file, no device or pipe
  if (plat::Stat(name.c_str(), &information) && S_ISREG(information.st_mode)) {
    plat::Remove(name.c_str());
  }
  errno = error;
  return false;
}

void dfuFileSetByteOrder(dfuFile* file, uint32_t flags) {
  // Clearing first lets a later call without DFU_SWAP turn swapping off again.
  file->flags &= ~DFU_SWAPPING;
  if (flags & DFU_SWAP) file->flags |= DFU_SWAPPING;
}

int dfuFileCompressMove(const char* destination, const char* source) {
  // If both names mean the same file, opening the destination for writing would delete the contents
  // of the source.
  bool same = plat::SameFile(destination, source);
  FILE* from = same ? nullptr : plat::Fopen(source, "rb");
  dfuFile* to = from ? dfuFileOpenWrite(destination, DFU_COMPRESSED) : nullptr;
  if (!to) {
    if (from) fclose(from);
    return dpgError(2030, 1, "Unable to compress move file \"%s\" to \"%s\"\n", source,
                    destination);
  }
  bool good = true;
  char block[4096];
  // Ends at the first failed write or when nothing more can be read. A source of 10000 bytes gives
  // blocks of 4096, 4096 and 1808.
  while (size_t count = good ? fread(block, 1, sizeof block, from) : 0) {
    good = dfuFileWrite(to, count, 1, block) == 0;
  }
  // fread returns 0 at the end as well as after an error. Without this test, a source that was
  // read only in part would be removed below.
  good &= !ferror(from);
  fclose(from);
  if (!dfuFileFinish(to, good)) {
    return dpgError(2031, 1, "Failed to compress move file \"%s\" to \"%s\"\n", source,
                    destination);
  }
  plat::Remove(source);
  return 0;
}

// Copies the hooks, so the caller's struct needn't outlive the call. Null clears them all.
void dfuReadSourceSetHooks(const dfuReadSourceHooks* hooks) {
  sourceHooks = hooks ? *hooks : dfuReadSourceHooks{};
}
void dfuReadSourceGetHooks(dfuReadSourceHooks* hooks) { *hooks = sourceHooks; }
void dfuReadSourceSet(void* source) { currentSource = source; }
void* dfuReadSourceGet() { return currentSource; }

uint8_t dfuByteValueGet(const uint8_t* value) { return value ? *value : 0; }

// Allocates the byte on first use and overwrites it later, so an object without a value costs only
// a null pointer.
void dfuByteValueSet(uint8_t** value, uint8_t byte) {
  if (!*value) *value = dpgPoolNew<uint8_t>();
  **value = byte;
}

// Leaves the pointer null, so dfuByteValueGet returns 0 again and dfuByteValueSet can allocate
// anew.
void dfuByteValueFree(uint8_t** value) {
  dpgPoolDelete(*value);
  *value = nullptr;
}
