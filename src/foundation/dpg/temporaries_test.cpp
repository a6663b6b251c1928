/*
 * Checks on real folders that temporary folders go once their process has ended without cleaning
 * up, and that a held folder stays reachable after its hidden parent is renamed. Forked children
 * play the ended processes, while renames and new files in the test process play other users.
 */
#include "foundation/dpg/temporaries.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/unfinished.h"
#include "platform/plat/test_folder.h"

namespace {

TEST(dpgTemporary, GoesAfterItsProcess) {
  const TestFolder folder;
  const std::string mine = dpgTemporaryMake(folder.path, "mine");
  for (const bool hasMoves : {true, false}) {
    const pid_t child = fork();
    if (child == 0) {
      const std::string left = dpgTemporaryMake(folder.path, "left");
      std::ofstream(left + "model.prt") << "text";
      const auto moves = dpgUnfinished::make(folder.path);
      // _exit runs no destructors, so both hidden folders of the child stay, as after a kill. Only
      // the first child adds text to its list, so the journal still needs that folder.
      _exit(!hasMoves || moves->add("moves") ? 0 : 1);
    }
    waitpid(child, nullptr, 0);
  }
  dpgTemporariesClear(folder.path);
  EXPECT_TRUE(std::filesystem::exists(mine)) << "its process lives";
  // The two are the hidden folder around `mine` and the first child's folder with moves.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 2)
      << "the journal completes the moves";
  EXPECT_TRUE(dpgTemporaryRemove(mine));
  EXPECT_FALSE(std::filesystem::exists(mine));
}

TEST(dpgTemporary, AFolderThatIsNoneHasNothingToClear) {
  const TestFolder folder;
  const std::string plain = folder.write("plain", "text");
  dpgTemporariesClear(plain);
  EXPECT_EQ(dpgTemporaryMake(plain, "x"), "");
  EXPECT_EQ(errno, ENOTDIR);
  EXPECT_EQ(folder.read("plain"), "text");
}

// Others may call another folder by the name of a temporary one, or of that which contains it.
TEST(dpgTemporary, AHeldFolderIsFoundUnderAnyName) {
  const TestFolder folder;
  const std::string path = dpgTemporaryMake(folder.path, "package");
  std::ofstream(path + "model") << "text";
  const std::string held = dpgTemporaryHold(path);
  std::filesystem::rename(folder.path + ".unfinished_1", folder.path + "moved");
  // This folder takes the old name, so `path` as plain text now leads here, and only `held` still
  // leads to the real one.
  folder.write(".unfinished_1/package/keys", "");
  EXPECT_TRUE(std::filesystem::exists(held + "model"));
  EXPECT_FALSE(dpgTemporaryIsOwn(path));
  EXPECT_EQ(dpgDirectoryRemoveTree(path.c_str()), 0);
  EXPECT_TRUE(folder.has(".unfinished_1/package/keys"));
  EXPECT_FALSE(folder.has("moved/package"));
}

TEST(dpgTemporary, AHeldFolderIsRemovedWithAllThatIsInIt) {
  const TestFolder folder;
  folder.write("source/a/b/file", "text");
  folder.write("source/.hidden", "text");
  folder.write("kept/file", "text");
  // The removal has to delete the link itself. If it followed the link, kept/file would be lost.
  std::filesystem::create_directory_symlink(folder.path + "kept", folder.path + "source/link");
  dpgTemporaryHold(folder.path + "source/");
  EXPECT_EQ(dpgDirectoryRemoveTree((folder.path + "source/").c_str()), 0);
  EXPECT_FALSE(folder.has("source"));
  EXPECT_TRUE(folder.has("kept/file"));
  EXPECT_EQ(dpgTemporaryHeld(folder.path + "source"), "");
}

}  // namespace
