#include "foundation/drcp/source.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dreg/registry.h"

namespace {

class drcpSource : public testing::Test {
 protected:
  drcpSource() {
    std::string pattern = testing::TempDir() + "drcpXXXXXX";
    folder = std::filesystem::canonical(mkdtemp(pattern.data()));
    setenv("KSTEL_CONV_RECIPE", folder.c_str(), 1);
    make("conv.ksr", "file=conv-ksr\nver=5\nadapter/x=1\n");
    recipe = drcpFileOpen("conv", nullptr);
  }
  ~drcpSource() override {
    drcpFileClose(recipe);
    std::filesystem::remove_all(folder);
  }

  void make(const std::string& name, const char* text = "") const {
    std::filesystem::path path = folder + "/" + name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << text;
  }
  void set(const char* path, const std::string& value) const {
    drcpNodeSetValuePath(recipe->root, path, value.c_str());
  }
  // The file that is found, without the test's folder.
  std::string find(const std::string& name, const char* reference = nullptr) const {
    dpgOwned<char> found(drcpFileFindSourceFile(recipe, name.c_str(), reference));
    if (!found) return "";
    std::string path = found.get();
    return path.compare(0, folder.size(), folder) == 0 ? path.substr(folder.size() + 1) : path;
  }
  std::string sourceName(const char* file) const {
    dpgOwned<char> name(drcpFileCreateSourceName(recipe, file, nullptr, "p", nullptr));
    return name.get();
  }

  std::string folder;
  drcpFile* recipe;
};

TEST_F(drcpSource, SearchOrder) {
  make("near/bolt.prt");
  make("lib/bolt.prt");
  make("lib/nut.prt");
  make("deep/1/2/nut.prt");
  make("deep/1/2/pin.prt");
  std::filesystem::create_directory_symlink(folder + "/deep", folder + "/deep/1/circle");
  set("adapter/srcPath/0", folder + "/lib");
  set("adapter/srcPath/1", folder + "/deep/...");
  set("adapter/srcPath/3", folder + "/near");  // behind a gap: not read

  const std::string reference = folder + "/near/top.asm";
  EXPECT_EQ(find("bolt.prt", reference.c_str()), "near/bolt.prt");
  EXPECT_EQ(find("bolt.prt"), "lib/bolt.prt");
  EXPECT_EQ(find("nut.prt"), "lib/nut.prt");
  EXPECT_EQ(find("pin.prt"), "deep/1/2/pin.prt");
  EXPECT_EQ(find("absent.prt"), "");
  EXPECT_EQ(find(folder + "/lib/../lib/nut.prt"), "lib/nut.prt");
  EXPECT_EQ(find("/nut.prt"), "") << "an absolute name isn't searched";
  EXPECT_EQ(find("any.prt:WkSp:space"), "any.prt");

  const std::string inside = folder + "/deep/1/x.prt";
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, inside.c_str()), "1/x.prt");
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, (folder + "/lib/x.prt").c_str()), "x.prt");
  EXPECT_EQ(drcpFileSkipSourcePath(recipe, (folder + "/library/x.prt").c_str()), nullptr);
}

TEST_F(drcpSource, TheNewestVersionIsTaken) {
  const auto now = std::filesystem::file_time_type::clock::now();
  for (const char* name : {"bolt.prt.1", "bolt.prt.2", "bolt.prt.3", "bolt.prt.x", "bolt.prtx.9"}) {
    make(name);
    std::filesystem::last_write_time(folder + "/" + name, now);
  }
  std::filesystem::last_write_time(folder + "/bolt.prt.2", now + std::chrono::milliseconds(1));
  std::filesystem::last_write_time(folder + "/bolt.prt.x", now + std::chrono::hours(1));
  set("adapter/rpext/r0", "\\.asm\\.[0-9]+$");
  set("adapter/rpext/r1", "\\.[0-9]+$");
  set("adapter/srcPath/0", folder);

  EXPECT_EQ(sourceName("bolt.prt.1"), "bolt.prt:RpExt:\\.[0-9]+$:Part:p");
  EXPECT_EQ(sourceName("bolt.prt"), "bolt.prt:Part:p");
  EXPECT_EQ(find("bolt.prt.1"), "bolt.prt.2");
  EXPECT_EQ(find("bolt.prt:RpExt:\\.[0-9]+$"), "bolt.prt.2");
}

TEST_F(drcpSource, ExtensionsAreCutByPattern) {
  set("adapter/rmext/r0", "^a");  // matches at the start: doesn't cut
  set("adapter/rmext/r1", "[");
  set("adapter/rmext/r2", "\\.\\(prt\\|asm\\)");
  dpgOwned<char> cut(drcpFileRemoveExtension(recipe, "a.prt.3"));
  EXPECT_STREQ(cut.get(), "a");
  EXPECT_EQ(dpgErrorGetLastCode(), 10012) << "the second pattern is wrong";
}

}  // namespace
