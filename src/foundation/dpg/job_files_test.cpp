/*
 * Runs dpgJobFilesBring on temporary folders and checks its result together with what is then on
 * disk. New files are written to new/ and brought to out/, where the list .left_by_jobs stays
 * behind for later jobs. The calls of the first test build on each other, so they must keep their
 * order.
 */
#include "foundation/dpg/job_files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/plat/test_folder.h"

namespace {

TEST(dpgJobFilesBring, ReplacesOnlyWhatAnEarlierJobHasLeft) {
  const TestFolder folder;
  folder.write("out/lid.prt", "the user's");
  std::string inTheWay;
  const auto bring = [&](const std::string& contents, const std::vector<std::string>& names) {
    std::vector<dpgJobFile> files;
    for (const std::string& name : names) {
      folder.write("new/" + name, contents);
      files.push_back({folder.path + "new/" + name, name});
    }
    return dpgJobFilesBring(folder.path + "out/", files, &inTheWay);
  };
  EXPECT_TRUE(bring("first", {"bolt.prt"}));
  EXPECT_TRUE(bring("second", {"bolt.prt", "nut.prt"}));
  EXPECT_EQ(folder.read("out/bolt.prt"), "second");

  EXPECT_FALSE(bring("third", {"bolt.prt", "lid.prt"}));
  EXPECT_EQ(inTheWay, folder.path + "out/lid.prt");
  EXPECT_EQ(folder.read("out/bolt.prt"), "second") << "all or none";
  EXPECT_TRUE(bring("the user's", {"lid.prt"})) << "there is nothing to replace";
  // The success just before, with equal contents, must not turn lid.prt into a file of a job, or
  // this call would overwrite it.
  EXPECT_FALSE(bring("third", {"lid.prt"})) << "it still is the user's";

  // The second job has left nut.prt, so its name alone would allow replacing it. The changed
  // contents must prevent that.
  folder.write("out/nut.prt", "changed by the user");
  EXPECT_FALSE(bring("third", {"nut.prt"}));
  EXPECT_EQ(folder.read("out/nut.prt"), "changed by the user");
}

// The members of a team use one folder, which gives its group to everything in it.
TEST(dpgJobFilesBring, LeavesFilesThatTheWholeTeamCanUse) {
  if (geteuid() != 0) GTEST_SKIP() << "only root has more than one group for sure";
  constexpr gid_t kTeam = 65534;
  const TestFolder folder;
  const std::string from = folder.write("new/nut.prt", ""), out = folder.path + "out/";
  std::filesystem::create_directory(out);
  ASSERT_EQ(chown(out.c_str(), 0, kTeam), 0);
  // The leading 2 is the set-group-ID bit: files created in the folder get its group, while a file
  // renamed into it would keep its old one.
  ASSERT_EQ(chmod(out.c_str(), 02775), 0);
  std::string inTheWay;
  EXPECT_TRUE(dpgJobFilesBring(out, {{from, "nut.prt"}}, &inTheWay));
  struct stat model, list;
  ASSERT_EQ(stat((out + "nut.prt").c_str(), &model), 0);
  ASSERT_EQ(stat((out + ".left_by_jobs").c_str(), &list), 0);
  EXPECT_EQ(model.st_gid, kTeam);
  // With a common umask of 022, a list created as 0666 would end up as 0644, which the group can't
  // write.
  EXPECT_EQ(list.st_mode & 0777, 0664u) << "jobs of others add their files";
}

// Somebody can give the list's name to a private file of this user.
TEST(dpgJobFilesBring, OpensNoPrivateFileToOthers) {
  const TestFolder folder;
  const std::string from = folder.write("new/nut.prt", ""), out = folder.path + "out/";
  const std::string list = folder.write("out/.left_by_jobs", "private");
  // Others may write to this folder, too, yet the list that is already there must keep its mode
  // 0600.
  ASSERT_EQ(chmod(out.c_str(), 0777), 0);
  ASSERT_EQ(chmod(list.c_str(), 0600), 0);
  std::string inTheWay;
  EXPECT_TRUE(dpgJobFilesBring(out, {{from, "nut.prt"}}, &inTheWay));
  struct stat info;
  ASSERT_EQ(stat(list.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
}

}  // namespace
