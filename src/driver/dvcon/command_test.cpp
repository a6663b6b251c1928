#include "driver/dvcon/command.h"

#include <gtest/gtest.h>

#include <vector>

#include "driver/dvcon/state.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

class Commands : public testing::Test {
 protected:
  void SetUp() override { reset(); }
  void TearDown() override { reset(); }
  static void reset() {
    dvconCommandsReset();
    dvconRunState = dvconRun();
  }

  static void add(dvconCommand* owner, const char* file, int32_t level = 1, bool nested = false,
                  const dvconCommand* after = nullptr) {
    dvconCommandFileAdd(owner, {.file = file, .level = level, .nested = nested}, after);
  }
  static std::string files(const dvconCommand* owner) {
    std::string names;
    for (const dvconCommand* entry = owner->children; entry; entry = entry->next) {
      names += std::string(entry->file) + (entry->nested ? "*" : "") +
               std::to_string(entry->level) + " ";
    }
    return names;
  }
};

TEST_F(Commands, AModelIsListedOnceAtItsLowestLevel) {
  add(&dvconRoot, "a", 3);
  add(&dvconRoot, "b", 1);
  add(&dvconRoot, "a", 2);
  add(&dvconRoot, "a", 4);
  add(&dvconRoot, "a", 4, true);  // counts as a different request
  EXPECT_EQ(files(&dvconRoot), "a2 b1 a*4 ");
}

TEST_F(Commands, NewRequestsRunRightAfterTheOneThatAsked) {
  for (const char* file : {"a", "b", "c", "d"}) add(&dvconRoot, file);
  const dvconCommand* asking = dvconRoot.children;
  add(&dvconRoot, "x", 2, false, asking);
  EXPECT_EQ(files(&dvconRoot), "a1 x2 b1 c1 d1 ");
  add(&dvconRoot, "d", 2, false, asking);
  EXPECT_EQ(files(&dvconRoot), "a1 d1 x2 b1 c1 ");
  add(&dvconRoot, "d", 2, false, asking);
  add(&dvconRoot, "a", 2, false, asking->next);  // precedes the asking request already
  add(&dvconRoot, "e");
  EXPECT_EQ(files(&dvconRoot), "a1 d1 x2 b1 c1 e1 ");
}

TEST_F(Commands, DefaultsComeFromTheRun) {
  dvconRunState.recipeName = "my";
  dvconRunState.outputName = "once";
  dvconRunState.outputPath = "/out";
  add(&dvconRoot, "a");
  add(&dvconRoot, "b");
  const dvconCommand* first = dvconRoot.children;
  EXPECT_STREQ(first->recipe, "my");
  EXPECT_STREQ(first->outputName, "once");
  EXPECT_STREQ(first->outputDirectory, "/out");
  EXPECT_EQ(first->next->outputName, nullptr);
}

TEST_F(Commands, AStructureFileAsksForItsSeparateModels) {
  const struct {
    const char* name;
    uint32_t outputFlags;
    int32_t depth;
    const char* atTop;
    const char* below;
  } cases[] = {
      {"own structure files", DVF_OUTPUT_LINK, -1, "top.asm1 ", "part.prt2 "},
      {"merged into the asking one", 0, -1, "top.asm1 ", "part.prt*2 "},
      {"too deep", DVF_OUTPUT_LINK, 1, "top.asm1 ", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    reset();
    dvconRunState.depth = c.depth;
    add(&dvconRoot, "top.asm");
    char partName[] = "part.prt", ownName[] = "top.asm", textureName[] = "wood.png";
    dvfSource texture = {}, part = {}, self = {};
    texture.kind = DVF_SOURCE_TEXTURE;
    texture.path = textureName;
    part.kind = DVF_SOURCE_SEPARATE;
    part.path = partName;
    part.level = 1;
    part.next = &texture;
    self.kind = DVF_SOURCE_SEPARATE;  // the asking model itself, which must not be requested again
    self.path = ownName;
    self.next = &part;
    dvfFile file = {};
    file.outputFlags = c.outputFlags;
    file.sources = &self;
    dvconCurrent = dvconRoot.children;
    dvconCurrent->structureFile = &file;

    dvconCommandFilesCollect(dvconCurrent);
    EXPECT_EQ(files(&dvconRoot), c.atTop);
    EXPECT_EQ(files(dvconCurrent), c.below);
    EXPECT_EQ(files(&dvconTextures), "wood.png1 ");
    EXPECT_EQ(dvconFileCacheGet(), &file);
  }
}

}  // namespace
