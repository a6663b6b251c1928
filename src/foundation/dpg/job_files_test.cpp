#include "foundation/dpg/job_files.h"

#include <gtest/gtest.h>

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
  EXPECT_FALSE(bring("third", {"lid.prt"})) << "it still is the user's";

  folder.write("out/nut.prt", "changed by the user");
  EXPECT_FALSE(bring("third", {"nut.prt"}));
  EXPECT_EQ(folder.read("out/nut.prt"), "changed by the user");
}

}  // namespace
