// Tests states in whole conversions: compares the records in the structure file with what the model
// files say (test_scenes.h).
#include <random>
#include <set>

#include "converter/models/test_convert.h"
#include "converter/states/combined.h"
#include "converter/states/test_scenes.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_object.h"
#include "structure/dvf/states/state_view.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

// ---- Conversions

class States : public ConvertTest {
 protected:
  // Puts note() in the place of three writers of structure files, so the tests can read a file's
  // records just before it is written. writer_ keeps the former edV3d writer, and note() passes
  // the file on to it, whichever of the three entries was called. The entries are global, so
  // note() would stay in them after the test if the destructor didn't set them again. The results
  // are static because note() has no fixture object, so each test must start with empty ones.
  States() {
    writer_ = dvfWriters.edV3d;
    dvfWriters.edV3d = dvfWriters.edV3a = dvfWriters.edV2a = note;
    forget();
    // forget() spares this list, because note() calls it for each file and the shapes of all files
    // are to be collected. So a test that compares the list after a further conversion must clear
    // it first.
    shapes.clear();
    settings("");
  }
  ~States() override { dvfWriters.edV3d = dvfWriters.edV3a = dvfWriters.edV2a = writer_; }

  // Returns how many triangles each component has, by its path, such as "40/7".
  static std::map<std::string, int> countTriangles() {
    // The text of a triangle starts with the path of its component and a blank, so one that starts
    // with "40/7 " counts for 40/7. A component without triangles has no entry, rather than a
    // zero.
    std::map<std::string, int> counts;
    for (const std::string& triangle : triangles) counts[triangle.substr(0, triangle.find(' '))]++;
    return counts;
  }

  // With this line, states are read with the host's functions. Tests that pass an empty string
  // instead take the road through the host's neutral data. Many tests run on both roads and expect
  // the same result.
  static constexpr char kByFunctions[] = "adapter/useViewManagerTK=1\n";
  // Asks for author states, then chooses the road, then adds the lines of the test. Each line
  // needs its own line break. Tests call recipe() directly if they want no author states or leave
  // the road to the converter.
  static void settings(const std::string& more, const char* road = kByFunctions) {
    recipe(std::string("adapter/outputAuthorState=1\n") + road + more);
  }

  // Results of the last conversion.
  static inline std::vector<std::string> documents;   // such as "4 APART", with the dvfStateKind
  static inline std::vector<std::string> views;       // such as "FRONT", "TOP rejected"
  static inline std::map<std::string, Scene> scenes;  // by the name of the state; "" for no state
  static inline std::map<std::string, std::string> texts;
  // Of states with a view: the first number of its orientation, and its width in millimetres.
  static inline std::map<std::string, std::pair<double, double>> cameras;
  // By the name of the state. Each begins with the component: "41/7 shape 3", "40 N5".
  static inline std::map<std::string, std::vector<std::string>> substitutes, annotations,
      hiddenItems;
  static inline std::vector<std::string> overriddenFaces;  // component and face, such as "40 A11"
  // Names of the states that have entries for components.
  static inline std::set<std::string> aboutComponents;
  // By the name of the state: the components that it shows themselves, such as "41".
  static inline std::map<std::string, std::set<std::string>> shownThemselves;
  // Alternate shapes in all files that were written, such as "wedge.prt 3 LIGHT", and their
  // drawings, such as "wedge.prt drawn LIGHT".
  static inline std::vector<std::string> shapes;

  // Joins the documents in the order in which the file has them, such as "5 BARE, 4 APART".
  // Without documents the text is empty.
  static std::string list() {
    std::string text;
    for (const std::string& document : documents) text += (text.empty() ? "" : ", ") + document;
    return text;
  }

 private:
  // note() calls this first for each file. So after a conversion that writes several files, these
  // results describe the file that was written last.
  static void forget() {
    documents.clear();
    views.clear();
    scenes.clear();
    texts.clear();
    cameras.clear();
    substitutes.clear();
    annotations.clear();
    hiddenItems.clear();
    overriddenFaces.clear();
    aboutComponents.clear();
    shownThemselves.clear();
  }

  // Walks a list of sibling entries and calls itself for their children, with the path extended by
  // the entry's id: entry 7 below 41 gets the path 41/7. An entry without an id stands for the
  // product itself and leaves the path as it is. That is why a note of the product is recorded as
  // " N3", with nothing before the blank, and why shownThemselves can contain an empty path.
  static void noteEntries(const std::string& state, const dvfStateNode* entry,
                          const std::string& path) {
    for (; entry; entry = entry->next) {
      char buffer[DVF_STATE_ID_SIZE];
      const char* id = dvfStateNodeGetName(entry, buffer);
      const std::string below = id ? path + (path.empty() ? "" : "/") + id : path;
      if (id) aboutComponents.insert(state);
      if (entry->flags & DVF_STATE_NODE_SELF_VISIBLE) shownThemselves[state].insert(below);
      const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(entry);
      if (details.alternateShapeSource) {
        substitutes[state].push_back(below + " shape " + details.alternateShapeSource);
      }
      if (details.substitutePath) {
        substitutes[state].push_back(below + " by " + details.substitutePath);
      }
      for (const auto* view = details.views; view; view = view->next) {
        // The file has widths in metres, so 0.05 becomes 50. If a state has several views, the
        // last one that is visited stays.
        cameras[state] = {view->orientation[0], view->viewport[0] * 1000};
      }
      for (const auto* pmi = details.annotations; pmi; pmi = pmi->next) {
        annotations[state].push_back(below + " " + pmi->name);
      }
      for (const auto* object = details.objects; object; object = object->next) {
        hiddenItems[state].push_back(below + " " + object->name);
      }
      noteEntries(state, entry->children.first, below);
    }
  }

  // Notes what the first key state of each step shows. Before the first step, all of the product is
  // hidden.
  static void noteSteps(const dvfFile* file, const dvfState* movie) {
    // All children of the sequence are listed, but only shots get a scene and a text. The code
    // relies on a shot having a name, a first key state and a script.
    for (const dvfState* step = movie->firstChild; step; step = step->next) {
      documents.push_back(step->name ? step->name : step->id);
      if (step->type != DVF_STATE_TYPE_SHOT) continue;
      scenes[step->name] = FromRecords(file->top, step->firstChild, false).scene;
      texts[step->name] = step->scripts->bodies->text;
    }
  }

  // Stands in for the writer of the structure file. It records what the file says, then calls the
  // former writer and returns its result, so the conversion goes on as it would without the test.
  static int note(dvfFile* file) {
    forget();
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, file->libraries);
    // Alternate shapes and drawings hang on the definitions of parts, so the loop visits the whole
    // list of definitions and not only the root, which has the overrides and states that are read
    // further below.
    for (const dvfAssembly* node = file->libraries; node; node = dvfAssemblyIterNext(&iter)) {
      for (const auto* rep = dvfAssemblyDetailsGet(node).altReps; rep; rep = rep->next) {
        shapes.push_back(std::string(node->name) + " " + rep->id + " " + rep->name);
      }
      for (const auto* drawing = dvfAssemblyDetailsGet(node).viewables; drawing;
           drawing = drawing->next) {
        if (drawing->name) shapes.push_back(std::string(node->name) + " drawn " + drawing->name);
      }
    }
    for (const dvfViewState* view = file->views; view; view = view->next) {
      views.push_back(std::string(view->name) +
                      (view->flags & DVF_VIEW_REJECTED ? " rejected" : ""));
    }
    const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(file->rootDefinition);
    for (const auto* look = details.componentOverrides; look; look = look->next) {
      // An override that applies to a whole component has no face ids, so it adds nothing here.
      for (int i = 0; i < look->faceIds.count; i++) {
        overriddenFaces.push_back(std::string(look->path) + " " + look->faceIds.strings[i]);
      }
    }
    // Without a state, the records give the product as it is first shown. Tests find this scene
    // under the empty name.
    scenes[""] = FromRecords(file->top, nullptr).scene;
    for (const dvfStateItem* item = details.stateItems; item; item = item->next) {
      const dvfState* state = item->group->states;
      // A sequence isn't listed itself, but its steps are. They have no number before their names:
      // "STEP 1: Assemble", compared with "5 BARE" for a representation.
      if (state->type == DVF_STATE_TYPE_MOVIE) {
        noteSteps(file, state);
        continue;
      }
      documents.push_back(std::to_string(item->kind) + " " + item->name);
      scenes[state->name] = FromRecords(file->top, state).scene;
      noteEntries(state->name, state->nodes.first, "");
      if (state->scripts) texts[state->name] = state->scripts->bodies->text;
    }
    return writer_(file);
  }
  static inline decltype(dvfWriters.edV3d) writer_;
};

// One part used twice. An assembly that has this one as component 41 thus gets the paths 41/7 and
// 41/8, which share a definition but can differ in a state.
constexpr char kPair[] = R"({"components": [{"id": 7, "model": "wedge.prt"},
                                            {"id": 8, "model": "wedge.prt", "at": [50, 0, 0]}]})";

