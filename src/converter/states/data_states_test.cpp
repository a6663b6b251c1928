// Compares the states that are converted with the host's functions with those from its neutral
// data: both must be the same.
#include <random>
#include <sstream>

#include "converter/models/test_convert.h"
#include "converter/states/data.h"
#include "foundation/dpg/error.h"
#include "neutral/runtime/ndregistry.h"
#include "neutral/schema/representations.h"
#include "neutral/schema/states.h"
#include "objects/xcontainers.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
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

namespace {

// Runs whole conversions of small assemblies and compares what they leave in the output structure.
// The fixture puts its own function in the place of the writers. This function turns the views and
// states of the finished structure into lines of text and then calls the real writer. The tests
// convert the same states with different settings and compare the lines with each other, or with
// expected ones. The last test doesn't convert files: it passes random objects directly to the
// receivers.
template <class Numbers>
std::string numbersOf(const Numbers& numbers) {
  std::string text;
  char buffer[32];
  for (const double number : numbers) {
    // Six digits hide the rounding differences between two ways of calculation. Values near zero
    // become a plain 0, because -1e-12 or a negative zero would otherwise give another text than
    // 0.
    snprintf(buffer, sizeof buffer, " %.6g", std::abs(number) < 1e-9 ? 0 : number);
    text += buffer;
  }
  return text;
}

// A fixture for conversions of top.asm. Its wedge and group are built from the models of the
// constructor, so a path such as 41/5/8 leads through group.asm and pair.asm to a wedge. The
// writers are global function pointers, which is why the function put there, the lines and the
// saved writer are all static.
class DataStates : public ConvertTest {
 protected:
  DataStates() {
    writer_ = dvfWriters.edV3d;
    dvfWriters.edV3d = dvfWriters.edV3a = dvfWriters.edV2a = note;
    model("wedge.prt", kWedge);
    // This model states no units but the group around it is in inches, so a length that is read in
    // the units of the wrong level gives another result.
    model("pair.asm", R"({"components": [
      {"id": 7, "model": "wedge.prt"}, {"id": 8, "model": "wedge.prt", "at": [50, 0, 0]}]})");
    model("group.asm", R"({"units": "inch", "components": [
      {"id": 5, "model": "pair.asm", "at": [0, 1, 0]}, {"id": 6, "model": "wedge.prt"}]})");
  }
  ~DataStates() override { dvfWriters.edV3d = dvfWriters.edV3a = dvfWriters.edV2a = writer_; }

  // Converts top.asm, 40 a wedge and 41 a group, with these states.
  void convertStates(const std::string& states, const std::string& settings) {
    model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                        {"id": 41, "model": "group.asm", "at": [0, 0, 50]}],)" +
                         states + "}");
    recipe("adapter/outputAuthorState=1\n" + settings);
    // The lines are static and each conversion appends to them. Without this, the second
    // conversion of a test would also contain the lines of the first.
    lines.clear();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
  }

  // What the structure says about states after the conversion, one line for each statement.
  static inline std::vector<std::string> lines;

 private:
  static int note(dvfFile* file) {
    for (const dvfViewState* view = file->views; view; view = view->next) {
      lines.push_back(std::string("view ") + view->name + numbersOf(view->matrix));
    }
    // The items hang on the root definition, in the order of the output. That order is part of the
    // comparison, too.
    const dvfStateItem* item = dvfAssemblyDetailsGet(file->rootDefinition).stateItems;
    for (; item; item = item->next) {
      const dvfState* state = item->group->states;
      lines.push_back(std::to_string(item->kind) + " " + item->name +
                      (item->isDefault ? ", default" : ""));
      if (state->scripts) noteText(state->scripts->bodies->text);
      noteEntry(state->nodes.first, "");
    }
    // The real writer still runs, so the conversion ends as usual and its result is that of the
    // writer.
    return writer_(file);
  }

  // Leaves out the line of the appearance state, because its name differs: with the host's
  // functions it is that of the combined state.
  static void noteText(const std::string& text) {
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) {
      if (!line.starts_with("Appearance State: ")) lines.push_back("  " + line);
    }
  }

  // Writes one line for this node and each of its siblings, with the children of a node directly
  // after it. The path grows by one id at each level: node 5 below /41 gives [/41/5]. A node
  // without an id adds nothing, so the root appears as [].
  static void noteEntry(const dvfStateNode* entry, const std::string& path) {
    char buffer[DVF_STATE_ID_SIZE];
    for (; entry; entry = entry->next) {
      const char* id = dvfStateNodeGetName(entry, buffer);
      const std::string below = id ? path + "/" + id : path;
      std::string line = "  [" + below + "] " + std::to_string(entry->flags);
      const dvfStatePlacement& placement = dvfStateNodePlacementGet(entry);
      // Position and orientation are written only if the flags say that they are set. Otherwise
      // they don't count in the comparison.
      if (entry->flags & DVF_STATE_NODE_POSITION) line += numbersOf(placement.position);
      if (entry->flags & DVF_STATE_NODE_ORIENTATION) line += numbersOf(placement.orientation);
      const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(entry);
      for (const auto* look = details.appearances; look; look = look->next) {
        line += " " + colourOf(look->appearance);
      }
      for (const auto* layer = details.layers; layer; layer = layer->next) {
        // The four numbers follow the name in this order: a layer with self 1, selfForce 0, child
        // 1 and childForce 0 gives "TOOLS 1 0 1 0".
        line +=
            std::string(" ") + layer->name +
            numbersOf(std::array{layer->self, layer->selfForce, layer->child, layer->childForce});
      }
      for (const auto* section = details.sections; section; section = section->next) {
        line += std::string(" ") + section->name + numbersOf(section->xAxis);
      }
      for (const auto* annotation = details.annotations; annotation;
           annotation = annotation->next) {
        line += std::string(" ") + annotation->name + (annotation->kind ? "" : ", a datum");
      }
      for (const auto* object = details.objects; object; object = object->next) {
        line += std::string(" ") + object->name + " " + std::to_string(object->flags);
      }
      for (const auto* view = details.views; view; view = view->next) {
        line += std::string(" ") + view->name + numbersOf(view->orientation) +
                numbersOf(view->pan) + numbersOf(view->viewport);
      }
      lines.push_back(line);
      noteEntry(entry->children.first, below);
    }
  }
  // Only the diffuse colour represents an appearance, so a difference in its other properties goes
  // unnoticed.
  static std::string colourOf(const dappAppearance* appearance) {
    return numbersOf(appearance->material->diffuse);
  }

  static inline decltype(dvfWriters.edV3d) writer_;
};

