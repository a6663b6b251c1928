/*
 * Checks how features get their names, ids and layers, and when they count as hidden. Each test
 * describes a part's features as JSON text, builds a PartJob from it, calls the functions under
 * test and compares their results with the job's current attributes or the model's cached name.
 * Layers aren't part of the text: the tests add them to the model afterwards.
 */
#include "converter/models/feature.h"

#include "converter/models/layer.h"
#include "converter/models/test_convert.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/shapes/body.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Feature : public ConvertTest {
 protected:
  Feature() { recipe("adapter/attrFlag/Layer=1\nadapter/attrFlag/Feature_Id=1\n"); }

  // Returns the current values of an attribute.
  static std::vector<std::string> values(const PartJob& part, const char* attribute) {
    // An attribute without an entry gives an empty vector, so a cleared attribute can be tested
    // with IsEmpty.
    const dpgAttrEntry* entry = dpgAttrListGetValue(&part->file->attributeLists[0], attribute);
    if (!entry) return {};
    return {entry->values, entry->values + entry->count};
  }
  static void addLayer(const PartJob& part, const char* name, bool shown, int featureId) {
    // The layer must be added first: the call below names no layer and puts the feature on the
    // newest one.
    part->model->layers.push_back({dpgStringShare(name), shown});
    dtarnModelPutOnLayer(part->model, ZEM_ITEM_FEATURE, featureId);
  }
  static ZemFeature feature(const PartJob& part, int id) {
    return {ZEM_ITEM_FEATURE, id, part->model->model};
  }
};

// Covers an own name, which stays as it is, a default name, which is made readable, and neither.
TEST_F(Feature, HasTheNameThatTheHostKnowsItBy) {
  recipe("adapter/attrFlag/Feature_Name=1\n");
  const PartJob part(R"({"features": [
    {"id": 5, "type": 917, "name": "BODY"},
    {"id": 6, "type": 911, "defaultname": "ROUND_EDGE_SET"},
    {"id": 7, "type": 911}]})");
  const struct {
    int id;
    const char* name;
  } cases[] = {{5, "BODY"}, {6, "Round edge set"}, {7, ""}};
  for (const auto& c : cases) {
    const ZemFeature item = feature(part, c.id);
    // `naming` is false, so the name is read just because the recipe asks for Feature_Name.
    dtarnFileSetLayerAttribute(part.job, &item, false);
    EXPECT_EQ(part->model->featureName, c.name);
    // Feature 7 comes after 6, so its count of 0 also shows that the earlier name was removed.
    EXPECT_EQ(values(part, "Feature_Name").size(), *c.name ? 1 : 0);
  }
}

// Faces make a feature the running one without its name; datums need the name later.
TEST_F(Feature, IsNamedOnceSomebodyWantsIt) {
  const PartJob part(R"({"features": [{"id": 5, "type": 917, "name": "BODY"}]})");
  const ZemFeature item = feature(part, 5);
  dtarnFileSetLayerAttribute(part.job, &item, false);
  EXPECT_EQ(part->model->featureName, "");
  EXPECT_THAT(values(part, "Feature_Id"), ElementsAre("5"));
  // The same feature is still running, so this call adds the name without selecting it anew.
  dtarnFileSetLayerAttribute(part.job, &item, true);
  EXPECT_EQ(part->model->featureName, "BODY");
  dtarnFileSetLayerAttribute(part.job, nullptr, false);
  EXPECT_THAT(values(part, "Feature_Id"), IsEmpty());
}

TEST_F(Feature, IsShownAsItsLayersAndTheHostSay) {
  const struct {
    const char* name;
    const char* host;  // what the host says of the feature
    int viewer;
    bool onHiddenLayer;
    bool shown;
    // The expected names in order: later layers come first, so "Tools" precedes "Frame", and the
    // layers invented by the converter come last.
    std::vector<std::string> layers;
  } cases[] = {
      {"on a shown layer", "", 1500, false, true, {"Frame"}},
      {"on a hidden one, too", "", 1500, true, false, {"Tools", "Frame"}},
      {"hidden by hand", R"(, "hidden": true)", 1500, false, false, {"Frame", "Hidden Items"}},
      {"shown by hand", R"(, "shown": true)", 1500, true, true, {"Tools", "Frame", "SHOWN ITEMS"}},
      {"for viewers that don't know this",
       R"(, "shown": true)",
       1400,
       true,
       false,
       {"Tools", "Frame"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe("adapter/attrFlag/Layer=1\nadapter/outputKStel=" + std::to_string(c.viewer) + "\n");
    const PartJob part(R"({"features": [{"id": 5, "type": 917)" + std::string(c.host) + "}]}");
    addLayer(part, "Frame", true, 5);
    // If the case wants no hidden layer, "Tools" still exists but holds feature 6, which must not
    // affect 5.
    addLayer(part, "Tools", false, c.onHiddenLayer ? 5 : 6);
    const ZemFeature item = feature(part, 5);
    EXPECT_EQ(dtarnFileLayerAttrAddItem(part.job, &item, 5, ZEM_ITEM_FEATURE), c.shown);
    EXPECT_EQ(values(part, "Layer"), c.layers);
  }
}

// Feature 11 is a group of 12 and 13, and 13 is the leader of a pattern with 14. The patterns of 21
// and 22 lead to each other in a circle.
TEST_F(Feature, IsHiddenWithItsGroupAndTheLeaderOfItsPattern) {
  const struct {
    int hidden;
    // The features expected to be hidden along with `hidden`. Hiding 11 reaches 14 in two steps,
    // over 13, while hiding 12 affects neither its group nor 13.
    std::vector<int> with;
  } cases[] = {{11, {11, 12, 13, 14}}, {12, {12}}, {13, {13, 14}}, {14, {14}}, {22, {21, 22}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.hidden);
    std::string text = R"({"features": [)";
    for (const auto& [id, leader] : std::map<int, std::string>{{11, ""},
                                                               {12, R"("group": 11, )"},
                                                               {13, R"("group": 11, )"},
                                                               {14, R"("pattern": 13, )"},
                                                               {21, R"("pattern": 22, )"},
                                                               {22, R"("pattern": 21, )"}}) {
      // The map is sorted by id, so 11 comes first and is the one entry without a comma before it.
      text += (id == 11 ? "{" : ", {") + leader + R"("type": 911, "id": )" + std::to_string(id) +
              (id == c.hidden ? R"(, "hidden": true})" : "}");
    }
    const PartJob part(text + "]}");
    // None of the tested features is on this layer. It is needed because a model without layers
    // counts as shown before the host is asked.
    addLayer(part, "Frame", true, 5);
    // While solid geometry is converted, the function would also return true at once.
    part->file->context.bodyKind = DVF_BODY_DATUM;
    std::vector<int> hidden;
    for (const int id : {11, 12, 13, 14, 21, 22}) {
      const ZemFeature item = feature(part, id);
      // The feature must be selected first, since without a running feature the next call returns
      // true.
      dtarnFileSetLayerAttribute(part.job, &item, false);
      if (!dtarnFileFeatureGroupShown(part.job, &item)) hidden.push_back(id);
    }
    EXPECT_EQ(hidden, c.with);
  }
}

}  // namespace
