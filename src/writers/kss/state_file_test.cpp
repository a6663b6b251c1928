/*
 * Tests the writer of author states by building small states in memory, writing them to a
 * temporary folder and comparing the XML text. The fixture supplies an assembly, one item with one
 * state, and a root entry; each test changes these and calls written(), which returns the content
 * of the root element or "refused". Several tests change the same item and write it again, so
 * later checks depend on the earlier changes. The last test covers invalid items and a failing
 * disk.
 */
#include "writers/kss/state_file.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/test_folder.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_object.h"
#include "structure/dvf/states/state_view.h"

namespace {

// A document of the assembly "top" with one state that has a root entry.
struct StateFileTest : testing::Test {
  StateFileTest() {
    dvfInit();
    // vocabularyOf reads the adapter through this pointer for the newer kinds of state, so it
    // can't stay null.
    file.recipe = &recipe;
    file.outputDirectory = folder.path.c_str();
    file.outputName = "top";
    file.appearances = dappFileCreate();
    // document() adds the item to `top`, which exists by now because members are initialized
    // before this body runs.
    item = document(DVF_STATE_KIND_COMBINED);
    state = item->group->states;
    root = state->nodes.first;
  }
  ~StateFileTest() override {
    // The states hang on the assembly and point to appearances of file.appearances, so the
    // assembly goes first.
    dvfAssemblyDeleteTree(top);
    dappFileDelete(file.appearances);
    dpgPurge();
  }

  // Makes an item with a single state of type "set" and adds it to `top`. The kind is stored twice
  // because the writer reads both: that of the item for the table of appearances, that of the
  // group for the namespace and the vocabulary.
  dvfStateItem* document(uint8_t kind) {
    dvfStateItem* made = dvfStateItemCreate();
    made->kind = kind;
    made->group = dvfStateGroupCreate();
    made->group->kind = kind;
    dvfStateItemSetFileName(made, "top.ksa");
    dvfState* set = dvfStateCreate();
    set->type = DVF_STATE_TYPE_SET;
    // With true as the last argument, the entry is created if it is missing. It becomes the first
    // node of the state, which the fixture keeps as `root`.
    dvfStateFindByName(set, nullptr, true);
    dvfStateListAppend(made->group, set);
    dvfStateAddItem(top, made);
    return made;
  }

  // Returns the lines between the tags of the root element.
  std::string written() {
    if (!dvfAuthorStateWrite(&file, top, item)) return "refused";
    const std::string text = folder.read("top.ksa");
    // The search starts at "<ksa" because the XML declaration before it ends with the same two
    // characters, which the 2 then skips. The newline added in front of the result lets the
    // expected raw strings begin on a line of their own.
    const size_t start = text.find(">\n", text.find("<ksa")) + 2;
    return "\n" + text.substr(start, text.rfind("</ksa>\n") - start);
  }