// Each case is converted four times: in two conversion modes, and in each of them with the host's
// functions and with neutral data. No expected lines are written down, so an error that both roads
// share isn't found here.
TEST_F(DataStates, BothRoadsHaveOneResult) {
  const struct {
    const char *name, *states;
  } cases[] = {
      {"a state of each kind, and one of all", R"(
        "views": [
          {"id": 80, "name": "FRONT", "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]], "scale": 5}],
        "representations": [{"id": 85, "name": "BARE", "rules": {"41/5": "exclude"}}],
        "explodes": [{"id": 90, "name": "APART", "moves": {"41": [0, 0, 30]}}],
        "looks": [{"id": 95, "name": "BLUE", "overrides": [{"on": "40", "colour": [0, 0, 1]}]}],
        "combined": [{"id": 99, "name": "SHOP", "view": "FRONT", "representation": "BARE",
                      "explode": "APART", "look": "BLUE", "default": true}])"},
      {"deep components, in the units around them", R"(
        "explodes": [{"id": 1, "name": "DEEP", "moves": {
          "41/5": {"at": [1, 2, 3], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]},
          "41/5/8": [10, 0, 0], "41": {"at": [0, 0, 0], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}}}],
        "representations": [{"id": 1, "name": "ONE", "others": "exclude",
                             "rules": {"41/5/7": "include"}}],
        "combined": [{"id": 1, "name": "BOTH", "representation": "ONE", "explode": "DEEP"}])"},
      {"layers with deep components, and other items", R"(
        "features": [{"id": 3, "type": 911}],
        "layers": [{"id": 1, "name": "TOOLS", "items": ["41/5/7", "40"]}, {"id": 2, "name": "FRAME"}],
        "layerstates": [{"id": 1, "name": "WORK", "layers": {"TOOLS": "hidden", "FRAME": "isolated"},
                         "hidden": ["feature 3", "41/6 feature 5"], "shown": ["41/5"]}],
        "combined": [{"id": 1, "name": "LAYERS", "layerstate": "WORK", "supplemental": true}])"},
      {"one id for things of all types", R"(
        "views": [{"id": 1, "name": "TOP"}],
        "representations": [{"id": 1, "name": "REP", "rules": {"40": "exclude"}}],
        "explodes": [{"id": 1, "name": "EXPLODE", "moves": {"40": [5, 5, 5]}}],
        "combined": [{"id": 1, "name": "ALL", "view": "TOP", "representation": "REP",
                      "explode": "EXPLODE"}])"},
      {"what isn't shown or published", R"(
        "explodes": [{"id": 1, "name": "EXPLODE", "moves": {"40": [5, 5, 5]}}],
        "combined": [{"id": 1, "name": "CLOSED", "explode": "EXPLODE", "exploded": false},
                     {"id": 2, "name": "SECRET", "explode": "EXPLODE", "published": false}])"},
      {"annotations", R"(
        "notes": [{"id": 30, "lines": ["A"], "at": [0, 0, 0]}, {"id": 31, "lines": ["B"], "at": [0, 0, 0]}],
        "combined": [{"id": 1, "name": "MARKED", "annotations": {"note 30": true, "note 31": false}}])"},
      {"a section, flipped by one of two states", R"(
        "sections": [{"id": 1, "name": "CUT", "at": [0, 0, 5], "sketch": [[0, 0], [9, 0]], "without": ["40"]}],
        "combined": [{"id": 1, "name": "THERE", "section": "CUT"},
                     {"id": 2, "name": "BACK", "section": "CUT", "flip": true}])"},
      {"the model as it is", R"(
        "combined": [{"id": 1, "name": "PLAIN", "view": "Standard Orientation",
                      "representation": "Master Rep", "style": "Master Style"}])"},
      {"no states", R"("views": [])"},
  };
  for (const auto& c : cases) {
    // With all models in memory, and with one at a time.
    for (const std::string mode : {"adapter/conversionMode=1\n", "adapter/conversionMode=2\n"}) {
      SCOPED_TRACE(c.name + (" with " + mode));
      // This setting selects the host's functions. The second conversion leaves it out and takes
      // neutral data.
      convertStates(c.states, mode + "adapter/useViewManagerTK=1\n");
      const std::vector<std::string> byFunctions = lines;
      // Two empty lists would be equal, too. Even the case without states must give a line, since
      // the standard view is always noted.
      EXPECT_THAT(byFunctions, Not(IsEmpty()));
      convertStates(c.states, mode);
      EXPECT_EQ(lines, byFunctions);
    }
  }
}

// With one model in memory at a time, the converter loads sub-assemblies only to read their units.
TEST_F(DataStates, MovesWhatIsntLoaded) {
  constexpr char kDeep[] = R"("explodes": [{"id": 1, "name": "DEEP", "moves": {
    "41/5": {"at": [1, 2, 3], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]}, "41/5/8": [10, 0, 0]}}])";
  for (const char* road : {"", "adapter/useViewManagerTK=1\n"}) {
    SCOPED_TRACE(road);
    convertStates(kDeep, road);
    const std::vector<std::string> loaded = lines;
    // Component 8 is at 50 in pair.asm and moves by 10, which makes 60 and is written as 0.06. If
    // the 10 were taken as inches, from group.asm, the result would be 0.05 + 0.254 = 0.304. This
    // check is needed because the comparison below would accept two equal but wrong results.
    EXPECT_THAT(loaded, testing::Contains(HasSubstr("[/41/5/8] 69 0.06 0 0")));
    // Like a worker, the host doesn't work in the folder of the model.
    host::session.directory = folder.path + "output/";
    convertStates(kDeep, std::string(road) + "adapter/conversionMode=2\n");
    // The next round starts with a conversion that expects the folder of the models again.
    host::session.directory = folder.path + "models/";
    EXPECT_EQ(lines, loaded);
  }
}

