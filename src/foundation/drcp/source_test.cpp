/*
 * Tries the search for source files and the composing of source names on real files. The fixture
 * opens a small recipe in a test folder; each test then puts search paths or patterns into the
 * open recipe and checks what comes back. Found paths are compared without the test folder, so
 * results don't depend on where it lies.
 */
#include "foundation/drcp/source.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/test_folder.h"

namespace {

class drcpSource : public testing::Test {
 protected:
  drcpSource() {
    // The recipe is opened by its bare name, so the variable has to name its folder before that.
    setenv("KSTEL_CONV_RECIPE", folder.path.c_str(), 1);
    folder.write("conv.ksr", "file=conv-ksr\nver=5\nadapter/x=1\n");
    recipe = drcpFileOpen("conv", nullptr);
  }
  ~drcpSource() override { drcpFileClose(recipe); }

  void set(const char* path, const std::string& value) const {
    drcpNodeSetValuePath(recipe->root, path, value.c_str());
  }
  // Returns the name of the found file, without the test's folder.
  std::string find(const std::string& name, const char* reference = nullptr) const {
    dpgOwned<char> found(drcpFileFindSourceFile(recipe, name.c_str(), reference));
    if (!found) return "";
    std::string path = found.get();
    return path.starts_with(at) ? path.substr(at.size()) : path;
  }
  std::string sourceName(const char* file) const {
    dpgOwned<char> name(drcpFileCreateSourceName(recipe, file, nullptr, "p", nullptr));
    return name.get();
  }

  const TestFolder folder;
  const std::string& at = folder.path;
  drcpFile* recipe;
};

TEST_F(drcpSource, SearchOrder) {
  folder.write("near/bolt.prt", "");
  folder.write("lib/bolt.prt", "");
  folder.write("lib/nut.prt", "");
  folder.write("deep/1/2/nut.prt", "");
  folder.write("deep/1/2/pin.prt", "");
  // The link leads back to deep itself. The search still ends, because it enters each folder once,
  // told apart by device and inode.
  std::filesystem::create_directory_symlink(at + "deep", at + "deep/1/circle");
  set("adapter/srcPath/0", at + "lib");
  set("adapter/srcPath/1", at + "deep/...");
  set("adapter/srcPath/3", at + "near");  // ignored, since number 2 is missing

  // top.asm is never created: only the folder part of a reference is used.
  const std::string reference = at + "near/top.asm";
  EXPECT_EQ(find("bolt.prt", reference.c_str()), "near/bolt.prt");
  folder.write("here/bolt.prt", "");
  folder.write("here/cap.prt", "");
  const std::string before = dpgCurrentDirectoryGet();
  dpgChangeDirectory((at + "here").c_str());
  EXPECT_EQ(find("cap.prt"), "here/cap.prt");
  EXPECT_EQ(find("bolt.prt", reference.c_str()), "near/bolt.prt") << "not of the current folder";
  EXPECT_EQ(find("cap.prt", reference.c_str()), "");
  // Otherwise the next search would find here/bolt.prt before lib/bolt.prt.
  dpgChangeDirectory(before.c_str());
  EXPECT_EQ(find("bolt.prt"), "lib/bolt.prt");
  EXPECT_EQ(find("nut.prt"), "lib/nut.prt");
  EXPECT_EQ(find("pin.prt"), "deep/1/2/pin.prt");
  EXPECT_EQ(find("absent.prt"), "");
  EXPECT_EQ(find(at + "lib/../lib/nut.prt"), "lib/nut.prt");
  EXPECT_EQ(find("/nut.prt"), "") << "an absolute name isn't searched";
  EXPECT_EQ(find("any.prt:WkSp:space"), "any.prt");

  // These files needn't exist, since only the texts are compared. "deep/..." loses its dots, which
  // leaves "1/x.prt" after "deep/". "library" begins with "lib" too, but no '/' follows there.
  const std::string inside = at + "deep/1/x.prt";
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, inside.c_str()), "1/x.prt");
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, (at + "lib/x.prt").c_str()), "x.prt");
  EXPECT_EQ(drcpFileSkipSourcePath(recipe, (at + "library/x.prt").c_str()), nullptr);
}

TEST_F(drcpSource, TheNewestVersionIsTaken) {
  const auto now = std::filesystem::file_time_type::clock::now();
  for (const char* name : {"bolt.prt.1", "bolt.prt.2", "bolt.prt.3", "bolt.prt.x", "bolt.prtx.9"}) {
    folder.write(name, "");
    std::filesystem::last_write_time(at + name, now);
  }
  // One millisecond has to decide, so whole seconds aren't enough for the comparison. bolt.prt.x
  // is newer still, but its ending doesn't match the pattern.
  std::filesystem::last_write_time(at + "bolt.prt.2", now + std::chrono::milliseconds(1));
  std::filesystem::last_write_time(at + "bolt.prt.x", now + std::chrono::hours(1));
  set("adapter/rpext/r0", "\\.asm\\.[0-9]+$");
  set("adapter/rpext/r1", "\\.[0-9]+$");
  set("adapter/srcPath/0", at);

  EXPECT_EQ(sourceName("bolt.prt.1"), "bolt.prt:RpExt:\\.[0-9]+$:Part:p");
  EXPECT_EQ(sourceName("bolt.prt"), "bolt.prt:Part:p");
  // The search first finds bolt.prt.1 itself. Its name then turns into "bolt.prt" with the pattern
  // r1, and a second search takes the newest match.
  EXPECT_EQ(find("bolt.prt.1"), "bolt.prt.2");
  EXPECT_EQ(find("bolt.prt:RpExt:\\.[0-9]+$"), "bolt.prt.2");
}

TEST_F(drcpSource, ExtensionsAreCutByPattern) {
  set("adapter/rmext/r0", "^a");  // matches at the start, so nothing is removed
  set("adapter/rmext/r1", "[");
  set("adapter/rmext/r2", "\\.\\(prt\\|asm\\)");
  // r2 matches ".prt", and everything from there on is cut, ".3" included. The faulty r1 doesn't
  // keep r2 from being tried.
  dpgOwned<char> cut(drcpFileRemoveExtension(recipe, "a.prt.3"));
  EXPECT_STREQ(cut.get(), "a");
  EXPECT_EQ(dpgErrorGetLastCode(), 10012) << "the second pattern is wrong";
}

}  // namespace
