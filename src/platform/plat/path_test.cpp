#include "platform/plat/path.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/plat/find.h"

namespace {

TEST(Path, EveryFormLeadsToItsLinuxFile) {
  const struct {
    const char* given;
    const char* path;
  } cases[] = {
      {"/home/x/part", "/home/x/part"},
      {"C:\\models\\part.prt.3", "/models/part.prt.3"},
      {"c:/models/part.prt.3", "/models/part.prt.3"},
      {"\\models\\part", "/models/part"},
      {"sub\\part", "sub/part"},
      {"C:part", "part"},
      {"\\\\?\\C:\\models\\part", "/models/part"},
      {"NUL", "/dev/null"},
      {"D:\\x", ""},
      {"\\\\server\\share\\x", ""},
      {"\\\\?\\UNC\\server\\x", ""},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(plat::LinuxPath(c.given), c.path) << c.given;
}

struct Folder : testing::Test {
  Folder() {
    char name[] = "/tmp/plat_path_XXXXXX";
    root = mkdtemp(name);
  }
  ~Folder() override { std::filesystem::remove_all(root); }
  void Make(const std::string& name) { std::ofstream(root + "/" + name) << name; }

  std::string root;
};

TEST_F(Folder, ANameOfAnotherCaseIsFoundOnlyWhenTheExactOneIsMissing) {
  std::filesystem::create_directory(root + "/Models");
  Make("Models/Top.asm");
  Make("Models/TOP.asm");
  EXPECT_EQ(plat::ExistingPath(root + "/models/top.ASM"), root + "/Models/TOP.asm");
  EXPECT_EQ(plat::ExistingPath(root + "/Models/Top.asm"), root + "/Models/Top.asm");
  EXPECT_EQ(plat::ExistingPath(root + "/models/no.asm"), root + "/models/no.asm");
  EXPECT_EQ(plat::NewPath(root + "/models/top.asm"), root + "/Models/top.asm");
}

TEST_F(Folder, ListingsAreSortedAndMatchIgnoringCase) {
  for (const char* name : {"b.PRT", "A.prt", "c.prt.2", "back\\slash.prt", "d"}) Make(name);
  std::string found;
  for (const plat::FoundFile& file : plat::Find(root + "/*.prt")) found += file.name + " ";
  EXPECT_EQ(found, "A.prt b.PRT ");
  EXPECT_EQ(plat::Find(root + "/*.*").size(), 4u);
  EXPECT_TRUE(plat::Find(root + "/none/*").empty());
}

TEST(Find, Patterns) {
  const struct {
    const char* pattern;
    const char* name;
    bool matches;
  } cases[] = {
      {"a*b*c", "aXbYbc", true},    {"a?c", "ac", false},  {"*", "", true},
      {"*.prt*", "x.PRT.12", true}, {"a*b", "ab*", false},
  };
  for (const auto& c : cases) EXPECT_EQ(plat::MatchName(c.pattern, c.name), c.matches) << c.pattern;
}

}  // namespace