// Styles, components of layer states and representations are converted from neutral data. The
// host's functions give none of them.
TEST_F(DataStates, TakesWhatOnlyNeutralDataHas) {
  convertStates(R"(
    "styles": [{"id": 1, "name": "LINES", "rules": {
      "40": "hide", "41": "wireframe", "41/5": "shaded", "41/5/7": "show"}}],
    "layers": [{"id": 1, "name": "TOOLS", "items": ["40"]}, {"id": 2, "name": "FRAME"}],
    "layerstates": [{"id": 1, "name": "WORK", "layers": {"TOOLS": "hidden", "FRAME": "isolated"}}],
    "representations": [
      {"id": 1, "name": "BARE", "rules": {"41/5": "exclude", "41/5/7": "include"}},
      {"id": 2, "name": "OTHER", "rules": {"40": {"component": "41"}}}],
    "combined": [{"id": 1, "name": "DRAWN", "style": "LINES"},
                 {"id": 2, "name": "LAYERS", "layerstate": "WORK"},
                 {"id": 3, "name": "DEFAULT ALL", "representation": "OTHER"}])",
                "adapter/useNDSimprep=1\n");
  // The substitution of a component can't be expressed in the output. The representation gets a
  // message and no item of its own, and the combined state that uses it is kept with a remark in
  // its text.
  EXPECT_THAT(messages_, HasSubstr("SimpRep \"OTHER\" has a substitution"));
  // Numbers behind components are DVF_STATE_NODE_..., those behind layers DVF_LAYER_...
  lines.erase(lines.begin());  // the standard view
  // The same flags return for the same effect: 641 is behind 40 when the style or its layer hides
  // it, and behind 41/5 when it is excluded. 1921 is behind 41/5/7, which is shown again below
  // such a parent. The state DEFAULT ALL is expected under the name Default.
  EXPECT_THAT(
      lines,
      ElementsAre("5 BARE", "  [] 384", "  [/41] 1", "  [/41/5] 641", "  [/41/5/7] 1921", "3 DRAWN",
                  "  All State: DRAWN", "  -------------------", "  Style State: LINES", "  [] 384",
                  "  [/40] 641", "  [/41] 208897", "  [/41/5] 69633", "  [/41/5/7] 1921",  //
                  "3 LAYERS", "  All State: LAYERS", "  -------------------", "  Layer State: WORK",
                  "  [] 0 FRAME 2 2 2 2 TOOLS 1 0 1 0",
                  "  [/40] 641",  //
                  "3 Default", "  All State: Default", "  -------------------",
                  "  Simplified Rep: OTHER (not converted)", "  [] 0"));
}

