/*
 * Offers the file, stream, folder and time functions of the Windows C runtime on top of Linux
 * calls and of the Windows-like functions declared in files.h and find.h. Names pass through
 * fileOf() or fileAsSpelt(), which give the Linux path or "" on failure, or go to functions such
 * as DeleteFileA(). Wide variants convert their texts and share the narrow code, or use the same
 * template for both character types. Failure is reported by -1 or null, with errno set here or
 * left as the failing call set it.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <limits>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/find.h"
#include "platform/win/paths.h"
#include "platform/win/texts.h"
#include "platform/win/time.h"

namespace win {
namespace {

// Turns the result of a Windows-like function into that of a C function. It leaves errno alone, so
// callers see what the function called before has set.
int statusOf(bool done) { return done ? 0 : -1; }

// Returns a copy of the text, which the caller releases with free(), or null when memory is short.
template <class Character>
Character* copyOf(const std::string& text) {
  const auto room = static_cast<uint32_t>(text.size() + 1);  // enough for 8-bit and for 16-bit text
  auto* copy = static_cast<Character*>(malloc(room * sizeof(Character)));
  if (copy) answerText(text, room, copy);
  return copy;
}

// Returns true when the open file is a folder. Linux can open a folder for reading, and only
// reading fails. Callers expect that opening fails, so the functions that open files refuse
// folders.
bool isFolder(int descriptor) {
  // If fstat() fails, the descriptor counts as no folder and the caller keeps it.
  struct stat info;
  return fstat(descriptor, &info) == 0 && S_ISDIR(info.st_mode);
}

// Mode "w" empties the file, so it takes the name exactly as spelt: with "File" on the disk,
// opening "file" for writing must not empty "File". The other modes accept a file in another
// spelling.
std::string fileToOpen(const char* name, const char* mode) {
  return mode[0] == 'w' ? fileAsSpelt(name) : fileOf(name);
}

// Opens a file for a stream with this mode of fopen(). Returns the descriptor, or -1. Sets
// *isDevice to whether the file may be a terminal.
int openForStream(const char* name, const char* mode, bool* isDevice) {
  if (mode[0] != 'r' && mode[0] != 'w' && mode[0] != 'a') {
    errno = EINVAL;
    return -1;
  }
  const int flags = plat::OpenFlags(mode) | O_CLOEXEC;
  int descriptor = -1;
  if (mode[0] == 'r') {  // most files exist as they are spelt, so no search is needed
    descriptor = ::open(plat::LinuxPath(narrowOf(name)).c_str(), flags);
  }
  if (descriptor < 0) {
    // Modes "w" and "a" come here directly, "r" only after the quick attempt failed. The 0666
    // counts only if the file is created, and the umask still reduces it.
    const std::string path = fileToOpen(name, mode);
    descriptor = path.empty() ? -1 : ::open(path.c_str(), flags, 0666);
  }
  if (descriptor < 0) return -1;
  struct stat info;
  const bool isKnown = fstat(descriptor, &info) == 0;
  if (isKnown && S_ISDIR(info.st_mode)) {
    ::close(descriptor);
    // Set after close(), which could change errno itself.
    errno = EISDIR;
    return -1;
  }
  *isDevice = !isKnown || S_ISCHR(info.st_mode);
  // With "a" the position starts at the end of the file. With "a+" it stays at the start, because
  // such a stream can read as well.
  if (mode[0] == 'a' && !(flags & O_RDWR)) lseek(descriptor, 0, SEEK_END);
  return descriptor;
}

// Limits a number to what 16 signed bits hold: 40000 becomes 32767 instead of turning negative.
int16_t shortened(uint64_t number) {
  return static_cast<int16_t>(std::min<uint64_t>(number, std::numeric_limits<int16_t>::max()));
}

// Gives 0 for the program's own user or group and 1 to 32767 for others. Since 0 is taken, root's
// id 0 becomes 1 when another user asks, and 100000 becomes 32767.
int16_t idOf(uint32_t id, uint32_t own) {
  return id == own ? 0 : std::max<int16_t>(shortened(id), 1);
}

// Fills *status from the file's Linux status and returns 0, or returns -1 with *status untouched,
// as all checks come before the first assignment.
template <class Size>
int readStatus(const std::string& name, Status<Size>* status) {
  const std::string path = fileOf(name.c_str());
  struct stat info;
  if (path.empty() || ::stat(path.c_str(), &info) != 0) return -1;
  // A file of 3 GiB has 3221225472 bytes, more than the 2147483647 of an int32_t, so the 32-bit
  // variant fails rather than report a wrong size. With int64_t this is never true.
  if (info.st_size > std::numeric_limits<Size>::max()) {
    errno = EOVERFLOW;
    return -1;
  }
  status->accessed = info.st_atime;
  status->written = info.st_mtime;
  status->changed = info.st_ctime;
  status->file = info.st_ino;
  status->size = static_cast<Size>(info.st_size);
  // Keeps the lower 32 bits of the device number only.
  status->disk = static_cast<uint32_t>(info.st_dev);
  status->mode = static_cast<uint16_t>(info.st_mode);
  status->links = shortened(info.st_nlink);
  status->user = idOf(info.st_uid, geteuid());
  status->group = idOf(info.st_gid, getegid());
  return 0;
}

// Sets both times in whole seconds, or to the current time if `times` is null, which is what
// utimensat() does without an array.
int setTimes(const std::string& name, const FileTimes* times) {
  const std::string path = fileOf(name.c_str());
  if (path.empty()) return -1;
  const timespec both[] = {{times ? times->accessed : 0, 0}, {times ? times->written : 0, 0}};
  return utimensat(AT_FDCWD, path.c_str(), times ? both : nullptr, 0);
}

// ---- Folders

template <class Character>
Character* currentFolder(int drive, Character* folder, int room) {
  // As in the Windows C runtime, 0 is the current drive and 3 is C:. No other drive has a current
  // folder here.
  if (drive != 0 && drive != 3) {
    errno = EACCES;
    return nullptr;
  }
  const std::string path = plat::GetCwd();
  if (path.empty()) return nullptr;
  const std::string name = windowsName(path);
  // A negative room counts as none, so that it doesn't turn into a huge unsigned number.
  auto given = static_cast<uint32_t>(std::max(room, 0));
  if (!folder) {
    // With no room, answerText() returns the room needed, the terminating zero included. The
    // buffer gets the larger of this and the room asked for: a name of 10 characters takes 11 for
    // a room of 0, and 50 for a room of 50. The caller releases it with free().
    given = std::max(given, answerText<Character>(name, 0, nullptr));
    folder = static_cast<Character*>(malloc(given * sizeof(Character)));
    if (!folder) return nullptr;
  }
  // A result below the room is the length of the text that was stored. Otherwise the name with its
  // terminating zero didn't fit: 10 characters need a room of 11.
  if (answerText(name, given, folder) < given) return folder;
  errno = ERANGE;
  return nullptr;
}

// Converts ticks, ten million to a second, to seconds since 1970. The difference becomes signed
// before the division, so that earlier times come out negative: -50000000 ticks give -5.
int64_t secondsOf(FileTime time) {
  return static_cast<int64_t>(TicksOf(time) - YEAR_1970) / 10000000;
}

// Copies what a search found into the caller's entry. narrowOf() and answerText() bridge the
// character types, so searches themselves work with narrow data only.
template <class Character, class Size>
void give(const FindData<char>& data, FoundEntry<Character, Size>* found) {
  // The upper half is widened first, since a 32-bit number can't be shifted by 32.
  const uint64_t size = uint64_t{data.sizeHigh} << 32 | data.sizeLow;
  found->attributes = data.attributes;
  found->created = secondsOf(data.created);
  found->accessed = secondsOf(data.accessed);
  found->written = secondsOf(data.written);
  // A size that doesn't fit becomes the largest that does, unlike in readStatus(), which fails. In
  // an entry with 32 unsigned bits, 5 GiB becomes 0xFFFFFFFF.
  found->size = static_cast<Size>(std::min<uint64_t>(size, std::numeric_limits<Size>::max()));
  answerText(data.name, NAME_ROOM, found->name);
}

// Starts a search and returns its handle as a number, which findNext() and findclose() turn back
// into a handle. If nothing is found, the number is that of INVALID_HANDLE and *found stays
// untouched. A search that has begun must be ended with findclose().
template <class Character, class Size>
int64_t findFirst(const Character* pattern, FoundEntry<Character, Size>* found) {
  FindData<char> data;
  const Handle search = FindFirstFileA(narrowOf(pattern).c_str(), &data);
  if (search != INVALID_HANDLE) give(data, found);
  return static_cast<int64_t>(search);
}

// Goes on with a search. Nothing ties the search to the kind of entry it began with, so each call
// may ask for another character type or size. Any failure, the end of the search included, sets
// ENOENT.
template <class Character, class Size>
int findNext(int64_t search, FoundEntry<Character, Size>* found) {
  FindData<char> data;
  if (!FindNextFileA(Handle{search}, &data)) {
    errno = ENOENT;
    return -1;
  }
  give(data, found);
  return 0;
}

// ---- New names

// Replaces the last `count` characters of *name by random ones until no file has the name. Returns
// false when no such name is found or the folder can't be searched.
bool makeNew(std::string* name, size_t count) {
  constexpr char kLetters[] = "0123456789abcdefghijklmnopqrstuvwxyz_-";
  // A free name is recognized by access() failing, which sets errno. The old value is put back, so
  // that success leaves no error behind.
  const int before = errno;
  for (int tries = 0; tries < 100; tries++) {
    // One byte for each replaced character, so `count` must not exceed 8; the callers pass 8 and
    // 6.
    uint8_t random[8];
    if (getentropy(random, sizeof random) != 0) return false;
    for (size_t i = 0; i < count; i++) {
      (*name)[name->size() - count + i] = kLetters[random[i] % (sizeof kLetters - 1)];
    }
    // This is the access() of this namespace, so a file in another spelling also makes a name
    // count as taken. EACCES doesn't tell whether the file exists, so such a name is not used
    // either; in a folder that can't be searched all 100 tries end this way.
    if (access(name->c_str(), 0) == 0 || errno == EACCES) continue;
    errno = before;
    return true;
  }
  return false;
}

// Returns an unused file name that begins with `prefix`. Its folder is the first of these that
// exists: the value of the environment variable TMP, `folder`, the current folder. Returns "" on
// failure.
std::string newName(const std::string& folder, const std::string& prefix) {
  const char* preferred = getenv("TMP");
  std::string name = ".";
  // An unset TMP becomes "", which the loop skips like a folder that doesn't exist. If neither
  // place will do, the name stays ".".
  for (const std::string& place : {preferred ? std::string(preferred) : "", folder}) {
    if (place.empty() || access(place.c_str(), 0) != 0) continue;
    name = place;
    break;
  }
  if (!name.ends_with('\\') && !name.ends_with('/')) name += '\\';
  // The eight dashes only hold the place of the characters that makeNew() puts in: the prefix "kx"
  // gives "kx" and eight random characters.
  name += prefix + "--------";
  return makeNew(&name, 8) ? name : "";
}

// Stores a new name in `name`, which must have room for NAME_ROOM characters, or in a buffer of
// the calling thread if `name` is null. The next such call in the same thread overwrites that
// buffer. Returns null if no name is found or it is too long.
template <class Character>
Character* temporaryName(Character* name) {
  thread_local Character own[NAME_ROOM];
  const std::string found = newName("", "");
  Character* result = name ? name : own;
  return !found.empty() && answerText(found, NAME_ROOM, result) < NAME_ROOM ? result : nullptr;
}

// Replaces the six X at the end of the pattern in place. The pattern stays as it was on failure,
// because the work is done on a copy.
template <class Character>
Character* fillPattern(Character* pattern) {
  std::string name = narrowOf(pattern);
  if (!name.ends_with("XXXXXX")) {
    errno = EINVAL;
    return nullptr;
  }
  if (!makeNew(&name, 6)) return nullptr;
  const auto length = static_cast<uint32_t>(std::char_traits<Character>::length(pattern));
  answerText(name, length + 1, pattern);
  return pattern;
}

}  // namespace

// ---- Descriptors

int open(const char* name, int flags, int permission) {
  // Truncating empties the file, so as in fileToOpen() the name must match as spelt.
  const std::string path = flags & OPEN_TRUNCATE ? fileAsSpelt(name) : fileOf(name);
  if (path.empty()) return -1;
  // The access mode has the same values in both systems and is taken over as it is. The other
  // flags are translated one by one; those for text and binary have no effect, so line ends are
  // never converted.
  int how = flags & O_ACCMODE;
  if (flags & OPEN_APPEND) how |= O_APPEND;
  if (flags & OPEN_CREATE) how |= O_CREAT;
  if (flags & OPEN_TRUNCATE) how |= O_TRUNC;
  if (flags & OPEN_ONLY_NEW) how |= O_EXCL;
  // For example, 0600 gives 0666 and 0400 gives 0444, from which the umask then takes its part.
  const mode_t mode = permission & S_IWUSR ? 0666 : 0444;  // callers set the owner's rights only
  // Programs started later don't inherit the descriptor, and opening a terminal doesn't make it
  // the controlling one.
  const int descriptor = ::open(path.c_str(), how | O_CLOEXEC | O_NOCTTY, mode);
  if (descriptor < 0 || !isFolder(descriptor)) return descriptor;
  ::close(descriptor);
  errno = EISDIR;
  return -1;
}

int wopen(const char16_t* name, int flags, int permission) {
  return open(narrowOf(name).c_str(), flags, permission);
}
// The sharing mode, the third argument, is ignored here and in the other functions that take one.
int sopen(const char* name, int flags, int, int permission) {
  return open(name, flags, permission);
}
int wsopen(const char16_t* name, int flags, int, int permission) {
  return wopen(name, flags, permission);
}
int creat(const char* name, int permission) {
  return open(name, OPEN_WRITE | OPEN_CREATE | OPEN_TRUNCATE, permission);
}
int wcreat(const char16_t* name, int permission) {
  return creat(narrowOf(name).c_str(), permission);
}
int close(int descriptor) { return ::close(descriptor); }

// ---- Streams

// Streams are made by plat::Fdopen, so that a forked child that ends doesn't write buffered bytes
// once more.

FILE* fopen(const char* name, const char* mode) {
  // Set only if openForStream() succeeds, and read only then.
  bool isDevice;
  const int descriptor = openForStream(name, mode, &isDevice);
  return descriptor < 0 ? nullptr : plat::Fdopen(descriptor, mode, isDevice);
}

FILE* wfopen(const char16_t* name, const char16_t* mode) {
  return fopen(narrowOf(name).c_str(), narrowOf(mode).c_str());
}
FILE* fsopen(const char* name, const char* mode, int) { return fopen(name, mode); }
FILE* wfsopen(const char16_t* name, const char16_t* mode, int) { return wfopen(name, mode); }

// Opens another file in an existing stream. On failure the stream is closed and must not be used
// again, as with the standard function.
FILE* freopen(const char* name, const char* mode, FILE* stream) {
  fflush(stream);  // before the file is emptied, in case it is the same one
  // The library's freopen() closes the stream itself when it fails, so its result is returned at
  // once. Only an empty path leads on to the fclose() below.
  if (stream == stdin || stream == stdout || stream == stderr) {  // programs inherit these
    const std::string path = fileToOpen(name, mode);
    if (!path.empty()) return ::freopen(path.c_str(), mode, stream);
  } else {
    bool isDevice;
    const int descriptor = openForStream(name, mode, &isDevice);
    if (descriptor >= 0 && plat::Reopen(stream, descriptor, mode)) return stream;
  }
  ::fclose(stream);
  return nullptr;
}
FILE* wfreopen(const char16_t* name, const char16_t* mode, FILE* stream) {
  // The qualifier is needed: FILE belongs to the global namespace, so a plain call would find
  // ::freopen() as well and be ambiguous.
  return win::freopen(narrowOf(name).c_str(), narrowOf(mode).c_str(), stream);
}

// Makes a stream of an open descriptor. One that is open for both directions fits any mode;
// otherwise the direction must agree, so a write-only descriptor with "r" fails with EINVAL. After
// these failures the descriptor stays open.
FILE* fdopen(int descriptor, const char* mode) {
  const int flags = fcntl(descriptor, F_GETFL), way = flags & O_ACCMODE;
  if (flags < 0) return nullptr;
  if (way != O_RDWR && way != (plat::OpenFlags(mode) & O_ACCMODE)) {
    errno = EINVAL;
    return nullptr;
  }
  // The descriptor may have been opened without this flag. It belongs to the open file, so
  // duplicates of the descriptor append from now on too.
  if (mode[0] == 'a') fcntl(descriptor, F_SETFL, flags | O_APPEND);
  return plat::Fdopen(descriptor, mode);
}
FILE* wfdopen(int descriptor, const char16_t* mode) {
  return fdopen(descriptor, narrowOf(mode).c_str());
}
int fclose(FILE* stream) { return ::fclose(stream); }

// Removes the name as soon as the file is open. The file lives on without a name until the stream
// is closed or the program ends.
FILE* tmpfile() {
  std::string name = plat::TempFolder() + "/";
  const int descriptor = plat::TemporaryFile(&name);
  if (descriptor < 0) return nullptr;
  ::unlink(name.c_str());
  return plat::Fdopen(descriptor, "w+");
}

// ---- By name

int access(const char* name, int mode) {
  const std::string path = fileOf(name);
  // AT_EACCESS asks with the effective user and group, which count when a file is opened; plain
  // access() would take the real ones.
  return path.empty() ? -1 : faccessat(AT_FDCWD, path.c_str(), mode, AT_EACCESS);
}
int waccess(const char16_t* name, int mode) { return access(narrowOf(name).c_str(), mode); }

// Only the owner's right to write matters: 0600 makes a file writable and 0400 read-only.
int chmod(const char* name, int mode) {
  return statusOf(
      SetFileAttributesA(name, mode & S_IWUSR ? ATTRIBUTE_NORMAL : ATTRIBUTE_READ_ONLY));
}
int wchmod(const char16_t* name, int mode) { return chmod(narrowOf(name).c_str(), mode); }

int unlink(const char* name) { return statusOf(DeleteFileA(name)); }
int wunlink(const char16_t* name) { return statusOf(DeleteFileW(name)); }
int remove(const char* name) { return statusOf(DeleteFileA(name)); }
int wremove(const char16_t* name) { return statusOf(DeleteFileW(name)); }
// Unlike rename() of Linux, this fails with EEXIST if the new name is in use.
int rename(const char* from, const char* to) { return statusOf(MoveFileA(from, to)); }
int wrename(const char16_t* from, const char16_t* to) { return statusOf(MoveFileW(from, to)); }
int mkdir(const char* name) { return statusOf(CreateDirectoryA(name)); }
int wmkdir(const char16_t* name) { return statusOf(CreateDirectoryW(name)); }
int rmdir(const char* name) { return statusOf(RemoveDirectoryA(name)); }
int wrmdir(const char16_t* name) { return statusOf(RemoveDirectoryW(name)); }

// The size has 32 bits here and in wstat(), so files of 2 GiB and more fail with EOVERFLOW; the
// variants with 64 in their name report them.
int stat(const char* name, Status<int32_t>* status) { return readStatus(narrowOf(name), status); }
int wstat(const char16_t* name, Status<int32_t>* status) {
  return readStatus(narrowOf(name), status);
}
int stat64(const char* name, Status<int64_t>* status) { return readStatus(narrowOf(name), status); }
int wstat64(const char16_t* name, Status<int64_t>* status) {
  return readStatus(narrowOf(name), status);
}
int stati64(const char* name, Status<int64_t>* status) { return stat64(name, status); }
int wstati64(const char16_t* name, Status<int64_t>* status) { return wstat64(name, status); }

int utime(const char* name, const FileTimes* times) { return setTimes(narrowOf(name), times); }
int wutime(const char16_t* name, const FileTimes* times) { return setTimes(narrowOf(name), times); }
int utime64(const char* name, const FileTimes* times) { return utime(name, times); }
int wutime64(const char16_t* name, const FileTimes* times) { return wutime(name, times); }

// ---- Folders

int chdir(const char* folder) { return statusOf(SetCurrentDirectoryA(folder)); }
int wchdir(const char16_t* folder) { return statusOf(SetCurrentDirectoryW(folder)); }
char* getcwd(char* folder, int room) { return currentFolder(0, folder, room); }
char16_t* wgetcwd(char16_t* folder, int room) { return currentFolder(0, folder, room); }
char* getdcwd(int drive, char* folder, int room) { return currentFolder(drive, folder, room); }
char16_t* wgetdcwd(int drive, char16_t* folder, int room) {
  return currentFolder(drive, folder, room);
}

int64_t findfirst(const char* pattern, FoundEntry32* found) { return findFirst(pattern, found); }
int64_t findfirst64(const char* pattern, FoundEntry64* found) { return findFirst(pattern, found); }
int64_t findfirsti64(const char* pattern, FoundEntry64* found) { return findFirst(pattern, found); }
int64_t wfindfirst(const char16_t* pattern, WideEntry32* found) {
  return findFirst(pattern, found);
}
int64_t wfindfirst64(const char16_t* pattern, WideEntry64* found) {
  return findFirst(pattern, found);
}
int64_t wfindfirsti64(const char16_t* pattern, WideEntry64* found) {
  return findFirst(pattern, found);
}
int findnext(int64_t search, FoundEntry32* found) { return findNext(search, found); }
int findnext64(int64_t search, FoundEntry64* found) { return findNext(search, found); }
int findnexti64(int64_t search, FoundEntry64* found) { return findNext(search, found); }
int wfindnext(int64_t search, WideEntry32* found) { return findNext(search, found); }
int wfindnext64(int64_t search, WideEntry64* found) { return findNext(search, found); }
int wfindnexti64(int64_t search, WideEntry64* found) { return findNext(search, found); }

int findclose(int64_t search) {
  if (FindClose(Handle{search})) return 0;
  errno = EINVAL;
  return -1;
}

// ---- New names

char* tmpnam(char* name) { return temporaryName(name); }
char16_t* wtmpnam(char16_t* name) { return temporaryName(name); }

// The caller releases the name with free(). The file is not created, and TMP takes precedence over
// `folder`.
char* tempnam_rtl(const char* folder, const char* prefix) {
  const std::string name = newName(narrowOf(folder), narrowOf(prefix));
  return name.empty() ? nullptr : copyOf<char>(name);
}
char16_t* wtempnam_rtl(const char16_t* folder, const char16_t* prefix) {
  const std::string name = newName(narrowOf(folder), narrowOf(prefix));
  return name.empty() ? nullptr : copyOf<char16_t>(name);
}

char* mktemp(char* pattern) { return fillPattern(pattern); }
char16_t* wmktemp(char16_t* pattern) { return fillPattern(pattern); }

// ---- Time

int64_t time(int64_t* seconds) {
  // Qualified, since a plain time() would mean this function itself.
  const int64_t now = ::time(nullptr);
  if (seconds) *seconds = now;
  return now;
}

// Parts of a millisecond are cut off: 999999999 ns give 999 ms, so the value stays below 1000.
int ftime_rtl(MillisecondTime* now) {
  timespec time;
  clock_gettime(CLOCK_REALTIME, &time);
  *now = {time.tv_sec, static_cast<uint16_t>(time.tv_nsec / 1000000)};
  return 0;
}

}  // namespace win
