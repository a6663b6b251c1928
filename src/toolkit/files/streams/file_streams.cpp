// Open files on this machine. The stream's handle is a FILE*.

#include <fcntl.h>
#include <stdio_ext.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "platform/plat/file.h"
#include "platform/plat/text.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location.h"
#include "toolkit/files/names.h"
#include "toolkit/files/streams/file_system.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/runtime/table.h"

namespace {

FILE* openFileOf(const pfa_stream* slot) {
  return slot ? static_cast<FILE*>(slot->handle) : nullptr;
}

// Makes a function that can be registered for an operation on open files. It calls `function` with
// the C stream (FILE*) of the file.
template <auto function>
struct OnFile;

template <class... Rest, int32_t (*function)(FILE*, Rest...)>
struct OnFile<function> {
  static int32_t run(pfa*, pfa_stream* slot, Rest... rest) {
    FILE* const file = openFileOf(slot);
    return file ? function(file, rest...) : PFA_E_INVALID_INPUT;
  }
};

int32_t statusOf(bool done) { return done ? PFA_E_NO_ERROR : PFA_E_ERROR; }

// ---- Opening

bool readsOnly(const char16_t* mode) { return mode[0] == u'r' || mode[0] == u'R'; }

// What opening does with the file. Read: the file must exist. Add: it is created if it doesn't
// exist. In both cases its name may differ in case. Empty: a file with exactly this name is
// emptied; if there is none, a new one is created.
enum class Way { Read, Add, Empty };

Way wayOf(const char16_t* mode) {
  return readsOnly(mode) ? Way::Read : mode[0] == u'w' ? Way::Empty : Way::Add;
}
Way wayOf(int32_t flags) {
  if (flags & win::OPEN_TRUNCATE) return Way::Empty;
  return flags & win::OPEN_CREATE ? Way::Add : Way::Read;
}

// Gets the name of the file to open. `way` says whether an existing file is read, extended or
// emptied. A new file gets a name in lower case if its type demands that. Returns a pfaStatus.
int32_t nameOnDisk(pfa* file, Way way, pfaText& name) {
  int32_t status = pfa_get_file_name_mixed_case(file, PFA_WITHOUT_HOST, name, false);
  const bool mayFold =
      way != Way::Read && pfa_names_fold_case(file) && !pfa_has_flag(file, PFA_LISTED);
  const auto isThere = [&] {
    return way == Way::Empty ? btk_disk().isThere(btk_disk().newPath(plat::ToUtf8(name)))
                             : btk_waccess(name, 0) == 0;
  };
  if (status == 0 && mayFold && !isThere()) {
    status = pfa_get_file_name_mixed_case(file, PFA_WITHOUT_HOST, name, true);
  }
  return status == 0 && name[0] ? PFA_E_NO_ERROR : PFA_E_INVALID_NAME;
}

int32_t keep(FILE* stream, const char* routine, pfa_stream* slot) {
  if (stream) {
    slot->handle = stream;
    return PFA_E_NO_ERROR;
  }
  if (errno == EEXIST) return PFA_E_EXIST;
  if (errno != EMFILE) return PFA_E_ERROR;
  dbg_err_crash(routine, "try 'unlimit descriptors'; too many fds in use");
  return PFA_E_TOO_MANY_OPEN;
}

int32_t openStream(pfa* file, pfa_stream* slot, char16_t*, const char16_t* mode, int32_t,
                   const char16_t*, int32_t, int32_t) {
  if (!slot) return PFA_E_INVALID_INPUT;
  pfaText name;
  if (nameOnDisk(file, wayOf(mode), name) != 0) return PFA_E_INVALID_NAME;
  const int32_t status = keep(btk_wfopen(name, mode), "pfafs_fopen_low", slot);
  if (!readsOnly(mode)) dir_cache_invalidate_path_w(name);
  return status;
}

// Creates a C stream for an open file. `flags` are those of win::open. A stream for writing has no
// buffer, so other processes see written data at once. Each write is a single system call, so lines
// that several processes write don't mix.
FILE* streamOf(int descriptor, int32_t flags) {
  const bool isBoth = flags & win::OPEN_BOTH;
  const bool writes = isBoth || flags & win::OPEN_WRITE;
  const char* const mode = flags & win::OPEN_APPEND ? isBoth ? "a+" : "a"
                           : isBoth                 ? "r+"
                           : writes                 ? "w"
                                                    : "r";
  FILE* const stream = btk_fdopen(descriptor, mode);
  if (stream && writes) setvbuf(stream, nullptr, _IONBF, 0);
  return stream;
}

// Opens a file with the flags of win::open, and the permissions `permission` if it is new, and
// makes it the open file of `slot`. `name` gets the name of the file that was opened. Returns a
// pfaStatus.
int32_t openDescriptor(pfa* file, pfa_stream* slot, char16_t* name, int32_t flags,
                       int32_t permission, int32_t) {
  if (!slot) return PFA_E_INVALID_INPUT;
  const bool creates = flags & win::OPEN_CREATE;
  pfaText opened;
  if (nameOnDisk(file, wayOf(flags), opened) != 0) return PFA_E_INVALID_NAME;
  if (name) std::char_traits<char16_t>::copy(name, opened, kPfaRoom);
  const int descriptor = btk_wopen(opened, flags, permission);
  if (creates) dir_cache_invalidate_path_w(opened);
  FILE* const stream = descriptor < 0 ? nullptr : streamOf(descriptor, flags);
  if (descriptor >= 0 && !stream) btk_close(descriptor);
  return keep(stream, "pfafs_open_low", slot);
}

// Closes a file. Fails if an earlier write had failed, too, because closing doesn't report that
// again. Returns a pfaStatus.
int32_t closeStream(pfa*, pfa_stream* slot) {
  FILE* const stream = openFileOf(slot);
  if (!stream) return PFA_E_INVALID_INPUT;
  slot->handle = nullptr;
  const bool isWhole = !ferror(stream);
  return statusOf(btk_fclose(btk_rtl_stream_reset(stream)) == 0 && isWhole);
}

// ---- Reading

int32_t nextByte(pfa* file, pfa_stream* slot) {
  FILE* const stream = openFileOf(slot);
  return stream && !pfa_is_dir(file) ? getc(stream) : EOF;
}
int32_t putBack(pfa* file, pfa_stream* slot, int32_t byte) {
  FILE* const stream = openFileOf(slot);
  return stream && !pfa_is_dir(file) ? ungetc(byte, stream) : EOF;
}

int32_t readStatus(FILE* file, int32_t got) {
  if (ferror(file)) return PFA_E_ERROR;
  return got > 0 ? PFA_E_NO_ERROR : PFA_E_QUIT;
}

int32_t readBytes(FILE* file, void* bytes, int32_t* got, int32_t count) {
  *got = static_cast<int32_t>(plat::Fread(bytes, 1, count, file));
  return readStatus(file, *got);
}

// Reads a line from an unbuffered stream in larger pieces, since reading single bytes would need a
// system call for each. `got` becomes the length of the line. Then moves back to the start of the
// next line. Returns false for streams that are buffered or can't move.
bool readLineByPieces(FILE* file, char* line, int32_t* got, int32_t count) {
  constexpr int32_t kPiece = 4096;
  off_t position = __fbufsize(file) == 1 ? ftello(file) : -1;
  if (position < 0) return false;
  *got = 0;
  while (*got < count) {
    char* const piece = line + *got;
    const size_t room = std::min(count - *got, kPiece);
    const size_t length = plat::Fread(piece, 1, room, file);
    const auto* const end = static_cast<const char*>(memchr(piece, '\n', length));
    const size_t taken = end ? end + 1 - piece : length;
    *got += static_cast<int32_t>(taken);
    position += static_cast<off_t>(taken);
    if (taken < length && !plat::Seek(file, position, SEEK_SET)) break;
    if (end || length < room) break;
  }
  return true;
}

// Reads up to and including the next line feed, but at most `count` bytes. `got` becomes the number
// of bytes read. Zero bytes are treated like any others. Returns a pfaStatus.
int32_t readLine(FILE* file, char* line, int32_t* got, int32_t count) {
  if (readLineByPieces(file, line, got, count)) return readStatus(file, *got);
  int32_t length = 0;
  flockfile(file);
  while (length < count) {
    const int byte = getc_unlocked(file);
    if (byte == EOF) break;
    line[length++] = static_cast<char>(byte);
    if (byte == '\n') break;
  }
  funlockfile(file);
  *got = length;
  return readStatus(file, length);
}

int32_t readAt(FILE* file, void* bytes, int32_t, int64_t position, int32_t count) {
  if (!plat::Seek(file, position, SEEK_SET)) return PFA_E_ERROR;
  return statusOf(plat::Fread(bytes, 1, count, file) == static_cast<size_t>(count));
}

// ---- Writing

int32_t writeBytes(FILE* file, const void* bytes, int32_t count, int32_t) {
  // For a single byte, putc is five times as fast as fwrite.
  if (count == 1) return statusOf(putc(*static_cast<const uint8_t*>(bytes), file) != EOF);
  return statusOf(fwrite(bytes, 1, count, file) == static_cast<size_t>(count));
}
int32_t writeText(FILE* file, const char* text) {
  return fputs(text, file) == EOF ? PFA_E_CANT_WRITE : PFA_E_NO_ERROR;
}
int32_t flushStream(FILE* file) { return statusOf(fflush(file) == 0); }

int32_t setBuffer(FILE* file, char* buffer) {
  setbuf(file, buffer);
  return PFA_E_NO_ERROR;
}

// Copies bytes from one file to another until the two marker bytes come, which aren't copied. If
// they never come, everything is copied, `isAtEnd` becomes 1, and the result is PFA_E_NOT_FOUND.
// Returns a pfaStatus.
int32_t copyToMarker(pfa*, pfa_stream* fromSlot, pfa*, pfa_stream* toSlot, const uint8_t* marker,
                     int32_t* isAtEnd) {
  if (isAtEnd) *isAtEnd = 0;
  FILE* const from = openFileOf(fromSlot);
  FILE* const to = openFileOf(toSlot);
  if (!from || !to) return PFA_E_INVALID_INPUT;
  int pending = getc(from);
  for (int next; pending != EOF; pending = next) {
    next = getc(from);
    if (pending == marker[0] && next == marker[1]) return PFA_E_NO_ERROR;
    if (putc(pending, to) == EOF) return PFA_E_ERROR;
  }
  if (ferror(from)) return PFA_E_ERROR;
  if (isAtEnd) *isAtEnd = 1;
  return PFA_E_NOT_FOUND;
}

// ---- Positions

int32_t getPosition(FILE* file, int64_t* position) {
  *position = ftello(file);
  return statusOf(*position >= 0);
}
int32_t setPosition(FILE* file, const int64_t* position) {
  return statusOf(plat::Seek(file, *position, SEEK_SET));
}
int32_t toStart(FILE* file) { return statusOf(fseeko(file, 0, SEEK_SET) == 0); }
int32_t toEnd(FILE* file) { return statusOf(fseeko(file, 0, SEEK_END) == 0); }

int32_t show(pfa*, pfa_stream* slot) {
  FILE* const stream = openFileOf(slot);
  msg_printf("       fid:  %d\n", stream ? fileno(stream) : -1);
  msg_printf("    stream:  %p\n", static_cast<void*>(stream));
  return PFA_E_NO_ERROR;
}

// ---- The standard streams "in", "out" and "err". Closing them leaves the C streams open

FILE* standardStream(const pfa* file) {
  pfaText name;
  if (pfa_get_part(file, PFA_PART_NAME, name, kPfaRoom) != 0) return nullptr;
  const std::u16string_view word = name;
  return word == u"in"    ? btk_stdin()
         : word == u"out" ? btk_stdout()
         : word == u"err" ? btk_stderr()
                          : nullptr;
}

int32_t openStandard(const pfa* file, pfa_stream* slot, bool reads) {
  FILE* const stream = standardStream(file);
  if (!stream) return PFA_E_NOT_VALID;
  if (reads != (stream == btk_stdin())) return PFA_E_CANT_OPEN;
  slot->handle = stream;
  return PFA_E_NO_ERROR;
}
int32_t openStandardStream(pfa* file, pfa_stream* slot, char16_t* name, const char16_t* mode,
                           int32_t, const char16_t*, int32_t, int32_t) {
  if (name) *name = 0;
  return openStandard(file, slot, readsOnly(mode));
}
int32_t openStandardDescriptor(pfa* file, pfa_stream* slot, char16_t* name, int32_t flags, int32_t,
                               int32_t) {
  if (name) *name = 0;
  return openStandard(file, slot, !(flags & (win::OPEN_WRITE | win::OPEN_BOTH)));
}
int32_t leaveStandard(pfa*, pfa_stream* slot) {
  FILE* const stream = openFileOf(slot);
  if (!stream) return PFA_E_INVALID_INPUT;
  slot->handle = nullptr;
  return stream == btk_stdin() ? PFA_E_NO_ERROR : flushStream(stream);
}

int32_t standardAccess(pfa* file, int32_t mode, int32_t) {
  const FILE* const stream = standardStream(file);
  return stream && mode == (stream == btk_stdin() ? 4 : 2);
}

// The standard streams count as files in a folder, which can be opened and read like others. There
// is no list of these files, so reading the folder gives just one name: the `pattern` with which it
// was opened.
int32_t openStandardFolder(pfa*, pfa_stream* slot, const char16_t*, const char16_t* pattern, void*,
                           int32_t) {
  slot->handle = pattern ? new std::u16string(pattern) : nullptr;
  return PFA_E_NO_ERROR;
}
int32_t closeStandardFolder(pfa*, pfa_stream* slot) {
  delete static_cast<std::u16string*>(std::exchange(slot->handle, nullptr));
  return PFA_E_NO_ERROR;
}
int32_t readStandardFolder(pfa* dir, pfa_stream* slot, pfa* entry, pfaDirFilter* filter,
                           void* context, int32_t) {
  const auto* const pattern = static_cast<const std::u16string*>(slot->handle);
  if (!pattern || pattern->empty()) return PFA_E_QUIT;
  const std::u16string name = *pattern;
  static_cast<std::u16string*>(slot->handle)->clear();
  if (filter && filter(dir, name.c_str(), 0, context, nullptr) != 0) return PFA_E_QUIT;
  if (const int32_t status = pfa_copy_record(dir, entry)) return status;
  return pfa_put_part(entry, PFA_PART_NAME, name.c_str());
}

int32_t no(pfa*) { return 0; }

// Registers functions for reading and writing. `type` is the kind of place where the files are: the
// local disk or the standard streams, which use the same functions.
void registerTransfer(int32_t type) {
  pfaRegister<PfaFgetc, nextByte>(type);
  pfaRegister<PfaReadFile, OnFile<readBytes>::run>(type);
  pfaRegister<PfaFgets, OnFile<readLine>::run>(type);
  pfaRegister<PfaWriteFile, OnFile<writeBytes>::run>(type);
  pfaRegister<PfaFputs, OnFile<writeText>::run>(type);
  pfaRegister<PfaCopyThruCookie, copyToMarker>(type);
  pfaRegister<PfaFlushFile, OnFile<flushStream>::run>(type);
}

}  // namespace

