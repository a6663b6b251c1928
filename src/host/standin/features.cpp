// Features, their groups and patterns.

#include <unordered_map>

#include "host/standin/curves.h"
#include "host/standin/reference.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

// The leader of each pattern, which is the feature that the pattern repeats. The handle of a
// pattern is the address of its leader in this record.
struct Patterns {
  std::unordered_map<int, ZemFeature> leaders;
};

// A shrinkwrap feature is a simplified copy of other items. This record lists the items that each
// one copies, by the feature's id.
struct Copies {
  std::unordered_map<int, std::vector<Reference>> of;
};

struct Cosmetic {
  bool isGroove;
  std::vector<int> curves;
};

struct Cosmetics {
  std::unordered_map<int, Cosmetic> of;
};

const Cosmetic* cosmeticOf(const ZemFeature* item) {
  return lookUp(modelOf(item->owner)->record<Cosmetics>().of, item->id);
}

const std::vector<Reference>* copiesOf(const ZemFeature* item) {
  return lookUp(modelOf(item->owner)->record<Copies>().of, item->id);
}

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
    feature->parents = item.get("parents", feature->parents);
    feature->isVisible = !item.get("invisible", false);
    ++feature;
  });
}

// Reads the references of features to other items: the curves of cosmetic features, which only draw
// lines, and the items that shrinkwrap features copy in a simplified form. This function is called
// after those items have been read.
void host::readCopies(JsonObject& json, Model* model) {
  json.forEach("features", [&](JsonObject& item) {
    if (item.has("curves")) {
      const Cosmetic cosmetic = {item.get("groove", false), item.get<std::vector<int>>("curves")};
      for (int id : cosmetic.curves) {
        if (!findCurve(model, id)) item.fail("curves", "name one that isn't there");
      }
      model->record<Cosmetics>().of[item.get<int>("id")] = cosmetic;
    }
    std::vector<Reference> copies = readReferences(item, "copies", *model);
    if (!copies.empty()) model->record<Copies>().of[item.get<int>("id")] = std::move(copies);
  });
}

namespace serve {

int ZemSolidFeatVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Feature& feature : modelOf(model)->features) {
    if (!modelOf(model)->findFeature(feature.id)) continue;  // the feature was deleted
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
  const Feature* feature = featureOf(item);
  return feature ? answer(feature->isVisible, visible) : ZEM_TK_BAD_INPUTS;
}

int ZemFeatureParentsGet(const ZemFeature* item, int** ids) {
  const Feature* feature = featureOf(item);
  if (!feature) return ZEM_TK_BAD_INPUTS;
  *ids = handOut(feature->parents);
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureGroupGet(const ZemFeature* item, ZemModelitem* group) {
  const Feature* feature = featureOf(item);
  if (!feature || feature->group == 0) return ZEM_TK_E_NOT_FOUND;
  *group = {ZEM_ITEM_FEATURE, feature->group, item->owner};
  return ZEM_TK_NO_ERROR;
}

// Gives the features of a group. The first one is `item`, the feature that represents the group.
int ZemGroupFeaturesCollect(const ZemFeature* item, ZemFeature** features) {
  if (!featureOf(item)) return ZEM_TK_BAD_INPUTS;
  std::vector<ZemFeature> members = {{ZEM_ITEM_FEATURE, item->id, item->owner}};
  for (const Feature& feature : modelOf(item->owner)->features) {
    if (feature.group == item->id) members.push_back({ZEM_ITEM_FEATURE, feature.id, item->owner});
  }
  *features = handOut(members);
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureIsShrinkwrap(const ZemFeature* item, int* flag) {
  return answer(copiesOf(item) != nullptr, flag);
}

int ZemFeatureShrinkwrapGetRefCopyGeoms(const ZemFeature* item, ZemModelitem** items) {
  const std::vector<Reference>* copies = copiesOf(item);
  if (!copies) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemModelitem> list;
  for (const Reference& copy : *copies) list.push_back({copy.type, copy.id, item->owner});
  *items = handOut(list);
  return ZEM_TK_NO_ERROR;
}

int ZemCosmeticfeatTypeGet(const ZemFeature* item, int* type) {
  const Cosmetic* cosmetic = cosmeticOf(item);
  return cosmetic ? answer(!cosmetic->isGroove, type) : ZEM_TK_INVALID_TYPE;
}

int ZemCosmeticFeatureCurvesCollect(const ZemFeature* item, ZemCurve** curves) {
  const Cosmetic* cosmetic = cosmeticOf(item);
  if (!cosmetic) return ZEM_TK_INVALID_TYPE;
  std::vector<ZemCurve> list;
  for (int id : cosmetic->curves) list.push_back(findCurve(modelOf(item->owner), id));
  *curves = handOut(list);
  return ZEM_TK_NO_ERROR;
}

// Tells whether the model has a shrinkwrap feature (a simplified copy of other items) that copies
// this feature.
int ZemFeatureIsShrinkwrapRefCopyGeom(const ZemFeature* item, int* flag) {
  *flag = 0;
  for (const auto& [id, copies] : modelOf(item->owner)->record<Copies>().of) {
    for (const Reference& copy : copies) {
      if (copy.type == ZEM_ITEM_FEATURE && copy.id == item->id) *flag = 1;
    }
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeaturePatternGet(const ZemFeature* item, int, ZemPattern* pattern) {
  const Feature* feature = featureOf(item);
  if (!feature || feature->pattern == 0) return ZEM_TK_E_NOT_FOUND;
  ZemFeature& leader = modelOf(item->owner)->record<Patterns>().leaders[feature->pattern];
  leader = {ZEM_ITEM_FEATURE, feature->pattern, item->owner};
  *pattern = handleTo<ZemPattern>(leader);
  return ZEM_TK_NO_ERROR;
}

int ZemPatternHeaderGet(ZemPattern pattern, ZemFeature* leader) {
  *leader = *reinterpret_cast<const ZemFeature*>(pattern);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
