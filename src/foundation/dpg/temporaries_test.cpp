#include "foundation/dpg/temporaries.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "foundation/dpg/directory.h"
#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"

namespace {

// Does `work` in a process that is then killed.
template <class Work>
void runAndDie(Work work) {
  const pid_t child = fork();
  if (child == 0) {
    work();
    _exit(0);
  }
  waitpid(child, nullptr, 0);
}

// A mark as a process leaves it that is killed then.
std::string leaveMark(const TestFolder& folder, const std::string& name, const std::string& thing) {
  const std::string mark = folder.write(name, "");
  const int file = open(mark.c_str(), O_WRONLY);
  const std::string text = thing + '\0' + plat::FileIdentity(file, mark) + '\0';
  EXPECT_EQ(write(file, text.data(), text.size()), static_cast<ssize_t>(text.size()));
  close(file);
  return mark;
}

TEST(dpgTemporary, GoesAfterItsProcess) {
  const TestFolder folder;
  folder.write("mine/model.prt", "");
  folder.write("Kept/model.prt", "");
  runAndDie([&] {
    folder.write("left/below/model.prt", "");
    dpgTemporaryMark(folder.path + "left/");
    folder.write("half.ksz", "");
    dpgTemporaryMark(folder.path + "half.ksz");
    folder.write("done.ksz", "");
    dpgTemporaryMark(folder.path + "done.ksz");
    dpgTemporaryUnmark(folder.path + "done.ksz");
    folder.write("kept/x", "");
    dpgTemporaryMark(folder.path + "kept");
    std::filesystem::remove_all(folder.path + "kept");
  });
  dpgTemporaryMark(folder.path + "mine");
  dpgTemporariesClear(folder.path);
  EXPECT_FALSE(folder.has("left"));
  EXPECT_FALSE(folder.has("half.ksz"));
  EXPECT_TRUE(folder.has("done.ksz"));
  EXPECT_TRUE(folder.has("mine/model.prt")) << "its process lives";
  EXPECT_TRUE(folder.has("Kept/model.prt")) << "another name";

  dpgTemporaryUnmark(folder.path + "mine/");
  for (const auto& entry : std::filesystem::directory_iterator(folder.path)) {
    EXPECT_NE(entry.path().filename().string()[0], '.') << entry.path();
  }
}

TEST(dpgTemporary, AFolderThatIsNoneHasNothingToClear) {
  const TestFolder folder;
  const std::string plain = folder.write("plain", "text");
  dpgTemporariesClear(plain);
  dpgTemporaryMark(plain + "/x");
  dpgTemporaryUnmark(plain + "/x");
  EXPECT_EQ(folder.read("plain"), "text");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1) << "no mark";
}

TEST(dpgTemporary, AMarkNamesNothingOutsideItsFolder) {
  const TestFolder folder;
  folder.write("outside/model.prt", "");
  int number = 0;
  for (const char* name : {"../outside", "..", ".", "", "outside"}) {
    leaveMark(folder, "in/.temporary_" + std::to_string(++number), name);
  }
  std::filesystem::resize_file(folder.path + "in/.temporary_5", 20);  // cut
  folder.write("in/outside", "");
  dpgTemporariesClear(folder.path + "in");
  EXPECT_TRUE(folder.has("outside/model.prt"));
  EXPECT_TRUE(folder.has("in/outside"));
  EXPECT_FALSE(folder.has("in/.temporary_1"));
}

// Another user who may write in the folder can leave a mark there.
TEST(dpgTemporary, MarksOfOthersNameTheirOwnThings) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kNobody = 65534;
  const TestFolder folder;
  folder.write("mine/model.prt", "");
  folder.write("theirs/model.prt", "");
  ASSERT_EQ(chown((folder.path + "theirs").c_str(), kNobody, kNobody), 0);
  // Where a name may be one of Windows, this one leads to "mine".
  const std::string trick = "theirs\\..\\mine";
  std::filesystem::create_directory(folder.path + trick);
  ASSERT_EQ(chown((folder.path + trick).c_str(), kNobody, kNobody), 0);
  int number = 0;
  for (const std::string& name : {std::string("mine"), trick, std::string("theirs")}) {
    const std::string mark = leaveMark(folder, ".temporary_" + std::to_string(++number), name);
    ASSERT_EQ(chown(mark.c_str(), kNobody, kNobody), 0);
  }
  dpgTemporariesClear(folder.path);
  EXPECT_TRUE(folder.has("mine/model.prt"));
  EXPECT_FALSE(folder.has("theirs"));
}

// Somebody can give a file of the user's the name of a mark, but not the contents.
TEST(dpgTemporary, ACopyOfAMarkRemovesNothing) {
  const TestFolder folder;
  folder.write("private/keys", "");
  folder.write(".temporary_1",
               folder.read(leaveMark(folder, "gift", "private").substr(folder.path.size())));
  std::filesystem::rename(leaveMark(folder, ".temporary_3", "private"),
                          folder.path + ".temporary_2");
  dpgTemporariesClear(folder.path);
  EXPECT_TRUE(folder.has("private/keys"));
  leaveMark(folder, ".temporary_1", "private");
  dpgTemporariesClear(folder.path);
  EXPECT_FALSE(folder.has("private"));
}

// Others may keep a mark while its process works, and bring it back when the name is that of
// another folder.
TEST(dpgTemporary, AMarkEndsWithItsProcessWhereverItIs) {
  const TestFolder folder;
  dpgTemporaryMark(folder.path + "package");
  std::filesystem::rename(folder.path + ".temporary_1", folder.path + "kept");
  dpgTemporaryUnmark(folder.path + "package");
  std::filesystem::rename(folder.path + "kept", folder.path + ".temporary_1");
  folder.write("package/keys", "");
  dpgTemporariesClear(folder.path);
  EXPECT_TRUE(folder.has("package/keys"));
  EXPECT_FALSE(folder.has(".temporary_1"));
}

// Others may call another folder by the name of a marked one.
TEST(dpgTemporary, AHeldFolderIsFoundUnderAnyName) {
  const TestFolder folder;
  const std::string path = folder.path + "package/";
  dpgTemporaryMark(path);
  folder.write("package/model", "");
  const std::string held = dpgTemporaryHold(path);
  std::filesystem::rename(folder.path + "package", folder.path + "moved");
  folder.write("package/keys", "");
  EXPECT_TRUE(std::filesystem::exists(held + "model"));
  EXPECT_FALSE(dpgTemporaryIsOwn(path));
  EXPECT_EQ(dpgDirectoryRemoveTree(path.c_str()), -1);
  EXPECT_TRUE(folder.has("package/keys"));
  dpgTemporaryUnmark(path);

  dpgTemporaryMark(folder.path + "late");
  std::filesystem::create_directory_symlink("moved", folder.path + "late");
  EXPECT_FALSE(std::filesystem::exists(dpgTemporaryHold(folder.path + "late")));
  dpgTemporaryUnmark(folder.path + "late");
}

}  // namespace
