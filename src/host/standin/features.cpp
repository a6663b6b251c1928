// Features, their groups and patterns.

#include <unordered_map>

#include "host/standin/serve.h"

using namespace host;

namespace {

// The leaders of patterns by their ids: handles point at them.
struct Patterns {
  std::unordered_map<int, ZemFeature> leaders;
};

int readLeader(JsonObject& json, const char* key, const Model& model) {
  const int id = json.get(key, 0);
  if (id != 0 && !model.findFeature(id)) json.fail(key, "names a feature that isn't there");
  return id;
}

}  // namespace

void host::readFeatures(JsonObject& json, Model* model) {
  json.forEach("features",
               [&](JsonObject& item) { addFeature(item, item.get<int>("type"), model); });
  auto feature = model->features.begin();
  json.forEach("features", [&](JsonObject& item) {
    feature->group = readLeader(item, "group", *model);
    feature->pattern = readLeader(item, "pattern", *model);
    ++feature;
  });
}

namespace serve {

int ZemSolidFeatVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Feature& feature : modelOf(model)->features) {
    const ZemFeature item = {ZEM_ITEM_FEATURE, feature.id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureInit(ZemMdl model, int id, ZemFeature* feature) {
  if (!modelOf(model)->findFeature(id)) return ZEM_TK_E_NOT_FOUND;
  *feature = {ZEM_ITEM_FEATURE, id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureTypeGet(const ZemFeature* item, int* type) {
  const Feature* feature = featureOf(item);
  return feature ? answer(feature->type, type) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureStatusGet(const ZemFeature* item, int* status) {
  const Feature* feature = featureOf(item);
  return feature ? answer(feature->status, status) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureVisibilityGet(const ZemFeature* item, int* visible) {
  return featureOf(item) ? answer(1, visible) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureGroupGet(const ZemFeature* item, ZemModelitem* group) {
  const Feature* feature = featureOf(item);
  if (!feature || feature->group == 0) return ZEM_TK_E_NOT_FOUND;
  *group = {ZEM_ITEM_FEATURE, feature->group, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemFeaturePatternGet(const ZemFeature* item, int, ZemPattern* pattern) {
  const Feature* feature = featureOf(item);
  if (!feature || feature->pattern == 0) return ZEM_TK_E_NOT_FOUND;
  ZemFeature& leader = modelOf(item->owner)->record<Patterns>().leaders[feature->pattern];
  leader = {ZEM_ITEM_FEATURE, feature->pattern, item->owner};
  *pattern = reinterpret_cast<ZemPattern>(&leader);
  return ZEM_TK_NO_ERROR;
}

int ZemPatternHeaderGet(ZemPattern pattern, ZemFeature* leader) {
  *leader = *reinterpret_cast<const ZemFeature*>(pattern);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