// The group 41 has components 5 and 6, and its component 5 has 7 and 8, so each path with a 9
// leads nowhere. Such a path must give a message that names the state, while the rest of the state
// is still converted.
TEST_F(DataStates, NamesComponentsThatArentThere) {
  convertStates(R"(
    "explodes": [{"id": 1, "name": "GONE", "moves": {
      "40": [1, 0, 0], "41/9": {"at": [0, 0, 0], "axes": [[1, 0, 0], [0, 1, 0], [0, 0, 1]]}}}],
    "representations": [{"id": 1, "name": "LOST", "rules": {"41/9": "exclude"}}],
    "styles": [{"id": 1, "name": "NOWHERE", "rules": {"41/5/9": "shaded"}}])",
                "adapter/useNDSimprep=1\n");
  for (const char* state : {"Explode state \"GONE\"", "SimpRep \"LOST\"", "Style \"NOWHERE\""}) {
    EXPECT_THAT(messages_, HasSubstr(state + std::string(" names component 41:")));
  }
  lines.erase(lines.begin());  // the standard view
  // The move of 40 by 1 becomes 0.001 0 0, followed by the orientation 0 0 0 1, which is no
  // rotation. Nothing is noted for 41/9. The style has no lines because no combined state refers
  // to it.
  EXPECT_THAT(
      lines, ElementsAre("5 LOST", "  [] 384", "4 GONE", "  [] 0", "  [/40] 69 0.001 0 0 0 0 0 1"));
}

// ---- Invalid objects

// Returns an object of the type with random attributes, some of which are missing.
xany anything(const xrtti& type, std::mt19937& random, int depth) {
  // Takes the remainder of the generator's raw number. The standard fixes the sequence of mt19937
  // but not that of its distributions, so the same seed makes the same choices with every library.
  const auto choose = [&random](const auto& list) { return list[random() % std::size(list)]; };
  // Besides missing and negative values, the list has 40 and 41, the ids of components in top.asm,
  // so that some paths lead to something real.
  constexpr xint numbers[] = {xintNil, -1, 0, 1, 2, 3, 5, 7, 40, 41, 92, 309, 460, 465, 500};
  // The extreme values reach the limits of calculations: the square of 1e300 is infinite, that of
  // 1e-300 is zero, and NAN is unequal even to itself.
  constexpr xreal reals[] = {xrealNil, 0, 1, -1, 1e-300, 1e300, HUGE_VAL, NAN};
  constexpr const char* texts[] = {nullptr,   "", "A", "STANDARD", "Standard Orientation",
                                   "\xFF%s%n"};
  // Simple values are returned before the depth is looked at, so attributes of the deepest objects
  // are filled as well.
  if (type.isSame(xrttiOf<xint>())) return choose(numbers);
  if (type.isSame(xrttiOf<xbool>())) return xbool(random() % 2);
  if (type.isSame(xrttiOf<xreal>())) return choose(reals);
  if (type.isSame(xstring::rtti())) return choose(texts);
  // The limit ends the recursion for types that contain themselves. Before it, one object in eight
  // is missing on average, which includes the outermost one.
  if (depth > 9 || random() % 8 == 0) return xany::nil();
  const xrchandle<xobject> object = xrtti::create(type.name());
  if (auto* sequence = dynamic_cast<xbasesequence*>(object.get())) {
    const xrtti& element = xrttiAs<xrttisequence>(type).getElementType();
    // Makes zero to three elements, so empty sequences occur as well.
    for (int i = random() % 4; i > 0; i--) {
      sequence->appendAny(anything(element, random, depth + 1));
    }
  } else if (type.kind() == xrttikind::structure) {
    for (const xrttiattr* attribute : xrttiAs<xrttistruct>(type).attributesWithBases()) {
      attribute->setter(object, anything(attribute->getType(), random, depth + 1));
    }
  }
  return object;
}

