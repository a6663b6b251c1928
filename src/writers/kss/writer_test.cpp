/*
 * Builds a small assembly in memory, writes it as a structure file into a test folder and compares
 * the XML text or the bytes with literals. The fixture holds two definitions in libraries, which a
 * test changes before it calls dvfEd2Write. order() has to come before that call, because the
 * constructor leaves the library of top in front of that of bolt. Some tests read the result back
 * with dvfEd2ReadContents, also after cutting it short, or give the reader bytes composed by hand.
 * The symbol table and the integer encoding are also tested without a file.
 */
#include "writers/kss/writer.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/string_table.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dreg/registry.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/kss/encoding.h"
#include "writers/test_bytes.h"

namespace {

// A job whose assembly "top" contains the part "bolt" twice.
struct KssTest : testing::Test, dvfTestBareFile {
  KssTest() {
    file.outputName = "top";
    file.shapeExtension = ".ol";
    bolt = define("bolt");
    // The extension is a placeholder: the writer puts file.shapeExtension in its place, so the
    // structure files name "bolt.ol".
    dvfAssemblySetShapeFileName(bolt, "bolt.???");
    const float box[6] = {0, 0, 0, 1, 2, 3};
    std::copy(box, box + 6, bolt->boundingBox);
    file.rootDefinition = top = define("top");
    // The first component keeps the transform it was created with, so its translation isn't
    // written. The second lies at x = 0.25, which gives translation="0.25,0,0".
    place("7", 0);
    place("9", 0.25);
  }
  // The definitions hang below their libraries and the placed components below top, so the
  // tear-down starts from the list of libraries.
  ~KssTest() override { dvfAssemblyDeleteTree(file.libraries); }

  // Gives each definition a library of its own, so that order() can move one without the other.
  // Returns the definition, not the library, which stays reachable as its parent.
  dvfAssembly* define(const char* name) {
    dvfAssembly* library = dvfAssemblyCreate();
    dvfAssemblySetName(library, (std::string("lib_") + name).c_str());
    dvfFileLibraryPush(&file, library);
    dvfAssembly* node = dvfAssemblyCreate();
    dvfAssemblySetName(node, name);
    dvfAssemblyAddChild(library, node);
    return node;
  }
  // Adds a component at the end of top that shows the bolt. Element 12 of the matrix is the x part
  // of its translation. The tests rely on the order of the calls: firstChild is "7" and lastChild
  // is "9" until a test places another.
  dvfAssembly* place(const char* id, double x) {
    dvfAssembly* node = dvfAssemblyCreate();
    dvfAssemblySetId(node, id);
    dvfAssemblySetAssemblyInstance(node, bolt);
    node->transform[12] = x;
    dvfAssemblyAddChild(top, node);
    return node;
  }
  // Moves the definition of the bolt to the front of the libraries, since definitions must come
  // before the components that use them.
  void order() {
    dvfAssembly* boltLibrary = bolt->parent;
    // The library has to leave its old place in the list before it is pushed again.
    dvfAssemblyUnlink(boltLibrary);
    dvfFileLibraryPush(&file, boltLibrary);
  }
  std::string written() { return folder.read("top.kss"); }

