#include "structure/dvf/journal/taken_names.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/plat/test_folder.h"

namespace {

// Any process that can read the file can lock it.
TEST(TakenNames, WaitForOthersWithAMessageAndALimit) {
  const TestFolder folder;
  const std::string path = folder.write("names", "");
  const int other = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  ASSERT_EQ(flock(other, LOCK_EX), 0);
  journal::TakenNames names;
  testing::internal::CaptureStderr();
  names.open(path, 1);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "Waiting for another job in " + folder.path + "\n");
  EXPECT_EQ(names.descriptor(), -1);
  EXPECT_TRUE(folder.has("names")) << "the other process still uses it";
  close(other);
  names.open(path, 0);
  EXPECT_GE(names.descriptor(), 0);
}

TEST(TakenNames, OfAKilledJobAreFree) {
  const TestFolder folder;
  const std::string path = folder.write("names", std::string("unit.kss\0unit.prt\0", 18));
  journal::TakenNames first, second;
  first.open(path);
  EXPECT_EQ(first.take("unit.kss", "unit.asm"), "unit.asm");
  second.open(path);
  EXPECT_EQ(second.take("unit.kss", "unit.prt"), "unit.asm");
}

// An empty file of any length takes no room on the disk, but would fill the memory or hold up jobs.
TEST(TakenNames, OfAnEndlessFileAreNotRead) {
  for (const uintmax_t size : {uintmax_t{1} << 20, uintmax_t{1} << 24, uintmax_t{1} << 40}) {
    SCOPED_TRACE(size);
    const TestFolder folder;
    const std::string path = folder.write("names", std::string("unit.kss\0unit.prt\0", 18));
    const int other = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    ASSERT_EQ(flock(other, LOCK_SH), 0);
    std::filesystem::resize_file(path, size);
    journal::TakenNames names;
    names.open(path);
    const bool isRead = size == uintmax_t{1} << 20;
    EXPECT_EQ(names.take("unit.kss", "unit.asm"), isRead ? "unit.prt" : "unit.asm");
    close(other);
  }
}

// Jobs of a team run in one folder at the same time, and each of them must find the others' names.
// A folder like /tmp belongs to no team: there, strangers could take all names.
TEST(TakenNames, AreForAllWhoMayWriteInTheFolderOfATeam) {
  for (const auto& [folderMode, mode] : {std::pair(0775, 0664u), {01777, 0644u}}) {
    const TestFolder folder;
    ASSERT_EQ(chmod(folder.path.c_str(), static_cast<mode_t>(folderMode)), 0);
    const mode_t before = umask(022);
    journal::TakenNames names;
    names.open(folder.path + "names");
    umask(before);
    struct stat info;
    ASSERT_EQ(fstat(names.descriptor(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, mode);
  }
}

// Somebody can give the name to a private file of this user.
TEST(TakenNames, OpenNoPrivateFileToOthers) {
  const TestFolder folder;
  std::filesystem::permissions(folder.path, std::filesystem::perms(0777));
  const std::string keys = folder.write("keys", "private");
  chmod(keys.c_str(), 0600);
  for (const bool isLink : {true, false}) {
    SCOPED_TRACE(isLink ? "a hard link" : "the file itself");
    if (isLink) {
      std::filesystem::create_hard_link(keys, folder.path + "names");
    } else {
      std::filesystem::rename(keys, folder.path + "names");
    }
    struct stat info;
    journal::TakenNames names;
    names.open(folder.path + "names");
    ASSERT_EQ(stat((folder.path + "names").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u);
    names.close();
    std::filesystem::remove(folder.path + "names");
  }
}

TEST(TakenNames, StandInNoPipe) {
  const TestFolder folder;
  const std::string path = folder.path + "names";
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  journal::TakenNames names;
  names.open(path);
  EXPECT_EQ(names.descriptor(), -1);
  EXPECT_EQ(names.take("frame.ol", "frame.kss"), "frame.kss");
}

}  // namespace