// Says that it has one element but throws when this element is read. It stands for data that fails
// in the middle of a receiver's work.
class BadExplodes : public ND_ExplStateTotalArr {
 public:
  int getarraysize() const override { return 1; }
  xrchandle<ND_ExplStateRule_L01> get(int) const override { cipXNull::Throw(); }
};

TEST_F(DataStates, ReceiversStandAnyObject) {
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                      {"id": 41, "model": "group.asm"}],
                       "combined": [{"id": 1, "name": "A"}]})");
  PartJob job;
  // The job's model is exchanged for top.asm, because the receivers need an assembly. The handle
  // of the part is kept here and put back at the end, after top.asm has been erased.
  const ZemMdl part = job->model->model;
  ASSERT_EQ(ZemMdlnameRetrieve(u"top", ZEM_MDL_ASSEMBLY, &job->model->model), 0);
  // Sets all flags, so that no receiver skips its work because its kind of state isn't wanted.
  job->stateFlags = ~0u;
  dtarnStateContext context = {job.job};
  std::vector<ndpropagator*> heads, receivers;
  dtarnStateReceiversRegister(false)->findPropagators(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS,
                                                      heads);
  for (ndpropagator* head : heads) EXPECT_STRNE(head->getNdType(), ND_SimpRep_J03::rtti().name());
  dtarnStateReceiversRegister(true)->findPropagators(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS,
                                                     heads);
  // Each entry is only the head of a chain, so the chains are followed to reach all receivers.
  for (ndpropagator* receiver : heads) {
    for (; receiver; receiver = receiver->next()) receivers.push_back(receiver);
  }
  // The index 7 below is the receiver of the explode states. It depends on the order of
  // registration, so a new receiver can change both numbers.
  ASSERT_EQ(receivers.size(), 9u);
  const xrchandle<xobject> explodes = xnew<ND_ExplStates_L01_i>(xnew<BadExplodes>());
  // Without a dtarnStateReceiver in scope, the receiver must refuse the object before it reads it.
  // The check of jobFailed further down would also notice an exception from this call.
  EXPECT_FALSE(receivers[7]->propagate(explodes, "top.asm")) << "there is no job at work";

  testing::internal::CaptureStderr();
  // The fixed seed repeats the same objects in each run, so a failure can be reproduced.
  std::mt19937 random(7);
  {
    const dtarnStateReceiver scope(&context);
    for (int round = 0; round < 3000; round++) {
      ndpropagator* receiver = receivers[random() % receivers.size()];
      const xany object = anything(*xrtti::Find(receiver->getNdType()), random, 0);
      // The result is ignored, since a random object may be accepted or refused. What counts is
      // that the receiver returns and that the job hasn't failed after all rounds.
      receiver->propagate(static_cast<xobject*>(object), "top.asm");
    }
    EXPECT_FALSE(dpgErrors.jobFailed);
    // Now the same object is read, and its exception must end inside the receiver: it returns
    // false and marks the job as failed.
    EXPECT_FALSE(receivers[7]->propagate(explodes, "top.asm"));
    // Checks the global flag and clears it in one step, so that this intended failure doesn't
    // affect what runs later.
    EXPECT_TRUE(std::exchange(dpgErrors.jobFailed, false));
  }
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("The host's data can't be read: "));
  ZemMdlErase(job->model->model);
  job->model->model = part;
}

}  // namespace