  dvfAssembly* bolt;
  dvfAssembly* top;
};

TEST_F(KssTest, Xml) {
  order();
  file.outputFlags = DVF_OUTPUT_ASCII_ED;
  const float red[3] = {1, 0, 0};
  // The changes go to the second component only, so the first one shows in the expected text which
  // attributes are left out when nothing is set.
  dvfAssembly* second = top->lastChild;
  second->appearance = dappFileGetColourAppearance(file.appearances, red);
  // A quaternion can't express a mirror, so the orientation is written as the nine numbers of a
  // matrix. A plain rotation needs four, as the test Views shows.
  second->transform[0] = -1;  // a mirror
  // The name has characters that need escaping and two that XML doesn't allow. The line feed
  // becomes &#10;, while the byte 1 and the three bytes of U+FFFF become one '?' each. The '>'
  // stays as it is.
  dvfAssemblySetName(second, "a<b>\"&\n\x01\xEF\xBF\xBF");
  // Both faces get the same appearance. The lists must still have one entry for each face:
  // face_id="f1,f2" goes with appearance_index="0,0" and the count 2.
  for (const char* face : {"f1", "f2"}) {
    dvfAssemblyAddFaceAppearance(second, second->appearance, face);
  }
  // The group gets a section of its own, with its name as the description. The section without a
  // description holds the properties of the adapter, which belong to top.
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(second, "Mass");
  dvfAttributeGroupAddValue(&file, group, "kg", "0.5");
  dvfAssemblyAddAttributeGroup(second, group);

  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  // An index_offset counts from the previous entry, beginning just before the first, and is left
  // out if it is 1. The component bolt has index 0 and top has index 1, so a section that starts
  // with top has the offset 2. In the same way, the second component in top has the offset 2.
  EXPECT_EQ(written(), R"xml(<KS_FILE type="KSS" version="0304">
<section_index>
  <internal_section type="2"/>
  <internal_section type="3"/>
  <internal_section type="3" description="Mass"/>
</section_index>
<section_structure>
  <appearance_table>
    <appearance base_color="1,0,0"/>
  </appearance_table>
  <component name="bolt">
    <shape_source file_name="bolt.ol" bbox="0,0,0,1,2,3"/>
  </component>
  <component name="top">
    <component_instance index="0" id="7"/>
    <component_instance index="0" translation="0.25,0,0" orientation="-1,0,0,0,1,0,0,0,1" id="9" name="a&lt;b>&quot;&amp;&#10;??" face_appearance_overrides="2" face_id="f1,f2" appearance_index="0,0">
      <appearance_override index="0"/>
    </component_instance>
  </component>
</section_structure>
<section_properties>
  <property_component_ref index_offset="2">
    <property name="Adapter_name" value="&lt;unknown program>"/>
    <property name="Adapter_version" value="7.0.0.0 - (17.0.0.25)"/>
    <property name="Adapter_platform" value="x64_windows"/>
  </property_component_ref>
</section_properties>
<section_properties>
  <property_component_ref index_offset="2">
    <property_instance_ref index_offset="2">
      <property name="kg" value="0.5"/>
    </property_instance_ref>
  </property_component_ref>
</section_properties>
</KS_FILE>
)xml");
}

// The sections have the order in which their groups are found, and so have the components in each
// section.
TEST_F(KssTest, GroupsSortedByName) {
  order();
  file.outputFlags = DVF_OUTPUT_ASCII_ED;
  // The owners and names are mixed on purpose: B comes before A for the last component, and bolt,
  // which is written first, comes last here.
  const struct {
    dvfAssembly* owner;
    const char* group;
  } groups[] = {{top->lastChild, "B"},
                {top->firstChild, "A"},
                {top->lastChild, "A"},
                {top, "B"},
                {bolt, "A"}};
  for (const auto& g : groups) {
    dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(g.owner, g.group);
    // The value repeats the name of the group, so a value in the wrong section would show in the
    // text.
    dvfAttributeGroupAddValue(&file, group, "in", g.group);
    dvfAssemblyAddAttributeGroup(g.owner, group);
  }
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  const std::string text = written();
  // Finds where the second properties section starts, by searching from one character after the
  // start of the first. This bounds the text of section A below.
  const size_t second = text.find("<section_properties>", text.find("<section_properties>") + 1);
  // The bolt is met first and brings A. Then top brings the section without a description, for the
  // adapter, and after it B.
  EXPECT_EQ(text.substr(0, text.find("<section_structure>")),
            R"xml(<KS_FILE type="KSS" version="0304">
<section_index>
  <internal_section type="2"/>
  <internal_section type="3" description="A"/>
  <internal_section type="3"/>
  <internal_section type="3" description="B"/>
</section_index>
)xml");
  // Here bolt, top and the two components in top follow each other without a gap, so no offset is
  // written. Although top has no value of its own in A, its element is needed to hold those of its
  // components.
  EXPECT_EQ(
      text.substr(text.find("<section_properties>"), second - text.find("<section_properties>")),
      R"xml(<section_properties>
  <property_component_ref>
    <property name="in" value="A"/>
  </property_component_ref>
  <property_component_ref>
    <property_instance_ref>
      <property name="in" value="A"/>
    </property_instance_ref>
    <property_instance_ref>
      <property name="in" value="A"/>
    </property_instance_ref>
  </property_component_ref>
</section_properties>
)xml");
  // Group B skips bolt and the first component in top, so both offsets are 2. The text is searched
  // for, since the section for the adapter comes before it.
  EXPECT_NE(text.find(R"xml(<section_properties>
  <property_component_ref index_offset="2">
    <property name="in" value="B"/>
    <property_instance_ref index_offset="2">
      <property name="in" value="B"/>
    </property_instance_ref>
  </property_component_ref>
</section_properties>
)xml"),
            std::string::npos)
      << text;
}

// The table contains only the appearances that the file uses, the newest first.
TEST_F(KssTest, AppearancesHaveNumbersOfTheFile) {
  order();
  file.outputFlags = DVF_OUTPUT_ASCII_ED;
  const float colours[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  dappAppearance* red = dappFileGetColourAppearance(file.appearances, colours[0]);
  // Nothing uses green. It is created between the other two so that a number taken from the whole
  // list, rather than from the table of the file, would be wrong.
  dappFileGetColourAppearance(file.appearances, colours[1]);
  dappAppearance* blue = dappFileGetColourAppearance(file.appearances, colours[2]);
  top->firstChild->appearance = red;
  top->lastChild->appearance = blue;
  // This must come after the line that colours lastChild, because the new component becomes the
  // last child. The components then use red, blue and red. With blue as 0 and red as 1, that gives
  // "101".
  place("11", 0)->appearance = red;
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  const std::string text = written();
  EXPECT_NE(text.find(R"xml(  <appearance_table>
    <appearance base_color="0,0,1"/>
    <appearance base_color="1,0,0"/>
  </appearance_table>
)xml"),
            std::string::npos)
      << text;
  std::string numbers;
  const std::string reference = "<appearance_override index=\"";
  // Collects the digit after each reference. The assignment in the index moves `at` to that digit,
  // from where the next search goes on. One character is enough, as the table has only two
  // entries.
  for (size_t at = 0; (at = text.find(reference, at)) != std::string::npos;) {
    numbers += text[at += reference.size()];
  }
  EXPECT_EQ(numbers, "101");
}

TEST_F(KssTest, Views) {
  order();
  file.outputFlags = DVF_OUTPUT_ASCII_ED;
  // A quarter turn about x: the y axis goes to z, and z to -y. Its quaternion has sin 45° and cos
  // 45° as the parts that aren't 0, hence 0.70710677 twice in single precision.
  const double aboutX[16] = {1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1};
  // The first letter selects the case. FRONT keeps its initial matrix and so has no orientation,
  // REJECTED must not appear, and TOP is turned. The test removes the views itself at the end,
  // since the destructor of KssTest deletes only the libraries.
  for (const char* name : {"FRONT", "REJECTED", "TOP"}) {
    dvfViewState* view = dvfViewStateCreate();
    dvfViewStateSetName(view, name);
    dvfFileAddState(&file, view);
    if (*name == 'R') view->flags = DVF_VIEW_REJECTED;
    if (*name == 'T') std::copy(aboutX, aboutX + 16, view->matrix);
  }
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  EXPECT_NE(written().find(R"xml(  <component name="top">
    <view name="FRONT"/>
    <view name="TOP" orientation="0.70710677,0,0,0.70710677"/>
    <component_instance)xml"),
            std::string::npos)
      << written();
  while (file.views) dvfStateRemove(file.views);
}

// Older files don't contain elements that their viewers don't know.
TEST_F(KssTest, Viewables) {
  order();
  // Creates a viewable and attaches it to bolt. The returned pointer serves only to fill in
  // further details; the test doesn't delete the viewable.
  const auto add = [this](uint8_t kind, const char* fileName) {
    dvfViewable* viewable = dvfViewableCreate(kind);
    dvfViewableSetFileName(viewable, fileName);
    dvfAssemblyAddViewable(bolt, viewable);
    return viewable;
  };
  dvfViewable* drawing = add(DVF_VIEWABLE_DRAWING, "bolt.hpg");
  dvfViewableSetName(drawing, "A & B");
  dvfViewableSetNotLast(drawing, 1);
  // The sheet separates the first two cases: version 5 writes the drawing as an empty element,
  // while version 7 adds a drawing_sheet to it.
  dvfSheet* sheet = dvfViewableAddSheet(drawing);
  sheet->paperSize = 1;
  sheet->unit = 2;
  sheet->width = 297;
  sheet->height = 210;
  dvfViewable* schematic = add(DVF_VIEWABLE_SCHEMATIC, "bolt.sch");
  dvfViewableFile* picture = dvfViewableFileCreate();
  // The name is assigned directly to the field, without a setter, so it gets a heap copy instead
  // of the literal. The test itself doesn't free it.
  picture->fileName = strdup("bolt.png");
  dvfViewableAddFile(schematic, picture);
  // Fills the language attributes without the prefix src_. Those with the prefix aren't set, but
  // are still written, with empty values.
  dvfViewableSetLangInfo(schematic, "en", "en.xlf", "Bolt");
  // The schematic was added second, so it is reached as the successor of the drawing.
  dvfViewableSetName(dvfAssemblyDetailsGet(bolt).viewables->next, "S");
  add(DVF_VIEWABLE_DOCUMENT, nullptr);

  dregNode* adapter = dregNodeCreate("adapter");
  // The recipe only borrows this node. The end of the test resets the pointer before it deletes
  // the node, so that the recipe doesn't keep a dangling one.
  recipe.adapter = adapter;
  // Each case sets the viewer and the version together. The first two texts run up to
  // </component>, so they also prove that no element for the schematic follows the drawing.
  const struct {
    const char* viewer;
    int mode;
    const char* expected;
  } cases[] = {
      {"905", 5, R"xml(
    <drawing_source file_name="bolt.hpg" name="A &amp; B"/>
  </component>)xml"},
      {"1400", 7, R"xml(
    <drawing_source file_name="bolt.hpg" name="A &amp; B">
      <drawing_sheet paper_type="1" paper_unit="2" paper_size="297,210"/>
    </drawing_source>
  </component>)xml"},
      {"1500", 8, R"xml(
    </drawing_source>
    <additional_files>
      <additional_file file_name="bolt.png"/>
    </additional_files>
    <illustrationschematic file_name="bolt.sch" name="S"/>
    <image_illustration_languages file_source="bolt.sch" language_code="en" language_xliff_file="en.xlf" publish_name="Bolt" src_language_code="" src_language_xliff_file="" src_publish_name=""/>
  </component>)xml"},
  };
  for (const auto& c : cases) {
    drcpNodeSetValuePath(adapter, "outputKStel", c.viewer);
    file.outputFlags = DVF_OUTPUT_ASCII_ED;
    ASSERT_EQ(dvfEd2Write(&file, c.mode), 1);
    EXPECT_NE(written().find(c.expected), std::string::npos) << c.viewer << written();
    // The same content is written once more as a binary file. Only the success is checked here.
    file.outputFlags = 0;
    EXPECT_EQ(dvfEd2Write(&file, c.mode), 1);
  }
  recipe.adapter = nullptr;
  dregNodeDelete(adapter);
}

TEST_F(KssTest, NamesStates) {
  order();
  file.outputFlags = DVF_OUTPUT_ASCII_ED | DVF_OUTPUT_AUTHOR_STATE;
  // Adds an item with one state to top. All items are marked as default and have the label "7",
  // which is written as the id; only the type of the state tells whether it is set.
  const auto add = [this](uint8_t kind, const char* name, uint8_t type) {
    dvfStateItem* item = dvfStateItemCreate();
    item->kind = kind;
    item->isDefault = 1;
    item->group = dvfStateGroupCreate();
    item->group->kind = kind;
    dvfStateItemSetName(item, name);
    dvfStateItemSetLabel(item, "7");
    dvfState* state = dvfStateCreate();
    state->type = type;
    dvfStateListAppend(item->group, state);
    dvfStateAddItem(top, item);
  };
  add(DVF_STATE_KIND_EXPLODE, "Apart", DVF_STATE_TYPE_SET);
  add(DVF_STATE_KIND_SECTION, "Refused", DVF_STATE_TYPE_UNSET);
  add(DVF_STATE_KIND_THUMBNAIL, "Thumbnail", DVF_STATE_TYPE_SET);
  add(DVF_STATE_KIND_COMBINED, "All", DVF_STATE_TYPE_SET);
  add(DVF_STATE_KIND_OLD_REPRESENTATION, "Old\none", DVF_STATE_TYPE_SET);
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  // The refused section and the thumbnail have no element. Even so, the file after top.ksa is
  // top_3.ksa: the number 2 is used up without a file. Only the explode state is written with
  // default="true".
  EXPECT_NE(written().find(R"xml(
    <model_explode_state name="Apart" file_name="top.ksa" id="7" default="true"/>
    <model_view_state name="All" file_name="top_3.ksa" id="7"/>
    <model_alternate_rep name="Old&#10;one" file_name="top_4.ksa" id="7"/>
    <component_instance)xml"),
            std::string::npos)
      << written();
  EXPECT_TRUE(folder.has("top.ksa"));
  EXPECT_FALSE(folder.has("top_2.ksa"));

  // The oldest version names some states in a text file beside the structure file.
  ASSERT_EQ(dvfEd2Write(&file, 2), 1);
  // The line feed in the name would end the record, so it becomes a space here, whereas XML keeps
  // it as &#10;.
  EXPECT_EQ(folder.read("top.etb"), "0<@@>top<@@>model<@@><@@>Old one<@@>top_4.ksa<@@>1\n");
  dvfStructureContents oldest;
  ASSERT_TRUE(dvfEd2ReadContents((folder.path + "top.kss").c_str(), &oldest));
  // The reader follows the text file: first come the names in the structure file itself, then
  // top.etb, and after it top_4.ksa, which the text file names.
  EXPECT_EQ(oldest.shapes,
            (std::vector<std::string>{"bolt.ol", "top.ksa", "top_3.ksa", "top.etb", "top_4.ksa"}));
  for (const uint32_t flags : {uint32_t{DVF_OUTPUT_ASCII_ED}, 0u}) {
    // The author state stays on in both rounds, so XML and binary are the only difference, and the
    // two must give the same names. Version 4 needs no text file, so top.etb is missing from the
    // list.
    file.outputFlags = flags | DVF_OUTPUT_AUTHOR_STATE;
    dvfStructureContents contents;
    ASSERT_EQ(dvfEd2Write(&file, 4), 1);
    ASSERT_TRUE(dvfEd2ReadContents((folder.path + "top.kss").c_str(), &contents));
    EXPECT_EQ(contents.shapes,
              (std::vector<std::string>{"bolt.ol", "top.ksa", "top_3.ksa", "top_4.ksa"}));
  }
}

TEST_F(KssTest, BinaryLayout) {
  order();
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  const std::string bytes = written();
  ASSERT_EQ(bytes.substr(0, 10), "KS-KSS0304");
  ASSERT_EQ(numberAt(bytes, 10), 32u);  // 18 and two index entries of 7 bytes
  ASSERT_EQ(numberAt(bytes, 14, 2), 2u);
  // The length is in the last four bytes of a 7-byte index entry. The entries start at 18 and 25,
  // so the lengths are at 21 and 28. Together with the 32 bytes before the sections they must make
  // up the whole file.
  const uint32_t length = numberAt(bytes, 21);
  ASSERT_EQ(32 + length + numberAt(bytes, 28), bytes.size());

  // The bounding box as six floats of 4 bytes. The explicit size is needed because the literal
  // contains zeros, which would otherwise end the string.
  const std::string box("\0\0\0\0\0\0\0\0\0\0\0\0\0\0\x80?\0\0\0@\0\0@@", 24);
  // The translation 0.25, 0, 0 as three doubles of 8 bytes. The first component has none, which is
  // why it is so much shorter below.
  const std::string translation("\0\0\0\0\0\0\xD0?\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 24);
  const auto raw = [](const char* text, size_t size) { return std::string(text, size); };
  const std::string expected = raw("\x02\x80", 2) +                   // section_structure
                               raw("\x20\x82\x05\x08", 4) + "bolt" +  // component
                               raw("\x23\x12\x20\x01\x0E", 5) + "bolt.ol" + box +
                               raw("\0\0", 2)                            // shape_source, end
                               + raw("\x20\x82\x04\x06", 4) + "top" +    //
                               raw("\x21\x12\x03\x08\0\x02", 6) + "7" +  // index 0, id
                               raw("\x21\x12\x1B\x0A\0", 5) + translation + "\x02" + "9" +  //
                               raw("\0\0\0\0", 4);
  EXPECT_EQ(inflated(std::string_view(bytes).substr(32, length)), expected);
  // Each section is compressed on its own. The second is only decompressed; its content isn't
  // compared.
  inflated(std::string_view(bytes).substr(32 + length));
}

TEST_F(KssTest, TextsAreUtf8) {
  order();
  dvfAssemblySetName(top, "gr\xF6n.asm");
  dvfAssemblySetId(top->firstChild, "gr\xF6n.asm");  // occurs twice, so it is a symbol
  // This name occurs only once, so it is written in place. Together with the name above, the test
  // covers both ways in which a text gets into the file.
  dvfAssemblySetName(bolt, "bl\xE5");
  ASSERT_EQ(dvfEd2Write(&file, 8), 1);
  const std::string bytes = written();
  const uint32_t length = numberAt(bytes, 21);
  // Both parts are joined before the search, so the checks don't depend on which of them contains
  // a text.
  const std::string content = inflated(std::string_view(bytes).substr(32, length)) +
                              inflated(std::string_view(bytes).substr(32 + length));
  // The byte F6 alone isn't valid UTF-8, so a '?' must replace it.
  EXPECT_NE(content.find("gr?n.asm"), std::string::npos);
  EXPECT_NE(content.find("bl?"), std::string::npos);
  EXPECT_EQ(content.find("gr\xF6n.asm"), std::string::npos);
}

TEST_F(KssTest, AFailureLeavesNoFile) {
  order();
  dvfAssemblySetName(bolt, nullptr);
  EXPECT_EQ(dvfEd2Write(&file, 8), 0);
  EXPECT_FALSE(folder.has("top.kss"));

  // The name must be restored first; otherwise the second call would fail for lack of a name and
  // never show what a failed write does.
  dvfAssemblySetName(bolt, "bolt");
  const FullDisk disk(100);
  EXPECT_EQ(dvfEd2Write(&file, 8), 0);
  EXPECT_FALSE(folder.has("top.kss"));
  // Only the end of the message is compared, because the path of the test folder comes before it.
  EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with("top.kss]: File too large\n"));
}

TEST(KssSymbols, TextsThatOccurTwice) {
  kss::Symbols symbols;
  for (const char* text : {"ab", "ab", "one", "bolt", "bolt", "bolt", "nut", "nut"}) {
    symbols.offer(text);
  }
  // Occurring twice isn't enough for "ab", as a text of two characters doesn't become a symbol.
  // The three of "nut" suffice. The numbers follow the order in which the accepted texts were
  // first offered.
  EXPECT_EQ(symbols.find("ab"), -1);
  EXPECT_EQ(symbols.find("one"), -1);
  EXPECT_EQ(symbols.find("bolt"), 0);
  EXPECT_EQ(symbols.find("nut"), 1);
  // Each symbol takes one byte for its length and then its characters: 5 for "bolt" and 4 for
  // "nut", so 9. A third offer of "bolt" adds nothing.
  EXPECT_EQ(symbols.bytes(), 1u + 4 + 1 + 3);
}

// Each byte holds seven bits, the lowest first, and its top bit says that another follows. For
// example, 300 is 2 * 128 + 44, which gives 44 + 128 = AC and then 02. A value of 32 bits needs up
// to five bytes.
TEST(KssEncoding, Integers) {
  const struct {
    uint32_t value;
    const char* bytes;
  } cases[] = {{127, "\x7F"}, {128, "\x80\x01"}, {300, "\xAC\x02"}, {~0u, "\xFF\xFF\xFF\xFF\x0F"}};
  for (const auto& c : cases) {
    std::string bytes;
    kss::appendVariable(&bytes, c.value);
    EXPECT_EQ(bytes, c.bytes) << c.value;
  }
}

// Before a job overwrites a structure file, it reads from the file to which product it belongs.
TEST_F(KssTest, TellsWhoseItIs) {
  order();
  for (const uint32_t flags : {0u, uint32_t{DVF_OUTPUT_ASCII_ED}}) {
    file.outputFlags = flags;
    // The '&' is escaped in XML, so the reader must decode it to return the same name from both
    // kinds of file.
    dvfAssemblySetName(top, "a&b.asm");
    dvfAssemblySetId(top->firstChild, "a&b.asm");  // occurs twice, so it is a symbol
    ASSERT_EQ(dvfEd2Write(&file, 8), 1);
    dvfStructureContents contents;
    ASSERT_TRUE(dvfEd2ReadContents((folder.path + "top.kss").c_str(), &contents));
    EXPECT_EQ(contents.root, "a&b.asm");
    // Two components show the bolt, but its definition names the shape once, so the list has one
    // entry.
    EXPECT_EQ(contents.shapes, std::vector<std::string>{"bolt.ol"});

    const std::string bytes = written();
    // The cuts have the lengths 0, 7, 14 and so on. The bound leaves out the cut that removes just
    // the final line feed, since such an XML file would still have its closing tag.
    for (size_t length = 0; length + 1 < bytes.size(); length += 7) {
      const std::string cut = folder.write("cut.kss", bytes.substr(0, length));
      const bool whole = dvfEd2ReadContents(cut.c_str(), &contents);  // must not crash
      // For a binary file either answer is accepted, since a cut there isn't always recognisable.
      EXPECT_FALSE(whole && flags) << length;  // only XML has a recognisable end
    }
  }

  // One uncompressed section, whose component claims to have seven bytes.
  const std::string index("\x19\0\0\0\1\0\0\0\2\0\0\x0D\0\0\0", 15);
  // The header agrees with what follows: 10 characters and 15 bytes make the offset 25 (19 in
  // hexadecimal), and the section has the 13 bytes that the index states. So the refusal must come
  // from the component. The sizes are given because of the zeros in the literals.
  const std::string damaged = folder.write(
      "damaged.kss", "KS-KSS0304" + index + std::string("\x20\x0E\4\0\0\0\0\0\0\6top", 13));
  dvfStructureContents contents;
  EXPECT_FALSE(dvfEd2ReadContents(damaged.c_str(), &contents));
}

// A structure file can refer to one name any number of times, and anybody may have written it.
TEST(KssContents, ASmallFileDoesNotFillTheMemory) {
  const TestFolder folder;
  const auto number = [](size_t value) {
    const auto bits = static_cast<uint32_t>(value);
    return std::string(reinterpret_cast<const char*>(&bits), sizeof bits);
  };
  // Every reference stands for a name of 1 MiB. Ten of them make 10 MiB, which is accepted; a
  // thousand would make about 1 GB from a file of little more than 1 MiB, so the reader must
  // refuse.
  for (const size_t count : {10, 1000}) {
    SCOPED_TRACE(count);
    const std::string name(1 << 20, 'x');
    // The bytes 80 80 40 are the length of the name in the variable encoding: 64 * 128 * 128 =
    // 1048576, which is 1 << 20.
    const std::string symbols = std::string("\0\0\1\x80\x80\x40", 6) + name;
    std::string structure = "\x20\x02\x04\x06top";
    // One reference takes four bytes, so even a thousand add only 4000 bytes to the file.
    for (size_t i = 0; i < count; i++) structure += "\x23\x02\x01\x01";
    const std::string path =
        folder.write("a.kss", "KS-KSS0304" + number(32) + std::string("\2\0\0\0\1\0\0", 7) +
                                  number(symbols.size()) + std::string("\2\0\0", 3) +
                                  number(structure.size()) + symbols + structure);
    dvfStructureContents contents;
    const bool isRead = dvfEd2ReadContents(path.c_str(), &contents);
    EXPECT_EQ(isRead, count == 10);
    // The list is compared only after a successful read.
    EXPECT_TRUE(!isRead || contents.shapes == std::vector<std::string>(count, name));
  }
}

}  // namespace
