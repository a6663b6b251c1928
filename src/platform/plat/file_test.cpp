/*
 * Checks the file functions of plat on real files, through what a caller can see: results, errno,
 * contents, permissions and the names left in a folder. The tests that need files work in a
 * TestFolder of their own, and several run a table of cases, where SCOPED_TRACE names the case
 * that fails. Some change the state of the whole process, such as its limits or its signals, so
 * the order of declarations and the ends of inner scopes matter there. Random tests keep a model
 * of the file in memory and compare each step of the stream with it.
 */
#include "platform/plat/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <random>
#include <string>
#include <vector>

#include "platform/plat/find.h"
#include "platform/plat/moves.h"
#include "platform/plat/pipe_signal.h"
#include "platform/plat/test_folder.h"

namespace {

TEST(File, IdentityAndLinks) {
  const TestFolder folder;
  const std::string file = folder.path + "Part.prt";
  const std::string link = folder.path + "link";
  FILE* stream = plat::Fopen(file.c_str(), "w");
  ASSERT_NE(stream, nullptr);
  fclose(stream);
  // The link leads to the folder that contains it, so IsLink and IsDirectory must both be true for
  // it, and Remove must take away the link without touching the folder's files.
  ASSERT_EQ(symlink(folder.path.c_str(), link.c_str()), 0);

  EXPECT_TRUE(plat::SameFile(file.c_str(), (folder.path + "./PART.PRT").c_str()));
  EXPECT_FALSE(plat::SameFile(file.c_str(), (folder.path + "none").c_str()));
  EXPECT_TRUE(plat::IsLink(link.c_str()));
  EXPECT_TRUE(plat::IsDirectory(link.c_str()));
  EXPECT_FALSE(plat::Rmdir(link.c_str()));
  EXPECT_TRUE(plat::Remove(link.c_str()));
  EXPECT_TRUE(plat::Exists(file.c_str()));

  EXPECT_TRUE(plat::IsWritable(file.c_str()));
  // IsWritable looks at the mode alone, so the answer changes with 0444 even when root runs the
  // test.
  ASSERT_EQ(chmod(file.c_str(), 0444), 0);
  EXPECT_FALSE(plat::IsWritable(file.c_str()));
}

// Functions that remove or rename compare the last part of a name exactly, while the folders
// before it may be spelt in another case. A slip in the case then can't destroy a different file.
TEST(File, WhatGoesIsSpeltExactly) {
  const TestFolder folder;
  folder.write("Tree/PART.PRT", "kept");
  std::filesystem::create_directory(folder.path + "EMPTY");
  const std::string part = folder.path + "Tree/part.prt";
  EXPECT_FALSE(plat::Remove(part.c_str()));
  EXPECT_FALSE(plat::Rename(part.c_str(), (folder.path + "moved").c_str()));
  EXPECT_FALSE(plat::Rmdir((folder.path + "empty").c_str()));
  EXPECT_FALSE(plat::RemoveTree((folder.path + "tree").c_str()));
  EXPECT_EQ(folder.read("Tree/PART.PRT"), "kept");
  EXPECT_TRUE(folder.has("EMPTY"));
  EXPECT_TRUE(plat::Remove((folder.path + "tree/PART.PRT").c_str())) << "its folder isn't";
}

// ---- Copies

std::string Contents(const TestFolder& folder) {  // returns NAME=TEXT for each file
  // Links are read through, so a link to b shows the text of b. The expected texts in the next
  // test depend on the order in which Find returns the names.
  std::string all;
  for (const plat::FoundFile& file : plat::Find(folder.path + "*")) {
    all += file.name + "=" + folder.read(file.name) + " ";
  }
  return all;
}

// The column `left` shows the side effects. After a copy of a over b, link also reads 1, since it
// leads to the name b. After a copy over link, b still holds 2, because the link itself gave way
// to a new file. "./b" is recognised as b by its device and inode, not by its spelling.
TEST(CopyFile, WhatStaysAndWhatIsReplaced) {
  const struct {
    const char* name;
    const char* from;
    const char* to;
    uint32_t flags;
    int error;
    const char* left;
  } cases[] = {
      {"to a new name", "a", "c", 0, 0, "a=1 b=2 c=1 link=2 "},
      {"only new to a new name", "a", "c", plat::COPY_ONLY_NEW, 0, "a=1 b=2 c=1 link=2 "},
      {"over a file", "a", "b", 0, 0, "a=1 b=1 link=1 "},
      {"only new over a file", "a", "b", plat::COPY_ONLY_NEW, EEXIST, "a=1 b=2 link=2 "},
      {"over a link", "a", "link", 0, 0, "a=1 b=2 link=1 "},
      {"from a link", "link", "a", 0, 0, "a=2 b=2 link=2 "},
      {"onto itself", "b", "./b", 0, EINVAL, "a=1 b=2 link=2 "},
      {"onto a link to itself", "b", "link", 0, EINVAL, "a=1 b=2 link=2 "},
      {"nothing", "none", "b", 0, ENOENT, "a=1 b=2 link=2 "},
      {"a folder", ".", "b", 0, EISDIR, "a=1 b=2 link=2 "},
      {"over a folder", "a", ".", 0, EISDIR, "a=1 b=2 link=2 "},
      {"into a missing folder", "a", "none/a", 0, ENOENT, "a=1 b=2 link=2 "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Every case gets a new folder, since a copy that succeeds changes what the next case would
    // find.
    const TestFolder folder;
    folder.write("a", "1");
    folder.write("b", "2");
    ASSERT_EQ(symlink("b", (folder.path + "link").c_str()), 0);
    const bool isCopied =
        plat::CopyFile((folder.path + c.from).c_str(), (folder.path + c.to).c_str(), c.flags);
    // After a success errno has no meaning, so it counts only when the copy failed.
    EXPECT_EQ(isCopied ? 0 : errno, c.error);
    EXPECT_EQ(Contents(folder), c.left);
  }
}

TEST(CopyFile, PermissionsAndTimes) {
  const TestFolder folder;
  const std::string from = folder.write("from", "text");
  const timespec times[] = {{1000, 1}, {2000, 2}};
  ASSERT_EQ(utimensat(AT_FDCWD, from.c_str(), times, 0), 0);
  // No new file gets 0540 by itself: CopyFile creates its target with 0600 or 0666, neither of
  // which has an execute bit. The mode can therefore only come from the source.
  ASSERT_EQ(chmod(from.c_str(), 0540), 0);
  for (const uint32_t flags : {plat::COPY_ONLY_NEW, plat::COPY_CONTENTS_ONLY}) {
    SCOPED_TRACE(flags);
    // The flag's number is the name of the target, so both rounds copy to a name that doesn't
    // exist yet, as COPY_ONLY_NEW demands.
    const std::string to = folder.path + std::to_string(flags);
    ASSERT_TRUE(plat::CopyFile(from.c_str(), to.c_str(), flags));
    struct stat info;
    ASSERT_EQ(stat(to.c_str(), &info), 0);
    const bool all = flags != plat::COPY_CONTENTS_ONLY;
    EXPECT_EQ((info.st_mode & 0777) == 0540, all);
    EXPECT_EQ(info.st_mtim.tv_sec == 2000 && info.st_mtim.tv_nsec == 2, all);
  }
}

TEST(CopyFile, HolesNeedNoRoom) {
  const TestFolder folder;
  const std::string from = folder.write("from", "begin"), to = folder.path + "to";
  // The first round ends in a hole, where SkipHole finds no more data and has to set the length
  // with ftruncate. The second round appends "end" at 4,000,000, so the copy must jump over the
  // hole and go on with the data behind it.
  for (const char* end : {"", "end"}) {
    SCOPED_TRACE(end);
    ASSERT_EQ(truncate(from.c_str(), 4'000'000), 0);
    std::ofstream(from, std::ios::app) << end;
    ASSERT_TRUE(plat::CopyFile(from.c_str(), to.c_str()));
    // EXPECT_EQ would print both texts of four million bytes if they differed.
    EXPECT_TRUE(folder.read("to") == folder.read("from"));
    struct stat source, copy;
    ASSERT_TRUE(stat(from.c_str(), &source) == 0 && stat(to.c_str(), &copy) == 0);
    // Blocks count 512 bytes, so the copy may take 128 KiB more than its source. Written out in
    // full, it would need more than 7800 blocks. On a disk without holes the source is that large
    // too, and the comparison still holds.
    EXPECT_LE(copy.st_blocks, source.st_blocks + 256);  // some disks have no holes
  }
}

TEST(CopyFile, AFullDiskLeavesTheOldFileAlone) {
  const TestFolder folder;
  const std::string from = folder.write("from", std::string(1000000, 'x'));
  const std::string to = folder.write("to", "old");
  for (const uint32_t flags : {uint32_t{0}, uint32_t{plat::COPY_ONLY_NEW}}) {
    SCOPED_TRACE(flags);
    // Without flags the copy would replace `to`; with COPY_ONLY_NEW it goes to a name that must
    // not appear at all.
    const std::string name = flags ? folder.path + "new" : to;
    plat::CopyStep step = plat::CopyStep::OpenSource;
    bool isCopied;
    {
      // The limit ends with this scope, before the checks read the folder. errno is checked after
      // that, so the destructor of FullDisk has to leave it alone.
      const FullDisk full(500000);
      isCopied = plat::CopyFile(from.c_str(), name.c_str(), flags, &step);
    }
    EXPECT_FALSE(isCopied);
    EXPECT_EQ(errno, EFBIG);
    EXPECT_EQ(step, plat::CopyStep::Write);
    // Only `from` and `to` may be there: neither a temporary file nor a partial "new".
    EXPECT_EQ(plat::Find(folder.path + "*").size(), 2U);
    EXPECT_EQ(folder.read("to"), "old");
  }
}

// The process is ended in the middle of a copy.
TEST(CopyFile, NothingStaysOfAnInterruptedCopy) {
  const TestFolder folder;
  const std::string from = folder.write("from", std::string(1000000, 'x'));
  // CopyFile leaves nothing behind when it is killed only if it can write to a file without a
  // name. Where O_TMPFILE fails it uses a temporary name, which would stay.
  const int unnamed = open(folder.path.c_str(), O_WRONLY | O_TMPFILE, 0600);
  if (unnamed < 0) GTEST_SKIP() << "this disk has no files without a name";
  close(unnamed);
  const pid_t child = fork();
  if (child == 0) {
    // The default action of SIGXFSZ also writes a core file, which this limit prevents.
    const rlimit none = {0, 0};
    setrlimit(RLIMIT_CORE, &none);
    const FullDisk full(500000);
    // In the test above, a write beyond the limit fails with EFBIG. With the default action, the
    // signal ends the process at that write instead.
    signal(SIGXFSZ, SIG_DFL);
    plat::CopyFile(from.c_str(), (folder.path + "to").c_str());
    // Reached only when the signal didn't end the copy, and then WIFSIGNALED fails in the parent.
    // _exit runs no destructors, so the child doesn't touch the parent's folder.
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status));
  EXPECT_EQ(plat::Find(folder.path + "*").size(), 1U);
}

TEST(CopyFile, WhereTheUserMayNotReadOrWrite) {
  // Permissions don't stop root, so the test needs an ordinary user. It is declared before the
  // folder and so outlives it: the folder is made and removed as this user.
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  const TestFolder folder;
  const std::string open = folder.write("open", "text");
  const std::string secret = folder.write("secret", "text");
  const std::string target = folder.write("locked/file", "old");
  ASSERT_EQ(chmod(secret.c_str(), 0), 0);
  // With 0500 nobody but root can create a file in this folder, so OpenNew fails with EACCES and
  // Copy turns to WriteInto, which overwrites the old file in place.
  ASSERT_EQ(chmod((folder.path + "locked").c_str(), 0500), 0);
  plat::CopyStep step;
  EXPECT_FALSE(plat::CopyFile(secret.c_str(), open.c_str(), 0, &step));
  EXPECT_EQ(errno, EACCES);
  EXPECT_EQ(step, plat::CopyStep::OpenSource);
  // Now the file can't be opened for writing either, so WriteInto fails as well, while the step is
  // still OpenTarget.
  ASSERT_EQ(chmod(target.c_str(), 0400), 0);
  EXPECT_FALSE(plat::CopyFile(open.c_str(), target.c_str(), 0, &step));
  EXPECT_EQ(errno, EACCES);
  EXPECT_EQ(step, plat::CopyStep::OpenTarget);
  EXPECT_EQ(folder.read("locked/file"), "old");

  ASSERT_EQ(chmod(target.c_str(), 0600), 0);
  // COPY_ONLY_NEW must not fall back on overwriting: CanBeTarget refuses the existing name first.
  EXPECT_FALSE(plat::CopyFile(open.c_str(), target.c_str(), plat::COPY_ONLY_NEW));
  EXPECT_TRUE(plat::CopyFile(open.c_str(), target.c_str())) << "the file itself may be written";
  EXPECT_EQ(folder.read("locked/file"), "text");
  const std::string large = folder.write("large", std::string(5000, 'x'));
  {
    // 5000 bytes don't fit into the limit of 1000. WriteInto reserves the room with fallocate
    // before it writes, so it fails while the old text is still whole.
    const FullDisk full(1000);
    EXPECT_FALSE(plat::CopyFile(large.c_str(), target.c_str()));
  }
  EXPECT_EQ(folder.read("locked/file"), "text");
  EXPECT_TRUE(plat::CopyFile(large.c_str(), target.c_str()));
  // The file shrinks from 5000 bytes to 4. Without the ftruncate at the end of WriteInto, the rest
  // of the long text would follow the short one.
  EXPECT_TRUE(plat::CopyFile(open.c_str(), target.c_str()));
  EXPECT_EQ(folder.read("locked/file"), "text") << "shorter than before";
  // Files can't be deleted from a folder without write permission, not even by their owner.
  chmod((folder.path + "locked").c_str(), 0700);
}

// ---- Moving

TEST(MoveToOtherDisk, LeavesBothNamesWhenTheSourceStays) {
  const TestFolder folder;
  const std::string to = folder.write("to", "old");
  folder.write("locked/from", "new");
  const std::string from = folder.path + "locked/from";
  {
    // The source can be read but not removed, because its folder is closed to writing. The folder
    // above is opened to everyone, so that the ordinary user can create the target there.
    chmod((folder.path + "locked").c_str(), 0555);
    chmod(folder.path.c_str(), 0777);
    const OrdinaryUser user;
    EXPECT_FALSE(plat::MoveToOtherDisk(from, to, true));
    EXPECT_EQ(errno, EACCES);
    // With a new name as the target, the copy made so far has to disappear again when the source
    // can't be removed.
    EXPECT_FALSE(plat::MoveToOtherDisk(from, folder.path + "none", true));
    EXPECT_EQ(folder.read("to"), "old");
    EXPECT_FALSE(folder.has("none"));
  }
  chmod((folder.path + "locked").c_str(), 0755);
  EXPECT_FALSE(plat::MoveToOtherDisk(from, to, false));
  EXPECT_EQ(errno, EEXIST);
  EXPECT_TRUE(plat::MoveToOtherDisk(from, to, true));
  EXPECT_EQ(folder.read("to"), "new");
  EXPECT_FALSE(std::filesystem::exists(from));
  // Only `to` and the folder "locked" are left, so no temporary name remains.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 2);
}

TEST(MoveToOtherDisk, ReplacesTheLongestNames) {
  const TestFolder folder;
  // 255 bytes is the longest name that Linux file systems usually allow. A temporary name made by
  // adding something to it would be refused.
  const std::string name(255, 'n');
  folder.write(name, "old");
  EXPECT_TRUE(plat::MoveToOtherDisk(folder.write("file", "new"), folder.path + name, true));
  EXPECT_EQ(folder.read(name), "new");
  ASSERT_EQ(symlink("elsewhere", (folder.path + "link").c_str()), 0);
  // The link leads nowhere, so following it would fail. It has to be moved as a link, even over an
  // ordinary file.
  EXPECT_TRUE(plat::MoveToOtherDisk(folder.path + "link", folder.path + name, true));
  EXPECT_TRUE(std::filesystem::is_symlink(folder.path + name));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

// ---- Temporary files

TEST(Temporary, OnlyTheirUserGetsAtThem) {
  const TestFolder folder;
  std::string file = folder.path + "part-";
  // Both names start out the same, so only the part that TemporaryFile adds can tell them apart.
  std::string other = file;
  std::string inner = folder.path + "work-";
  const int first = plat::TemporaryFile(&file);
  const int second = plat::TemporaryFile(&other);
  ASSERT_GE(first, 0);
  ASSERT_GE(second, 0);
  ASSERT_TRUE(plat::TemporaryFolder(&inner));
  EXPECT_NE(file, other);
  EXPECT_EQ(write(first, "text", 4), 4);
  close(first);
  close(second);
  EXPECT_EQ(folder.read(file.substr(folder.path.size())), "text");
  struct stat info;
  ASSERT_EQ(stat(file.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600U);
  ASSERT_EQ(stat(inner.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0700U);

  std::string nowhere = folder.path + "none/part-";
  EXPECT_EQ(plat::TemporaryFile(&nowhere), -1);
  EXPECT_EQ(errno, ENOENT);
}

// The host forks a child that ends with exit().
TEST(File, AForkedChildLeavesStreamsAlone) {
  const TestFolder folder;
  folder.write("read", "abcdef");
  FILE* from = plat::Fopen((folder.path + "read").c_str(), "rb");
  FILE* to = plat::Fopen((folder.path + "written").c_str(), "wb");
  EXPECT_EQ(getc(from), 'a');
  // The text is still in the buffer at the fork, so both processes hold it. If the child wrote its
  // copy too, the file would read "onceonce".
  fputs("once", to);
  const pid_t child = fork();
  if (child == 0) {
    // These calls do to the streams what exit() would do, without running the exit handlers of the
    // test program.
    fflush(nullptr);
    fclose(from);
    fclose(to);
    _exit(0);
  }
  waitpid(child, nullptr, 0);
  char rest[16] = "";
  // The parent still has "bcdef" in its buffer. Closing an ordinary stream in the child would set
  // the shared position back to 1, and the parent would then read these five bytes twice, 10 in
  // all.
  EXPECT_EQ(fread(rest, 1, sizeof rest, from), 5u) << rest;
  fclose(from);
  fclose(to);
  EXPECT_EQ(folder.read("written"), "once");
}

TEST(File, ATerminalShowsEachLineAtOnce) {
  int keyboard, screen;
  char name[100];
  ASSERT_EQ(openpty(&keyboard, &screen, name, nullptr, nullptr), 0);
  FILE* terminal = plat::Fopen(name, "w");
  ASSERT_NE(terminal, nullptr);
  fputs("Continue?\n", terminal);
  pollfd shown = {keyboard, POLLIN, 0};
  // The line must arrive at the other end before fclose, which would write out the buffer anyway.
  // The wait ends after five seconds if nothing comes.
  EXPECT_EQ(poll(&shown, 1, 5000), 1);
  fclose(terminal);
  close(screen);
  close(keyboard);
}

using SeekFunction = bool(FILE* stream, int64_t offset, int whence);

void seekBetweenReadsAndWrites(SeekFunction* seek) {
  const TestFolder folder;
  std::string bytes;
  // The fixed seed gives the same sequence in every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 30000; i++) bytes += static_cast<char>(random());
  FILE* file = plat::Fopen(folder.write("file", bytes).c_str(), "r+b");
  const auto size = static_cast<int64_t>(bytes.size());
  int64_t place = 0;
  for (int round = 0; round < 20000; round++) {
    // Three of four steps are short, from -100 to 99, and mostly stay within the buffer; the
    // others go up to half the file away. The clamp below keeps the place on an existing byte, so
    // that getc always has one to read.
    const int64_t step = random() % 4 ? random() % 200 - 100 : random() % size - size / 2;
    const int64_t next = std::clamp<int64_t>(place + step, 0, size - 1);
    const int whence = static_cast<int>(random() % 3);
    // The same target is reached from all three origins. For place 29990 of 30000 bytes, the
    // offset is 29990 from the start or -10 from the end.
    const int64_t origin = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? place : size;
    ASSERT_TRUE(seek(file, next - origin, whence));
    ASSERT_EQ(ftello(file), next);
    if (random() % 50 == 0) {
      // The model in `bytes` changes together with the file. C allows a change between reading and
      // writing only after a seek or the like, which every round begins with.
      ASSERT_EQ(putc(bytes[next] = 'w', file), 'w');
    } else {
      ASSERT_EQ(getc(file), static_cast<uint8_t>(bytes[next]));
      if (random() % 1000 == 0) {
        // The byte put back differs from the file on purpose where it can: the seek must drop it,
        // and it must never reach the file.
        ASSERT_EQ(ungetc('u', file), 'u');
        ASSERT_TRUE(seek(file, next + 1, SEEK_SET));
      }
    }
    place = next + 1;
  }
  EXPECT_FALSE(seek(file, -1, SEEK_SET));
  fclose(file);
  EXPECT_TRUE(folder.read("file") == bytes);
}
TEST(File, SeeksLeadToTheSameBytesNearAndFar) {
  seekBetweenReadsAndWrites(plat::Seek);
  // fseeko has to work on these streams as well, since code that knows nothing of plat::Seek may
  // use it.
  seekBetweenReadsAndWrites(
      [](FILE* stream, int64_t offset, int whence) { return fseeko(stream, offset, whence) == 0; });
}

TEST(File, LargeAndSmallReadsFollowOneAnother) {
  const TestFolder folder;
  std::string bytes;
  std::mt19937 random(1);
  for (int i = 0; i < 100000; i++) bytes += static_cast<char>(random());
  const std::string name = folder.write("file", bytes);
  const auto size = static_cast<int64_t>(bytes.size());
  for (const bool isBuffered : {true, false}) {
    SCOPED_TRACE(isBuffered);
    FILE* file = plat::Fopen(name.c_str(), "r+b");
    // setvbuf is only allowed before the first read or write on a stream.
    if (!isBuffered) setvbuf(file, nullptr, _IONBF, 0);
    int64_t place = 0;
    for (int round = 0; round < 3000; round++) {
      const size_t part = random() % 3 + 1, count = random() % (random() % 2 ? 20 : 20000);
      // Only complete items count. With 10 bytes left, items of 3 and a count of 5, the result is
      // 3. The odd byte is consumed all the same, so the place below becomes the end of the file.
      const size_t whole = std::min<size_t>(count, (size - place) / part);
      std::string block(part * count, 0);
      ASSERT_EQ(plat::Fread(block.data(), part, count, file), whole);
      ASSERT_TRUE(block.compare(0, part * whole, bytes, place, part * whole) == 0);
      ASSERT_EQ(feof(file) != 0, whole < count);
      place = whole < count ? size : place + static_cast<int64_t>(part * whole);
      ASSERT_EQ(ftello(file), place);
      if (random() % 4 == 0 && place > 0) {
        // The byte put back is the one before the current place, so the model only steps back by
        // one. The next Fread must deliver it first, even when it reads a large block past the
        // buffer.
        ASSERT_NE(ungetc(static_cast<uint8_t>(bytes[--place]), file), EOF);
      }
      // At the end of the file there is always a seek, which goes back or stays but never goes
      // forward; otherwise the remaining rounds would have nothing to read.
      if (random() % 4 == 0 || place == size) {
        const int64_t next = std::max<int64_t>(place - static_cast<int64_t>(random() % 30000), 0);
        ASSERT_TRUE(plat::Seek(file, next, SEEK_SET));
        place = next;
      }
    }
    fclose(file);
  }
  FILE* file = plat::Fopen(name.c_str(), "wb");
  // A stream opened only for writing must report an error, not just an empty read that looks like
  // the end of the file.
  EXPECT_EQ(plat::Fread(bytes.data(), 1, bytes.size(), file), 0U);
  EXPECT_TRUE(ferror(file));
  fclose(file);
}

TEST(FileSizeSignalHeld, TheOutermostScopeLetsItGo) {
  const auto isHeld = [] {
    sigset_t mask;
    // Without a new set, this call only reports the current mask.
    pthread_sigmask(SIG_SETMASK, nullptr, &mask);
    return sigismember(&mask, SIGXFSZ) == 1;
  };
  {
    const plat::FileSizeSignalHeld outer;
    { const plat::FileSizeSignalHeld inner; }
    EXPECT_TRUE(isHeld());
  }
  EXPECT_FALSE(isHeld());
}

TEST(File, StreamsOpenAsTheirModesSay) {
  const struct {
    const char* mode;
    const char* result;  // the text after writing "new" over "earlier"; null: it can't be opened
  } cases[] = {{"wb", "new"},      {"w+", "new"},     {"a", "earliernew"}, {"ab+", "earliernew"},
               {"r+b", "newlier"}, {"rb", "earlier"}, {"w+x", nullptr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    const TestFolder folder;
    folder.write("file", "earlier");
    FILE* file = plat::Fopen((folder.path + "file").c_str(), c.mode);
    EXPECT_EQ(file != nullptr, c.result != nullptr);
    if (!file) continue;
    fputs("new", file);
    EXPECT_GE(fileno(file), 3);
    // Appending puts the position after both texts, 7 + 3 = 10. With "rb" nothing can be written,
    // so it stays 0.
    EXPECT_EQ(ftell(file), c.mode[0] == 'a' ? 10 : strcmp(c.mode, "rb") == 0 ? 0 : 3);
    EXPECT_EQ(fclose(file), 0);
    EXPECT_EQ(folder.read("file"), c.result);
  }
}

TEST(File, ContentsAreCompared) {
  const TestFolder folder;
  const std::string text(5000, 'a'), a = folder.write("a", text);
  EXPECT_EQ(plat::HaveSameContents(a.c_str(), folder.write("same", text).c_str()), true);
  EXPECT_EQ(plat::HaveSameContents(a.c_str(), folder.write("end", text + "b").c_str()), false);
  // A folder gives no answer, which is different from false: an empty optional equals neither true
  // nor false.
  EXPECT_EQ(plat::HaveSameContents(a.c_str(), folder.path.c_str()), std::nullopt);
}

TEST(File, AnyoneMayReplaceWhatLiesInAnOpenFolder) {
  const TestFolder folder;
  folder.write("above/folder/file", "");
  const struct {
    const char* name;
    unsigned above, folder;  // the permissions of both folders
    bool result;
  } cases[] = {{"open", 0755, 0777, true},
               {"in an open one", 0777, 0700, true},
               {"like /tmp", 01777, 01777, false},
               {"out of reach", 0700, 0777, false}};
  std::filesystem::permissions(folder.path, std::filesystem::perms{0755});
  // A closed folder anywhere on the way to the root keeps other users out, and then the cases that
  // expect true can't come about.
  for (std::filesystem::path above = folder.path; above != "/"; above = above.parent_path()) {
    const bool isClosed = (std::filesystem::status(above).permissions() &
                           std::filesystem::perms::others_exec) == std::filesystem::perms::none;
    if (isClosed) GTEST_SKIP() << "no other user can get to " << above;
  }
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::filesystem::permissions(folder.path + "above", std::filesystem::perms{c.above});
    std::filesystem::permissions(folder.path + "above/folder", std::filesystem::perms{c.folder});
    EXPECT_EQ(plat::AnyoneMayReplace(folder.path + "above/folder"), c.result);
  }
}

TEST(File, WhatStaysOpenForLongLeavesTheLimitToOthers) {
  rlimit usual, now;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
  const rlimit low = {64, usual.rlim_max};
  if (usual.rlim_max < 256) GTEST_SKIP() << "no process may open more files here";
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &low), 0);
  std::vector<int> descriptors;
  // 100 files are more than the limit of 64, so opening them all only works if OutOfTheWay moves
  // them beyond it.
  for (int i = 0; i < 100; i++) {
    descriptors.push_back(plat::OutOfTheWay(plat::Open("/dev/null", O_RDONLY)));
  }
  descriptors.push_back(plat::Open("/dev/null", O_RDONLY));
  EXPECT_LT(descriptors.back(), 64);
  EXPECT_EQ(getrlimit(RLIMIT_NOFILE, &now), 0);
  // The limit has to be the same as before, whatever OutOfTheWay did to place descriptors beyond
  // it.
  EXPECT_EQ(now.rlim_cur, low.rlim_cur);
  setrlimit(RLIMIT_NOFILE, &usual);
  // Each close must succeed, which also shows that all descriptors were valid and no two the same.
  for (const int descriptor : descriptors) EXPECT_EQ(close(descriptor), 0);
}

// In a folder where others may write, they can put anything under a name before it is opened.
TEST(File, WhatOthersPutUnderANameIsNotWritten) {
  const TestFolder folder;
  folder.write("plain", "");
  const std::string keys = folder.write("keys", "mine");
  const auto at = [&folder](const char* name) { return folder.path + name; };
  std::filesystem::create_symlink(keys, at("link"));
  std::filesystem::create_symlink(keys, at("foreign"));
  // lchown changes the link and not its target. Without root's rights the link still belongs to
  // this user, so Fopen follows it and `isMeant` is true.
  const bool isForeign = lchown(at("foreign").c_str(), 65534, 65534) == 0;  // only root may
  std::filesystem::create_hard_link(folder.write("twice", "mine"), at("second name"));
  ASSERT_EQ(mkfifo(at("pipe").c_str(), 0600), 0);
  const struct {
    const char* name;
    bool isMeant, isOwn;
  } cases[] = {{"plain", true, true},          {"new", true, true},          {"link", true, false},
               {"foreign", !isForeign, false}, {"second name", true, false}, {"pipe", true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // FopenOwn comes first, since it creates "new", which "r+b" can then open. Its mode "wb" would
    // empty `keys` or "twice" if it followed the link or accepted the second name.
    FILE* own = plat::FopenOwn(at(c.name).c_str(), "wb");
    EXPECT_EQ(own != nullptr, c.isOwn);
    if (own) fclose(own);
    FILE* meant = plat::Fopen(at(c.name).c_str(), "r+b");
    EXPECT_EQ(meant != nullptr, c.isMeant);
    if (meant) fclose(meant);
  }
  for (const char* mode : {"rb", "r+b"}) {
    // Opening a pipe only for reading normally waits for a writer, so a missing check would make
    // the test hang here.
    EXPECT_EQ(plat::FopenRegular(at("pipe").c_str(), mode), nullptr) << mode;
  }
  EXPECT_EQ(folder.read("keys"), "mine");
  EXPECT_EQ(folder.read("twice"), "mine");
}

}  // namespace