int32_t pfafs_attach_fp(pfa*, FILE* stream, pfa_stream* slot) {
  if (!slot) return PFA_E_INVALID_INPUT;
  slot->handle = stream;
  return PFA_E_NO_ERROR;
}

int pfafs_appending_descriptor(const pfa* file) {
  if (file->location != PFA_STD_FILESYSTEM || pfa_has_flag(file, PFA_SUBSTITUTE)) return -1;
  FILE* const stream = openFileOf(file->stream);
  const int descriptor = stream ? fileno(stream) : -1;
  const int flags = descriptor < 0 ? -1 : fcntl(descriptor, F_GETFL);
  return flags >= 0 && flags & O_APPEND ? descriptor : -1;
}

pfa* pfafs_alloc_scratch_pfa() {
  FILE* const stream = btk_tmpfile();
  pfa* const file = stream ? pfa_alloc_attach_stream(stream) : nullptr;
  if (stream && !file) btk_fclose(stream);
  if (!file) return nullptr;
  static_cast<void>(pfa_put_part(file, PFA_PART_NAME, u"dummy"));
  static_cast<void>(pfa_put_part(file, PFA_PART_EXT, u"tmp"));
  return file;
}

bool pfafs_set_scratch_mode(pfa* file, const char* mode) {
  FILE* const stream = openFileOf(file->stream);
  const int descriptor = fflush(stream) == 0 ? fcntl(fileno(stream), F_DUPFD_CLOEXEC, 0) : -1;
  FILE* const again = descriptor < 0 ? nullptr : btk_fdopen(descriptor, mode);
  if (!again && descriptor >= 0) btk_close(descriptor);
  if (!again) return false;
  btk_fclose(stream);
  file->stream->handle = again;
  return true;
}

