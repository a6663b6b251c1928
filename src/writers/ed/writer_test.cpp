/*
 * Checks the .ed text that dvfEd1Write produces by writing a small assembly and reading the file
 * back through `folder`. The fixture builds a library with one part and a top node with two
 * instances of it. Tests change a few fields first, call the writer in mode 1 or 2, and then
 * compare records, names or the error text.
 */
#include "writers/ed/writer.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "foundation/dreg/registry.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_bare_file.h"

namespace {

// The assembly "top" contains the part "bolt" twice.
struct EdTest : testing::Test, dvfTestBareFile {
  EdTest() {
    recipe.adapter = dregNodeCreate("adapter");
    file.outputName = "top";
    file.shapeExtension = ".ol";
    dvfAssemblySetName(library, "parts");
    dvfFileLibraryPush(&file, library);
    bolt = dvfAssemblyCreate();
    dvfAssemblySetName(bolt, "bolt");
    dvfAssemblyAddChild(library, bolt);
    file.top = dvfAssemblyCreate();
    dvfAssemblySetName(file.top, "top");
    for (dvfAssembly*& node : placed) {
      node = dvfAssemblyCreate();
      dvfAssemblySetAssemblyInstance(node, bolt);
      dvfAssemblyAddChild(file.top, node);
    }
  }
  ~EdTest() override {
    // The top node was never pushed to the libraries, so it needs a deletion of its own; `library`
    // goes with `file.libraries`.
    dvfAssemblyDelete(file.top);
    dvfAssemblyDeleteTree(file.libraries);
    dregNodeDelete(recipe.adapter);
  }

  dvfAssembly* library = dvfAssemblyCreate();
  dvfAssembly* bolt;
  dvfAssembly* placed[2];
};

TEST_F(EdTest, Records) {
  dvfAssemblySetShapeFileName(bolt, "bolt.???");
  const float box[6] = {0, 0, 0, 1, 2, 3}, red[3] = {1, 0, 0};
  std::copy(box, box + 6, bolt->boundingBox);
  bolt->appearance = dappFileGetColourAppearance(file.appearances, red);
  // A record is one line, so the line break in the value has to come out as a space.
  dvfItemAddAttribute(&file, &bolt->attributes, "Note", "two\nlines");
  for (const char* mass : {"1", "2"}) {
    dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(bolt, "Mass");
    dvfAttributeGroupAddValue(&file, group, "kg", mass);
    dvfAssemblyAddAttributeGroup(bolt, group);
  }
  dvfAssemblySetId(placed[1], "9");
  placed[1]->transform[0] = -1;  // a mirror
  // Element 13 is the shift along y, which returns as the fifth number of "location".
  placed[1]->transform[13] = 0.25;
  placed[1]->displayFlags = DVF_HIDE_SELF;
  ASSERT_EQ(dvfEd1Write(&file, 2), 1);
  const std::string text = folder.read("top.ed");
  // Record numbers are compared here alone, up to the record with number 9. They run on across all
  // kinds of records: "N 4 3" and "V 5 3" are the name and value of property 3, which itself
  // points to record 1.
  EXPECT_EQ(text.substr(0, text.find("C 9 ")), R"(C 1 0
I 2 1 0 0 top
P 3 1
N 4 3 0 0 Length_Unit
V 5 3 0 0 M
P 6 1
N 7 6 0 0 location
V 8 6 0 0 0.0 0.0 0.0 0.0 0.0 0.0
)");
  // Joins a name and its value into one line and drops the numbers, so that "N 4 3 0 0
  // Length_Unit" and "V 5 3 0 0 M" become "Length_Unit = M". The text passed in begins with a line
  // break; for that empty line, line[0] is the terminating null character and matches nothing.
  const auto withoutNumbers = [](const std::string& records) {
    std::string result;
    std::istringstream lines(records);
    for (std::string line; std::getline(lines, line);) {
      if (line[0] == 'N') result += line.substr(line.find(" 0 0 ") + 5);
      if (line[0] == 'V') result += " = " + line.substr(line.find(" 0 0 ") + 5) + "\n";
      if (line[0] == 'I') result += line.substr(line.find(" 0 0 ") + 5) + "\n";
      if (line[0] == 'T') result += line.substr(line.rfind(' ')) + "\n";
    }
    return result;
  };
  EXPECT_EQ(withoutNumbers(text.substr(text.find("\nI", text.rfind("C ")))), R"(bolt_1
Length_Unit = M
ksCid = 9
scale = 1.000000 1.000000 -1.000000
location = 180.000000 0.000000 0.000000 0.000000 0.250000 0.000000 -1.000000
color = 0.850000 0.000000 0.000000 1
bbox = 0 0 0 1 2 3 M
shapesource = bolt.ol
RenderEnable = 0
Note = two lines
kg = 1
kg = 2
)") << text;
  EXPECT_EQ(text.find("\nT "), text.rfind("\nT "));  // a group is named once
}

TEST_F(EdTest, NamesFilesFromItsOwnFolder) {
  folder.write("sub/made", "");
  file.outputName = "sub/top";
  dvfViewable* drawing = dvfViewableCreate(DVF_VIEWABLE_DRAWING);
  // The drawing lies beside the .ed file, so its folder must be dropped. The space before
  // "plan.pdf" in the search below keeps "sub/plan.pdf" from matching.
  dvfViewableSetFileName(drawing, "sub/plan.pdf");
  dvfAssemblyAddViewable(file.top, drawing);
  ASSERT_EQ(dvfEd1Write(&file, 2), 1);
  EXPECT_NE(folder.read("sub/top.ed").find(" plan.pdf\n"), std::string::npos);
}

TEST_F(EdTest, HidesWhatOnlySomeStatesShow) {
  placed[1]->relation = DVF_RELATION_SUBSTITUTE;
  ASSERT_EQ(dvfEd1Write(&file, 2), 1);
  EXPECT_NE(folder.read("top.ed").find(" RenderEnable\n"), std::string::npos);
}

TEST_F(EdTest, OldestViewersKnowOneType) {
  placed[0]->componentType = 5;
  placed[1]->componentType = 29;
  ASSERT_EQ(dvfEd1Write(&file, 1), 1);
  EXPECT_NE(folder.read("top.ed").find("\nC 9 1\n"), std::string::npos);
  EXPECT_NE(folder.read("top.ed").find(" 1 29\n"), std::string::npos);
}

TEST_F(EdTest, AFailureLeavesNoFile) {
  dvfAssemblySetName(file.top, nullptr);
  EXPECT_EQ(dvfEd1Write(&file, 2), 0);
  // With the name restored, the next failure has to come from the disk.
  dvfAssemblySetName(file.top, "top");
  const FullDisk disk(100);
  EXPECT_EQ(dvfEd1Write(&file, 2), 0);
  EXPECT_FALSE(folder.has("top.ed"));
  EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with("top.ed]: File too large\n"));
}

}  // namespace