// A combined state refers to a view, a representation, an exploded state and a look by their
// names. Each document is checked for the thing that it changes: BARE hides 41/8, APART moves 41,
// and SHOP takes over the colour of component 40 from BLUE.
TEST_F(States, AShopWithEverything) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm", "at": [0, 0, 50]}],
    "views": [{"id": 80, "name": "FRONT", "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]], "scale": 5}],
    "representations": [{"id": 85, "name": "BARE", "rules": {"41/8": "exclude"}}],
    "explodes": [{"id": 90, "name": "APART", "moves": {"41": [0, 0, 30]}}],
    "looks": [{"id": 95, "name": "BLUE", "overrides": [{"on": "40", "colour": [0, 0, 1]}]}],
    "combined": [{"id": 99, "name": "SHOP", "view": "FRONT", "representation": "BARE",
                  "explode": "APART", "look": "BLUE"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(documents, ElementsAre("5 BARE", "4 APART", "3 SHOP"));
  EXPECT_THAT(views, ElementsAre("FRONT", "STANDARD"));
  EXPECT_FALSE(scenes["BARE"]["41/8"].isVisible);
  // Corners are in thousandths of a millimetre. Component 41 stands at 50 in z and APART moves it
  // by another 30, so the first corner of 41/7 comes to 80 mm, which is 80000.
  EXPECT_EQ(scenes["APART"]["41/7"].corners[0], (std::array<long, 3>{0, 0, 80000}));
  EXPECT_EQ(scenes["SHOP"]["40"].colour, "blue");
  // The text gives the appearance the name of the combined state, SHOP. The name BLUE, which the
  // look has in the model file, isn't expected to appear.
  EXPECT_EQ(texts["SHOP"],
            "All State: SHOP\n-------------------\nOrientation: FRONT\nSimplified Rep: BARE\n"
            "Explode State: APART\nAppearance State: SHOP\n");
  EXPECT_FALSE(aboutComponents.empty());

  settings("adapter/outputSubComponent=0\n");
  // Without sub-components, there is nothing in the file that BARE could hide or APART could move,
  // so both documents are left out. SHOP and the views stay, but no entry of SHOP may name a
  // component.
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(documents, ElementsAre("3 SHOP"));
  EXPECT_THAT(views, ElementsAre("FRONT", "STANDARD"));
  EXPECT_THAT(aboutComponents, testing::IsEmpty());
}

// Products of three levels in millimetres and inches, whose sub-assemblies are turned and mirrored,
// with states of all kinds that name components on all levels.
TEST_F(States, SayWhatTheModelSays) {
  // The fixed seed gives the same products in each run, so a failure can be repeated. The standard
  // leaves the algorithm of the distribution open, so another standard library may produce other
  // products.
  std::mt19937 random(7);
  const auto number = [&](int from, int to) {
    return std::uniform_int_distribution<int>(from, to)(random);
  };
  const auto point = [&] { return json{number(-90, 90), number(-90, 90), number(-90, 90)}; };
  const auto axes = [&] {  // rotated by 0, 120 or 240 degrees, some of them mirrored
    json rows = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (int turns = number(0, 2); turns > 0; turns--) rows = {rows[1], rows[2], rows[0]};
    // Each negated row reverses one axis. One or three of them mirror the component, while two
    // amount to half a turn and leave it unmirrored.
    for (json& row : rows) {
      if (number(0, 1))
        for (json& value : row) value = -value.get<int>();
    }
    return rows;
  };
  for (int round = 0; round < 8; round++) {
    SCOPED_TRACE("round " + std::to_string(round));
    // These JSON contents serve twice. They are handed to the host as model files, and
    // files.scene() works out from them what should be seen. So the expected scenes don't depend
    // on the records that the converter writes.
    Files files;
    std::vector<std::string> paths;
    const auto component = [&](int id, const char* name) {
      return json{{"id", id}, {"model", name}, {"at", point()}, {"axes", axes()}};
    };
    const auto units = [&] { return number(0, 1) ? "mm" : "inch"; };
    files.models["wedge.prt"] = json::parse(kWedge);
    files.models["wedge.prt"]["units"] = units();
    files.models["pair.asm"] = {
        {"units", units()},
        {"components", {component(7, "wedge.prt"), component(8, "wedge.prt")}},
        {"representations", {{{"id", 1}, {"name", "HALF"}, {"rules", {{"8", "exclude"}}}}}}};
    // Units are drawn for each model separately, so an assembly in inches may contain parts in
    // millimetres. A place that is scaled with the units of the wrong level then shows up in the
    // scenes.
    files.models["group.asm"] = {
        {"units", units()},
        {"components",
         {component(5, "pair.asm"), component(6, "wedge.prt"), component(7, "pair.asm")}},
        {"representations",
         {{{"id", 1},
           {"name", "MOST"},
           {"rules",
            {{"5/7", "exclude"}, {"6", "exclude"}, {"7", {{"representation", "HALF"}}}}}}}}};
    json& top = files.models["top.asm"];
    top = {{"units", units()},
           {"components",
            {component(40, "group.asm"), component(41, "group.asm"), component(42, "wedge.prt"),
             component(7, "pair.asm")}}};

    // The id 7 occurs on all three levels: in the top assembly, in group.asm and in pair.asm. A
    // path that loses a level, such as 7/8 instead of 40/7/8, would therefore still name a
    // component, but the wrong one, and the scenes would differ.
    const std::vector<std::string> all = {"7",      "7/8",    "40",    "41",   "42",
                                          "40/5",   "40/6",   "40/7",  "41/5", "40/5/7",
                                          "40/7/8", "41/5/7", "41/7/8"};
    const auto one = [&](const std::vector<std::string>& words) {
      return words[number(0, static_cast<int>(words.size()) - 1)];
    };
    // Takes each path with a chance of one in three, so about four of the 13. Each call draws
    // anew. A state can therefore name both an assembly and a component inside it, such as 40 and
    // 40/5/7, which tests how rules on several levels work together.
    const auto some = [&](auto use) {
      for (const std::string& path : all)
        if (number(0, 2) == 0) use(path);
    };
    const auto list = [&] {
      json paths = json::array();
      some([&](const std::string& path) { paths.push_back(path); });
      return paths;
    };
    json rules = json::object(), moves = json::object(), overrides = json::array(),
         styles = json::object();
    some([&](const std::string& path) { rules[path] = one({"include", "exclude"}); });
    // Replaces a rule for 41 that may have been drawn above. MOST reaches two levels further down:
    // it excludes 5/7 and 6, and uses HALF for 7, which excludes 8. On its own this hides 41/5/7,
    // 41/6 and 41/7/8, but rules drawn for paths below 41 stay in the same state.
    if (round % 2) rules["41"] = {{"representation", "MOST"}};
    some([&](const std::string& path) {
      styles[path] = one({"show", "hide", "shaded", "transparent", "wireframe"});
    });
    // A move has one of two forms, drawn at random: three numbers for a shift alone, or a place
    // together with axes, which can also turn and mirror the component.
    some([&](const std::string& path) {
      if (number(0, 1))
        moves[path] = point();
      else
        moves[path] = {{"at", point()}, {"axes", axes()}};
    });
    some([&](const std::string& path) {
      json rgb = {0, 0, 0};
      rgb[number(0, 2)] = 1;
      overrides.push_back({{"on", path}, {"colour", rgb}});
    });
    top["representations"] = {{{"id", 1},
                               {"name", "REP"},
                               {"others", number(0, 1) ? "include" : "exclude"},
                               {"rules", rules}}};
    top["explodes"] = {{{"id", 1}, {"name", "APART"}, {"moves", moves}}};
    top["looks"] = {{{"id", 1}, {"name", "LOOK"}, {"overrides", overrides}}};
    top["layers"] = {{{"id", 1}, {"name", "A"}, {"items", list()}},
                     {{"id", 2}, {"name", "B"}, {"items", list()}}};
    // The items of the layers and the lists of hidden and shown items are drawn independently of
    // each other. A component can thus be on a hidden layer and also in the list of shown items,
    // so the scenes also test which of them prevails.
    top["layerstates"] = {{{"id", 1},
                           {"name", "LAYERS"},
                           {"layers", {{"A", "hidden"}, {"B", one({"shown", "hidden"})}}},
                           {"hidden", list()},
                           {"shown", list()}}};
    top["styles"] = {{{"id", 1}, {"name", "STYLE"}, {"rules", styles}}};
    top["sections"] = {{{"id", 1}, {"name", "CUT"}, {one({"only", "without"}), list()}}};
    // LAYERED and STYLED use one state each, while ALL combines six kinds. If only ALL differs
    // from the expected scene, the single kinds work and the mistake lies in how they are merged.
    top["combined"] = {{{"id", 1}, {"name", "LAYERED"}, {"layerstate", "LAYERS"}},
                       {{"id", 2}, {"name", "STYLED"}, {"style", "STYLE"}},
                       {{"id", 3},
                        {"name", "ALL"},
                        {"representation", "REP"},
                        {"explode", "APART"},
                        {"layerstate", "LAYERS"},
                        {"style", "STYLE"},
                        {"section", "CUT"},
                        {"look", "LOOK"}}};
    for (const auto& [name, content] : files.models) model(name, content.dump());

    // Neutral data has no representations of sub-assemblies, the host's functions know no styles.
    const std::vector<const char*> roads = {kByFunctions, "", "adapter/useNDSimprep=1\n"};
    // In odd rounds component 41 uses MOST, a representation of a sub-assembly. The third road
    // reads representations from the neutral data, which lack these, so it is tried in even rounds
    // only.
    for (size_t i = 0; i < (round % 2 ? 2 : 3); i++) {
      SCOPED_TRACE(roads[i]);
      // The conversion mode is drawn as 0 or 1, and the expected scenes are the same for both.
      settings("adapter/conversionMode=" + std::to_string(number(0, 1)) + "\n", roads[i]);
      ASSERT_EQ(convert("top.asm"), 0) << messages_;
      // These are the kinds that the state ALL is expected to apply. Styles are added from the
      // second road on, because the host's functions, used by the first one, don't report them.
      std::set<std::string> all = {"representations", "explodes", "layerstates", "sections",
                                   "looks"};
      if (i > 0) all.insert("styles");
      EXPECT_EQ(scenes[""], files.scene({}));
      EXPECT_EQ(scenes["REP"], files.scene({"representations"})) << rules;
      EXPECT_EQ(scenes["APART"], files.scene({"explodes"})) << moves;
      EXPECT_EQ(scenes["CUT"], files.scene({"sections"})) << top["sections"];
      EXPECT_EQ(scenes["LAYERED"], files.scene({"layerstates"}))
          << top["layers"] << top["layerstates"];
      if (i > 0) { EXPECT_EQ(scenes["STYLED"], files.scene({"styles"})) << styles; }
      EXPECT_EQ(scenes["ALL"], files.scene(all)) << top;
    }
  }
}

// A representation and a layer state meet in one combined state, and what either of them hides
// stays hidden. REST includes 41/7, but the layer TOOLS still hides it. ITEM lists 42/7 as shown,
// but it stays hidden because REST excludes 42. Items can be given as paths or as features of the
// top assembly: "feature 8" is component 8.
TEST_F(States, LayerStatesHideWhatLiesInSubAssemblies) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", R"({
    "components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"},
                   {"id": 41, "model": "pair.asm"}, {"id": 42, "model": "pair.asm"}],
    "layers": [{"id": 70, "name": "TOOLS", "items": ["41/7", "feature 8"]}],
    "representations": [{"id": 1, "name": "REST", "rules": {"42": "exclude", "41/7": "include"}}],
    "layerstates": [{"id": 1, "name": "LAYER", "layers": {"TOOLS": "hidden"}},
                    {"id": 2, "name": "ITEM", "hidden": ["41/8", "feature 7"], "shown": ["42/7"]}],
    "combined": [{"id": 1, "name": "BY LAYER", "representation": "REST", "layerstate": "LAYER"},
                 {"id": 2, "name": "BY ITEM", "representation": "REST", "layerstate": "ITEM"}]})");
  for (const char* road : {kByFunctions, ""}) {
    SCOPED_TRACE(road);
    settings("", road);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    const auto hidden = [](const char* state) {
      std::vector<std::string> paths;
      for (const auto& [path, seen] : scenes[state]) {
        if (!seen.isVisible) paths.push_back(path);
      }
      return paths;
    };
    // The representation contributes 42/7 and 42/8 to both lists. The layer adds 41/7 and 8 to the
    // first one, and the hidden items add 41/8 and 7 to the second one.
    EXPECT_THAT(hidden("BY LAYER"), ElementsAre("41/7", "42/7", "42/8", "8"));
    EXPECT_THAT(hidden("BY ITEM"), ElementsAre("41/8", "42/7", "42/8", "7"));
  }
}

