#include "platform/plat/path.h"

#include <gtest/gtest.h>

#include "platform/plat/find.h"
#include "platform/plat/test_folder.h"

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

TEST(Path, ANameOfAnotherCaseIsFoundOnlyWhenTheExactOneIsMissing) {
  const TestFolder folder;
  const std::string& at = folder.path;
  folder.write("Models/Top.asm", "");
  folder.write("Models/TOP.asm", "");
  EXPECT_EQ(plat::ExistingPath(at + "models/top.ASM"), at + "Models/TOP.asm");
  EXPECT_EQ(plat::ExistingPath(at + "Models/Top.asm"), at + "Models/Top.asm");
  EXPECT_EQ(plat::ExistingPath(at + "models/no.asm"), at + "models/no.asm");
  EXPECT_EQ(plat::NewPath(at + "models/top.asm"), at + "Models/top.asm");
}

TEST(Find, ListingsAreSortedAndMatchIgnoringCase) {
  const TestFolder folder;
  const std::string& at = folder.path;
  for (const char* name : {"b.PRT", "A.prt", "c.prt.2", "back\\slash.prt", "d"}) {
    folder.write(name, "");
  }
  std::string found;
  for (const plat::FoundFile& file : plat::Find(at + "*.prt")) found += file.name + " ";
  EXPECT_EQ(found, "A.prt b.PRT ");
  EXPECT_EQ(plat::Find(at + "*.*").size(), 4u);
  EXPECT_TRUE(plat::Find(at + "none/*").empty());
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
