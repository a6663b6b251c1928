/*
 * Calls the Windows-style file functions on real Linux files and checks the outcome from both
 * sides: by return value and GetLastError, and by Linux means such as stat, chmod and
 * read_symlink. The fixture makes its own folder the current one, so that a plain name like `file`
 * means the same file to both sides. Many tests walk a table of cases, with SCOPED_TRACE naming
 * the case in a failure message. The current folder, the limit on descriptors and the countdown in
 * `readdir` belong to the whole process, so a test that changes one of them must put it back
 * before the next test runs.
 */
#include "platform/win/files.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <filesystem>
#include <functional>
#include <thread>
#include <vector>

#include "platform/plat/find.h"
#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "platform/win/error.h"
#include "platform/win/find.h"
#include "platform/win/handle.h"
#include "platform/win/owner.h"
#include "platform/win/process.h"
#include "platform/win/texts.h"
#include "platform/win/time.h"
#include "platform/win/volume.h"

using namespace win;

namespace {
// Shared by the whole process and counted down by each call of `readdir`, whoever makes it. With
// 3, the calls that see 3, 2 and 1 succeed and the one that sees 0 fails, leaving -1. A test that
// lowers it must set it again before each listing and return it to INT_MAX at the end.
int readableEntries = INT_MAX;  // readdir fails after this many entries, as on a broken disk
}

// A definition in the program takes precedence over the C library's function of the same name, so
// listings made by the tested code come through here too. That needs C linkage and exactly this
// signature.
extern "C" dirent* readdir(DIR* folder) {
  // RTLD_NEXT looks for the definition after this one; an ordinary call of `readdir` would lead
  // back here without end. The static keeps the result, so the lookup happens once.
  static const auto read = reinterpret_cast<dirent* (*)(DIR*)>(dlsym(RTLD_NEXT, "readdir"));
  if (readableEntries-- > 0) return read(folder);
  // `readdir` returns null at the end of a folder as well as on failure. Only errno tells the two
  // apart.
  errno = EIO;
  return nullptr;
}

namespace {

// Makes the test's folder the current one during the test.
struct Files : testing::Test, TestFolder {
  // TestFolder is a base class, so `path` is ready before this body runs.
  Files() { std::filesystem::current_path(path); }
  // This body runs before the destructor of TestFolder, so the process has left the folder by the
  // time that base is destroyed.
  ~Files() override { std::filesystem::current_path("/"); }

  // `path` ends with a slash, so the name is simply appended. An empty name gives the folder
  // itself with a trailing backslash.
  std::string windows(const std::string& name) const { return windowsName(path + name); }
};

// The defaults share reading and writing, so several of these handles can be open on one file at
// once. The caller closes the handle; a failed opening gives INVALID_HANDLE with the reason in
// GetLastError.
Handle openShared(const std::string& name, uint32_t access = FILE_READ | FILE_WRITE,
                  uint32_t creation = FILE_OPEN_EXISTING, uint32_t flags = 0) {
  return CreateFileA(name.c_str(), access, FILE_SHARE_READ | FILE_SHARE_WRITE, creation, flags);
}

// While this handle is open, other openings of the file are expected to fail with
// ERROR_FILE_IN_USE, even in the same process.
Handle openAlone(const std::string& name, uint32_t creation = FILE_OPEN_EXISTING) {
  return CreateFileA(name.c_str(), FILE_READ | FILE_WRITE, FILE_ALONE, creation, 0);
}

// Makes a single read of at most 100 bytes from the current position and moves the position on.
// Longer contents would be cut, and at the end of a file the result is empty.
std::string readAll(Handle file) {
  char buffer[100];
  uint32_t count = 0;
  EXPECT_TRUE(ReadFile(file, buffer, sizeof buffer, &count));
  return std::string(buffer, count);
}

// Runs `call` in another process and returns its result, which is passed as the exit code.
int elsewhere(const std::function<int()>& call) {
  // The child starts with a copy of this process's memory and descriptors, so `call` may use
  // captured variables and open handles. Changes it makes to variables stay in the child, and so
  // do failed expectations, which is why it has to report by its result.
  const pid_t child = fork();
  // `_exit` skips exit handlers and the flushing of copied output buffers, which would otherwise
  // print the parent's pending test output twice.
  if (child == 0) _exit(call());
  int status = 0;
  waitpid(child, &status, 0);
  // An exit code keeps eight bits, so only results from 0 to 255 come through unchanged.
  return WEXITSTATUS(status);
}

// Counts in steps of 100 nanoseconds. 1000000000 s and 123456700 ns give YEAR_1970 +
// 10000000001234567. Seconds before 1970 work as well: -86400 wraps around as an unsigned number,
// and the sum wraps back to YEAR_1970 - 864000000000.
uint64_t ticksOf(const timespec& time) {
  return YEAR_1970 + static_cast<uint64_t>(time.tv_sec) * 10000000 + time.tv_nsec / 100;
}

}  // namespace

// ---- Names