// The host has two types of features that are components.
TEST_F(States, ReachComponentsOfBothTypes) {
  model("wedge.prt", kWedge);
  for (const char* type : {"1000", "1296"}) {
    SCOPED_TRACE(type);
    model("top.asm", std::string(R"({"components": [{"type": )") + type + R"(,
        "id": 40, "model": "wedge.prt", "colour": [0, 0, 1]}, {"id": 41, "model": "wedge.prt"}],
      "layers": [{"id": 70, "name": "TOOLS", "items": ["feature 40"]}],
      "layerstates": [{"id": 1, "name": "LAYER", "layers": {"TOOLS": "hidden"}},
                      {"id": 2, "name": "ITEM", "hidden": ["feature 40"]}],
      "looks": [{"id": 1, "name": "RED", "overrides": [{"on": "feature 40", "colour": [1, 0, 0]}]}],
      "combined": [{"id": 1, "name": "BY LAYER", "layerstate": "LAYER"},
                   {"id": 2, "name": "BY ITEM", "layerstate": "ITEM"},
                   {"id": 3, "name": "PAINTED", "look": "RED"}]})");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The colour from the model file is an override that applies without a state. PAINTED then has
    // to replace this blue by red for component 40 alone, so 41 is checked as well.
    EXPECT_THAT(overrides, ElementsAre("40 blue"));
    EXPECT_FALSE(scenes["BY LAYER"]["40"].isVisible);
    EXPECT_FALSE(scenes["BY ITEM"]["40"].isVisible);
    EXPECT_EQ(scenes["PAINTED"]["40"].colour, "red");
    EXPECT_NE(scenes["PAINTED"]["41"].colour, "red");
  }
}

// Component 43 takes the place of two components at once, one of them inside a sub-assembly. Both
// of them must disappear, 43 must be visible, and 41/8, which has no rule, must stay. The combined
// state ALL has to show the same as the representation DUMMY that it refers to.
TEST_F(States, OneComponentTakesThePlaceOfOthers) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"},
                   {"id": 43, "model": "wedge.prt", "substitute": true}],
    "representations": [{"id": 1, "name": "DUMMY", "rules": {"40": {"component": "43"},
                                                             "41/7": {"component": "43"}}}],
    "combined": [{"id": 1, "name": "ALL", "representation": "DUMMY"}]})");
  for (const char* road : {kByFunctions, ""}) {
    SCOPED_TRACE(road);
    settings("adapter/convSubstituteRep=1\n", road);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    for (const char* state : {"DUMMY", "ALL"}) {
      for (const auto& [path, seen] : scenes[state]) {
        // The comparison covers each component of the scene: the expected value is true for 41/8
        // and 43, and false for the others, such as 40 and 41/7.
        EXPECT_EQ(seen.isVisible, path == "41/8" || path == "43") << state << " " << path;
      }
    }
  }
}

// The state belongs to the product, so it names all components from there.
TEST_F(States, ComponentsMayBeReplacedWithinSubAssemblies) {
  model("wedge.prt", kWedge);
  model("pair.asm", R"({
    "components": [{"id": 7, "model": "wedge.prt"}, {"id": 43, "model": "wedge.prt", "substitute": true}],
    "representations": [{"id": 1, "name": "DUMMY", "rules": {"7": {"component": "43"}}}]})");
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"},
                   {"id": 43, "model": "wedge.prt", "substitute": true}],
    "representations": [{"id": 1, "name": "ALL", "rules": {"40": {"component": "43"},
                                                           "41": {"representation": "DUMMY"}}}]})");
  settings("adapter/convSubstituteRep=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Both assemblies have a substitute with the id 43. The rule of the product means its own, but
  // DUMMY belongs to pair.asm and means the one in there, so its path needs the prefix: 41:43.
  // Paths of substitutes are written with colons, those of the entries here with slashes.
  EXPECT_THAT(substitutes["ALL"], UnorderedElementsAre("40 by 43", "41/7 by 41:43"));
}

// A sub-assembly can have shapes of its own, such as pipelines.
TEST_F(States, ASubAssemblyIsShownAroundHiddenComponents) {
  model("wedge.prt", kWedge);
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"}],
    "representations": [{"id": 5, "name": "HALF", "others": "exclude", "rules": {"7": "include"}}]})");
  model("top.asm", R"({"components": [{"id": 41, "model": "pair.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": {"representation": "HALF"}}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The first element is the product itself, whose path is empty. Component 41 is shown itself
  // although HALF excludes its components by default. 41/8 is missing, because only 7 is included.
  EXPECT_THAT(shownThemselves["SMALL"], ElementsAre("", "41", "41/7"));
}

// States know components by their ids, and pipelines that are components have none.
TEST_F(States, PipelinesOfAnAssemblyStayVisibleAroundHiddenComponents) {
  model("wedge.prt", kWedge);
  model("rig.asm",
        R"({"components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"}],
    "pipelines": [{"id": 1, "name": "COLD", "radius": 2, "points": [[0, 0, 50], [90, 0, 50]]}],
    "representations": [{"id": 5, "name": "HALF", "others": "exclude", "rules": {"7": "include"}}]})");
  model("top.asm",
        R"({"components": [{"id": 41, "model": "rig.asm"}, {"id": 42, "model": "rig.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "others": "exclude",
                         "rules": {"41": {"representation": "HALF"}}}]})");
  // With these settings the pipeline becomes a component of its own. It appears in the paths as 0,
  // next to the components 7 and 8 that have ids.
  settings("adapter/convPipelines=1\nadapter/attrFlag/Pipeline=16\n");
  const auto visible = [](const char* state) {
    std::string paths;
    for (const auto& [path, seen] : scenes[state]) paths += seen.isVisible ? path + " " : "";
    return paths;
  };
  EXPECT_EQ(convert("rig.asm"), 0) << messages_;
  // HALF excludes all components but 7. The pipeline isn't affected by this, since the
  // representation has no id by which it could name it.
  EXPECT_EQ(visible("HALF"), "0 7 ");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The pipeline of 41 stays with its assembly, which is shown with HALF. SMALL excludes 42 as a
  // whole, and then its pipeline must disappear too, so 42/0 may not be in the list.
  EXPECT_EQ(visible("SMALL"), "41/0 41/7 ");
}

// The assembly stretches the part from 10 to 90 in x, so component 40 no longer looks like
// wedge.prt. The reduced shape LIGHT is made from the unchanged part and would have the wrong size
// here. So the state gets no substitute, and a message gives the reason.
TEST_F(States, APartThatAnAssemblyHasChangedIsShownWhole) {
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}}]})");
  model("top.asm", R"({"components": [
      {"id": 40, "model": "wedge.prt", "changes": {"points": [[0, 0, 0], [90, 0, 0], [0, 20, 0]]}}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"40": {"representation": "LIGHT"}}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("because an assembly has changed this one"));
  EXPECT_THAT(substitutes["SMALL"], IsEmpty());
}

// While the converter reads the state OPEN, the host may show the model with its components in
// exploded places. The first conversion proves that there is no warning if the host undoes this.
// In the second one the host refuses, which must lead to the warning, but not to a failure.
TEST_F(States, WarnOfComponentsInExplodedPlaces) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "views": [{"id": 1, "name": "FRONT"}], "sections": [{"id": 7, "name": "CUT"}],
    "explodes": [{"id": 90, "name": "APART", "moves": {"40": [0, 0, 30]}}],
    "combined": [{"id": 1, "name": "START", "default": true, "active": true},
                 {"id": 2, "name": "OPEN", "view": "FRONT", "section": "CUT", "explode": "APART"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, Not(HasSubstr("exploded")));
  fail("ZemAssemblyUnexplode", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("The host still shows TOP.ASM exploded"));
}