  TestFolder folder;
  drcpFile recipe = {};
  dvfFile file = {};
  dvfAssembly* top = dvfAssemblyCreate();
  dvfStateItem* item;
  dvfState* state;
  dvfStateNode* root;
};

TEST_F(StateFileTest, Entries) {
  dvfStateSetName(state, "1");
  dvfStateSetLabel(state, "A \"new\"\nname\t\xEF\xBF\xBE");
  dvfStateNode* moved = dvfStateFindChildById(root, 40, true);
  // The turn is a quaternion with the real part last. Its real part is the cosine of half the
  // angle, so the square root of 0.5 means 45 degrees doubled: the 90 degrees about z expected
  // below.
  const double position[3] = {0, 0, 0.08}, turn[4] = {0, 0, std::sqrt(0.5), std::sqrt(0.5)};
  const double scale[3] = {2, 2, 2};
  dvfStateNodeSetPosition(moved, position);
  dvfStateNodeSetOrientation(moved, turn);
  dvfStateNodeSetScale(moved, scale);
  dvfStateNode* hidden = dvfStateFindChildById(moved, 8, true);
  // The SET flags say that a visibility is given, and without the VISIBLE flags it is false. The
  // shift binds more tightly than the |, so it moves only the render mode.
  hidden->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET |
                   DVF_RENDER_TRANSPARENT << DVF_STATE_NODE_CHILD_MODE_SHIFT;
  // An entry that changes nothing is still listed, as an empty element.
  dvfStateFindChildById(root, 41, true);
  EXPECT_EQ(written(), R"xml(
  <set id="1" name="A &quot;new&quot;&#10;name??">
    <component>
      <component id="40">
        <position x="0.000000" y="0.000000" z="0.080000"/>
        <orientation x="0.000000" y="0.000000" z="1.000000" a="90.000000"/>
        <scale s="2.000000"/>
        <component id="8">
          <visible self="false" child="false"/>
          <render_mode child="transparent"/>
        </component>
      </component>
      <component id="41"/>
    </component>
  </set>
)xml");

  // Older documents use other names for the elements.
  item->group->kind = DVF_STATE_KIND_OLD_REPRESENTATION;
  // The two attributes self="false" and child="false" turn into one value with recurse="true" in
  // the old vocabulary.
  EXPECT_NE(written().find(R"xml(
        <prop id="8">
          <visible value="false" recurse="true"/>
        </prop>)xml"),
            std::string::npos)
      << folder.read("top.ksa");
}

TEST_F(StateFileTest, ColoursSectionsAndAnnotations) {
  const float red[3] = {1, 0, 0}, blue[3] = {0, 0, 1};
  // Three uses of two colours show that the table holds each colour once. Blue comes first in it
  // although red was added first, so the entries refer to 1, 0 and 1.
  for (const float* colour : {red, blue, red}) {
    dvfAppearanceState* look = dvfAppearanceStateCreate();
    look->appearance = dappFileGetColourAppearance(file.appearances, colour);
    dvfStateNodeAddAppearance(root, look);
  }
  // The second appearance in the list is the blue one, so the faces are expected beside index 0.
  dvfAppearanceStateSetFaces(dvfStateNodeDetailsGet(root).appearances->next, "A11");
  dvfSection* section = dvfSectionCreate();
  dvfSectionSetName(section, "CUT");
  section->type = DVF_SECTION_OFFSET;
  const double ends[3][2] = {{0, 0}, {1, 0}, {1, 1}};
  // The two segments share the point (1, 0), and the sketch is expected as one polyline of three
  // points instead of four.
  dvfSectionAddSegment(section, ends[0], ends[1]);
  dvfSectionAddSegment(section, ends[1], ends[2]);
  dvfStateNodeAddSection(root, section);
  state->flags |= DVF_AUTHOR_STATE_PMI_SET | DVF_AUTHOR_STATE_PMI_VISIBLE;
  // The state shows its annotations. The one called "same" agrees with that and gets no attribute,
  // while "other" differs and gets visible="0".
  for (const char* id : {"same", "other"}) {
    dvfPmiState* pmi = dvfPmiStateCreate();
    dvfPmiStateSetName(pmi, id);
    pmi->flags = DVF_PMI_STATE_SET | (*id == 's' ? DVF_PMI_STATE_VISIBLE : 0);
    dvfStateNodeAddPmi(root, pmi);
  }
  // A 4x4 matrix with the translation in its last group of four. The file has twelve numbers, as
  // the fourth of each group is dropped, so 0.25 is the tenth.
  const double moved[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0.25, 0, 0, 1};
  dvfPmiStateSetTransform(dvfStateNodeDetailsGet(root).annotations, moved);
  dvfStateObject* object = dvfStateObjectCreate();
  dvfStateObjectSetName(object, "D12");
  dvfStateNodeAddObject(root, object);
  EXPECT_EQ(written(), R"xml(
  <appearance_table>
    <appearance base_color="0,0,1"/>
    <appearance base_color="1,0,0"/>
  </appearance_table>
  <set pmiVisibility="1">
    <component>
      <appearanceState index="1"/>
      <appearanceState index="0" facelist="A11"/>
      <appearanceState index="1"/>
      <section name="CUT" type="offset" self="true" child="true" isCapped="true" isOneSided="false" flipped="false">
        <plane>
          <point x="0.000000" y="0.000000" z="0.000000"/>
          <x_axis x="0.000000" y="0.000000" z="0.000000"/>
          <y_axis x="0.000000" y="0.000000" z="0.000000"/>
        </plane>
        <sketch>
          <polyline>
            <point x="0.000000" y="0.000000"/>
            <point x="1.000000" y="0.000000"/>
            <point x="1.000000" y="1.000000"/>
          </polyline>
        </sketch>
      </section>
      <datum id="same">
        <text transform="1 0 0 0 1 0 0 0 1 0.25 0 0"/>
      </datum>
      <datum id="other" visible="0"/>
      <object id="D12"/>
    </component>
  </set>
)xml");

  // Only combined states contain colours.
  item->kind = item->group->kind = DVF_STATE_KIND_EXPLODE;
  const std::string plain = written();
  EXPECT_EQ(plain.find("appearance"), std::string::npos) << plain;
}

// A sequence has steps with times and a text for the user.
TEST_F(StateFileTest, Sequences) {
  // Without its root entry the state has no component element, which leaves only the script and
  // the steps. `root` must not be used after this.
  dvfStateNodeDelete(root);
  const struct {
    uint8_t type;
    uint32_t mode;
  } steps[] = {{DVF_STATE_TYPE_KEY, DVF_AUTHOR_STATE_TIME_PERCENT},
               {DVF_STATE_TYPE_KEY, DVF_AUTHOR_STATE_TIME_ABSOLUTE},
               {DVF_STATE_TYPE_SHOT, DVF_AUTHOR_STATE_TIME_ABSOLUTE},
               {DVF_STATE_TYPE_TAKE, DVF_AUTHOR_STATE_TIME_ABSOLUTE}};
  // All steps have the time 25, so the differences in the output come from type and mode alone.
  // The take has no attribute for a time and is written without one.
  for (const auto& step : steps) {
    dvfState* child = dvfStateCreate();
    child->type = step.type;
    child->flags = step.mode;
    child->time = 25;
    dvfStateAddChild(state, child);
  }
  dvfScript* script = dvfScriptCreate();
  // Added after the steps but expected before them, since scripts are written ahead of child
  // states.
  dvfStateAddScript(state, script);
  dvfScriptBody* body = dvfScriptBodyCreate();
  dvfScriptBodySetText(body, "STEP 1\n<none>");
  dvfScriptAddBody(script, body);
  EXPECT_EQ(written(), R"xml(
  <set>
    <script>
      <body>STEP 1<br/>&lt;none&gt;</body>
    </script>
    <key time="25%"/>
    <key time="25.000000"/>
    <shot duration="25.000000"/>
    <take/>
  </set>
)xml");
}

// A component that is shown in one of its own representations gets the entries of that
// representation. If a representation contains itself, the recursion stops there.
TEST_F(StateFileTest, Representations) {
  dvfAssembly* part = dvfAssemblyCreate();
  // The id links this component to the entry 40 that is added to `root` below.
  dvfAssemblySetId(part, "40");
  dvfAssemblyAddChild(top, part);
  dvfStateItem* light = document(DVF_STATE_KIND_REPRESENTATION);
  dvfStateItemSetLabel(light, "LIGHT");
  dvfStateAddItem(part, light);
  dvfStateNode* inner = light->group->states->nodes.first;
  // Visible here, while component 7 has only the SET flag and so is hidden. Both values must turn
  // up under component 40 in the output, although its own entry mentions neither.
  inner->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
  dvfStateFindChildById(inner, 7, true)->flags |= DVF_STATE_NODE_SELF_SET;

  dvfStateNode* entry = dvfStateFindChildById(root, 40, true);
  // Differs from the label "LIGHT" in case and must still find that representation.
  dvfStateNodeSetRepresentationId(entry, "light");
  dvfStateNodeDetailsMake(entry)->substituteType = DVF_SUBSTITUTE_NONE;
  const char* const expected = R"xml(
      <component id="40">
        <visible self="true"/>
        <component id="7">
          <visible self="false"/>
        </component>
      </component>
)xml";
  EXPECT_NE(written().find(expected), std::string::npos) << folder.read("top.ksa");
  // Only the representation gets an old kind. The document being written stays a combined state,
  // so the text must not change.
  light->group->kind = DVF_STATE_KIND_OLD_REPRESENTATION;  // in files for older viewers
  EXPECT_NE(written().find(expected), std::string::npos) << folder.read("top.ksa");
  light->group->kind = DVF_STATE_KIND_REPRESENTATION;

