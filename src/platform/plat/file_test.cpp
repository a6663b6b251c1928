#include "platform/plat/file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"

namespace {

TEST(File, IdentityAndLinks) {
  const TestFolder folder;
  const std::string file = folder.path + "Part.prt";
  const std::string link = folder.path + "link";
  FILE* stream = plat::Fopen(file.c_str(), "w");
  ASSERT_NE(stream, nullptr);
  fclose(stream);
  ASSERT_EQ(symlink(folder.path.c_str(), link.c_str()), 0);

  EXPECT_TRUE(plat::SameFile(file.c_str(), (folder.path + "./PART.PRT").c_str()));
  EXPECT_FALSE(plat::SameFile(file.c_str(), (folder.path + "none").c_str()));
  EXPECT_TRUE(plat::IsLink(link.c_str()));
  EXPECT_TRUE(plat::IsDirectory(link.c_str()));
  EXPECT_NE(plat::Rmdir(link.c_str()), 0);
  EXPECT_EQ(plat::Remove(link.c_str()), 0);
  EXPECT_TRUE(plat::Exists(file.c_str()));

  EXPECT_TRUE(plat::IsWritable(file.c_str()));
  ASSERT_EQ(chmod(file.c_str(), 0444), 0);
  EXPECT_FALSE(plat::IsWritable(file.c_str()));
}

TEST(Environment, AnEmptyVariableIsUnset) {
  EXPECT_EQ(plat::PutEnv("PLAT_TEST=1"), 0);
  EXPECT_STREQ(plat::GetEnv("PLAT_TEST"), "1");
  EXPECT_EQ(plat::PutEnv("PLAT_TEST="), 0);
  EXPECT_EQ(getenv("PLAT_TEST"), nullptr);
  EXPECT_EQ(plat::PutEnv("=x"), -1);
}

}  // namespace
