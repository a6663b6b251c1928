/*
 * Checks the text functions for file names, and the search for unused names in a real folder.
 * Tables of cases cover correcting and splitting, where small differences in the input matter
 * most; the other tests call the functions directly. Correcting depends on the current directory,
 * which the whole process shares, so the fixture puts it back after each test. Composed names are
 * also parsed again, to show that both directions agree.
 */
#include "foundation/dpg/filename.h"

#include <gtest/gtest.h>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/test_text.h"
#include "platform/plat/test_folder.h"

namespace {

// Remembers the directory in which the test started and returns to it at the end. The body of the
// destructor runs before the members are destroyed, so the process has left the temporary folder
// by the time `folder` goes away.
class dpgFileNameTest : public testing::Test {
 protected:
  ~dpgFileNameTest() override { startAgain(); }

  // Resets the current folder as in a new process, since a drive letter in it would be kept.
  void startAgain() {
    // The process directory has to be restored first, so that the initialization after it finds
    // the right one.
    std::filesystem::current_path(start);
    dpgWorkingDirectoryInit();
  }

  std::string start = std::filesystem::current_path();
  TestFolder folder;
};

// Corrects each name twice, first with a current directory without a drive letter and then with
// "c:" in front of it. Only names that lack a drive of their own may differ between the two
// results.
TEST_F(dpgFileNameTest, Correct) {
  std::filesystem::create_directory(folder.path + "work");
  const std::string work = folder.path + "work";
  const struct {
    const char* name;
    std::string path;
    std::string linuxName;    // expected when the current folder is /.../work
    std::string windowsName;  // expected when the current folder is c:/.../work
  } cases[] = {
      {"relative", "a/b", work + "/a/b", "c:" + work + "/a/b"},
      {"empty", "", work, "c:" + work},
      {"parent", "..\\x", folder.path + "x", "c:" + folder.path + "x"},
      {"absolute", "/x", "/x", "c:/x"},
      {"above the root", "/../x", "/x", "c:/x"},
      {"root", "/", "/", "c:/"},
      {"dots", "d:/p/../q/./r/", "d:/q/r", "d:/q/r"},
      {"a name may begin with dots", "/..a/.b", "/..a/.b", "c:/..a/.b"},
      {"final dots", "/a/b/..", "/a", "c:/a"},
      {"a colon inside a name", "/a/d:/rev:2/b", "/a/d:/rev:2/b", "c:/a/d:/rev:2/b"},
      {"a colon in the first name", "rev:2/b", work + "/rev:2/b", "c:" + work + "/rev:2/b"},
      {"slashes that are doubled", "//a//b///c//", "/a/b/c", "c:/a/b/c"},
      {"doubled slash on a drive", "c:/a//b", "c:/a/b", "c:/a/b"},
      {"drive", "c:/", "c:/", "c:/"},
      {"relative on the drive", "c:a", work + "/a", work + "/a"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The previous case ended with "c:" in the current directory, which would spoil the result
    // without a drive.
    startAgain();
    ASSERT_EQ(dpgChangeDirectory(work.c_str()), 1);
    EXPECT_EQ(taken(dpgFileNameCorrect(c.path.c_str())), c.linuxName);
    ASSERT_EQ(dpgChangeDirectory(("c:" + work).c_str()), 1);
    EXPECT_EQ(taken(dpgFileNameCorrect(c.path.c_str())), c.windowsName);
  }
  startAgain();
  ASSERT_EQ(dpgChangeDirectory("/"), 1);
  // At the root the directory already ends with a slash, and no second one may appear.
  EXPECT_EQ(taken(dpgFileNameCorrect("a")), "/a");
}

// Covers slashes that are present or missing at the joints, an absolute name that overrides the
// directory, and empty parts that must leave no slash or dot behind.
TEST_F(dpgFileNameTest, Build) {
  EXPECT_EQ(taken(dpgFileNameBuild("out", "part", "kss")), "out/part.kss");
  EXPECT_EQ(taken(dpgFileNameBuild("out/", "part", "")), "out/part");
  EXPECT_EQ(taken(dpgFileNameBuild("out", "/abs", nullptr)), "/abs");
  EXPECT_EQ(taken(dpgFileNameBuild(nullptr, nullptr, nullptr)), "");
  EXPECT_EQ(taken(dpgFileNameCreateInSubDir("out", "", "x", "part", "ol")), "out/x/part.ol");
  EXPECT_EQ(taken(dpgFileNameCreateInOlfiles("out/", true, "x/", "p", "ol")), "out/olfiles/x/p.ol");
  EXPECT_EQ(taken(dpgFileNameCreateInOlfiles("", false, nullptr, "p", "ol")), "p.ol");
  EXPECT_EQ(taken(dpgFileNameCreateInVdifiles("out", true, "x", "p", 0)), "out/vdifiles/p.vdi");
  EXPECT_EQ(taken(dpgFileNameCreateInVdifiles("out", true, "x", "p", DPG_VDI_LIBRARY)),
            "out/vdifiles/x/p.vdl");
}

TEST_F(dpgFileNameTest, ShortBaseNamesHaveEightCharacters) {
  // "_12" takes three of the eight characters, so five letters remain. Without the limit the whole
  // name stays.
  EXPECT_EQ(taken(dpgFileNameCreateBase("assembly", 12, true)), "assem_12");
  EXPECT_EQ(taken(dpgFileNameCreateBase("assembly", 12, false)), "assembly_12");
  EXPECT_EQ(taken(dpgFileNameCreateBase("assembly", -1, true)), "assembly");
  // The underscore and eight digits make nine characters, so no name is possible, however short.
  EXPECT_EQ(taken(dpgFileNameCreateBase("assembly", 12345678, true)), "(null)");
  EXPECT_EQ(dpgErrorGetLastCode(), 1028);
}

// The cases mix both separators, and have dots in folders and colons that don't belong to a drive.
// The directory keeps its last separator, while the dot before the extension belongs to neither
// part.
TEST_F(dpgFileNameTest, Split) {
  const struct {
    const char* path;
    const char* directory;
    const char* base;
    const char* extension;
  } cases[] = {
      {"c:\\a/name.prt.3", "c:\\a/", "name.prt", "3"},
      {"a.b/name", "a.b/", "name", ""},
      {"c:name.prt", "c:", "name", "prt"},
      {"rev:2.prt", "", "rev:2", "prt"},
      {"c:\\rev:2\\x:y", "c:\\rev:2\\", "x:y", ""},
      {"", "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    char* directory;
    char* base;
    char* extension;
    dpgFileNameSplit(c.path, &directory, &base, &extension);
    EXPECT_EQ(taken(directory), c.directory);
    EXPECT_EQ(taken(base), c.base);
    EXPECT_EQ(taken(extension), c.extension);
  }
}

// The files written first occupy number 0, so the search has to go on to 1.
TEST_F(dpgFileNameTest, TemporaryNamesTakeTheFirstFreeNumber) {
  folder.write("out.0", "");
  folder.write("p0.tmp", "");
  EXPECT_EQ(taken(dpgFileNameCreateTemp((folder.path + "out.kss").c_str())), folder.path + "out.1");
  // The target "nowhere" doesn't exist, so a check that follows links would call "link.0" free.
  std::filesystem::create_symlink("nowhere", folder.path + "link.0");
  EXPECT_EQ(taken(dpgFileNameCreateTemp((folder.path + "link").c_str())), folder.path + "link.1");
  EXPECT_EQ(taken(dpgFileNameCreateTempFileInDirEx(folder.path.c_str(), "p", "tmp")),
            folder.path + "p1.tmp");
  // Together with "out.0" from above this takes all 1000 numbers, so the search ends with null and
  // an error.
  for (int i = 1; i < 1000; i++) folder.write("out." + std::to_string(i), "");
  EXPECT_EQ(taken(dpgFileNameCreateTemp((folder.path + "out.kss").c_str())), "(null)");
  EXPECT_EQ(dpgErrorGetLastCode(), 1027);
}

TEST_F(dpgFileNameTest, SourceNames) {
  char* parts[5];
  const dpgOwned<char> name(dpgSourceNameCreate("model", "prt", "ws1", nullptr, "A"));
  EXPECT_STREQ(name.get(), "model:RpExt:prt:WkSp:ws1:Form:A");
  // With no text in any part the result is null rather than an empty name.
  EXPECT_EQ(taken(dpgSourceNameCreate(nullptr, nullptr, "", nullptr, nullptr)), "(null)");

  dpgSourceNameParse(name.get(), &parts[0], &parts[1], &parts[2], &parts[3], &parts[4]);
  EXPECT_EQ(taken(parts[0]), "model");
  EXPECT_EQ(taken(parts[1]), "prt");
  EXPECT_EQ(taken(parts[2]), "ws1");
  EXPECT_EQ(taken(parts[3]), "(null)");
  EXPECT_EQ(taken(parts[4]), "A");

  // The base now keeps ":RpExt:prt", because the extension wasn't asked for. The workspace tag
  // still ends it, although that part wasn't asked for either.
  dpgSourceNameParse(name.get(), &parts[0], nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(taken(parts[0]), "model:RpExt:prt");
}

TEST_F(dpgFileNameTest, RepositoryNames) {
  char* parts[5];
  // Fills the five slots in the order base, database, project, version and description.
  const auto parse = [&](const char* name) {
    return dpgRepositoryNameParse(name, &parts[0], &parts[1], &parts[2], &parts[3], &parts[4]);
  };
  const dpgOwned<char> name(dpgRepositoryNameCreate("m.prt", "db", "p", nullptr, "text"));
  EXPECT_EQ(parse(name.get()), 1);
  EXPECT_EQ(taken(parts[0]), "m.prt");
  EXPECT_EQ(taken(parts[1]), "db");
  EXPECT_EQ(taken(parts[2]), "p");
  EXPECT_EQ(taken(parts[3]), "(null)");
  EXPECT_EQ(taken(parts[4]), "text");
  EXPECT_EQ(parse("m.prt"), 0);
  // One of the two required tags alone makes the name invalid, while a name with neither is simply
  // not a repository name.
  EXPECT_EQ(parse("m.prt:RepDB:db"), -1);
  // The slots are cleared on failure too, so no pointer from the earlier call is left in them.
  EXPECT_EQ(parts[0], nullptr);
}

TEST_F(dpgFileNameTest, XmlEscapes) {
  char escaped[100];
  // The 8 characters grow to 28, and the buffer has ample room for them and the final zero.
  dpgFileNameEscapeXml("a&\"b'<c>", escaped);
  EXPECT_STREQ(escaped, "a&amp;&quot;b&apos;&lt;c&gt;");
}

}  // namespace