  // What the state itself says of the components in there comes first.
  dvfStateFindChildById(entry, 7, true)->flags |=
      DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE | DVF_STATE_NODE_HAS_RULE;
  dvfStateFindChildById(entry, 8, true)->flags |= DVF_STATE_NODE_DEFAULT_POSITION;
  dvfStateFindChildById(inner, 8, true)->flags |= DVF_STATE_NODE_SELF_SET;
  dvfStateFindChildById(inner, 9, true)->flags |= DVF_STATE_NODE_SELF_SET;
  const float blue[3] = {0, 0, 1};
  dvfAppearanceState* look = dvfAppearanceStateCreate();
  look->appearance = dappFileGetColourAppearance(file.appearances, blue);
  dvfStateNodeAddAppearance(entry, look);
  const char* const joined = R"xml(
        <appearanceState index="0"/>
        <component id="7">
          <visible self="true"/>
        </component>
        <component id="8">
          <position default="true"/>
          <visible self="false"/>
        </component>
        <component id="9">
          <visible self="false"/>
        </component>
      </component>
)xml";
  EXPECT_NE(written().find(joined), std::string::npos) << folder.read("top.ksa");

  // The representation now names itself. It is then written as a document of its own for `part`,
  // and the test would not end if the recursion had no stop.
  dvfStateNodeSetRepresentationId(inner, "light");
  dvfStateNodeDetailsMake(inner)->substituteType = DVF_SUBSTITUTE_NONE;
  item = light;
  top = part;
  EXPECT_NE(written().find("<component id=\"7\">"), std::string::npos);
  // The destructor deletes the tree from `top`, so it must be the root of the whole assembly
  // again.
  top = part->parent;
}

