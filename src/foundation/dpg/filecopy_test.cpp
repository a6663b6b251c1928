/*
 * Checks the calls that copy, move, back up, read, find and create files and folders against a
 * real file system. Each test gets its own temporary folder through the fixture, arranges files in
 * it, makes the calls, and compares return values, the last error code and what is left on disk.
 * The tests pin down the results that callers depend on, including what must stay untouched after
 * a failure. Steps within a test build on each other, so their order matters.
 */
#include "foundation/dpg/filecopy.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/test_text.h"
#include "platform/plat/test_folder.h"

namespace {

namespace fs = std::filesystem;

// Gives each test a fresh folder, so that names and counts in one test don't depend on another.
class dpgFileTest : public testing::Test {
 protected:
  // Joins without adding a slash, so it relies on `folder.path` ending with one.
  std::string at(const std::string& name) const { return folder.path + name; }
  // Counts the direct entries of the folder: subfolders, links and pipes count as one each, and
  // their contents don't count. A stray file left by a call therefore shows up as a wrong number.
  size_t fileCount() const {
    return static_cast<size_t>(std::distance(fs::directory_iterator(folder.path), {}));
  }

  TestFolder folder;
};

TEST_F(dpgFileTest, CopyAndMoveReplaceTheDestination) {
  const std::string source = folder.write("a", std::string(10000, 'a'));
  const std::string other = folder.write("b", "old");
  EXPECT_EQ(dpgFileCopy(other.c_str(), source.c_str()), 0);
  EXPECT_EQ(folder.read("b"), folder.read("a"));
  EXPECT_EQ(dpgFileMove(at("c").c_str(), source.c_str()), 0);
  EXPECT_EQ(folder.read("c"), folder.read("b"));
  EXPECT_FALSE(folder.has("a"));
  // Only "b" and "c" remain: the move took "a" away, and neither call left a helper file behind.
  EXPECT_EQ(fileCount(), 2u);
}

// Runs copy and move with sources and destinations that are the same file, missing or unsuitable.
// Whatever the status, "Part.prt" must still hold "model" afterwards, which fails if a call
// empties the destination before it knows that the source can be read.
TEST_F(dpgFileTest, NothingIsLostWhenACopyCannotBeMade) {
  const std::string file = folder.write("Part.prt", "model");
  fs::create_symlink(file, at("link"));
  // Opening a pipe for reading normally blocks until somebody writes into it, so a copy that
  // simply opened this one would hang the test.
  ASSERT_EQ(mkfifo(at("pipe").c_str(), 0600), 0);
  const struct {
    const char* name;
    std::string destination;
    std::string source;
    int status;
  } cases[] = {
      {"onto itself", file, file, 0},
      {"onto itself in other letters", at("PART.PRT"), file, 0},
      {"onto itself through a link", at("link"), file, 0},
      {"missing source", file, at("none"), -1},
      {"source is a folder", file, folder.path, -1},
      {"source is a pipe that nobody writes into", file, at("pipe"), -1},
      {"destination in a missing folder", at("none/x"), file, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(dpgFileCopy(c.destination.c_str(), c.source.c_str()), c.status);
    EXPECT_EQ(folder.read("Part.prt"), "model");
    // Moving one of these would replace "Part.prt", and the content check below would fail.
    if (fs::is_directory(c.source) || fs::is_fifo(c.source)) continue;  // these can be moved
    EXPECT_EQ(dpgFileMove(c.destination.c_str(), c.source.c_str()), c.status);
    EXPECT_EQ(folder.read("Part.prt"), "model");
  }
  // The three are "Part.prt", "link" and "pipe". A second file spelt "PART.PRT" would make it
  // four, so the name in other letters must have led to the existing file.
  EXPECT_EQ(fileCount(), 3u);
}

// The failing copy gets its destination through the name that the hold returned, yet the message
// must show the folder's own path in brackets, which is the one a user can look up.
TEST_F(dpgFileTest, MessagesNameAHeldFolderAsItIsOnDisk) {
  const std::string target = dpgTemporaryHold(folder.path) + "none/x";
  EXPECT_EQ(dpgFileCopy(target.c_str(), folder.write("a", "").c_str()), -1);
  dpgTemporaryRelease(folder.path);
  const std::string message = dpgErrorGetLastText();
  EXPECT_NE(message.find("[" + at("none/x") + "]"), std::string::npos) << message;
}

// Follows one file through repeated backups. The backup goes into the subfolder "kstel.sav" next
// to the file, and the file itself disappears from its old place.
TEST_F(dpgFileTest, Backup) {
  folder.write("x.kss", "one");
  char* backup;
  EXPECT_EQ(dpgFileBackup(at("x.kss").c_str(), &backup), 1);
  EXPECT_EQ(taken(backup), at("kstel.sav/x.kss"));
  EXPECT_FALSE(folder.has("x.kss"));

  folder.write("x.kss", "two");
  // The second backup overwrites the first, so only "two" is kept, and the result is 0 instead of
  // 1.
  EXPECT_EQ(dpgFileBackup(at("x.kss").c_str(), &backup), 0);
  EXPECT_EQ(folder.read("kstel.sav/x.kss"), "two");
  EXPECT_EQ(dpgFileNameRemoveBackup(backup, 1), 0);
  // Zero entries means that the folder "kstel.sav" has gone together with the backup in it.
  EXPECT_EQ(fileCount(), 0u);
  free(backup);

  // By now "x.kss" doesn't exist; that gives 1 and is no error. A folder in place of a file is
  // one, and so is a file without write permission.
  EXPECT_EQ(dpgFileBackup(at("x.kss").c_str(), nullptr), 1);
  EXPECT_EQ(dpgFileBackup(folder.path.c_str(), nullptr), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 1011);
  chmod(folder.write("x.kss", "three").c_str(), 0444);
  EXPECT_EQ(dpgFileBackup(at("x.kss").c_str(), nullptr), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 1012);

  folder.write("y.kss", "");
  // With this setting the file is removed from its place as before, but the result is 0.
  dpgPutenv("KSTEL_SAVE=DISABLE");
  EXPECT_EQ(dpgFileBackup(at("y.kss").c_str(), nullptr), 0);
  // The environment belongs to the whole process, so the setting has to be cleared for later
  // tests.
  dpgPutenv("KSTEL_SAVE=");
  EXPECT_FALSE(folder.has("y.kss"));
}

TEST_F(dpgFileTest, ReadContents) {
  const std::string file = folder.write("a", "x\r\n\ry\r\n\x1A");
  EXPECT_EQ(taken(dpgFileReadContents(file.c_str(), 0)), "x\r\n\ry\r\n\x1A");
  // Text mode turns "\r\n" into "\n", keeps the "\r" that stands alone, and drops the 0x1A at the
  // end.
  EXPECT_EQ(taken(dpgFileReadContents(file.c_str(), DPG_READ_TEXT)), "x\n\ry\n");
  dpgLanguageSetByName("English");
  // The same notice as UTF-8, as UTF-8 with a byte order mark, as a single byte A9, and as
  // little-endian UTF-16 with its mark. The last one contains zero bytes, so its length of 10 must
  // be given; otherwise the view would end at the first zero.
  const std::string_view notices[] = {
      "\u00A9 us", "\xEF\xBB\xBF\u00A9 us", "\xA9 us", {"\xFF\xFE\xA9\0 \0u\0s\0", 10}};
  for (const std::string_view notice : notices) {
    const std::string name = folder.write("notice", std::string(notice));
    EXPECT_EQ(taken(dpgFileReadContents(name.c_str(), DPG_READ_AS_UTF8)), "\u00A9 us");
  }
  const std::string empty = folder.write("b", "");
  EXPECT_EQ(taken(dpgFileReadContents(empty.c_str(), 0)), "");
  EXPECT_EQ(taken(dpgFileReadContents(empty.c_str(), DPG_READ_EMPTY_IS_NULL)), "(null)");
  EXPECT_EQ(taken(dpgFileReadContents(folder.path.c_str(), 0)), "(null)");
}

TEST_F(dpgFileTest, FindInPath) {
  fs::create_directory(at("one"));
  fs::create_directory(at("two"));
  folder.write("two/a.ksr", "");
  // The empty entry between the two semicolons must not stop the search before it reaches "two".
  const std::string list = at("one") + ";;" + at("two");
  const auto find = [&](const char* name, uint32_t flags) {
    return taken(dpgFileFindInPath(name, ".ksr", flags, list.c_str()));
  };
  EXPECT_EQ(find("a", DPG_FIND_LIST), at("two/a.ksr"));
  EXPECT_EQ(find("a.KSR", DPG_FIND_LIST), at("two/a.KSR"));  // in the case that was asked for
  EXPECT_EQ(find("b", DPG_FIND_LIST | DPG_FIND_AS_GIVEN), "(null)");
  // Without DPG_FIND_LIST the folders in the list aren't searched, so the same name isn't found.
  EXPECT_EQ(find("a", DPG_FIND_AS_GIVEN), "(null)");
  EXPECT_NE(taken(dpgFileFindExecutable("sh")), "(null)");
  EXPECT_EQ(taken(dpgFileFindExecutable("no-such-program")), "(null)");
}

TEST_F(dpgFileTest, PathCreateMakesWhatEndsWithASlash) {
  // The result is the number of folders made. Here "a" and "a/b" give 2, while "c" has no slash
  // after it and counts as a file name. The next call adds the slash and makes just "c", and a
  // repeat makes nothing.
  EXPECT_EQ(dpgPathCreate(at("a/b/c").c_str(), false), 2);
  EXPECT_FALSE(folder.has("a/b/c"));
  EXPECT_EQ(dpgPathCreate(("c:" + at("a/b/c/")).c_str(), false), 1);
  EXPECT_TRUE(folder.has("a/b/c"));
  EXPECT_EQ(dpgPathCreate(at("a/b/c/").c_str(), false), 0);
  folder.write("file", "");
  EXPECT_EQ(dpgPathCreate(at("file/x/").c_str(), false), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 1009);
}

TEST_F(dpgFileTest, TemporaryDirectories) {
  EXPECT_EQ(taken(dpgTempDirectoryCreate(at("new").c_str(), "job", true)), at("new/job0/"));
  EXPECT_EQ(taken(dpgTempDirectoryCreate(at("new").c_str(), "job", true)), at("new/job1/"));
  // Without the last argument the folder is made inside a hidden ".unfinished_1" folder.
  const std::string hidden = taken(dpgTempDirectoryCreate(at("new").c_str(), "job"));
  EXPECT_EQ(hidden, at("new/.unfinished_1/job/"));
  for (const std::string& name : {at("new/job1"), hidden}) {
    // Only the owner may enter or read these folders.
    EXPECT_EQ(fs::status(name).permissions(), fs::perms::owner_all);
  }
  EXPECT_EQ(dpgDirectoryRemoveTree(hidden.c_str()), 0);
  folder.write("file", "");
  // The count adds up over calls, so it is reset to show that this failure reports exactly one
  // error.
  dpgErrorCountsReset();
  EXPECT_EQ(taken(dpgTempDirectoryCreate(at("file").c_str(), "job")), "(null)");
  EXPECT_EQ(dpgErrorGetCount(), 1);
}

TEST_F(dpgFileTest, RemovingATreeNeverFollowsALink) {
  fs::create_directories(at("tree/a/b"));
  fs::create_directory(at("outside"));
  folder.write("outside/kept", "");
  folder.write("tree/a/b/.hidden", "");
  fs::create_directory_symlink(at("outside"), at("tree/a/link"));
  fs::create_directory_symlink(at("outside"), at("top"));
  EXPECT_EQ(dpgDirectoryRemoveTree(at("tree").c_str()), 0);
  // A slash after a link normally makes the system look at the folder behind it. Even so, the
  // contents of "outside" must survive.
  EXPECT_EQ(dpgDirectoryRemoveTree(at("top/").c_str()), 0);
  EXPECT_FALSE(folder.has("tree"));
  EXPECT_TRUE(folder.has("outside/kept"));
  EXPECT_EQ(dpgDirectoryRemoveTree(at("tree").c_str()), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 1035);
}

TEST_F(dpgFileTest, ResultsOfTheFileCalls) {
  EXPECT_EQ(dpgRemove(""), 0);
  EXPECT_EQ(dpgFopen("x", ""), nullptr);
  EXPECT_EQ(dpgMkdir(at("é").c_str()), 0);
  EXPECT_EQ(dpgMkdir(at("é").c_str()), 1);
  EXPECT_TRUE(dpgIsDirectory(at("é").c_str()));
  EXPECT_FALSE(dpgFileIsWritable(at("é").c_str()));
  // Nonzero is the result while the folder exists, and zero once it has gone, unlike dpgMkdir,
  // where zero means that the folder was made.
  EXPECT_NE(dpgRmdir(at("é").c_str()), 0);
  EXPECT_EQ(dpgRmdir(at("é").c_str()), 0);
  EXPECT_FALSE(dpgIsDirectory(at("é").c_str()));

  folder.write("b.PRT", "");
  folder.write("a.prt", "12");
  folder.write("c.asm", "");
  dpgFindData data;
  // The pattern ignores case, and the names arrive as "a.prt", "b.PRT" although they were written
  // the other way round.
  dpgFindSearch* search = dpgFindFirstFile(at("*.prt").c_str(), &data);
  ASSERT_NE(search, nullptr);
  EXPECT_EQ(taken(dpgFindDataGetName(&data)), "a.prt");
  EXPECT_EQ(data.size, 2u);
  EXPECT_TRUE(dpgFindNextFile(search, &data));
  EXPECT_STREQ(data.name, "b.PRT");
  EXPECT_FALSE(dpgFindNextFile(search, &data));
  dpgFindClose(search);
  EXPECT_EQ(dpgFindFirstFile(at("*.x").c_str(), &data), nullptr);
}

}  // namespace