// All components are excluded by default, and the rule for 40 only names a representation without
// saying "include". Naming it must be enough to make 40 visible in its reduced shape, while 41 has
// no rule and stays hidden.
TEST_F(States, AReducedPartIsShownAmongHiddenOnes) {
  model("lid.prt",
        R"({"points": [[0, 0, 0], [9, 0, 0], [0, 9, 0]], "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}, {"id": 12, "feature": 5, "corners": [0, 2, 1]}],
    "representations": [{"id": 3, "name": "LIGHT", "changes": {
      "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}]}}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "lid.prt"}, {"id": 41, "model": "lid.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "others": "exclude",
                         "rules": {"40": {"representation": "LIGHT"}}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_TRUE(scenes["SMALL"]["40"].isVisible);
  EXPECT_FALSE(scenes["SMALL"]["41"].isVisible);
}

// The combined state has the flag that its section is flipped, and the merge must carry this out
// on the copy of the section that it gets. A plane is flipped by reversing its axis, so 1 becomes
// -1 and no flag is set. A sketched section keeps its axes and is marked with DVF_SECTION_FLIPPED
// instead.
TEST(dtarnStateNodeMerge, FlipsASectionWhereItIs) {
  const struct {
    const char* name;
    dvfSectionType type;
    double axis;
    bool isFlipped;
  } cases[] = {{"plane", DVF_SECTION_PLANE, -1, false}, {"sketch", DVF_SECTION_OFFSET, 1, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const dtarnNewState cut(DVF_STATE_KIND_SECTION, "CUT"), all(DVF_STATE_KIND_COMBINED, "ALL");
    dvfSection* section = dvfSectionCreate();
    section->type = c.type;
    section->xAxis[0] = 1;
    // The node takes over the section here, so the test doesn't free it.
    dvfStateNodeAddSection(cut.root, section);
    all.state->flags |= DVF_AUTHOR_STATE_SECTION_FLIPPED;
    dtarnStateNodeMerge(all.root, cut.root);
    const dvfSection* merged = dvfStateNodeDetailsGet(all.root).sections;
    EXPECT_EQ(merged->xAxis[0], c.axis);
    EXPECT_EQ((merged->flags & DVF_SECTION_FLIPPED) != 0, c.isFlipped);
  }
}

// ---- Failures and options

// A model with everything for which the converter asks the host, so each function is called.
constexpr char kRich[] = R"({
  "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm", "at": [0, 0, 50]}],
  "layers": [{"id": 70, "name": "TOOLS", "items": ["40"]}],
  "notes": [{"id": 3, "lines": ["hello"]}],
  "views": [{"id": 1, "name": "FRONT", "scale": 2}],
  "representations": [{"id": 1, "name": "BARE", "rules": {"41/8": "exclude"}}],
  "explodes": [{"id": 1, "name": "APART", "moves": {"41": [0, 0, 30]}}],
  "layerstates": [{"id": 1, "name": "LAY", "layers": {"TOOLS": "hidden"}}],
  "sections": [{"id": 1, "name": "CUT", "only": ["40"]},
               {"id": 2, "name": "ZIG", "sketch": [[0, 0], [9, 0], [9, 9]]}],
  "looks": [{"id": 1, "name": "BLUE", "overrides": [{"on": "40", "colour": [0, 0, 1]}]}],
  "combined": [{"id": 1, "name": "SHOP", "view": "FRONT", "representation": "BARE", "section": "CUT",
                "explode": "APART", "look": "BLUE", "layerstate": "LAY", "default": true,
                "annotations": {"note 3": true}},
               {"id": 2, "name": "PLAIN", "view": "Standard Orientation"}]})";

// Lets one function of the host fail at a time, and checks that the conversion still succeeds,
// that only the documents that depend on this function are missing, and that a message names the
// problem. For example, without ZemXsecPlaneGet the section CUT is lost, but ZIG, which is
// sketched, and SHOP, which uses CUT, are still written.
TEST_F(States, OneFailureLeavesTheRest) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", kRich);
  const std::string all = "5 BARE, 4 APART, 6 ZIG, 6 CUT, 3 SHOP, 3 PLAIN";
  // Builds the expected list by cutting names out of the complete one. A document is written as a
  // digit, a blank and its name, so the cut begins 2 characters before the name and takes 4 more
  // than its length: for CUT these are the 7 characters "6 CUT, ". The names must occur in the
  // list.
  const auto without = [&all](std::vector<std::string> names) {
    std::string rest = all;
    for (const std::string& name : names) {
      const size_t at = rest.find(name) - 2;
      rest.erase(at, name.size() + 4);
    }
    // The last document has no comma after it. Cutting out PLAIN therefore leaves the separator of
    // the document before it at the end, and this is removed here.
    if (rest.ends_with(", ")) rest.resize(rest.size() - 2);
    return rest;
  };
  const struct {
    const char* function;
    std::string documents;  // documents that are written in spite of the failure
    const char* message;    // "" for a message that doesn't reach the console
  } cases[] = {
      {"ZemViewNamesGet", all, "Failed to get a list of view names"},
      {"ZemViewNameToView", all, "Failed to get data for view \"FRONT\""},
      {"ZemViewMatrixGet", all, "Failed to get matrix for view \"FRONT\""},
      {"ZemViewStandardOrientationMatrixGet", all, "Failed to get matrix for view \"STANDARD\""},
      {"ZemViewPanzoomMatrixGet", all, "Failed to get panzoom matrix for view \"FRONT\""},
      {"ZemViewFromModelitemGet", all, ""},
      {"ZemViewNameGet", all, ""},
      {"ZemSimprepdataGet", without({"BARE"}), "Failed to get data of simp rep"},
      {"ZemExpldstateNameGet", without({"APART"}), "Failed to retrieve ExplodeState name, id[1]"},
      {"ZemExpldstateExplodedcomponentsGet", without({"APART"}), "for ExplodeState[APART] id[1]"},
      {"ZemExpldstateAsmcomppathTrfGet", all, "where ExplodeState[APART] puts component 41"},
      {"ZemLayerstatesGet", all, "Failed to collect LayerStates"},
      {"ZemLayerstateNameGet", all, "Failed to retrieve layer state name id[1]"},
      {"ZemLayerstateLayersGet", all, "Failed to retrieve layers from LayerState[LAY] id[1]"},
      {"ZemXsecTypeGet", without({"ZIG", "CUT"}), "ZemXsecTypeGet failed for section \"ZIG\""},
      {"ZemXsecIdGet", without({"ZIG", "CUT"}), "ZemXsecIdGet failed for section \"ZIG\""},
      {"ZemXsecPlaneGet", without({"CUT"}), "ZemXsecPlaneGet failed for section \"CUT\""},
      {"ZemSurfaceDataGet", without({"CUT"}), "ZemSurfaceDataGet failed for section \"CUT\""},
      {"ZemXsecFlipGet", all, "ZemXsecFlipGet failed for section \"CUT\""},
      {"ZemOffsetXsecGet", without({"ZIG"}), "cross section information [ZIG]"},
      {"ZemXsecExcludeCompGet", all, "ZemXsecExcludeCompGet failed with error [CUT]"},
      {"ZemXsecGet", all, ""},
      {"ZemMdlCombstatesGet", without({"SHOP", "PLAIN"}), "Failed to collect combined states"},
      {"ZemCombstateIsPublished", without({"SHOP", "PLAIN"}), "combinedState.id [1]"},
      {"ZemCombstateIsDefault", all, "ZemCombstateIsDefault failed for combinedState.id [1]"},
      {"ZemViewIdFromNameGet", all, "Failed to get id for view \"FRONT\""},
      {"ZemCombstateAnnotationsGet", all, "annotations of combined state [SHOP]"},
      {"ZemAnnotationIsInactive", all, "ZemAnnotationIsInactive failed in"},
      {"ZemCombstateDataGet", without({"SHOP", "PLAIN"}), "for combined state [1]"},
      {"ZemApprnstateDataGet", all, "ZemApprnstateDataGet failed for combinedState.id [1]"},
      {"ZemApprnstateDataPropsGet", all, "combinedState.Name [SHOP]"},
      {"ZemModelitemNameGet", all, "Failed to get AllState item name itemId[1], itemType[309]"},
      // The only failure after which the host hasn't freed everything.
      {"ZemApprnstateDataFree", all, "ZemApprnstateDataFree failed to free data"},
  };
  // The complete list has to be right before anything fails, because the expected lists of the
  // cases are derived from it. So the test stops here if it isn't.
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  ASSERT_EQ(list(), all);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    fail(c.function, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The function is repaired before the results are checked, so the next case has only its own
    // failure.
    repair();
    EXPECT_EQ(list(), c.documents);
    // Each text contains the empty string, so cases with an empty message pass here and are judged
    // by their documents alone.
    EXPECT_THAT(messages_, HasSubstr(c.message));
    const bool isMissing = host::reportFunctions().find("never given back") != std::string::npos;
    EXPECT_EQ(isMissing, c.function == std::string("ZemApprnstateDataFree"));
  }
  // These functions walk over all representations, exploded states and sections of a model. If one
  // of them fails, it isn't a single state that is lost, so the whole conversion is expected to
  // fail with 1.
  for (const char* visit :
       {"ZemSolidSimprepVisit", "ZemSolidExpldstateVisit", "ZemSolidXsecVisit"}) {
    fail(visit, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert("top.asm"), 1) << messages_;
    repair();
  }
}

