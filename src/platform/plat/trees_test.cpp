/*
 * Runs tree copies, tree moves, renames and path checks on real temporary folders. Failures are
 * provoked with a limit on file sizes, with folder permissions, and with replaced calls for
 * renaming and linking. Tests that depend on refused access become an ordinary user first, because
 * root passes such checks. Folders that were made read-only are opened again before a test ends,
 * so that TestFolder can remove them.
 */
#include "platform/plat/trees.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "platform/plat/file.h"
#include "platform/plat/moves.h"
#include "platform/plat/test_folder.h"

namespace {
bool isOldDisk = false;  // one that can't rename with flags
}

// The program's own definition takes precedence over the C library's, so the flag can make the
// call fail. Otherwise it makes the system call directly, since calling renameat2 by name would
// end up here again.
extern "C" int renameat2(int a, const char* from, int b, const char* to, unsigned flags) noexcept {
  if (isOldDisk) return errno = EINVAL, -1;
  return static_cast<int>(syscall(SYS_renameat2, a, from, b, to, flags));
}

namespace {

namespace fs = std::filesystem;

mode_t permissionsOf(const std::string& path) {
  // Zeroed, so that a missing path gives 0, which no test expects.
  struct stat info = {};
  stat(path.c_str(), &info);
  return info.st_mode & 07777;
}

TEST(CopyTree, KeepsWhoMayEnterAndWhoseNewFilesAre) {
  const TestFolder folder;
  // 0555 needs the right order: an ordinary user can't fill a folder that already has its final
  // permissions. 02775 adds the setgid bit.
  for (const mode_t mode : {0700, 0750, 0555, 02775}) {
    SCOPED_TRACE(mode);
    // The names have the mode in decimal: 0700 gives the folders 448 and 448copy.
    const std::string from = folder.path + std::to_string(mode), to = from + "copy";
    folder.write(std::to_string(mode) + "/sub/file", "x");
    for (const std::string& name : {from + "/sub", from}) chmod(name.c_str(), mode);
    EXPECT_TRUE(plat::CopyTree(from, to));
    EXPECT_EQ(permissionsOf(to), mode);
    EXPECT_EQ(permissionsOf(to + "/sub"), mode);
    for (const std::string& name : {from, from + "/sub", to, to + "/sub"})
      chmod(name.c_str(), 0700);
  }
}

TEST(CopyTree, DoesntFollowALinkInTheTarget) {
  const TestFolder folder;
  folder.write("tree/sub/f", "new");
  folder.write("outside/f", "old");
  folder.write("target/g", "g");
  fs::create_directory_symlink(folder.path + "outside", folder.path + "target/sub");
  // The target exists, so its contents are merged. For "sub" mkdir fails, lstat then finds a link
  // instead of a folder, and Folder returns EEXIST without copying "f".
  EXPECT_FALSE(plat::CopyTree(folder.path + "tree", folder.path + "target"));
  EXPECT_EQ(errno, EEXIST);
  EXPECT_EQ(folder.read("outside/f"), "old");
}

TEST(CopyTree, ReportsWhatCantBeCopiedAndCopiesTheRest) {
  const TestFolder folder;
  const std::string tree = folder.path + "tree";
  folder.write("tree/a", "a");
  folder.write("tree/large", std::string(5000, 'l'));
  folder.write("tree/z", "z");
  folder.write("copy/large", "old");
  {
    // The files of one byte fit below the limit, but the one of 5000 bytes doesn't. Since FullDisk
    // ignores the signal, the write fails with EFBIG instead of ending the test.
    const FullDisk disk(1000);
    EXPECT_FALSE(plat::CopyTree(tree, folder.path + "copy"));
    EXPECT_EQ(errno, EFBIG);
  }
  EXPECT_EQ(folder.read("copy/a") + folder.read("copy/z"), "az");
  EXPECT_EQ(folder.read("copy/large"), "old");

  // Reading a pipe without a writer would never end.
  ASSERT_EQ(mkfifo((tree + "/pipe").c_str(), 0600), 0);
  EXPECT_FALSE(plat::CopyTree(tree, folder.path + "second"));
  EXPECT_EQ(folder.read("second/large").size(), 5000u);
  // With the pipe still there, the next copy would fail because of it, and the backslash would go
  // untested.
  fs::remove(tree + "/pipe");
  folder.write("tree/back\\slash", "x");  // this name can't be opened by callers
  EXPECT_FALSE(plat::CopyTree(tree, folder.path + "third"));
}

// ---- To another disk. MoveTree works on one disk as well, so no test needs a second one

TEST(MoveTree, TakesWhatOthersSaveMeanwhile) {
  const TestFolder folder;
  // Enough data that the other thread has time to write while the tree is being copied.
  for (int i = 0; i < 300; i++) folder.write("tree/" + std::to_string(i), std::string(10000, 'x'));
  const std::string target = folder.path + "moved";
  std::atomic<bool> isOver = false;
  bool isSaved = false;
  std::thread somebody([&] {
    std::error_code error;
    // Waits until the first pass has copied something. `isOver` ends the loop if the thread never
    // sees that.
    while (!isOver && (!fs::exists(target, error) || fs::is_empty(target, error))) {}
    isSaved = std::ofstream(folder.path + "tree/late").good();
  });
  EXPECT_TRUE(plat::MoveTree(folder.path + "tree", target));
  isOver = true;
  somebody.join();
  // If the file was created before the tree was renamed, the second pass must bring it along.
  // Later the old name is gone and opening fails. `isSaved` needs no lock, because it is read
  // after the join.
  EXPECT_EQ(folder.has("moved/late"), isSaved);
  // Only the target is left, neither the tree nor its name from SetAside.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

TEST(MoveTree, MovesAllOrNothing) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  const TestFolder folder;
  const std::string tree = folder.path + "closed/tree", target = folder.path + "moved";
  folder.write("closed/tree/readonly/f", std::string(5000, 'f'));
  folder.write("closed/tree/g", "g");
  for (const char* link : {"/link", "/readonly/link"}) fs::create_symlink("nowhere", tree + link);
  chmod((tree + "/readonly").c_str(), 0555);
  {
    const FullDisk disk(1000);
    EXPECT_FALSE(plat::MoveTree(tree, target));
  }
  EXPECT_FALSE(folder.has("moved"));
  // Now the whole tree can be copied, but it can't be renamed inside a folder that isn't writable.
  // MoveTree must then remove the finished copy.
  chmod((folder.path + "closed").c_str(), 0555);
  EXPECT_FALSE(plat::MoveTree(tree, target));  // the source couldn't be removed from its folder
  EXPECT_EQ(errno, EACCES);
  EXPECT_FALSE(folder.has("moved"));
  EXPECT_EQ(folder.read("closed/tree/g"), "g");
  chmod((folder.path + "closed").c_str(), 0755);
  EXPECT_TRUE(plat::MoveTree(tree, target));
  EXPECT_TRUE(fs::is_empty(folder.path + "closed"));
  EXPECT_EQ(folder.read("moved/readonly/f").size(), 5000u);
  EXPECT_EQ(fs::read_symlink(target + "/link"), "nowhere");
  // The copy got these permissions before Unlock opened the original for removal.
  EXPECT_EQ(permissionsOf(target + "/readonly"), 0555u);
  chmod((target + "/readonly").c_str(), 0755);
}

TEST(KeptFile, LinksComeBackAsLinksWithoutHardLinks) {
  const TestFolder folder;
  const std::string name = folder.path + "link";
  plat::Disk disk = plat::SystemDisk();
  // EPERM is what Linux reports on disks without hard links. Only this copy of the disk is
  // changed.
  disk.link = [](const char*, const char*) { return errno = EPERM, -1; };
  fs::create_symlink("nowhere", name);
  plat::KeptFile old(name, disk);
  ASSERT_TRUE(old.Keep());
  fs::remove(name);
  folder.write("link", "new");
  old.PutBack();
  EXPECT_EQ(fs::read_symlink(name), "nowhere");
}

// ---- On one disk

TEST(RenameToNew, ReplacesNothingAndMovesAllOrNothing) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  for (const bool isOld : {false, true}) {
    SCOPED_TRACE(isOld);
    const TestFolder folder;
    for (const char* name : {"file", "second", "tree/f", "other/f", "readonly/f"}) {
      folder.write(name, name);
    }
    chmod((folder.path + "readonly").c_str(), 0555);
    // The order matters: "file" must survive the refused first case to be moved later, and "new"
    // stays free because both moves to it fail.
    const struct {
      const char *from, *to;
      int reason;
    } cases[] = {{"file", "second", EEXIST}, {"tree", "other", EEXIST},
                 {"missing", "new", ENOENT}, {"readonly/f", "new", EACCES},
                 {"file", "newfile", 0},     {"tree", "newtree", 0}};
    for (const auto& c : cases) {
      SCOPED_TRACE(c.from);
      const bool wasThere = folder.has(c.to);
      errno = 0;
      // Set only around the call, so that other renames aren't affected.
      isOldDisk = isOld;
      const bool isMoved = plat::SystemDisk().renameToNew((folder.path + c.from).c_str(),
                                                          (folder.path + c.to).c_str());
      isOldDisk = false;
      EXPECT_EQ(isMoved ? 0 : errno, c.reason);
      EXPECT_EQ(folder.has(c.to), wasThere || isMoved);
    }
    EXPECT_EQ(folder.read("second") + folder.read("newfile"), "secondfile");
    chmod((folder.path + "readonly").c_str(), 0755);
  }
}

// ---- Where a path leads

TEST(LiesIn, SeesThroughLinksMissingFoldersAndCase) {
  const TestFolder folder;
  folder.write("tree/sub/f", "f");
  folder.write("treetop/f", "f");
  fs::create_directory_symlink(folder.path + "tree/sub", folder.path + "link");
  // Names of missing folders are gathered and their ".." is resolved as text, so
  // "missing/../tree/new" becomes "tree/new". The folders themselves are compared, not the
  // beginnings of names, so "treetop" isn't inside "tree".
  const struct {
    const char* path;
    bool isInside;
  } cases[] = {{"tree", true},         {"tree/new/one", true},        {"link/new", true},
               {"TREE/new/one", true}, {"missing/../tree/new", true}, {"tree/..", false},
               {"tree/../new", false}, {"treetop/new", false},        {"link/../../new", false},
               {"missing/one", false}};
  for (const auto& c : cases) {
    EXPECT_EQ(plat::LiesIn(folder.path + c.path, folder.path + "tree"), c.isInside) << c.path;
  }
  // An empty path stands for the current folder, which isn't in the new tree.
  EXPECT_FALSE(plat::LiesIn("", folder.path + "tree"));
}

}  // namespace
