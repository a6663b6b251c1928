/*
 * Converts small parts from a simulated host and checks which annotations reach the output, how
 * often combined states are activated and what the host shows afterwards. Two tests run the whole
 * converter and read its output. The other two build a Job, which runs only the passes concerned
 * on a job in memory. The recipe has to be set before a Job is built, because its constructor
 * already runs the pass that decides about deferral.
 */
#include "converter/states/deferral.h"

#include "converter/annotations/item.h"
#include "converter/annotations/test_annotations.h"
#include "driver/dvcon/command.h"

using testing::Contains;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// The expected ids come from the entries of kPart: N1 is note 1, D7 is dimension 7, R8 is the
// reference dimension 8 and G2 is tolerance 2. Tolerance 1 sits on datum 60, so its text is
// expected in AL60 and it has no id of its own in the lists.
class Deferral : public AnnotationTest {
 protected:
  // In the default state, notes 2 and 3 and dimension 7 aren't active. The state SHOP shows note 2,
  // WORK shows the dimension, and no state shows note 3.
  static constexpr char kPart[] = R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}],
    "datums": [{"id": 60, "name": "TOP", "plane": [40, 30]}],
    "planes": {"BASE": {"id": 70}},
    "notes": [{"id": 1, "plane": "BASE", "lines": ["a"]},
              {"id": 2, "plane": "BASE", "lines": ["b"], "inactive": true},
              {"id": 3, "plane": "BASE", "lines": ["c"], "inactive": true}],
    "dimensions": [{"id": 7, "plane": "BASE", "value": 4, "inactive": true},
                   {"id": 8, "reference": true, "plane": "BASE", "value": 5}],
    "tolerances": [{"id": 1, "type": "flatness", "rows": [["0.1"]], "on": "datum 60"},
                   {"id": 2, "type": "flatness", "rows": [["0.2"]], "on": "dimension 7"}],
    "views": [{"id": 80, "name": "FRONT", "scale": 5}],
    "representations": [{"id": 85, "name": "BARE", "changes": {"faces": null}}],
    "combined": [
      {"id": 90, "name": "START", "default": true, "active": true, "representation": "Master Rep"},
      {"id": 91, "name": "SHOP", "view": "FRONT", "representation": "BARE",
       "annotations": {"note 1": true, "note 2": true, "note 3": false}},
      {"id": 92, "name": "WORK", "view": "FRONT",
       "annotations": {"dimension 7": true, "tolerance 2": true}},
      {"id": 93, "name": "DRAFT", "published": false, "annotations": {"note 3": true}}]})";

  Deferral() { recipe(kSettings); }

  static inline const std::string kSettings =
      onlyKinds("convPlanarNote convPlanarDrvnDim convPlanarRefDim convPlanarGTol") +
      "adapter/outputAuthorState=1\nadapter/outputDatumPlane=1\n";

  // Runs only the passes that convert the part's annotations.
  struct Job : PartJob {
    Job() : PartJob(kPart) {
      dvconLevelSet(1);
      job->model->node = dvfAssemblyCreate();
      dtarnFileSetupAllStateActivation(job);
    }
    // This runs before the destructor of PartJob. The pointer is set to null so that the base
    // class doesn't meet a node that is already deleted.
    ~Job() { dvfAssemblyDelete(std::exchange(job->model->node, nullptr)); }

    // The order matters: the first two passes convert what isn't deferred, and the last one adds
    // the deferred annotations while it activates the states.
    void convert() const {
      dtarnModelConvertNote(job);
      dtarnModelConvertDimension(job);
      dtarnAnnotActivateCombState(job);
    }
    std::vector<std::string> ids() const {
      std::vector<std::string> found;
      if (!job->model->node->shape) return found;
      dvfForEachContainer(job->model->node->shape, [&](const dvfContainer* container) {
        for (const dvfMarkup* m = container->annotations; m; m = m->next) {
          found.push_back(dpgAttrListGetId(&m->attributes));
        }
      });
      return found;
    }
    // What the host shows, and how many states it has.
    std::vector<int> host() const {
      // Tests compare these three numbers before and after a conversion. A temporary state that
      // stays behind raises the count, even if the right state is active again.
      ZemModelitem state = {};
      ZemSimprep representation = {};
      dtarnHostArray<ZemModelitem> states;
      EXPECT_EQ(ZemCombstateActiveGet(job->model->model, &state), 0);
      EXPECT_EQ(ZemSimprepActiveGet(job->model->model, &representation), 0);
      EXPECT_EQ(ZemMdlCombstatesGet(job->model->model, &states.data), 0);
      EXPECT_TRUE(states.measure());
      return {state.id, representation.id, states.count};
    }
  };
};

TEST_F(Deferral, BringsAnnotationsThatOnlyAStateShows) {
  model("part.prt", kPart);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // N3 is expected too, although SHOP hides note 3 and only the unpublished DRAFT shows it.
  EXPECT_THAT(ids(), UnorderedElementsAre("AL60", "N1", "N2", "N3", "D7", "R8", "G2"));
  // Converted before the states are activated.
  EXPECT_EQ(find("AL60").text, "%f%[%1Sc%|0.1%]\nTOP");
  EXPECT_THAT(find("D7").attributes.at("!ksAnnotationChild"), ElementsAre("G2"));

  // The model may have been saved in any of its states.
  const std::string active = R"(, "active": true)";
  std::string inShop = kPart;
  // The first match is in START, because the notes and dimensions have the key "inactive", which
  // doesn't match. START loses the entry and SHOP gets it, so exactly one state remains active.
  inShop.erase(inShop.find(active), active.size());
  const std::string shop = R"("name": "SHOP")";
  inShop.insert(inShop.find(shop) + shop.size(), active);
  model("part.prt", inShop);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), UnorderedElementsAre("AL60", "N1", "N2", "N3", "D7", "R8", "G2"));
  model("part.prt", kPart);

  // Mode 0 converts only what is active in the default state, so N2, N3 and D7 are missing. G2
  // remains, even though the dimension that it sits on isn't converted.
  recipe(kSettings + "adapter/allstateActivateMode=0\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), UnorderedElementsAre("AL60", "N1", "R8", "G2"));
}