TEST_F(StateFileTest, RefusedBeforeThereIsAFile) {
  state->type = DVF_STATE_TYPE_UNSET;
  EXPECT_EQ(written(), "refused");
  // Lies past the end of the table of words, which has entries for 0 to 6, whereas the unset type
  // above has its own message.
  state->type = 9;
  EXPECT_EQ(written(), "refused");
  // The type is valid again, so the next refusal can come only from the kind.
  state->type = DVF_STATE_TYPE_SET;
  item->group->kind = DVF_STATE_KIND_THUMBNAIL;
  EXPECT_EQ(written(), "refused");
  // All three items were turned away by the check that precedes the opening of the file, so there
  // is no file and the job goes on.
  EXPECT_FALSE(folder.has("top.ksa"));
  EXPECT_FALSE(dpgErrors.jobFailed);

  // The item is valid once more, so what fails now is the writing itself.
  item->group->kind = DVF_STATE_KIND_COMBINED;
  const FullDisk disk(100);
  EXPECT_EQ(written(), "refused");
  EXPECT_FALSE(folder.has("top.ksa"));
  // Otherwise the structure file would name a state that doesn't exist.
  EXPECT_TRUE(dpgErrors.jobFailed);
  // dpgErrors is global, and a flag left set would carry over into other tests.
  dpgErrors.jobFailed = false;
  // The message names the final path of the document, followed by the system's text for the errno
  // that writeFile picked up.
  EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with("top.ksa]: File too large\n"));
}

}  // namespace
