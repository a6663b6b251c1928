// Welds, welding rods and welding processes. All of them are features.

#include <map>

#include "host/standin/serve.h"
#include "host/standin/welds.h"

using namespace host;

namespace {

constexpr std::pair<const char*, int> kTypes[] = {
    {"none", -1}, {"fillet", 0}, {"groove", 1},         {"plug", 2},
    {"slot", 3},  {"spot", 4},   {"prepared groove", 5}};

constexpr std::pair<const char*, int> kGrooves[] = {
    {"none", -1},    {"square", 0},       {"V", 1}, {"bevel", 2}, {"U", 3}, {"J", 4},
    {"flared V", 5}, {"flared bevel", 6}, {"Y", 7}, {"HY", 8}};

struct Weld {
  int sequence, type, groove;
  int rod;  // id; 0 for none
  std::array<double, 7> values;
  std::shared_ptr<Model> solid;  // null for none
};

// The shape of a weld, a seam that joins parts, is a model of its own. This is stored for each
// model in memory and tells whether the model is such a shape.
struct WeldSolid {
  bool isOne = false;
};

struct Welds {
  std::map<int, Weld> of;  // by feature
};

int featureTypeOf(int weldType) {
  switch (weldType) {
    case 0:
      return ZEM_FEAT_FILLET_WELD;
    case 1:
    case 5:
      return ZEM_FEAT_GROOVE_WELD;
    case 2:
    case 3:
      return ZEM_FEAT_PLUG_WELD;
    case 4:
      return ZEM_FEAT_SPOT_WELD;
    default:
      return ZEM_FEAT_OTHER_WELD;
  }
}

Weld readWeld(JsonObject& json, const Model& model) {
  constexpr const char* kValues[] = {"size", "area", "length",   "volume",
                                     "mass", "time", "rodlength"};
  Weld weld = {json.get("sequence", 1), -1, -1, json.get("rod", 0), {}, nullptr};
  if (json.has("type")) weld.type = readCode(json, "type", kTypes);
  if (json.has("groove")) weld.groove = readCode(json, "groove", kGrooves);
  for (size_t i = 0; i < weld.values.size(); i++) weld.values[i] = json.get(kValues[i], 0.0);
  const Feature* rod = model.findFeature(weld.rod);
  if (weld.rod != 0 && (!rod || rod->type != ZEM_FEAT_WELD_ROD)) {
    json.fail("rod", "isn't the id of a rod");
  }
  if (json.has("solid")) {
    weld.solid = readModel(model.directory + readFileName(json, "solid"));
    weld.solid->record<WeldSolid>().isOne = true;
  }
  return weld;
}

const Weld* weldOf(const ZemFeature* item) {
  return lookUp(modelOf(item->owner)->record<Welds>().of, item->id);
}

}  // namespace

Model* host::weldSolidOf(Model* model, int feature) {
  const Weld* weld = lookUp(model->record<Welds>().of, feature);
  return weld ? weld->solid.get() : nullptr;
}

void host::readWelds(JsonObject& json, Model* model) {
  json.forEach("rods", [&](JsonObject& item) { addFeature(item, ZEM_FEAT_WELD_ROD, model); });
  json.forEach("processes",
               [&](JsonObject& item) { addFeature(item, ZEM_FEAT_WELD_PROCESS, model); });
  json.forEach("welds", [&](JsonObject& item) {
    const Weld weld = readWeld(item, *model);
    model->record<Welds>().of[addFeature(item, featureTypeOf(weld.type), model).id] = weld;
  });
}

namespace serve {

int ZemWeldSequenceIdGet(const ZemFeature* item, int* id) {
  const Weld* weld = weldOf(item);
  return weld ? answer(weld->sequence, id) : ZEM_TK_BAD_INPUTS;
}

int ZemWeldTypeGet(const ZemFeature* item, int* type, int* groove) {
  const Weld* weld = weldOf(item);
  if (!weld) return ZEM_TK_BAD_INPUTS;
  *type = weld->type;
  *groove = weld->groove;
  return ZEM_TK_NO_ERROR;
}

int ZemWeldRodGet(const ZemFeature* item, ZemFeature* rod) {
  const Weld* weld = weldOf(item);
  if (!weld) return ZEM_TK_BAD_INPUTS;
  if (weld->rod == 0) return ZEM_TK_E_NOT_FOUND;
  *rod = {ZEM_ITEM_FEATURE, weld->rod, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemWeldRodNameGet(const ZemFeature* rod, char16_t* name) {
  const Item* item = modelOf(rod->owner)->findItem(ZEM_ITEM_FEATURE, rod->id);
  if (!item || item->name.empty()) return ZEM_TK_E_NOT_FOUND;
  return copyText(item->name, name, ZEM_NAME_SIZE);
}

int ZemWeldGeomTypeGet(const ZemFeature* item, int* type) {
  constexpr int kCurves = 1, kSolid = 2;
  const Weld* weld = weldOf(item);
  return weld ? answer(weld->solid ? kSolid : kCurves, type) : ZEM_TK_BAD_INPUTS;
}

int ZemMdlIsSolidWeld(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<WeldSolid>().isOne, flag);
}

int ZemWeldInfoGet(const ZemFeature* item, double* values) {
  const Weld* weld = weldOf(item);
  if (!weld) return ZEM_TK_BAD_INPUTS;
  return answer(weld->values, values);
}

}  // namespace serve