void pfafs_register_streams() {
  constexpr int32_t kType = PFA_STD_FILESYSTEM;
  pfaRegister<PfaFopen, openStream>(kType);
  pfaRegister<PfaOpen, openDescriptor>(kType);
  pfaRegister<PfaCloseFile, closeStream>(kType);
  pfaRegister<PfaUngetc, putBack>(kType);
  pfaRegister<PfaDbgShowStream, show>(kType);
  pfaRegister<PfaSetbuf, OnFile<setBuffer>::run>(kType);
  pfaRegister<PfaGetFilePosition, OnFile<getPosition>::run>(kType);
  pfaRegister<PfaSetFilePosition, OnFile<setPosition>::run>(kType);
  pfaRegister<PfaRewindFile, OnFile<toStart>::run>(kType);
  pfaRegister<PfaUnwindFile, OnFile<toEnd>::run>(kType);
  pfaRegister<PfaFseek, OnFile<readAt>::run>(kType);
  registerTransfer(kType);
}

void pfafs_register_standard_streams() {
  pfaRegister<PfaFopen, openStandardStream>(PFA_STDIO);
  pfaRegister<PfaOpen, openStandardDescriptor>(PFA_STDIO);
  pfaRegister<PfaCloseFile, leaveStandard>(PFA_STDIO);
  pfaRegister<PfaAccess, standardAccess>(PFA_STDIO);
  pfaRegister<PfaDirOpen, openStandardFolder>(PFA_STDIO);
  pfaRegister<PfaDirClose, closeStandardFolder>(PFA_STDIO);
  pfaRegister<PfaDirReadNext, readStandardFolder>(PFA_STDIO);
  pfaRegister<PfaDirCanOpenSubset, no>(PFA_STDIO);
  pfaRegister<PfaIsRemoteMounted, no>(PFA_STDIO);
  pfaRegister<PfaLocGetVersioning, no>(PFA_STDIO);
  registerTransfer(PFA_STDIO);
}
