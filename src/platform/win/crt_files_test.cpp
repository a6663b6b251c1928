/*
 * Runs the C file functions on real files in a folder of the test's own, which is the current
 * folder meanwhile. The files are prepared and checked with the helpers of TestFolder and with
 * plain Linux calls, so that a mistake in the tested functions can't hide itself. Narrow and wide
 * variants take turns, and names are often spelt in another case to test the search for them. Some
 * tests fork, to see what happens to text that is still in a stream's buffer.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "platform/plat/test_folder.h"
#include "platform/win/crt.h"
#include "platform/win/files.h"
#include "platform/win/texts.h"

namespace {

// Makes the test's folder the current one during the test.
struct CFiles : testing::Test, TestFolder {
  CFiles() { std::filesystem::current_path(path); }
  // Runs before the destructor of TestFolder, a base class, so the folder is no longer the current
  // one by then.
  ~CFiles() override { std::filesystem::current_path("/"); }
};

// Returns the permission bits, or 0 if the file doesn't exist.
mode_t modeOf(const char* name) {
  struct stat info = {};
  stat(name, &info);
  return info.st_mode & 0777;
}

}  // namespace

TEST_F(CFiles, FlagsOfDescriptors) {
  const struct {
    const char* name;
    int flags;
    const char* contents;  // contents after writing "x"; null: opening fails
    int error;
  } cases[] = {
      {"write", win::OPEN_WRITE, "xbc", 0},
      {"append", win::OPEN_BOTH | win::OPEN_APPEND | win::OPEN_BINARY, "abcx", 0},
      {"truncate", win::OPEN_WRITE | win::OPEN_TRUNCATE | win::OPEN_TEXT, "x", 0},
      {"only new", win::OPEN_WRITE | win::OPEN_CREATE | win::OPEN_ONLY_NEW, nullptr, EEXIST},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case starts from "abc" again, as the one before has changed the file.
    write("file", "abc");
    // A call that truncates takes the name as spelt, so it needs "file"; the others must find it
    // as "FILE". For "only new" this shows that another spelling also counts as an existing file.
    const bool empties = c.flags & win::OPEN_TRUNCATE;
    const int descriptor = win::wsopen(empties ? u"file" : u"FILE", c.flags, 0, 0);
    if (!c.contents) {
      EXPECT_EQ(descriptor, -1);
      EXPECT_EQ(errno, c.error);
      continue;
    }
    EXPECT_EQ(fcntl(descriptor, F_GETFD), FD_CLOEXEC);
    // Writing starts at the front unless the file is open for appending: "abc" becomes "xbc", or
    // "abcx".
    EXPECT_EQ(::write(descriptor, "x", 1), 1);
    EXPECT_EQ(win::close(descriptor), 0);
    EXPECT_EQ(read("file"), c.contents);
  }
  EXPECT_EQ(win::open(".", win::OPEN_READ, 0), -1);
  EXPECT_EQ(errno, EISDIR);
  EXPECT_EQ(win::open("D:\\file", win::OPEN_READ, 0), -1);
  EXPECT_EQ(errno, ENOENT);
}

TEST_F(CFiles, PermissionsOfNewFilesAreForEverybody) {
  // The expected permissions depend on the umask, so it is fixed for the two calls: 0666 without
  // 022 is 0644, while 0444 loses nothing.
  const mode_t mask = umask(022);
  win::close(win::creat("file", 0600));
  win::close(win::wcreat(u"readonly", 0400));
  umask(mask);
  EXPECT_EQ(modeOf("file"), 0644u);
  EXPECT_EQ(modeOf("readonly"), 0444u);
  EXPECT_EQ(win::chmod("file", 0400), 0);
  EXPECT_EQ(modeOf("file"), 0444u);
  EXPECT_EQ(win::wchmod(u"file", 0600), 0);
  EXPECT_EQ(modeOf("file"), 0644u);
}

TEST_F(CFiles, Streams) {
  FILE* stream = win::wfopen(u"\u00e9", u"wt");
  ASSERT_NE(stream, nullptr);
  fputs("a\nb", stream);
  // The text is still in the buffer here. Reopening must write it out first, or the read below
  // would find an empty file.
  stream = win::wfreopen(u"\u00e9", u"rt", stream);
  char text[10] = {};
  // Three bytes, so "t" has added no carriage return.
  EXPECT_EQ(fread(text, 1, 9, stream), 3u);
  EXPECT_STREQ(text, "a\nb");
  EXPECT_EQ(fputs("c", stream), EOF) << "it is open for reading only";
  EXPECT_EQ(win::fclose(stream), 0);
  EXPECT_EQ(win::fopen(".", "r"), nullptr);
  EXPECT_EQ(win::fsopen("none\\file", "w", 0), nullptr);
  EXPECT_EQ(errno, ENOENT);

  stream = win::tmpfile();
  ASSERT_NE(stream, nullptr);
  struct stat info;
  fstat(fileno(stream), &info);
  // No links: the file has lost its name already.
  EXPECT_EQ(info.st_nlink, 0u);
  EXPECT_EQ(win::fclose(stream), 0);
}

TEST_F(CFiles, AForkedChildThatEndsWritesNothingOnceMore) {
  // Three ways to make a stream, each of which must keep the child from writing the buffered text.
  FILE* const opened = win::fopen("opened", "w");
  FILE* const described = win::fdopen(win::creat("described", 0600), "w");
  FILE* const command = win::popen("cat >command", "w");
  for (FILE* stream : {opened, described, command}) fputs("text", stream);
  // Otherwise the child's fflush() would print the pending output of the test program a second
  // time.
  fflush(stdout);
  if (fork() == 0) {
    fflush(nullptr);  // as exit() does
    _exit(0);
  }
  wait(nullptr);
  EXPECT_EQ(win::fclose(opened) + win::fclose(described) + win::pclose(command), 0);
  for (const char* name : {"opened", "described", "command"}) EXPECT_EQ(read(name), "text") << name;
}

TEST_F(CFiles, AForkedChildGoesOnWriting) {
  FILE* stream = win::fopen("log", "w");
  fseek(stream, 0, SEEK_SET);
  fputs("parent\n", stream);
  fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    // The child's copy of the buffer still holds "parent", which must not be written here; its own
    // text must.
    bool isDone = fputs("child\n", stream) >= 0 && fflush(stream) == 0;
    stream = win::freopen("other", "w+", stream);
    // "text" with its first letter overwritten by "n" gives the "next" expected below.
    isDone &= stream && fputs("text", stream) >= 0 && fseek(stream, 0, SEEK_SET) == 0 &&
              fputs("n", stream) >= 0 && win::fclose(stream) == 0;
    _exit(isDone ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  // Parent and child share the position in the file. The child wrote 6 bytes, and the parent's 7
  // follow them.
  EXPECT_EQ(ftell(stream), 13) << "after the texts of both";
  EXPECT_EQ(win::fclose(stream), 0);
  EXPECT_EQ(read("log"), "child\nparent\n");
  EXPECT_EQ(read("other"), "next");
}

TEST_F(CFiles, ProgramsWriteToARedirectedOutput) {
  fflush(stdout);
  // Keeps the real output, which dup2() puts back below. The expectations wait until then, so that
  // their messages don't end up in the log.
  const int before = dup(STDOUT_FILENO);
  win::freopen("log", "w", stdout);
  const int status = win::system("echo text");
  dup2(before, STDOUT_FILENO);
  ::close(before);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(read("log"), "text\n");
}

TEST_F(CFiles, ByName) {
  write("file", "abc");
  write("other", "old");
  EXPECT_EQ(win::rename("file", "other"), -1);
  EXPECT_EQ(errno, EEXIST);
  EXPECT_EQ(win::wrename(u"file", u"new"), 0);
  // 6 asks for reading and writing, in another spelling.
  EXPECT_EQ(win::access("NEW", 6), 0);
  EXPECT_EQ(win::waccess(u"file", 0), -1);
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(win::mkdir("folder"), 0);
  EXPECT_EQ(win::remove("folder"), -1);
  EXPECT_EQ(win::wrmdir(u"folder"), 0);
  EXPECT_EQ(win::unlink("new"), 0);
}

TEST_F(CFiles, AnotherSpellingIsReadAndNotEmptied) {
  write("File", "abc");
  for (const char* mode : {"w", "w+"}) {
    // These calls and creat() below make files under their own spellings and leave "File" alone.
    FILE* stream = win::fopen("file", mode);
    stream = win::freopen("FILE", mode, stream);
    win::fclose(stream);
  }
  win::close(win::creat("fILE", 0600));
  EXPECT_EQ(read("File"), "abc");
  // No file is spelt like this, so reading has to find one in another case.
  FILE* stream = win::fopen("filE", "r");
  ASSERT_NE(stream, nullptr);
  win::fclose(stream);
}

TEST_F(CFiles, Status) {
  write("file", "abc");
  // The second time lies before 1970, to check that negative seconds survive.
  const win::FileTimes times = {1000000000, -5};
  EXPECT_EQ(win::utime("file", &times), 0);
  struct stat info;
  stat("file", &info);
  EXPECT_EQ(info.st_atime, 1000000000);
  EXPECT_EQ(info.st_mtime, -5);
  win::Status<int32_t> status = {};
  EXPECT_EQ(win::wstat(u"FILE", &status), 0);
  EXPECT_EQ(status.accessed, info.st_atime);
  EXPECT_EQ(status.written, info.st_mtime);
  EXPECT_EQ(status.changed, info.st_ctime);
  EXPECT_EQ(status.file, info.st_ino);
  EXPECT_EQ(status.size, 3);
  EXPECT_EQ(status.mode, info.st_mode);
  EXPECT_EQ(status.links, 1);
  // 0 stands for the user and group of the program itself.
  EXPECT_EQ(status.user, 0);
  EXPECT_EQ(status.group, 0);

  // Grows the file to 3221225472 bytes without writing them, too many for the signed 32-bit size.
  EXPECT_EQ(truncate("file", int64_t{3} << 30), 0);
  EXPECT_EQ(win::stat("file", &status), -1);
  EXPECT_EQ(errno, EOVERFLOW);
  win::Status<int64_t> large = {};
  EXPECT_EQ(win::stat64("file", &large), 0);
  EXPECT_EQ(large.size, int64_t{3} << 30);
  EXPECT_EQ(large.disk, static_cast<uint32_t>(info.st_dev));
  // Needs a file of another user. Even if that is root with id 0, the result must differ from 0,
  // which means the program's own user.
  if (stat("/proc/1", &info) == 0 && info.st_uid != geteuid()) {
    EXPECT_EQ(win::stat64("/proc/1", &large), 0);
    EXPECT_NE(large.user, 0);
  }
}

TEST_F(CFiles, CurrentFolder) {
  // The folder's path ends with a slash, which the name of the current folder lacks.
  const std::string name = win::windowsName(path.substr(0, path.size() - 1));
  const int size = static_cast<int>(name.size());
  std::string text(size + 1, '?');
  // Room for the characters but not for the terminating zero: the call must fail and leave the
  // text as it was.
  EXPECT_EQ(win::getcwd(text.data(), size), nullptr);
  EXPECT_EQ(errno, ERANGE);
  EXPECT_EQ(text, std::string(size + 1, '?'));
  EXPECT_EQ(win::getdcwd(3, text.data(), size + 1), text.data());
  EXPECT_STREQ(text.c_str(), name.c_str());
  EXPECT_EQ(win::getdcwd(4, text.data(), size + 1), nullptr);
  char16_t* wide = win::wgetcwd(nullptr, 0);
  EXPECT_EQ(plat::ToUtf8(wide), name);
  free(wide);
  char* roomy = win::getcwd(nullptr, size + 100);
  EXPECT_EQ(roomy, name);
  // The room asked for counts even if the name needs less, since callers may append to the result.
  EXPECT_GE(malloc_usable_size(roomy), name.size() + 100);
  free(roomy);
  EXPECT_EQ(win::wchdir(u".."), 0);
  EXPECT_EQ(win::chdir(path.c_str()), 0);
}

TEST_F(CFiles, Found) {
  write("a1", "abc");
  write("a2", "");
  // 5 GiB, more than 32 bits can hold.
  EXPECT_EQ(truncate("a2", int64_t{5} << 30), 0);
  const win::FileTimes times = {1000000000, -5};
  win::utime("a1", &times);
  win::WideEntry32 wide;
  const int64_t search = win::wfindfirst(u"A*", &wide);
  ASSERT_NE(search, -1);
  EXPECT_EQ(std::u16string(wide.name), u"a1");
  EXPECT_EQ(wide.size, 3u);
  EXPECT_EQ(wide.accessed, 1000000000);
  EXPECT_EQ(wide.written, -5);
  EXPECT_EQ(wide.attributes, win::ATTRIBUTE_NORMAL);
  win::FoundEntry32 narrow;
  // The search began with a wide entry and goes on with narrow ones of both sizes.
  EXPECT_EQ(win::findnext(search, &narrow), 0);
  EXPECT_STREQ(narrow.name, "a2");
  EXPECT_EQ(narrow.size, 0xFFFFFFFF) << "the most that it can say";
  win::FoundEntry64 last;
  EXPECT_EQ(win::findnext64(search, &last), -1);
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(win::findclose(search), 0);
  // The handle is no longer valid after the first call.
  EXPECT_EQ(win::findclose(search), -1);
  EXPECT_EQ(win::findfirst64("b*", &last), -1);
}

TEST_F(CFiles, NewNames) {
  char pattern[] = "fileXXXXXX";
  EXPECT_EQ(win::mktemp(pattern), pattern);
  EXPECT_EQ(std::string(pattern).find("XXXXXX"), std::string::npos);
  EXPECT_EQ(win::access(pattern, 0), -1);
  char16_t wide[] = u"\u00e9XXXXX";
  // Five X where six are needed.
  EXPECT_EQ(win::wmktemp(wide), nullptr) << "a letter short";

  char* narrow = win::tempnam_rtl(path.c_str(), "kx");
  ASSERT_NE(narrow, nullptr);
  // TMP would take precedence over the folder given, so the start of the name is known only
  // without it.
  if (!win::getenv("TMP")) {
    EXPECT_EQ(std::string(narrow).substr(0, path.size() + 2), path + "kx");
  }
  // "x" makes opening fail if the file exists, which shows that the name was unused.
  FILE* stream = win::fopen(narrow, "wx");
  EXPECT_NE(stream, nullptr);
  win::fclose(stream);
  EXPECT_EQ(win::unlink(narrow), 0);
  free(narrow);
  // Copied, because the next call overwrites the buffer that tmpnam() returns.
  const std::string first = win::tmpnam(nullptr);
  EXPECT_NE(win::tmpnam(nullptr), first);
}