// Each state has one rule that can't be followed and one that can. The bad rule must be reported
// with the name of the state, and the other rule must still take effect. The bad rules name a
// missing component, a representation inside itself, a component in its own place, and a
// representation that nobody has.
TEST_F(States, NameWhatIsntThere) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  settings("adapter/convSubstituteRep=1\n");
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"}],
    "representations": [
      {"id": 1, "name": "GONE", "rules": {"41/9": "exclude", "40": "exclude"}},
      {"id": 2, "name": "RING", "rules": {"41": {"representation": "RING"}, "40": "exclude"}},
      {"id": 3, "name": "SELF", "rules": {"40": {"component": "40"}, "41/7": "exclude"}},
      {"id": 4, "name": "NONE", "rules": {"41": {"representation": "NOBODY"}, "40": "exclude"}}],
    "explodes": [{"id": 1, "name": "LOST", "moves": {"41/9": [1, 1, 1], "41/7": [0, 0, 30]}}],
    "looks": [{"id": 1, "name": "BLUE", "overrides": [{"on": "41/9", "colour": [0, 0, 1]},
                                                      {"on": "40", "colour": [0, 0, 1]}]}],
    "combined": [{"id": 1, "name": "ALL", "look": "BLUE"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "5 GONE, 5 RING, 5 SELF, 5 NONE, 4 LOST, 3 ALL");
  for (const char* message :
       {"SimpRep \"GONE\" names component 41:9, which isn't there",
        "SimpRep \"RING\" contains itself in pair.asm",
        "SimpRep \"SELF\" puts component 40 in its own place",
        "Invalid substitute rep for pair.asm", "where ExplodeState[LOST] puts component 41:9",
        "Appearance state \"ALL\" names component 41:9, which isn't there"}) {
    EXPECT_THAT(messages_, HasSubstr(message));
  }
  // In these three states the good rule excludes 40. The bad one concerns 41 or something in it,
  // and it must leave the components that do exist visible, such as 41/7.
  for (const char* state : {"GONE", "RING", "NONE"}) {
    EXPECT_FALSE(scenes[state]["40"].isVisible) << state;
    EXPECT_TRUE(scenes[state]["41/7"].isVisible) << state;
  }
  // In SELF it is the other way round: the rule for 40 is the bad one, so 40 stays as it is, and
  // the exclusion of 41/7 applies.
  EXPECT_TRUE(scenes["SELF"]["40"].isVisible);
  EXPECT_FALSE(scenes["SELF"]["41/7"].isVisible);
  // The pair isn't placed anywhere else here, so the corner of 41/7 moves from 0 to 30 mm,
  // although the other move of the same state fails.
  EXPECT_EQ(scenes["LOST"]["41/7"].corners[0][2], 30000);
  EXPECT_EQ(scenes["ALL"]["40"].colour, "blue");
}

// The filters decide which states get documents of their own. They don't change what a combined
// state shows: SHOP still uses BARE and APART when these have been left out themselves.
TEST_F(States, TheRecipeChooses) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", kRich);
  // In the fourth case, option 2 keeps the names that match the patterns and option 3 leaves them
  // out. X* doesn't match APART, so it is lost, and z?g removes ZIG, which shows that case doesn't
  // matter and that a comma separates patterns. Option 0 converts none of the kind. A view that
  // its filter leaves out is still in the file, marked as rejected.
  const struct {
    const char* settings;
    const char* documents;
    std::vector<std::string> views;
  } cases[] = {
      {"adapter/convViews=0", "5 BARE, 4 APART, 6 ZIG, 6 CUT, 3 SHOP, 3 PLAIN", {}},
      {"adapter/convAllStates=0\nadapter/convXsec=0", "5 BARE, 4 APART", {"FRONT", "STANDARD"}},
      {"adapter/simplifiedReps=0\nadapter/convExplodes=0\nadapter/convXsec=0",
       "3 SHOP, 3 PLAIN",  // with all that they combine
       {"FRONT", "STANDARD"}},
      {"adapter/expldFilterOpt=2\nadapter/expldFilter=X*\nadapter/SectionsFilterOpt=3\n"
       "adapter/sectionsFilter=z?g,none\nadapter/allStateFilterOpt=2\nadapter/allStateFilter=shop\n"
       "adapter/simpRepFilterOpt=0\nadapter/orientationsFilterOpt=3\n"
       "adapter/orientationsFilter=FRONT",
       "6 CUT, 3 SHOP",
       {"FRONT rejected", "STANDARD"}},
      {"adapter/orientationsFilterOpt=0\nadapter/allStateFilterOpt=0",
       "5 BARE, 4 APART, 6 ZIG, 6 CUT",
       {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    settings(c.settings + std::string("\n"));
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(list(), c.documents);
    EXPECT_EQ(views, c.views);
    // The second and the last case write no combined states, so there is nothing to compare. This
    // has to be asked before the scene is used, because the index operator would add an empty one.
    if (!scenes.contains("SHOP")) continue;
    EXPECT_FALSE(scenes["SHOP"]["41/8"].isVisible);
    EXPECT_EQ(scenes["SHOP"]["41/7"].corners[0][2], 80000);
  }
}

// With one model in memory at a time, states have no pan and zoom.
TEST_F(States, OnlyViewsLoseTheirSize) {
  // The model has the view FRONT in both runs. The warning may only appear in the second one,
  // where the combined state uses this view. A state without a view loses nothing, so a warning
  // would mislead the user.
  model("wedge.prt", kWedge);
  settings("adapter/conversionMode=2\n");
  for (const bool hasView : {false, true}) {
    model("top.asm", std::string(R"({"components": [{"id": 40, "model": "wedge.prt"}],
      "views": [{"id": 80, "name": "FRONT"}], "combined": [{"id": 1, "name": "ALL")") +
                         (hasView ? R"(, "view": "FRONT"}]})" : "}]}"));
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(messages_.find("Warning: Pan/Zoom") != std::string::npos, hasView) << messages_;
  }
}

// The host can only name what states hide or show within components if these are in memory.
TEST_F(States, NameItemsOfComponentsThatArentLoaded) {
  // In each case the state either names the item or the user is warned that it may be missing,
  // never both. An assembly that isn't loaded is no problem in mode 1, since the converter can
  // have its models loaded then. In mode 2 it can't, even though the model file says that the
  // component is loaded.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("pair.asm", kPair);
  const struct {
    const char* isLoaded;
    const char* mode;
    bool lacksItems;
  } cases[] = {{"true", "1", false}, {"true", "2", true}, {"false", "1", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.isLoaded) + " " + c.mode);
    model("top.asm", R"({"components": [{"id": 41, "model": "pair.asm", "loaded": )" +
                         std::string(c.isLoaded) + R"(}],
    "layerstates": [{"id": 1, "name": "WORK", "hidden": ["41/7 note 5"]}],
    "combined": [{"id": 1, "name": "BARE", "layerstate": "WORK"},
                 {"id": 2, "name": "MARKED", "annotations": {"41/7 note 5": true}},
                 {"id": 3, "name": "PLAIN"}]})");
    settings("adapter/conversionMode=" + std::string(c.mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The message names the assembly whose contents are unknown and the setting that would help.
    // Both the hidden items and the annotations use the same ending.
    const char* way = "in PAIR.ASM and whatever else the host hasn't loaded: conversionMode 1";
    EXPECT_EQ(messages_.find("[BARE] may not hide items " + std::string(way)) != std::string::npos,
              c.lacksItems);
    EXPECT_EQ(messages_.find("[MARKED] may not show annotations " + std::string(way)) !=
                  std::string::npos,
              c.lacksItems);
    EXPECT_EQ(hiddenItems["BARE"].empty(), c.lacksItems);
    EXPECT_EQ(annotations["MARKED"].empty(), c.lacksItems);
    // PLAIN neither hides items nor shows annotations, so there is nothing to warn of, in mode 2
    // either.
    EXPECT_EQ(messages_.find("[PLAIN] may not"), std::string::npos) << messages_;
  }
}

// The ids are those of the items in the shape of their part.
TEST_F(States, HideDatumsOfAllKinds) {
  model("rail.prt", R"({"datums": [
    {"id": 60, "plane": [40, 30]}, {"id": 61, "axis": [[0, 0, 0], [0, 0, 9]]},
    {"id": 62, "point": [0, 0, 10]}, {"id": 63, "csys": true}, {"id": 64, "line": [[0, 0, 0], [0, 0, 30]]}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "rail.prt"}],
    "layerstates": [{"id": 1, "name": "WORK", "hidden": [
      "40 datum 60", "40 datum 61", "40 datum 62", "40 datum 63", "40 datum 64"]}],
    "combined": [{"id": 1, "name": "BARE", "layerstate": "WORK"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The letter before the id depends on the type of the datum: A for a plane, X for an axis, O for
  // a point, Y for a coordinate system and C for a curve. A plane has the same letter as a face,
  // such as A11.
  EXPECT_THAT(hiddenItems["BARE"], ElementsAre("40 A60", "40 X61", "40 O62", "40 Y63", "40 C64"));
}

// Colours that an assembly gives its components always apply, those of its appearance states only
// in these states.
TEST_F(States, AnAssemblyColoursWhatLiesBelowIt) {
  // Three colours on different levels: blue for the whole assembly 41, green for its component 7,
  // and red for one face of 40. No states are involved, so the overrides must be in the file for
  // the product itself.
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm", "colour": [0, 0, 1]}],
    "overrides": [{"on": "40 face 11", "colour": [1, 0, 0]},
                  {"on": "41/7", "appearance": {"name": "MOSS", "colour": [0, 1, 0]}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The face isn't part of the text of the override, which is why "40 red" looks like a colour for
  // the whole component. The next check shows that the override is limited to the face A11.
  EXPECT_THAT(overrides, testing::UnorderedElementsAre("41 blue", "40 red", "41:7 green"));
  EXPECT_THAT(overriddenFaces, ElementsAre("40 A11"));
  // The shape of the part is shared by three components with different colours, so its triangles
  // may not have a colour themselves. It comes from the overrides alone.
  EXPECT_THAT(triangles, testing::Each(HasSubstr(" none ")));

  recipe("adapter/outputSingleShape=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // A single shape has no components left to which an override could refer, so the colours must be
  // in the triangles now. There is one for each wedge: red for 40, green for 41/7, where the
  // nearer colour wins over that of the assembly, and blue for 41/8.
  EXPECT_THAT(triangles, testing::UnorderedElementsAre(HasSubstr(" red "), HasSubstr(" green "),
                                                       HasSubstr(" blue ")));
}

// A reduced shape of a part is converted once if a representation shows it. Combined states with
// this representation show it, too.
TEST_F(States, PartsHaveShapesOfTheirOwn) {
  // The way to the reduced shape leads over three levels: SMALL uses HALF for 41, and HALF uses
  // LIGHT for its component 7. The part also has the representation UNUSED, which no state shows,
  // so it may not get a shape.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}},
      {"id": 4, "name": "UNUSED", "changes": {"faces": []}}]})");
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"7": {"representation": "LIGHT"}, "8": "exclude"}}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": {"representation": "HALF"}}}],
    "combined": [{"id": 1, "name": "ALL", "representation": "SMALL"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "5 SMALL, 3 ALL");
  // LIGHT appears once in the list although two states show it, since ALL only refers to the shape
  // that was made for SMALL.
  EXPECT_THAT(shapes, ElementsAre("wedge.prt 3 LIGHT"));
  for (const char* state : {"SMALL", "ALL"}) {
    EXPECT_THAT(substitutes[state], ElementsAre("41/7 shape 3")) << state;
    EXPECT_FALSE(scenes[state]["41/8"].isVisible) << state;
  }

  settings("adapter/outputDrawing=1\nadapter/generateDrawingFromShape=1\n");
  // Without this, the list would still begin with the shape from the first conversion.
  shapes.clear();
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(shapes, ElementsAre("wedge.prt 3 LIGHT", "wedge.prt drawn LIGHT"));

  // With linked files, the file of the part has the shape.
  settings("adapter/outputLink=1\n");
  shapes.clear();
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, Not(HasSubstr("Error")));
  // With linked files several files are written, and the list collects the shapes of all of them.
  // So this only asks whether the shape is among them.
  EXPECT_THAT(shapes, testing::Contains("wedge.prt 3 LIGHT"));
  for (const char* state : {"SMALL", "ALL"}) {
    EXPECT_THAT(substitutes[state], ElementsAre("41/7 shape 3")) << state;
  }

  // The host knows the representation of a component that isn't loaded, but not its part.
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "loaded": false},
                                      {"id": 42, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"40": {"representation": "LIGHT"}}}]})");
  settings("");
  shapes.clear();
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Component 42 uses the same part and is loaded, so the part is known by its file name from
  // there. The state must still give the shape to 40, the component that isn't loaded, and not to
  // 42.
  EXPECT_THAT(shapes, ElementsAre("wedge.prt 3 LIGHT"));
  EXPECT_THAT(substitutes["SMALL"], ElementsAre("40 shape 3"));
}