// With convAllStateAnnotsOnly, the default state counts under the name that it gets in the output.
TEST_F(Deferral, MayLeaveOutWhatNoListedStateShows) {
  model("part.prt", R"({"planes": {"BASE": {"id": 70}},
    "notes": [{"id": 1, "plane": "BASE", "lines": ["a"]}, {"id": 2, "plane": "BASE", "lines": ["b"]}],
    "combined": [{"id": 90, "name": "Default All", "default": true, "annotations": {"note 1": true}},
                 {"id": 91, "name": "SHOP", "annotations": {"note 2": true}}]})");
  // In the first round, dtarnCombStateName turns "Default All" into "Default", which is the listed
  // name. In the second, useViewManagerTK keeps the host's name, so the list must contain that.
  // Either way SHOP isn't listed, and note 2 is left out with it.
  for (const char* listed :
       {"allStateFilter=Default\n", "allStateFilter=Default All\nadapter/useViewManagerTK=1\n"}) {
    SCOPED_TRACE(listed);
    recipe(kSettings + "adapter/convAllStateAnnotsOnly=1\nadapter/allStateFilterOpt=2\nadapter/" +
           listed);
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    EXPECT_THAT(ids(), ElementsAre("N1"));
  }
}

TEST_F(Deferral, ActivatesOnlyWhatIsNeeded) {
  const struct {
    const char* name;
    const char* settings;
    int activations;  // including the temporary state and the return to the first one
  } cases[] = {
      // SHOP is activated in any case, because of its view.
      {"annotations that need it", "", 5},
      {"each state with annotations", "adapter/allstateActivateMode=2\n", 5},
      {"no state", "adapter/allStateFilterOpt=0\n", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe(kSettings + c.settings);
    const Job job;
    const std::vector<int> before = job.host();
    // The counter also contains the calls of earlier jobs, so only the difference counts. It is
    // read after the Job is built, which keeps the set-up out of the result.
    const int calls = host::findFunction("ZemCombstateActivate")->calls;
    job.convert();
    EXPECT_EQ(host::findFunction("ZemCombstateActivate")->calls - calls, c.activations);
    EXPECT_EQ(job.host(), before);
    EXPECT_EQ(dtarnCombStateFindView(job.job, "SHOP", "FRONT") != nullptr, c.activations > 0);
    // WORK names the view FRONT as well, yet no matrices are expected for it in any of the cases.
    EXPECT_EQ(dtarnCombStateFindView(job.job, "WORK", "FRONT"), nullptr);
  }
}

// Whichever function fails first, the annotations of the default state are converted and the host
// is left as it was.
TEST_F(Deferral, LeavesTheHostAsItWas) {
  const auto countCalls = [] {
    std::map<std::string, int> calls;
    for (const HostFunctionEntry& entry : host::functionTable()) {
      const std::string name = entry.name;
      // "omb" finds names with "Comb" as well as "comb".
      if (name.find("omb") == std::string::npos && name.find("Simprep") == std::string::npos &&
          !name.starts_with("ZemView") && !name.starts_with("ZemArrayA")) {
        continue;
      }
      // The names in the table end with two characters that findFunction doesn't take.
      const std::string function = name.substr(0, name.size() - 2);
      calls[function] = host::findFunction(function)->calls;
    }
    return calls;
  };
  // A first run without failures finds the functions that convert() calls. Only the names are used
  // later.
  std::map<std::string, int> needed;
  {
    const Job job;
    const std::map<std::string, int> before = countCalls();
    job.convert();
    for (const auto& [name, calls] : countCalls()) {
      if (calls > before.at(name)) needed[name] = calls;
    }
  }
  needed.erase("ZemCombstateDelete");  // without it, the temporary state can't be removed
  // If the search by name found nothing, the loop below would pass without testing anything.
  EXPECT_GT(needed.size(), 12);
  for (const auto& [name, unused] : needed) {
    SCOPED_TRACE(name);
    const Job job;
    const std::vector<int> before = job.host();
    host::Function* function = host::findFunction(name);
    // Answers are counted from the function's first call. After 7 calls, for example, seven zeros
    // stand for those and the eighth call, the first one in convert(), gets the error.
    function->answers.assign(function->calls, 0);
    function->answers.push_back(ZEM_TK_GENERAL_ERROR);
    testing::internal::CaptureStdout();
    job.convert();
    testing::internal::GetCapturedStdout();
    // The answers are removed before host() is called, because it uses some of the same functions
    // and expects them to succeed.
    function->answers.clear();
    EXPECT_THAT(job.ids(), Contains("N1"));
    EXPECT_THAT(job.ids(), Contains("R8"));
    EXPECT_EQ(job.host(), before);
    for (const auto& [maker, calls] : needed)
      EXPECT_EQ(host::findFunction(maker)->held, 0) << maker;
  }
}

}  // namespace