TEST_F(Files, Names) {
  write("part", "");
  // The file exists only in small letters. `PART` must still open it, while its full name keeps
  // the letters of the caller, since a full name is worked out from the text.
  const struct {
    std::string name;
    // The Linux file that the opened descriptor leads to, or the error code as decimal text when
    // opening fails.
    std::string file;
    // Expected for names that can't be opened too, such as those on drive D.
    std::string full;
  } cases[] = {
      {"part", path + "part", windows("part")},
      {"C:part", path + "part", windows("part")},
      {".\\part", path + "part", windows("part")},
      {path + "part", path + "part", windows("part")},
      {windows("part"), path + "part", windows("part")},
      {"c:" + path + "part", path + "part", windows("part")},
      {windows("part").substr(2), path + "part", windows("part")},
      {"\\\\?\\" + windows("part"), path + "part", windows("part")},
      {"..\\.\\..", "/", "C:\\"},
      {"C:\\", "/", "C:\\"},
      {"PART", path + "part", windows("PART")},
      {"nul", "/dev/null", "C:\\dev\\null"},
      {"D:\\x", "3", "D:\\x"},
      {"\\\\?\\D:\\x", "3", "\\\\?\\D:\\x"},
      {"\\\\", "53", "\\\\"},
      {"\\\\server\\share\\x", "53", "\\\\server\\share\\x"},
      {"\\\\?\\UNC\\server\\share\\x", "53", "\\\\?\\UNC\\server\\share\\x"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (c.file == "/") std::filesystem::current_path("/dev");  // a short way from the root
    // Some cases name a folder, which opens only with FILE_FOLDER_TOO. No access is asked for, as
    // only the identity of the file matters.
    const Handle file = openShared(c.name, 0, FILE_OPEN_EXISTING, FILE_FOLDER_TOO);
    if (file == INVALID_HANDLE) {
      EXPECT_EQ(std::to_string(GetLastError()), c.file);
    } else {
      // The link in /proc is the kernel's own name for the open file, so this checks what was
      // really opened, whatever the name looked like.
      EXPECT_EQ(
          std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(DescriptorOf(file))),
          c.file);
      CloseHandle(file);
    }
    char full[NAME_ROOM];
    // On success the result is the length without the closing null.
    EXPECT_EQ(GetFullPathNameA(c.name.c_str(), NAME_ROOM, full, nullptr), c.full.size());
    EXPECT_EQ(full, c.full);
    std::filesystem::current_path(path);
  }
}

TEST_F(Files, TextsFillTheirRoomOrStayAway) {
  // The current folder is reported without a trailing backslash, so the one that `windows("")`
  // ends with is cut off.
  const std::string folder = windows("").substr(0, windows("").size() - 1);
  const auto size = static_cast<uint32_t>(folder.size());
  std::vector<char> narrow(size + 1, '?');
  // Room for the letters but not for the closing null is too little: the result is then the room
  // needed, null included, and the buffer stays untouched. For a folder of 10 letters, room 10
  // returns 11 and room 11 returns 10. A caller tells success by a result smaller than the room.
  EXPECT_EQ(GetCurrentDirectoryA(size, narrow.data()), size + 1);
  EXPECT_EQ(narrow, std::vector<char>(size + 1, '?'));
  EXPECT_EQ(GetCurrentDirectoryA(size + 1, narrow.data()), size);
  EXPECT_EQ(narrow.data(), folder);
  std::vector<char16_t> wide(size + 1, u'?');
  EXPECT_EQ(GetCurrentDirectoryW(size, wide.data()), size + 1);
  EXPECT_EQ(wide, std::vector<char16_t>(size + 1, u'?'));
  EXPECT_EQ(GetCurrentDirectoryW(size + 1, wide.data()), size);
  EXPECT_EQ(plat::ToUtf8(wide.data()), folder);

  char16_t full[NAME_ROOM];
  char16_t* last = nullptr;
  GetFullPathNameW(u"/a/./b/../\u00e9", NAME_ROOM, full, &last);
  EXPECT_EQ(std::u16string(full), u"C:\\a\\\u00e9");
  // `C:\a\` has five characters, so the last part begins at index 5.
  EXPECT_EQ(last, full + 5);
  GetFullPathNameW(u"/a/", NAME_ROOM, full, &last);
  EXPECT_EQ(std::u16string(full), u"C:\\a\\");
  // A name that ends in a separator has no last part. `last` still held the earlier pointer, so
  // this also shows that the call overwrites it.
  EXPECT_EQ(last, nullptr);
}

TEST_F(Files, NamesThatAreNoTextKeepTheirBytes) {
  // The first two bytes are not valid UTF-8, the last two are an e with an acute accent. The name
  // must survive the way to UTF-16 and back byte for byte, or the file could be listed but neither
  // opened nor moved.
  const std::string name = "\xff\xfe \xc3\xa9";
  write(name, "abc");
  FindData<char16_t> found;
  const Handle search = FindFirstFileW(u"*\u00e9", &found);
  ASSERT_NE(search, INVALID_HANDLE);
  const Handle file = CreateFileW(found.name, FILE_READ, FILE_SHARE_READ, FILE_OPEN_EXISTING, 0);
  EXPECT_EQ(readAll(file), "abc");
  CloseHandle(file);
  FindClose(search);
  EXPECT_TRUE(MoveFileW(found.name, u"text"));
  EXPECT_TRUE(MoveFileW(u"text", found.name));
  EXPECT_TRUE(has(name));
}

// ---- Failures