// Tries all four combinations of a part with or without a face, and a quilt inside the part's
// shape or in a component of its own. The number in the trace tells them apart: 2 for a part with
// a face, plus 1 for a separate quilt.
TEST_F(States, ReducedShapesContainQuilts) {
  for (const bool hasFace : {true, false}) {
    const std::string face = hasFace ? R"("faces": [{"id": 11, "corners": [0, 1, 2]}],)" : "";
    model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]], )" + face + R"(
      "quilts": [{"id": 60, "solids": [{"id": 61, "box": [3, 3, 3]}]}],
      "representations": [{"id": 3, "name": "LIGHT", "changes":
        {"quilts": [{"id": 60, "solids": [{"id": 61, "box": [1, 1, 1]}]}]}}]})");
    model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
      "representations": [{"id": 6, "name": "SMALL", "rules": {"40": {"representation": "LIGHT"}}}]})");
    for (const bool areSingle : {false, true}) {
      SCOPED_TRACE(areSingle + 2 * hasFace);
      settings(std::string("adapter/outputDatumQuilt=1\nadapter/attrFlag/Quilt=") +
               (areSingle ? "16\n" : "0\n"));
      EXPECT_EQ(convert("top.asm"), 0) << messages_;
      // Without faces, and with the quilt in a component of its own, nothing remains in the part
      // itself that a reduced shape could replace. Then the state keeps showing the whole part,
      // and a message says so.
      const bool isWhole = areSingle && !hasFace;  // there is no shape that could be replaced
      EXPECT_EQ(messages_.find("shows the whole part") != std::string::npos, isWhole) << messages_;
      // Normally there are two shapes, the whole one and the reduced one. A quilt with its own
      // component adds a third. If the whole part is kept, only the shape of the quilt is written.
      EXPECT_EQ(shapeCount(), isWhole ? 1 : areSingle ? 3 : 2);
      if (!areSingle || isWhole) continue;
      EXPECT_TRUE(scenes["SMALL"]["40"].isVisible);
      // The quilt is the component 0 below 40. The reduced shape already contains a quilt of its
      // own, so the one of the whole part would be seen in addition if the state didn't hide it.
      EXPECT_FALSE(scenes["SMALL"]["40/0"].isVisible) << "the quilt of the whole part";
    }
  }
}

// The host calls a function for each representation. No exception may get out of it to the host.
TEST_F(States, AShapeLargerThanMemoryDoesntUnwindTheHost) {
  // Memory runs out while the host is in the middle of calling the converter for a representation.
  // The converter has to catch the exception there, let the host's function return, and only then
  // end the conversion with 1.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}],
    "representations": [{"id": 3, "name": "LIGHT", "changes": {"faces": []}}]})");
  settings("adapter/prep=any\nprep/any/weld=0\n");  // shapes are written while others are converted
  shapeNeedsTooMuch = true;
  EXPECT_EQ(convert("wedge.prt"), 1);
  EXPECT_THAT(messages_, HasSubstr("Not enough memory"));
  EXPECT_EQ(host::runningFunction()->name, "") << "the host never returned from this function";
}

// Each option switches off something that a reduced shape or a state needs, such as
// sub-components, shapes or solids. This is what the user asked for, so neither the part alone nor
// the assembly may report an error about it.
TEST_F(States, WhatTheRecipeLeavesOutIsntMissed) {
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"40": {"representation": "LIGHT"}}}],
    "combined": [{"id": 1, "name": "ALL", "representation": "SMALL"}]})");
  for (const char* choice : {"outputSubComponent=0", "outputShape=0", "outputSingleShape=1",
                             "outputSolid=0", "outputTessellation=0"}) {
    for (const char* name : {"wedge.prt", "top.asm"}) {
      SCOPED_TRACE(std::string(choice) + " " + name);
      settings(std::string("adapter/") + choice + "\n");
      EXPECT_EQ(convert(name), 0) << messages_;
      EXPECT_THAT(messages_, Not(testing::AnyOf(HasSubstr("Error"), HasSubstr("Failed"))));
    }
  }
}

// The host has annotations only for models that a window shows.
TEST_F(States, ShapesOfPartsLeaveTheWindowsAsTheyWere) {
  // Annotations are requested here, so the converter needs windows for the models, also while it
  // makes the reduced shape of the part. No message may mention a window, whether the part is
  // converted itself or as a component.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"40": {"representation": "LIGHT"}}}]})");
  settings("adapter/outputAnnotPlanar=1\n");
  for (const char* name : {"wedge.prt", "top.asm"}) {
    SCOPED_TRACE(name);
    shapes.clear();
    EXPECT_EQ(convert(name), 0) << messages_;
    // The name before the blank depends on the model that is converted, so only the id and the
    // name of the representation are compared.
    EXPECT_THAT(shapes, ElementsAre(HasSubstr(" 3 LIGHT")));
    EXPECT_THAT(messages_, Not(HasSubstr("Window")));
  }
  // If no window can be made, annotations can't be read, but the rest of the model can. So the
  // conversion reports the failure and still succeeds.
  fail("ZemAccessorywindowWithTreeMdlnameCreate", -1);
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("Failed to retrieve OR create window"));
}

// A note of a part is shown wherever the part is.
TEST_F(States, AnnotationsStandWithTheirComponents) {
  // The state names note 5 only for component 40. The two wedges in the pair use the same model,
  // though, and for them the host has no answer of their own, so the note is expected there too.
  // Note 4 is switched off and may not appear.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("pair.asm", kPair);
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"}],
    "notes": [{"id": 3, "lines": ["top"]}, {"id": 4, "lines": ["not here"]}],
    "combined": [{"id": 1, "name": "ALL", "annotations": {"note 3": true, "note 4": false, "40 note 5": true}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The first entry begins with a blank because note 3 belongs to the product, whose path is
  // empty.
  EXPECT_THAT(annotations["ALL"],
              testing::UnorderedElementsAre(" N3", "40 N5", "41/7 N5", "41/8 N5"));
}

// A flexible component has a model of its own, with the same name and the same notes.
TEST_F(States, ShowAnnotationsOfOneVariant) {
  // Here the changes give component 41 a model of its own. So note 5 of 40 and note 5 of 41 are
  // different notes, although the names and ids are equal, and only the first one is switched on.
  // Matching by model name and id alone would show both.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
      {"id": 41, "model": "wedge.prt", "changes": {"notes": [{"id": 5, "lines": ["M8"]}]}}],
    "combined": [{"id": 1, "name": "ONE", "annotations": {"40 note 5": true, "41 note 5": false}}]})");
  for (const char* road : {kByFunctions, ""}) {
    settings("", road);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(annotations["ONE"], ElementsAre("40 N5")) << road;
  }
}

// The parts of an embedded assembly become one shape when every occurrence is converted anew.
TEST_F(States, NameNoComponentsOfEmbeddedAssemblies) {
  // Since 52/7 isn't a component of its own in this mode, its note belongs to 52, the next
  // assembly above it that is still there.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("one.asm", R"({"components": [{"id": 7, "model": "wedge.prt"}]})");
  model("top.asm", R"({"components": [{"id": 52, "model": "one.asm", "embedded": true}],
    "explodes": [{"id": 1, "name": "APART", "moves": {"52": [0, 0, 9], "52/7": [0, 0, 9]}}],
    "combined": [{"id": 1, "name": "ALL", "explode": "APART", "annotations": {"52/7 note 5": true}}]})");
  settings("adapter/conversionMode=0\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(annotations["ALL"], ElementsAre("52 N5"));
  // The state moves 52 by 9 mm and 52/7 by 9 more. The second move names a component that the
  // structure doesn't have, so the result is 9000 and not 18000.
  EXPECT_EQ(scenes["ALL"]["52/7"].corners[0][2], 9000) << "moved with its assembly only";
}

// The host lists the notes of a state, but a component is only converted with its active notes.
TEST_F(States, WarnOfAnnotationsThatAreLacking) {
  // Note 6 is inactive, so the converted part doesn't have it, but the state asks for it all the
  // same. The state must leave it out, because an entry for it would refer to nothing, and tell
  // the user which note of which part is missing.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}],
    "notes": [{"id": 5, "lines": ["M6"]}, {"id": 6, "lines": ["M8"], "inactive": true}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
    "combined": [{"id": 1, "name": "ALL", "annotations": {"40 note 5": true, "40 note 6": true}}]})");
  for (const char* road : {kByFunctions, ""}) {
    settings("adapter/outputAnnotPlanar=1\n", road);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(annotations["ALL"], ElementsAre("40 N5")) << road;
    EXPECT_THAT(messages_,
                HasSubstr("[ALL] shows annotation N6 of wedge.prt, which the result lacks"));
  }
}

