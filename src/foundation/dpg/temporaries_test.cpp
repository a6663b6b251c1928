#include "foundation/dpg/temporaries.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/plat/test_folder.h"

namespace {

// What a process does that is killed then.
template <class Work>
void runAndDie(Work work) {
  const pid_t child = fork();
  if (child == 0) {
    work();
    _exit(0);
  }
  waitpid(child, nullptr, 0);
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
  dpgTemporariesClear(folder.write("plain", ""));
  dpgTemporaryMark(folder.path + "plain/x");
  dpgTemporaryUnmark(folder.path + "plain/x");
}

TEST(dpgTemporary, AMarkNamesNothingOutsideItsFolder) {
  const TestFolder folder;
  folder.write("outside/model.prt", "");
  const std::string names[] = {"../outside", "..", ".", std::string(1, '\0'), "outside"};
  for (size_t i = 0; i < std::size(names); i++) {
    const std::string end =
        i + 1 < std::size(names) ? std::string(1, '\0') : "";  // the last is cut
    folder.write("in/.temporary_" + std::to_string(i + 1), names[i] + end);
  }
  folder.write("in/outside", "");
  dpgTemporariesClear(folder.path + "in");
  EXPECT_TRUE(folder.has("outside/model.prt"));
  EXPECT_TRUE(folder.has("in/outside"));
  EXPECT_FALSE(folder.has("in/.temporary_1"));
}

// Whoever may write into a folder can leave a mark there.
TEST(dpgTemporary, MarksOfOthersNameTheirOwnThings) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kNobody = 65534;
  const TestFolder folder;
  folder.write("mine/model.prt", "");
  folder.write("theirs/model.prt", "");
  ASSERT_EQ(chown((folder.path + "theirs").c_str(), kNobody, kNobody), 0);
  int number = 0;
  for (const char* name : {"mine", "theirs"}) {
    const std::string mark =
        folder.write(".temporary_" + std::to_string(++number), std::string(name) + '\0');
    ASSERT_EQ(chown(mark.c_str(), kNobody, kNobody), 0);
  }
  dpgTemporariesClear(folder.path);
  EXPECT_TRUE(folder.has("mine/model.prt"));
  EXPECT_FALSE(folder.has("theirs"));
}

}  // namespace