TEST_F(Files, ReasonsOfFailures) {
  write("file", "");
  write("other", "");
  write("folder/file", "");
  // Stays open through the whole table. Moves and links onto `other` must still report that it
  // exists, not that it is in use.
  const Handle alone = openAlone("other");
  // Only the value of the closed handle is of use here. The pipe's handles are made afterwards and
  // must not receive the same value, or the case `closed` would reach a pipe.
  const Handle closed = openShared("file");
  CloseHandle(closed);
  int64_t number;
  Handle readEnd, writeEnd;
  CreatePipe(&readEnd, &writeEnd);
  const auto opened = [](Handle file) { return file != INVALID_HANDLE; };
  // The calls are stored as functions and run in the loop, where the errors are cleared first. One
  // errno can stand for two errors: ENOENT becomes ERROR_NO_FILE when just the last part of the
  // name is absent, and ERROR_NO_FOLDER when the folder before it is.
  const struct {
    const char* name;
    std::function<bool()> call;
    uint32_t error;
    // The errno expected beside the error; 0 leaves it unchecked.
    int number;
  } cases[] = {
      {"no file", [&] { return opened(openShared("none")); }, ERROR_NO_FILE, ENOENT},
      {"no folder", [&] { return opened(openShared("none\\file")); }, ERROR_NO_FOLDER, ENOENT},
      {"new in no folder",
       [&] { return opened(openShared("none\\file", FILE_WRITE, FILE_OPEN_ALWAYS)); },
       ERROR_NO_FOLDER, ENOENT},
      {"file as folder", [&] { return opened(openShared("file\\file")); }, ERROR_NO_FOLDER,
       ENOTDIR},
      {"nothing", [&] { return opened(openShared("")); }, ERROR_NO_FOLDER, ENOENT},
      {"there", [&] { return opened(openShared("file", FILE_WRITE, FILE_CREATE_NEW)); },
       ERROR_FILE_EXISTS, EEXIST},
      {"there in capitals", [&] { return opened(openShared("FILE", FILE_WRITE, FILE_CREATE_NEW)); },
       ERROR_FILE_EXISTS, EEXIST},
      {"folder", [&] { return opened(openShared("folder", FILE_READ)); }, ERROR_ACCESS_DENIED,
       EISDIR},
      {"had alone", [&] { return opened(openAlone("other")); }, ERROR_FILE_IN_USE, EBUSY},
      {"closed", [&] { return GetFileSizeEx(closed, &number); }, ERROR_BAD_HANDLE, 0},
      {"pipe's size", [&] { return GetFileSizeEx(readEnd, &number); }, ERROR_NOT_SUPPORTED, ESPIPE},
      {"pipe's position", [&] { return SetFilePointerEx(readEnd, 0, &number, FROM_START); },
       ERROR_NOT_SUPPORTED, ESPIPE},
      {"delete nothing", [] { return DeleteFileA("none"); }, ERROR_NO_FILE, ENOENT},
      {"delete folder", [] { return DeleteFileA("folder"); }, ERROR_ACCESS_DENIED, EISDIR},
      {"make folder again", [] { return CreateDirectoryA("Folder"); }, ERROR_ALREADY_EXISTS,
       EEXIST},
      {"make folder in none", [] { return CreateDirectoryW(u"a\\b"); }, ERROR_NO_FOLDER, ENOENT},
      {"remove full folder", [] { return RemoveDirectoryA("folder\\"); }, ERROR_FOLDER_NOT_EMPTY,
       ENOTEMPTY},
      {"remove file as folder", [] { return RemoveDirectoryW(u"file"); }, ERROR_NOT_A_FOLDER,
       ENOTDIR},
      {"go to file", [] { return SetCurrentDirectoryA("file"); }, ERROR_NOT_A_FOLDER, ENOTDIR},
      {"move over", [] { return MoveFileA("file", "other"); }, ERROR_ALREADY_EXISTS, EEXIST},
      {"move folder over", [] { return MoveFileExA("folder", "other", MOVE_OVER); },
       ERROR_ALREADY_EXISTS, EEXIST},
      {"move nothing", [] { return MoveFileA("none", "other"); }, ERROR_NO_FILE, ENOENT},
      {"move to no folder", [] { return MoveFileA("file", "none\\x"); }, ERROR_NO_FOLDER, ENOENT},
      {"copy over", [] { return CopyFileA("file", "other", true); }, ERROR_FILE_EXISTS, EEXIST},
      {"copy onto itself", [] { return CopyFileA("file", "file", false); }, ERROR_FILE_IN_USE,
       EINVAL},
      {"copy nothing", [] { return CopyFileW(u"none", u"other", false); }, ERROR_NO_FILE, ENOENT},
      {"link over", [] { return CreateHardLinkW(u"other", u"file"); }, ERROR_ALREADY_EXISTS,
       EEXIST},
      {"hide", [] { return SetFileAttributesA("file", ATTRIBUTE_HIDDEN); }, ERROR_NOT_SUPPORTED, 0},
      {"access to nothing", [] { return AccessCheck(u"none", TO_READ); }, ERROR_NO_FILE, ENOENT},
      {"unknown owner", [] { return SetFileOwner(u"file", "no such user", "root"); },
       ERROR_NO_ACCOUNT, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Without clearing, a code left by the previous case could pass for the one expected here.
    SetLastError(ERROR_NONE);
    errno = 0;
    EXPECT_FALSE(c.call());
    if (c.number != 0) { EXPECT_EQ(errno, c.number); }
    EXPECT_EQ(GetLastError(), c.error);
  }
  for (const Handle handle : {alone, readEnd, writeEnd}) CloseHandle(handle);
}

// ---- Opening

TEST_F(Files, WaysToOpen) {
  const struct {
    const char* name;
    uint32_t creation;
    const char* fromNothing;  // contents after opening a missing file; null: opening fails
    // The same for a file that holds `abc`.
    const char* fromText;
  } cases[] = {
      {"new", FILE_CREATE_NEW, "", nullptr},
      {"always new", FILE_CREATE_ALWAYS, "", ""},
      {"existing", FILE_OPEN_EXISTING, nullptr, "abc"},
      {"always", FILE_OPEN_ALWAYS, "", "abc"},
      {"emptied", FILE_TRUNCATE_EXISTING, nullptr, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const bool isThere : {false, true}) {
      // Each round starts from nothing, so the contents found later come from this way of opening
      // alone.
      std::filesystem::remove(path + "file");
      if (isThere) write("file", "abc");
      const char* expected = isThere ? c.fromText : c.fromNothing;
      const Handle file = openShared("file", FILE_WRITE, c.creation);
      EXPECT_EQ(file != INVALID_HANDLE, expected != nullptr);
      CloseHandle(file);
      if (expected) { EXPECT_EQ(read("file"), expected); }
    }
  }
}

TEST_F(Files, AloneMeansThatNothingHappensToIt) {
  const Handle file = openAlone("file", FILE_CREATE_NEW);
  uint32_t count = 0;
  EXPECT_TRUE(WriteFile(file, "abc", 3, &count));
  // FILE_CREATE_ALWAYS empties an existing file, so the refusal must come before the emptying. The
  // next check would find an empty file otherwise.
  EXPECT_EQ(openAlone("file", FILE_CREATE_ALWAYS), INVALID_HANDLE);
  EXPECT_EQ(read("file"), "abc");
  // The child answers 0 if it could open the file, so success can't be mistaken for the expected
  // code.
  EXPECT_EQ(elsewhere([] { return openAlone("file") == INVALID_HANDLE ? GetLastError() : 0; }),
            ERROR_FILE_IN_USE);
  CloseHandle(file);
  const Handle again = openAlone("file");
  EXPECT_NE(again, INVALID_HANDLE);
  CloseHandle(again);
}

// A process being started can briefly hold copies of this one's descriptors, and on Linux a lock
// tied to an open file lasts until the last copy is closed. Closing a handle must free the file at
// once all the same.
TEST_F(Files, ClosedFilesAreFreeWhileAProgramStarts) {
  std::thread starting([] {
    for (int i = 0; i < 20; i++) {
      ProcessInformation child = {};
      EXPECT_TRUE(CreateProcessOf({"true"}, 0, nullptr, nullptr, nullptr, &child));
      CloseHandle(child.process);
    }
  });
  int refused = 0;
  // The moment between copying descriptors and running the new program is short, so it takes many
  // rounds beside the twenty starts to meet it.
  for (int i = 0; i < 5000; i++) {
    const Handle file = openAlone("file", FILE_OPEN_ALWAYS);
    // Counts both kinds of refusal: of the file as a whole and of a range in it.
    if (file == INVALID_HANDLE || !LockFileEx(file, LOCK_ALONE | LOCK_AT_ONCE, 0, 4)) refused++;
    CloseHandle(file);
  }
  starting.join();
  EXPECT_EQ(refused, 0);
}

TEST_F(Files, DeletedOnClose) {
  const Handle file =
      openShared("file", FILE_READ | FILE_WRITE, FILE_CREATE_NEW, FILE_DELETE_ON_CLOSE);
  uint32_t count = 0;
  EXPECT_TRUE(WriteFile(file, "abc", 3, &count));
  // Writing left the position at 3, where a read would find nothing.
  EXPECT_TRUE(SetFilePointerEx(file, 0, nullptr, FROM_START));
  EXPECT_EQ(readAll(file), "abc");
  CloseHandle(file);
  EXPECT_FALSE(has("file"));
}

TEST_F(Files, FoldersOpenForTheirTime) {
  std::filesystem::create_directory("folder");
  const Handle folder = openShared("folder", 0, FILE_OPEN_EXISTING, FILE_FOLDER_TOO);
  FileTime written = {};
  EXPECT_TRUE(GetFileTime(folder, nullptr, nullptr, &written));
  struct stat info;
  stat("folder", &info);
  EXPECT_EQ(TicksOf(written), ticksOf(info.st_mtim));
  CloseHandle(folder);
  // Linux refuses to open a folder for writing, yet with FILE_FOLDER_TOO the call must succeed.
  // Without that flag, even reading access fails, as the case `folder` in ReasonsOfFailures shows.
  const Handle writable = openShared("folder", FILE_WRITE, FILE_OPEN_EXISTING, FILE_FOLDER_TOO);
  EXPECT_NE(writable, INVALID_HANDLE);
  CloseHandle(writable);
}

// ---- Contents

TEST_F(Files, PositionsAndSizes) {
  write("file", "0123456789");
  const Handle file = openShared("file");
  int64_t number = 0;
  // Four before the end of ten bytes is position 6.
  EXPECT_TRUE(SetFilePointerEx(file, -4, &number, FROM_END));
  EXPECT_EQ(number, 6);
  EXPECT_EQ(readAll(file), "6789");
  EXPECT_EQ(readAll(file), "") << "the end of a file is no failure";
  // The lower 32 bits of this position are zero, so code that cut it to 32 bits would land at 0
  // and the size below would be wrong.
  EXPECT_TRUE(SetFilePointerEx(file, int64_t{5} << 32, &number, FROM_START));
  EXPECT_TRUE(SetEndOfFile(file));
  EXPECT_TRUE(GetFileSizeEx(file, &number));
  EXPECT_EQ(number, int64_t{5} << 32);
  // The position still equals `number`, so this step back ends at 2, and the file is then cut
  // after `01`.
  EXPECT_TRUE(SetFilePointerEx(file, 2 - number, nullptr, FROM_HERE));
  EXPECT_TRUE(SetEndOfFile(file));
  EXPECT_TRUE(FlushFileBuffers(file));
  EXPECT_EQ(read("file"), "01");
  CloseHandle(file);
}

TEST_F(Files, AFullDiskTakesWhatFits) {
  const Handle file = openShared("file", FILE_WRITE, FILE_CREATE_NEW);
  // Needs a name: an unnamed object would be destroyed at the end of this line, before the write.
  const FullDisk full(2);
  uint32_t count = 0;
  // Two of three bytes fit. The call fails but still reports them in `count`, so a failed write
  // doesn't mean that nothing was written.
  EXPECT_FALSE(WriteFile(file, "abc", 3, &count));
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
  CloseHandle(file);
}

TEST(Pipes, End) {
  Handle readEnd, writeEnd;
  ASSERT_TRUE(CreatePipe(&readEnd, &writeEnd));
  uint32_t count = 0;
  // Three bytes fit into the pipe's own buffer, so one thread can write and then read without
  // blocking.
  EXPECT_TRUE(WriteFile(writeEnd, "abc", 3, &count));
  EXPECT_EQ(readAll(readEnd), "abc") << "what is there, without waiting for more";
  CloseHandle(writeEnd);
  char byte;
  // An ended pipe makes the read fail, whereas the end of a file counts as success with no bytes.
  EXPECT_FALSE(ReadFile(readEnd, &byte, 1, &count));
  EXPECT_EQ(GetLastError(), ERROR_PIPE_ENDED);
  CloseHandle(readEnd);

  ASSERT_TRUE(CreatePipe(&readEnd, &writeEnd));
  CloseHandle(readEnd);
  // On Linux, writing to a pipe without a reader raises SIGPIPE, which by default ends the
  // process. The call has to turn that into an error.
  EXPECT_FALSE(WriteFile(writeEnd, "abc", 3, &count)) << "and the process lives on";
  EXPECT_EQ(GetLastError(), ERROR_PIPE_ENDED);
  CloseHandle(writeEnd);
}

// ---- Locked ranges

TEST_F(Files, LockedRangesExcludeOtherHandlesAndProcesses) {
  constexpr uint64_t kAll = ~uint64_t{0};
  write("file", "0123456789");
  // Two handles in one process must exclude each other. Classic Linux record locks can't do that,
  // since they belong to the process and not to the opening.
  const Handle file = openShared("file", FILE_WRITE);
  const Handle second = openShared("file", FILE_WRITE);
  // A `how` of 0 asks for a shared lock, and the other lock covers one byte. With `kAll` from 5,
  // offset plus length would wrap around to 4; the range must reach to the end instead, covering
  // byte 2^62 but not byte 4. A length of 0 locks nothing, although for Linux's fcntl it means
  // everything up to the end of the file.
  const struct {
    const char* name;
    uint32_t how;
    uint64_t offset, length;
    uint32_t otherHow;
    uint64_t otherOffset;
    bool excludes;
  } cases[] = {
      {"same byte", LOCK_ALONE, 5, 1, LOCK_ALONE, 5, true},
      {"next byte", LOCK_ALONE, 5, 1, LOCK_ALONE, 6, false},
      {"two readers", 0, 5, 1, 0, 5, false},
      {"reader, then writer", 0, 5, 1, LOCK_ALONE, 5, true},
      {"all ones, behind", LOCK_ALONE, 5, kAll, LOCK_ALONE, uint64_t{1} << 62, true},
      {"all ones, before", LOCK_ALONE, 5, kAll, LOCK_ALONE, 4, false},
      {"the largest length", LOCK_ALONE, 0, kAll / 2, LOCK_ALONE, 9, true},
      {"nothing", LOCK_ALONE, 5, 0, LOCK_ALONE, 5, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Returns the code instead of checking it, so that the same function can also run in the child
    // and pass its result through the exit code.
    const auto tryLock = [&](Handle other) {
      const bool locked = LockFileEx(other, c.otherHow | LOCK_AT_ONCE, c.otherOffset, 1);
      return locked ? ERROR_NONE : GetLastError();
    };
    const uint32_t expected = c.excludes ? ERROR_RANGE_LOCKED : ERROR_NONE;
    EXPECT_TRUE(LockFileEx(file, c.how | LOCK_AT_ONCE, c.offset, c.length));
    // The child opens its own handle, and a lock it gets ends with it. The same lock can therefore
    // be tried again on the next line.
    EXPECT_EQ(elsewhere([&] { return tryLock(openShared("file", FILE_WRITE)); }), expected);
    EXPECT_EQ(tryLock(second), expected);
    EXPECT_TRUE(UnlockFileEx(file, c.offset, c.length));
    // Where the ranges don't collide, `second` already has this lock and takes it again, which
    // must succeed. The single unlock below must then free it completely: a rest at byte 6 would
    // stop the later case `all ones, behind`.
    EXPECT_EQ(tryLock(second), ERROR_NONE);
    EXPECT_TRUE(UnlockFileEx(second, c.otherOffset, 1));
  }

  // Without LOCK_AT_ONCE a lock waits for its turn. Closing `file` must release its range and wake
  // the thread, or the join would hang. The test holds whether the thread asks before or after the
  // closing.
  EXPECT_TRUE(LockFileEx(file, LOCK_ALONE, 0, kAll));
  std::thread waiting([&] { EXPECT_TRUE(LockFileEx(second, LOCK_ALONE, 3, 1)); });
  CloseHandle(file);
  waiting.join();
  CloseHandle(second);
}

// ---- By name

TEST_F(Files, RecordsAgreeWithTheDisk) {
  write("file", std::string(1000, 'x'));
  write(".hidden", "");
  write("readonly", "");
  chmod("readonly", 0444);
  std::filesystem::create_directory("folder");
  std::filesystem::create_symlink("folder", "link");
  std::filesystem::create_symlink("nowhere", "lost");
  // utimensat takes the time of access first and that of writing second. The fraction is a whole
  // number of 100-nanosecond steps, so nothing is rounded away.
  const timespec times[] = {{1000000000, 123456700}, {-86400, 0}};  // the second one is before 1970
  utimensat(AT_FDCWD, "file", times, 0);
  const struct {
    const char* name;
    uint32_t attributes;
  } cases[] = {
      {"file", ATTRIBUTE_NORMAL},
      {".hidden", ATTRIBUTE_HIDDEN},
      {"readonly", ATTRIBUTE_READ_ONLY},
      {"folder", ATTRIBUTE_FOLDER},
      {"link", ATTRIBUTE_FOLDER | ATTRIBUTE_LINK},
      {"lost", ATTRIBUTE_LINK},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::u16string name = plat::ToUtf16(c.name);
    EXPECT_EQ(GetFileAttributesA(c.name), c.attributes);
    EXPECT_EQ(GetFileAttributesW(name.c_str()), c.attributes);
    struct stat info;
    // stat follows links, so `link` is compared with the folder it leads to. `lost` leads nowhere,
    // and there the facts are those of the link itself.
    if (stat(c.name, &info) != 0) lstat(c.name, &info);

    FileFacts facts = {};
    EXPECT_TRUE(GetFileAttributesExW(name.c_str(), &facts));
    EXPECT_EQ(facts.attributes, c.attributes);
    EXPECT_EQ(TicksOf(facts.written), ticksOf(info.st_mtim));
    EXPECT_EQ(facts.size, static_cast<uint64_t>(info.st_size));

    FindData<char> found;
    // A pattern without `*` or `?` gives a listing of one name, with facts read in the same way as
    // for a larger search.
    const Handle search = FindFirstFileA(c.name, &found);
    EXPECT_NE(search, INVALID_HANDLE);
    EXPECT_STREQ(found.name, c.name);
    EXPECT_STREQ(found.shortName, "");
    EXPECT_EQ(found.attributes, c.attributes);
    EXPECT_EQ(TicksOf(found.written), ticksOf(info.st_mtim));
    EXPECT_EQ(TicksOf(found.accessed), ticksOf(info.st_atim));
    // The size comes in two halves: 1000 gives 0 above and 1000 below.
    EXPECT_EQ(found.sizeHigh, 0u);
    EXPECT_EQ(found.sizeLow, info.st_size);
    FindClose(search);
  }
}

TEST_F(Files, Attributes) {
  write("file", "");
  write(".dot", "");
  chmod("file", 0755);
  EXPECT_TRUE(SetFileAttributesA("file", ATTRIBUTE_READ_ONLY));
  struct stat info;
  stat("file", &info);
  // Read-only takes away the three write bits, 0755 to 0555. ATTRIBUTE_NORMAL gives back the
  // owner's alone, so the result below is 0755 and not 0777.
  EXPECT_EQ(info.st_mode & 0777, 0555u);
  EXPECT_TRUE(SetFileAttributesW(u"file", ATTRIBUTE_NORMAL));
  stat("file", &info);
  EXPECT_EQ(info.st_mode & 0777, 0755u);
  // ATTRIBUTE_HIDDEN is accepted because the leading dot already hides the file. For `file` it is
  // refused, as the case `hide` in ReasonsOfFailures shows.
  EXPECT_TRUE(SetFileAttributesA(".dot", ATTRIBUTE_HIDDEN | ATTRIBUTE_READ_ONLY));
  EXPECT_EQ(GetFileAttributesA(".dot"), ATTRIBUTE_HIDDEN | ATTRIBUTE_READ_ONLY);
}

TEST_F(Files, MovesAndCopies) {
  write("file", "abc");
  write("other", "old");
  // Looked up in any case, the new name finds the file itself. That must not count as a target
  // already there.
  EXPECT_TRUE(MoveFileA("file", "FILE")) << "its case alone";
  EXPECT_TRUE(has("FILE") && !has("file"));
  EXPECT_TRUE(MoveFileA("FILE", "file"));
  EXPECT_TRUE(MoveFileExW(u"file", u"other", MOVE_OVER));
  EXPECT_EQ(read("other"), "abc");
  EXPECT_FALSE(has("file"));

  // A time long past, so that the copy can't have it by chance from being made just now.
  const timespec times[] = {{1000000000, 0}, {1000000000, 0}};
  utimensat(AT_FDCWD, "other", times, 0);
  chmod("other", 0444);
  EXPECT_TRUE(CopyFileExW(u"other", u"copy", 1));
  EXPECT_EQ(read("copy"), "abc");
  struct stat info;
  stat("copy", &info);
  EXPECT_EQ(info.st_mtime, 1000000000);
  EXPECT_EQ(GetFileAttributesA("copy"), ATTRIBUTE_READ_ONLY);

  // The new name comes first here, the reverse of moving and copying.
  EXPECT_TRUE(CreateHardLinkW(u"second", u"copy"));
  EXPECT_TRUE(std::filesystem::equivalent("second", "copy"));
  EXPECT_TRUE(MoveFileExA("copy", ".\\copy", MOVE_OVER));
  EXPECT_TRUE(has("copy")) << "one link, spelt in two ways";
  // Linux's rename does nothing and reports success when both names are links to the same file,
  // which would leave `copy` in place. The call must remove the old name itself.
  EXPECT_TRUE(MoveFileExA("copy", "second", MOVE_OVER));
  EXPECT_TRUE(has("second") && !has("copy"));
}

TEST_F(Files, PartOfAListingIsNone) {
  // With `.` and `..` the folder has six entries, so a limit of three breaks the listing off in
  // the middle.
  for (const char* name : {"a", "b", "c", "d"}) write(name, "");
  FindData<char> found;
  readableEntries = 3;
  const Handle search = FindFirstFileA("*", &found);
  const uint32_t error = GetLastError();
  // The first listing used up the count, so it is set anew for the second one.
  readableEntries = 3;
  const size_t count = plat::Find("*").size();
  // Comes before the checks and the end of the test, so that whatever lists a folder next can read
  // it completely.
  readableEntries = INT_MAX;
  EXPECT_EQ(search, INVALID_HANDLE);
  // Either of these two codes would tell the caller that the listing was complete or empty.
  EXPECT_NE(error, ERROR_NO_MORE_FILES);
  EXPECT_NE(error, ERROR_NO_FILE);
  EXPECT_EQ(count, 0u);
}

TEST_F(Files, MovesFromDiskToDisk) {
  struct stat here, there;
  stat(".", &here);
  // Linux can't rename from one file system to another, so moving there takes a copy and a
  // removal. The test needs two different devices to get that far.
  if (stat("/dev/shm", &there) != 0 || here.st_dev == there.st_dev) GTEST_SKIP() << "no other disk";
  // Lies outside the test's folder, so the process number keeps simultaneous runs apart.
  const std::string other = "/dev/shm/wintest" + std::to_string(getpid());
  write("file", "old");
  write("second", "new");
  std::filesystem::create_directory("folder");
  EXPECT_TRUE(MoveFileA("file", other.c_str()));
  EXPECT_FALSE(has("file"));
  EXPECT_FALSE(MoveFileA("second", other.c_str()));
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  EXPECT_TRUE(MoveFileExA("second", other.c_str(), MOVE_OVER));
  EXPECT_TRUE(MoveFileA(other.c_str(), "back"));
  EXPECT_EQ(read("back"), "new");
  EXPECT_FALSE(std::filesystem::exists(other));

  // One link leads to a file and one to nothing. In both cases the link itself must move with its
  // text unchanged, not the contents behind it. The second round also replaces the link left by
  // the first.
  for (const char* target : {"back", "nowhere"}) {
    SCOPED_TRACE(target);
    std::filesystem::create_symlink(target, "link");
    EXPECT_TRUE(MoveFileExA("link", other.c_str(), MOVE_OVER));
    EXPECT_FALSE(std::filesystem::is_symlink("link"));
    EXPECT_EQ(std::filesystem::read_symlink(other), target);
  }
  // Removes the link and not its target. The moves of the folder below need a free name, or they
  // would fail for another reason.
  std::filesystem::remove(other);

  EXPECT_FALSE(MoveFileA("folder", other.c_str()));
  EXPECT_EQ(GetLastError(), ERROR_OTHER_DISK);
  EXPECT_FALSE(CreateHardLinkW(plat::ToUtf16(other).c_str(), u"back"));
  EXPECT_EQ(GetLastError(), ERROR_OTHER_DISK);
}

TEST_F(Files, RemovingALinkLeavesTheFolder) {
  write("folder/file", "");
  std::filesystem::create_symlink("folder", "link");
  // To Linux, a trailing slash after a link means the folder behind it. Here the link itself must
  // go, and the folder with its file must stay.
  EXPECT_TRUE(RemoveDirectoryA("link\\"));
  EXPECT_TRUE(has("folder/file") && !has("link"));
  EXPECT_TRUE(CreateDirectoryExA("folder", "new"));
  EXPECT_TRUE(RemoveDirectoryA("new"));
}

TEST_F(Files, NothingIsLostThatIsSpeltOtherwise) {
  write("Read.txt", "precious");
  std::filesystem::create_directory("Plan");
  write("new", "new");
  // The calls run while the table is built, from top to bottom, and later ones rely on earlier
  // ones. `copy over` makes a second file `read.txt` beside `Read.txt`; `move over` deletes that
  // one and puts `new` in its place. `rEAD.TXT` then matches neither spelling exactly, so it can't
  // be emptied.
  const struct {
    const char* name;
    bool isDone, isPossible;
  } cases[] = {
      {"delete", DeleteFileA("read.txt"), false},
      {"remove", RemoveDirectoryA("plan"), false},
      {"move away", MoveFileA("read.txt", "other"), false},
      {"copy over", CopyFileA("new", "read.txt", false), true},
      {"move over", DeleteFileA("read.txt") && MoveFileExA("new", "read.txt", MOVE_OVER), true},
      {"empty", CreateFileA("rEAD.TXT", FILE_WRITE, 0, FILE_TRUNCATE_EXISTING, 0) != INVALID_HANDLE,
       false},
  };
  for (const auto& c : cases) EXPECT_EQ(c.isDone, c.isPossible) << c.name;
  EXPECT_EQ(read("Read.txt") + read("read.txt"), "preciousnew");
  EXPECT_TRUE(has("Plan") && !has("rEAD.TXT"));
  // Calls that only read accept other capitals, while those that would destroy something ask for
  // the exact spelling.
  EXPECT_EQ(GetFileAttributesA("PLAN"), ATTRIBUTE_FOLDER) << "reading finds it";
}

TEST_F(Files, MovesDontReplaceContentsThatMustStay) {
  write("file", "precious");
  std::filesystem::create_symlink("file", "link");
  // Afterwards `file` would be a link to `file`, and the contents would be gone.
  EXPECT_FALSE(MoveFileExA("link", "file", MOVE_OVER)) << "it would lead to itself";
  EXPECT_EQ(GetLastError(), ERROR_FILE_IN_USE);
  write("new", "new");
  chmod("file", 0444);
  // Linux's rename asks only for rights on the folder and would replace a read-only file, so the
  // call has to look at the target's mode itself.
  EXPECT_FALSE(MoveFileExA("new", "file", MOVE_OVER)) << "read-only";
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  EXPECT_EQ(read("file") + read("new"), "preciousnew");
  // The link leads to the very file being moved, so a comparison that followed it would take the
  // two for one. The link is replaced and the file takes its name.
  EXPECT_TRUE(MoveFileExA("file", "link", MOVE_OVER)) << "the link alone goes";
  EXPECT_EQ(read("link"), "precious");
}

TEST_F(Files, TemporaryNames) {
  char name[NAME_ROOM];
  EXPECT_NE(GetTempFileNameA(".", "fb", name), 0u);
  // The folder was given as `.`, but the answer is a full name.
  EXPECT_TRUE(std::string(name).starts_with(windows("fb")));
  struct stat info;
  // Takes the part after the last backslash and puts it behind the Linux name of the folder, as
  // stat doesn't understand the Windows form.
  stat(path.substr(0, path.size()).append(strrchr(name, '\\') + 1).c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  EXPECT_EQ(info.st_size, 0);
  char16_t second[NAME_ROOM];
  // The first call left its file in place, so the same prefix must now lead to another name.
  EXPECT_NE(GetTempFileNameW(u".", u"fb", second), 0u);
  EXPECT_NE(plat::ToUtf8(second), name);
  EXPECT_EQ(GetTempFileNameA(".", "..\\x", name), 0u) << "in another folder";
  EXPECT_EQ(GetTempFileNameA("none", "fb", name), 0u);
  EXPECT_EQ(GetLastError(), ERROR_NO_FOLDER);

  // Linux allows 255 bytes in one part of a name, so the folder can be made, but the full name of
  // a file in it exceeds the room for the answer. The call must then leave no file behind, as the
  // caller would never learn its name.
  const std::string longName(250, 'a');
  std::filesystem::create_directory(longName);
  EXPECT_EQ(GetTempFileNameA(longName.c_str(), "fb", name), 0u);
  EXPECT_EQ(GetLastError(), ERROR_NAME_TOO_LONG_FOR_BUFFER);
  EXPECT_TRUE(std::filesystem::is_empty(longName));
}

// ---- Searches

TEST_F(Files, Patterns) {
  // The last name contains a backslash, which Linux allows. Searches leave it out, so it appears
  // in none of the expected lists.
  for (const char* name : {"Beta.txt", "alpha", "gamma.PRT.3", "gamma.prt", "a\\b"})
    write(name, "");
  // `names` holds the names found, each followed by a space, or the error code as text. The order
  // ignores case, so `alpha` comes before `Beta.txt`. `*.*` also finds `alpha`, because a final
  // `.*` may stand for nothing at all.
  const struct {
    const char* pattern;
    const char* names;
  } cases[] = {
      {"*", ". .. alpha Beta.txt gamma.prt gamma.PRT.3 "},
      {"*.*", ". .. alpha Beta.txt gamma.prt gamma.PRT.3 "},
      {"GAMMA.prt*", "gamma.prt gamma.PRT.3 "},
      {".\\alpha.*", "alpha "},
      {"C:b?ta.txt", "Beta.txt "},
      {"BETA.TXT", "Beta.txt "},
      {"x*", "2"},
      {"x", "2"},
      {"x\\*", "3"},
      {"alpha\\*", "3"},
      {"D:\\*", "3"},
      {"", "3"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.pattern);
    FindData<char> found;
    const Handle search = FindFirstFileA(c.pattern, &found);
    if (search == INVALID_HANDLE) {
      EXPECT_EQ(std::to_string(GetLastError()), c.names);
      continue;
    }
    // The listing is complete once FindFirstFile returns, so a file made now must not turn up,
    // although `*` would match it.
    write("later", "");
    std::string names;
    // The first name is already in `found`, so it is added before the next one is asked for.
    do names += std::string(found.name) + " ";
    while (FindNextFileA(search, &found));
    std::filesystem::remove("later");
    EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
    EXPECT_EQ(names, c.names);
    EXPECT_TRUE(FindClose(search));
    EXPECT_FALSE(FindClose(search));
    EXPECT_EQ(GetLastError(), ERROR_BAD_HANDLE);
  }
}

TEST_F(Files, SearchesCostNoDescriptors) {
  write("file", "");
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  // Lowers only the soft limit. The hard one stays, so the old value can be restored without
  // special rights.
  const rlimit few = {32, before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &few);
  FindData<char16_t> found;
  // Far more searches than the 32 descriptors allowed. They can be open together because each
  // keeps its results in memory and not an open folder.
  std::vector<Handle> searches(5000);
  for (Handle& search : searches) search = FindFirstFileW(u"f*", &found);
  EXPECT_NE(searches.back(), INVALID_HANDLE);
  for (const Handle search : searches) FindClose(search);
  setrlimit(RLIMIT_NOFILE, &before);
}

// ---- Owners and drives

TEST_F(Files, OwnersAndAccess) {
  write("file", "");
  chmod("file", 0644);
  EXPECT_TRUE(AccessCheck(u"file", TO_READ | TO_WRITE));
  // No run bit is set for anyone, and without one Linux refuses even root.
  EXPECT_FALSE(AccessCheck(u"file", TO_RUN));
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  std::string user, group;
  if (!GetFileOwner("file", &user, &group)) GTEST_SKIP() << "a user without a name";
  // Setting the owner that the file already has needs no special rights, so this also works for an
  // ordinary user.
  EXPECT_TRUE(SetFileOwner(u"file", user.c_str(), group.c_str()));
  EXPECT_TRUE(SetFileOwner(u"file", nullptr, group.c_str()));
  std::string again;
  EXPECT_TRUE(GetFileOwner("file", nullptr, &again));
  EXPECT_EQ(again, group);
}

TEST_F(Files, Drives) {
  // One bit for each drive, beginning with A: the value 4 is bit 2 and means C alone.
  EXPECT_EQ(GetLogicalDrives(), 4u);
  EXPECT_EQ(GetDriveTypeA("C:\\"), DRIVE_FIXED);
  EXPECT_EQ(GetDriveTypeW(nullptr), DRIVE_FIXED);
  EXPECT_EQ(GetDriveTypeA("D:\\"), DRIVE_UNKNOWN);
  // Exactly enough room: one character for an empty label, and four letters with the closing null
  // for `NTFS`. With room for 4 the call must fail, as shown below.
  char16_t label[1], fileSystem[5];
  uint32_t serial = 0;
  EXPECT_TRUE(GetVolumeInformationW(u"C:\\", label, 1, &serial, fileSystem, 5));
  EXPECT_EQ(std::u16string(fileSystem), u"NTFS");
  EXPECT_EQ(label[0], u'\0');
  EXPECT_FALSE(GetVolumeInformationW(u"C:\\", nullptr, 0, nullptr, fileSystem, 4));
  EXPECT_FALSE(GetVolumeInformationW(u"D:\\", nullptr, 0, nullptr, fileSystem, 5));
  EXPECT_EQ(GetLastError(), ERROR_NO_FOLDER);
  uint64_t free = 0, total = 0;
  EXPECT_TRUE(GetDiskFreeSpaceEx(path.c_str(), &free, &total));
  EXPECT_LE(free, total);
  EXPECT_GT(total, 0u);
}