// A user can give a view the name that the standard orientation has in the structure file.
TEST_F(States, TellViewsFromTheStandardOrientation) {
  // Converts the same part twice, where only the name of the user's view differs. With the name
  // STANDARD it could be confused with the standard orientation, and then one of the two states
  // would show the wrong view.
  for (const char* road : {kByFunctions, ""}) {
    std::vector<decltype(cameras)> seen;
    for (const std::string name : {"OWN", "STANDARD"}) {
      model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
        "faces": [{"id": 11, "corners": [0, 1, 2]}],
        "views": [{"id": 1, "name": ")" +
                             name + R"(", "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]], "scale": 4}],
        "combined": [{"id": 1, "name": "PLAIN", "view": "Standard Orientation"},
                     {"id": 2, "name": "TURNED", "view": ")" +
                             name + "\"}]}");
      settings("", road);
      EXPECT_EQ(convert("wedge.prt"), 0) << messages_;
      seen.push_back(cameras);
    }
    // Equal cameras mean that the name has no influence. The second check makes sure that this
    // says something: if PLAIN and TURNED looked the same, a confusion of the two wouldn't be
    // noticed.
    EXPECT_EQ(seen[0], seen[1]) << road;
    EXPECT_NE(seen[0]["PLAIN"], seen[0]["TURNED"]) << road;
  }
}

// The host may show a view with another zoom while a state with a section is active. So the view is
// read then, and not once more when the states are converted.
TEST_F(States, KeepTheZoomOfTheirViews) {
  // The same views, notes and states are added to a part and to an assembly. The note on a plane
  // and the active state START make the converter activate other states on its way, which is when
  // the host's zoom could change.
  const std::string states = R"("planes": {"BASE": {"id": 70}},
    "notes": [{"id": 1, "plane": "BASE", "lines": ["a"], "inactive": true}],
    "views": [{"id": 80, "name": "FRONT", "scale": 5}], "sections": [{"id": 70, "name": "CUT"}],
    "combined": [{"id": 90, "name": "START", "default": true, "active": true},
                 {"id": 91, "name": "NOTED", "annotations": {"note 1": true}},
                 {"id": 92, "name": "SHOP", "view": "FRONT", "section": "CUT"}]})";
  model("wedge.prt", kWedge);
  // Leaves out the final zero and the closing brace of kWedge, so the text can go on with a comma
  // and the states. These end with a brace that closes the whole object.
  model("part.prt", std::string(kWedge, sizeof kWedge - 2) + ", " + states);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}], )" + states);
  settings("adapter/outputAnnotPlanar=1\n");
  for (const char* name : {"part.prt", "top.asm"}) {
    const host::Function* read = host::findFunction("ZemViewPanzoomMatrixGet");
    const int calls = read->calls;
    EXPECT_EQ(convert(name), 0) << messages_;
    EXPECT_EQ(read->calls - calls, 1) << name;
  }
}

// Linked files: the structure of the top assembly ends at its direct components.
TEST_F(States, ReachWhatLiesInLinkedFiles) {
  // The file of the top assembly contains 41 and 42, but not what is inside 41. The state still
  // needs the paths 41/7 and 41/8 for the notes of the wedges there. Component 42 uses the same
  // part without being loaded, so it gets the note too.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("pair.asm", kPair);
  model("top.asm", R"({"components": [{"id": 41, "model": "pair.asm"},
                                      {"id": 42, "model": "wedge.prt", "loaded": false}],
    "combined": [{"id": 1, "name": "ALL", "annotations": {"41/7 note 5": true}}]})");
  settings("adapter/outputLink=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(annotations["ALL"], testing::UnorderedElementsAre("41/7 N5", "41/8 N5", "42 N5"));
}

// The structure lacks what is in these assemblies until they are converted after the top assembly.
TEST_F(States, ReachWhatLiesInAssembliesThatArentLoaded) {
  // The state names the note only for 40, the one component that is loaded. The same part also
  // lies two levels below 41 and one level below 42, and the note must be found at all these
  // paths, whether the assemblies are written into one file or linked.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "notes": [{"id": 5, "lines": ["M6"]}]})");
  model("pair.asm", kPair);
  model("box.asm", R"({"components": [{"id": 9, "model": "pair.asm"}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                      {"id": 41, "model": "box.asm", "loaded": false},
                                      {"id": 42, "model": "pair.asm", "loaded": false}],
    "combined": [{"id": 1, "name": "ALL", "annotations": {"40 note 5": true}}]})");
  for (const char* setting : {"", "adapter/outputLink=1\n"}) {
    SCOPED_TRACE(setting);
    settings(setting);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(annotations["ALL"], testing::UnorderedElementsAre("40 N5", "41/9/7 N5", "41/9/8 N5",
                                                                  "42/7 N5", "42/8 N5"));
  }
}

// Components that a representation of a sub-assembly hides are left out too, but only in the
// occurrence that uses it.
TEST_F(States, AJobMayNameARepresentation) {
  model("wedge.prt", kWedge);
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"8": "exclude"}}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "pair.asm"}, {"id": 41, "model": "pair.asm"},
      {"id": 42, "model": "pair.asm"}, {"id": 43, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL",
      "rules": {"41": {"representation": "HALF"}, "42/7": "exclude", "43": "exclude"}}]})");
  recipe("adapter/formName=SMALL\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Collects the paths of the components that have triangles. A set drops repeated paths and sorts
  // them, so the expected lists don't depend on the order in which the shapes were written.
  const auto parts = [] {
    std::set<std::string> paths;
    for (const std::string& triangle : triangles) {
      paths.insert(triangle.substr(0, triangle.find(' ')));
    }
    return paths;
  };
  // The three pairs use one model but must come out differently: 40 is complete, 41 lacks 8
  // because of HALF, and 42 lacks 7 because of a rule of SMALL itself. Component 43 is left out
  // completely.
  EXPECT_THAT(parts(), ElementsAre("40/7", "40/8", "41/7", "42/8"));

  // With linked files, the file of a sub-assembly has all of it (here the first two nodes).
  // Occurrences that show less are written into the file of the top assembly.
  recipe("adapter/formName=SMALL\nadapter/outputLink=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Only 40 can refer to the file of the pair, because only this occurrence shows all of it. 41
  // and 42 are written out in the file of the top assembly, each with the one component that is
  // left.
  EXPECT_THAT(nodes, ElementsAre(StartsWith("7 "), StartsWith("8 "), StartsWith("40 PAIR > "),
                                 "41 PAIR", StartsWith("41/7 "), "42 PAIR", StartsWith("42/8 ")));
  recipe("adapter/formName=SMALL\n");

  // Rules for components of sub-assemblies, and models that are only loaded with the
  // representation.
  model("top.asm", R"({"components": [{"id": 40, "model": "pair.asm"},
      {"id": 41, "model": "pair.asm", "loaded": false, "changes": {"components": [{"id": 8, "model": "wedge.prt"}]}}],
    "representations": [{"id": 6, "name": "SMALL", "others": "exclude",
                         "rules": {"40/7": "include", "41": "include"}}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Only 7 is included from the first pair. Component 41 is included as a whole, and its changed
  // model has 8 as its only component. This can't be known before it is loaded.
  EXPECT_THAT(parts(), ElementsAre("40/7", "41/8"));
}

// The job asks for the product as SMALL shows it, so component 41 isn't in the file. The author's
// states describe the complete product and could name it, so none of them is written, even though
// the recipe asks for author states. A message lists what was left out, including SMALL itself.
TEST_F(States, AJobsRepresentationHasNoStates) {
  model("wedge.prt", kWedge);
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": "exclude"}}],
    "explodes": [{"id": 1, "name": "APART", "moves": {"40": [0, 0, 30]}}],
    "combined": [{"id": 1, "name": "SHOP"}]})");
  settings("adapter/formName=SMALL\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "");
  EXPECT_THAT(messages_, HasSubstr("none of its states: SHOP, APART, SMALL"));
}

// A process differs from the other states: its steps are kept even if the job names a
// representation. They only cover what the representation shows.
TEST_F(States, AProcessInARepresentationHasOnlyTheStepsOfWhatItShows) {
  model("wedge.prt", kWedge);
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "wedge.prt"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": "exclude"}}],
    "explodes": [{"id": 1, "name": "APART", "moves": {"41": [0, 0, 30]}}],
    "steps": [{"id": 200, "type": "assemble", "components": ["40"]}]})");
  settings("adapter/formName=SMALL\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "setup, STEP 1: Assemble");
  EXPECT_TRUE(scenes["STEP 1: Assemble"].contains("40"));
  // Asks whether 41 is in the scene at all, not whether it is visible: the representation removes
  // it from the structure, so no step could show it.
  EXPECT_FALSE(scenes["STEP 1: Assemble"].contains("41"));
  EXPECT_THAT(messages_, HasSubstr("none of its states: APART, SMALL"));
}

// The whole part has two triangles and LIGHT has one, so the counts show which shape each
// component got. The reduced shape is reached in three ways: by a rule for a component inside an
// assembly, by the representation of that assembly, and for an instance of a family, WEDGE_L, that
// has other points.
TEST_F(States, AJobsRepresentationShowsPartsInTheirReducedShapes) {
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}}],
    "instances": {"WEDGE_L": {"points": [[0, 0, 0], [30, 0, 0], [0, 20, 0]]}}})");
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt"}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"8": {"representation": "LIGHT"}}}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "pair.asm"}, {"id": 41, "model": "pair.asm"},
      {"id": 42, "model": "pair.asm"}, {"id": 43, "model": "wedge.prt", "instance": "WEDGE_L"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41/7": {"representation": "LIGHT"},
      "42": {"representation": "HALF"}, "43": {"representation": "LIGHT"}}}]})");
  recipe("adapter/formName=SMALL\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  using testing::Pair;
  // Component 40 has no rule and keeps both triangles everywhere. In 41 only 7 is reduced, in 42
  // only 8, so the model of the pair can't be converted once and used for all three.
  EXPECT_THAT(countTriangles(),
              ElementsAre(Pair("40/7", 2), Pair("40/8", 2), Pair("41/7", 1), Pair("41/8", 2),
                          Pair("42/7", 2), Pair("42/8", 1), Pair("43", 1)));
}

