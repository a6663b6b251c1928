/*
 * Tests how source files are found, named and stripped of extensions under the settings of a
 * recipe. For each test the fixture creates a temporary folder with a small recipe and opens it;
 * the test then adds files and sets values below `adapter` before it calls the functions. Found
 * paths are compared relative to that folder.
 */
#include "driver/drcp/source.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "driver/drcp/recipe.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dreg/registry.h"

namespace {

class drcpSource : public testing::Test {
 protected:
  drcpSource() {
    std::string pattern = testing::TempDir() + "drcpXXXXXX";
    // mkdtemp replaces the X's in `pattern` itself. The canonical form has no symbolic links, so
    // the prefix comparison in Find() also works where the temporary folder is reached through a
    // link.
    folder = std::filesystem::canonical(mkdtemp(pattern.data()));
    setenv("KSTEL_CONV_RECIPE", folder.c_str(), 1);
    Make("conv.ksr", "file=conv-ksr\nver=5\nadapter/x=1\n");
    recipe = drcpFileOpen("conv", nullptr);
  }
  ~drcpSource() override {
    drcpFileClose(recipe);
    std::filesystem::remove_all(folder);
  }

  void Make(const std::string& name, const char* text = "") const {
    std::filesystem::path path = folder + "/" + name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << text;
  }
  void Set(const char* path, const std::string& value) const {
    drcpNodeSetValuePath(recipe->root, path, value.c_str());
  }
  // The file that is found, without the test's folder.
  std::string Find(const std::string& name, const char* reference = nullptr) const {
    dpgOwned<char> found(drcpFileFindSourceFile(recipe, name.c_str(), reference));
    if (!found) return "";
    std::string path = found.get();
    // The extra 1 skips the slash. A path outside the folder is returned whole, so that a test
    // shows it.
    return path.compare(0, folder.size(), folder) == 0 ? path.substr(folder.size() + 1) : path;
  }
  std::string SourceName(const char* file) const {
    dpgOwned<char> name(drcpFileCreateSourceName(recipe, file, nullptr, "p", nullptr));
    return name.get();
  }

  std::string folder;
  drcpFile* recipe;
};

TEST_F(drcpSource, SearchOrder) {
  Make("near/bolt.prt");
  Make("lib/bolt.prt");
  Make("lib/nut.prt");
  Make("deep/1/2/nut.prt");
  Make("deep/1/2/pin.prt");
  // A link back to an ancestor: a deep search that followed it would go round in circles.
  std::filesystem::create_directory_symlink(folder + "/deep", folder + "/deep/1/circle");
  Set("adapter/srcPath/0", folder + "/lib");
  // The "..." asks for a search of the subfolders too, which is how pin.prt is found two levels
  // down.
  Set("adapter/srcPath/1", folder + "/deep/...");
  Set("adapter/srcPath/3", folder + "/near");  // behind a gap: not read

  const std::string reference = folder + "/near/top.asm";
  // The reference's folder comes before the search paths. top.asm itself doesn't exist.
  EXPECT_EQ(Find("bolt.prt", reference.c_str()), "near/bolt.prt");
  EXPECT_EQ(Find("bolt.prt"), "lib/bolt.prt");
  EXPECT_EQ(Find("nut.prt"), "lib/nut.prt");
  EXPECT_EQ(Find("pin.prt"), "deep/1/2/pin.prt");
  EXPECT_EQ(Find("absent.prt"), "");
  EXPECT_EQ(Find(folder + "/lib/../lib/nut.prt"), "lib/nut.prt");
  EXPECT_EQ(Find("/nut.prt"), "") << "an absolute name isn't searched";
  // No any.prt was made: a name with a workspace is cut at the colon and returned without a
  // search.
  EXPECT_EQ(Find("any.prt:WkSp:space"), "any.prt");

  const std::string inside = folder + "/deep/1/x.prt";
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, inside.c_str()), "1/x.prt");
  EXPECT_STREQ(drcpFileSkipSourcePath(recipe, (folder + "/lib/x.prt").c_str()), "x.prt");
  // "library" begins with "lib", but only whole folder names match.
  EXPECT_EQ(drcpFileSkipSourcePath(recipe, (folder + "/library/x.prt").c_str()), nullptr);
}

TEST_F(drcpSource, TheNewestVersionIsTaken) {
  const auto now = std::filesystem::file_time_type::clock::now();
  for (const char* name : {"bolt.prt.1", "bolt.prt.2", "bolt.prt.3", "bolt.prt.x", "bolt.prtx.9"}) {
    Make(name);
    std::filesystem::last_write_time(folder + "/" + name, now);
  }
  // Version 2 is newer by a millisecond, so the time decides and not the higher number 3.
  // bolt.prt.x is newer still, but doesn't fit the pattern.
  std::filesystem::last_write_time(folder + "/bolt.prt.2", now + std::chrono::milliseconds(1));
  std::filesystem::last_write_time(folder + "/bolt.prt.x", now + std::chrono::hours(1));
  Set("adapter/rpext/r0", "\\.asm\\.[0-9]+$");
  Set("adapter/rpext/r1", "\\.[0-9]+$");
  Set("adapter/srcPath/0", folder);

  EXPECT_EQ(SourceName("bolt.prt.1"), "bolt.prt:RpExt:\\.[0-9]+$:Part:p");
  EXPECT_EQ(SourceName("bolt.prt"), "bolt.prt:Part:p");
  EXPECT_EQ(Find("bolt.prt.1"), "bolt.prt.2");
  EXPECT_EQ(Find("bolt.prt:RpExt:\\.[0-9]+$"), "bolt.prt.2");
}

TEST_F(drcpSource, ExtensionsAreCutByPattern) {
  Set("adapter/rmext/r0", "^a");  // matches at the start: doesn't cut
  Set("adapter/rmext/r1", "[");
  // The cut runs from the start of the match to the end of the name, so ".3" goes with ".prt". The
  // invalid pattern before it doesn't stop this one from being tried.
  Set("adapter/rmext/r2", "\\.\\(prt\\|asm\\)");
  dpgOwned<char> cut(drcpFileRemoveExtension(recipe, "a.prt.3"));
  EXPECT_STREQ(cut.get(), "a");
  EXPECT_EQ(dpgErrorGetLastCode(), 10012) << "the second pattern is wrong";
}

}  // namespace