// The host loads the part only when it is converted.
TEST_F(States, AJobsRepresentationShowsUnloadedPartsInTheirReducedShapes) {
  // The rules are the same as in the test before, but no part is in memory when the representation
  // is read. The choice of a shape must therefore be kept until the part is loaded: one triangle
  // for 40/7 and 41/8, two for the other components.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}],
    "representations": [
      {"id": 3, "name": "LIGHT", "changes": {"faces": [{"id": 11, "corners": [0, 1, 2]}]}}]})");
  model("pair.asm", R"({"components": [{"id": 7, "model": "wedge.prt", "loaded": false},
                                       {"id": 8, "model": "wedge.prt", "loaded": false}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"8": {"representation": "LIGHT"}}}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "pair.asm"}, {"id": 41, "model": "pair.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {
      "40/7": {"representation": "LIGHT"}, "41": {"representation": "HALF"}}}]})");
  recipe("adapter/formName=SMALL\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  using testing::Pair;
  EXPECT_THAT(countTriangles(),
              ElementsAre(Pair("40/7", 1), Pair("40/8", 2), Pair("41/7", 2), Pair("41/8", 1)));
}

// The last step shows fewer components than the product has.
TEST_F(States, StepsLeaveTheHostAsItWas) {
  // Converts twice in the same session. The last step uses BARE, which excludes 41. If the host
  // kept this representation after the first run, the second one would find one wedge and one
  // triangle instead of two.
  model("wedge.prt", kWedge);
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "wedge.prt"}],
    "representations": [{"id": 1, "name": "BARE", "rules": {"41": "exclude"}}],
    "steps": [{"id": 200, "type": "assemble", "components": ["41"]},
              {"id": 201, "type": "disassemble", "components": ["41"], "representation": "BARE"}]})");
  for (const char* run : {"first", "second"}) {
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(triangles.size(), 2) << run;
    EXPECT_EQ(list(), "5 BARE, setup, STEP 1: Assemble, STEP 2: Disassemble") << run;
  }
}

// The host hasn't loaded a part of a sub-assembly that is added in a step.
TEST_F(States, StepsShowWhatIsntLoaded) {
  // The step adds a single component from inside a sub-assembly, not a direct component of the
  // product, and its part isn't in memory. Its entry must still be made with the full path 41/8.
  model("wedge.prt", kWedge);
  model("lid.prt", kWedge);
  model("pair.asm", R"({"components": [{"id": 7, "model": "wedge.prt"},
                                       {"id": 8, "model": "lid.prt", "loaded": false}]})");
  model("top.asm", R"({"components": [{"id": 41, "model": "pair.asm"}],
    "steps": [{"id": 200, "type": "assemble", "components": ["41/8"]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_TRUE(scenes["STEP 1: Assemble"]["41/8"].isVisible);
}

// The notes of steps come with their steps. All others belong to the product.
TEST_F(States, AProcessKeepsItsOtherNotes) {
  // One note belongs to a step and one to a component, and both have to be written, whether the
  // steps are converted or not. Without the steps, the note of the step may not get lost with
  // them.
  model("wedge.prt", kWedge);
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}], "planes": {"P": {"id": 70}},
    "steps": [{"id": 200, "type": "assemble", "components": ["40"]}],
    "notes": [{"id": 1, "owner": "feature 200", "plane": "P", "lines": ["of the step"]},
              {"id": 2, "owner": "feature 40", "plane": "P", "lines": ["of a component"]}]})");
  static int noteCount;
  static dvfShapeWriter writeShape;
  // Puts a counting function before the writer of shapes. It has no captures, so the counter and
  // the former writer have to be static. The writer itself is called afterwards, so the shapes are
  // written as usual.
  writeShape = std::exchange(dvfWriters.olV9, [](dvfFile* file, dvfAssembly* node) {
    dvfShapeVisitAnnotations(node->shape, [](const dvfMarkup*) {
      noteCount++;
      return false;
    });
    return writeShape(file, node);
  });
  for (const char* steps : {"1", "0"}) {
    // The counter is static and would otherwise still contain the notes of the run before.
    noteCount = 0;
    settings(std::string("adapter/outputAnnotPlanar=1\nadapter/attrFlag/ProcStep=16\n"
                         "adapter/convZemProSeqences=") +
             steps + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(noteCount, 2) << steps;
  }
  // The table of writers is global. If the former writer weren't put back, the shapes of later
  // tests would also pass through this counter.
  dvfWriters.olV9 = writeShape;
}

// Follows a process from its steps to the sequence in the file: first what each step shows and its
// text, then the notes of steps, and finally what happens if the host fails halfway.
TEST_F(States, AProcessIsASequence) {
  model("wedge.prt", kWedge);
  model("pair.asm", kPair);
  const std::string components =
      R"("components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "pair.asm"}],)";
  model("top.asm", "{" + components + R"(
    "steps": [{"id": 200, "type": "assemble", "components": ["41"], "time": 2.5},
              {"id": 201, "type": "disassemble", "components": ["40"], "cost": 3},
              {"id": 202, "type": "check", "items": ["41", "41/7 face 11"],
               "description": ["look", "well"]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "setup, STEP 1: Assemble, STEP 2: Disassemble, STEP 3: check");
  // Component 40 is already visible in the first step, although that step adds only the pair: it
  // is taken off in the second step, so it must have been there before.
  for (const char* path : {"40", "41/7", "41/8"}) {
    EXPECT_TRUE(scenes["STEP 1: Assemble"][path].isVisible) << path;
  }
  // Missing values are written as "Not Assigned". A time of 2.5 gets two decimals, and a cost of
  // 3, as in the next step, gets four. The list of components has the name of the model without
  // its extension.
  EXPECT_EQ(texts["STEP 1: Assemble"],
            "STEP 1: Assemble\n----------------\n\nDESCRIPTION\n    \n\nTIME ESTIMATE\n"
            "    2.50 SECS\n\nCOST ESTIMATE\n    Not Assigned\n\nCOMPONENTS\n    pair\n");
  EXPECT_THAT(texts["STEP 2: Disassemble"], HasSubstr("COST ESTIMATE\n    3.0000\n"));
  EXPECT_THAT(texts["STEP 3: check"],
              HasSubstr("look\nwell\n\nTIME ESTIMATE\n    Not Assigned\n\nCOST ESTIMATE\n    Not "
                        "Assigned\n\nITEM REFERENCED\n    Part pair\n"
                        "    Surface with id 11 in Part wedge\n"));
  // The second step has removed 40, and the third one adds nothing, so it must still be hidden.
  // The effects of the steps add up.
  EXPECT_FALSE(scenes["STEP 3: check"]["40"].isVisible);

  model("top.asm", "{" + components + R"(
    "steps": [{"id": 200, "type": "assemble", "components": ["41"]}, {"id": 201, "type": "check", "items": []}],
    "notes": [{"id": 1, "owner": "feature 200", "plane": "P", "lines": ["mind the gap"]},
              {"id": 2, "lines": ["of the whole"]},
              {"id": 3, "owner": "feature 200", "plane": "P", "lines": ["and the rim"]}],
    "planes": {"P": {"id": 70}}})");
  recipe(
      "adapter/outputAuthorState=1\nadapter/outputAnnotPlanar=1\nadapter/attrFlag/ProcStep=16\n");
  static int noteCount = 0;
  static dvfShapeWriter writeShape;
  writeShape = std::exchange(dvfWriters.olV9, [](dvfFile* file, dvfAssembly* node) {
    // Counts only the notes in the shape of the first step. Note 2 belongs to the whole product
    // and may not be in there.
    if (node->name && std::string(node->name) == "STEP 1: Assemble") {
      dvfShapeVisitAnnotations(node->shape, [](const dvfMarkup*) {
        noteCount++;
        return false;
      });
    }
    return writeShape(file, node);
  });
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The writer is put back at once, so the conversions below aren't counted.
  dvfWriters.olV9 = writeShape;
  EXPECT_EQ(noteCount, 2) << "notes of the first step";
  // The notes of a step need something to hang on, so the step becomes a node of its own with the
  // id of its feature, 200. The second step has no notes, so it has no node.
  EXPECT_THAT(nodes, testing::Contains("200 STEP 1: Assemble"));
  EXPECT_THAT(nodes, Not(testing::Contains(HasSubstr("STEP 2"))));
  // The node must be visible in its own step, or its notes would never be seen.
  EXPECT_TRUE(scenes["STEP 1: Assemble"]["200"].isVisible);

  host::Function* number = host::findFunction("ZemProcstepNumberGet");
  number->answers = {0, ZEM_TK_GENERAL_ERROR};  // the second step fails
  // The answers are taken in the order of the calls, and earlier conversions have already called
  // this function. With the counter back at zero, the first step gets 0, which is success, and the
  // second one gets the error.
  number->calls = 0;
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  number->answers = {};
  // A sequence with a gap would show wrong states in its later steps, so one failed step gives up
  // the whole sequence, including the step that was already read.
  EXPECT_EQ(list(), "");
  EXPECT_THAT(nodes, Not(testing::Contains(HasSubstr("STEP 1")))) << "it would always be visible";

  fail("ZemProcstepNumberGet", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_EQ(list(), "");
  EXPECT_THAT(messages_, HasSubstr("Failed to get procstep number"));
  for (const char* visit : {"ZemProcstepVisit", "ZemSolidDispCompVisit"}) {
    // Takes back the failure of the previous function first, so the message can only come from the
    // one that fails now. A failed walk over the steps or their components ends the conversion
    // with 1, unlike a single step without a number.
    repair();
    fail(visit, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert("top.asm"), 1) << messages_;
    EXPECT_THAT(messages_, HasSubstr(std::string(visit) + " returned a general error"));
  }
}

}  // namespace
