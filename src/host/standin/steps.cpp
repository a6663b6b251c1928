// Steps of a process assembly, which describes how a product is put together. Also decides which
// components this program displays in the active step.

#include <algorithm>
#include <deque>

#include "host/standin/annotations.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

constexpr std::pair<const char*, ZemStepType> kTypes[] = {
    {"assemble", ZEM_STEP_ASSEMBLE},     {"disassemble", ZEM_STEP_DISASSEMBLE},
    {"reassemble", ZEM_STEP_REASSEMBLE}, {"reposition", ZEM_STEP_REPOSITION},
    {"surface", ZEM_STEP_SURFACE},       {"volume", ZEM_STEP_VOLUME},
    {"mfg_model", ZEM_STEP_MFG_MODEL}};

const Step* stepOf(const ZemFeature* item) {
  return findById(modelOf(item->owner)->record<States>().steps, item->id);
}

int placeOf(const States& states, const Step* step) {
  return static_cast<int>(step - states.steps.data());
}

// ---- What is displayed

bool contains(const Step& step, const Path& path) {
  return std::any_of(step.items.begin(), step.items.end(),
                     [&](const Reference& item) { return item.path == path; });
}

// The steps of a process assembly tell how a product is put together. Returns whether a component
// is part of the product at the active step, the one that is shown. It isn't before the step that
// assembles it, nor after one that takes it away.
bool isThere(const States& states, const Path& path) {
  bool isThere = true, isKnown = false;
  for (int i = 0; i < static_cast<int>(states.steps.size()); i++) {
    const Step& step = states.steps[i];
    if (!contains(step, path)) continue;
    if (!isKnown) isThere = step.type != ZEM_STEP_ASSEMBLE;
    isKnown = true;
    if (i > states.activeStep) break;
    if (step.type == ZEM_STEP_ASSEMBLE || step.type == ZEM_STEP_REASSEMBLE) isThere = true;
    if (step.type == ZEM_STEP_DISASSEMBLE && i < states.activeStep) isThere = false;
  }
  return isThere;
}

bool isShown(const States& states, const Path& path) {
  const Representation* active = findById(states.representations, states.activeRepresentation);
  if (!active) return true;
  int action = active->others;
  for (const RepresentationRule& rule : active->rules) {
    if (rule.path == path) action = rule.action;
  }
  return action != ZEM_SIMPREP_EXCLUDE && action != ZEM_SIMPREP_NONE;
}

struct Visit {
  Model* top;
  const States& states;
  ZemCompAction action;
  ZemCompFilter filter;
  void* data;
};

int visit(const Visit& all, Path* path, Model* model) {
  const ZemAsmcomppath place = pathOf(all.top, *path);
  const ZemMdl handle = handleOf(model);
  if (all.filter && all.filter(&place, handle, all.data) == ZEM_TK_CONTINUE) return ZEM_TK_NO_ERROR;
  if (int result = all.action(&place, handle, 1, all.data)) return result;
  for (const Feature& feature : model->features) {
    if (!feature.component || !feature.component->model) continue;
    path->push_back(feature.id);
    const bool isDisplayed = isThere(all.states, *path) && isShown(all.states, *path);
    const int result = isDisplayed ? visit(all, path, feature.component->model) : 0;
    path->pop_back();
    if (result) return result;
  }
  return all.action(&place, handle, 0, all.data);
}

// ---- Data of a step, as elements with values

struct Value {
  ZemValuedata data = {};
  std::u16string text;
  Selection selection = {};
};

// The data of a step, which describes one action when a product is put together. They consist of
// elements, such as the description and the cost. Each element has a number (ZEM_STEP_...) and a
// list of values. The plug-in's handles are addresses of the lists and of their values, so these
// never move in memory.
using Elements = std::map<int, std::deque<Value>>;

void addNumber(Elements* elements, int element, int number) {
  (*elements)[element].emplace_back().data = {ZEM_VALUE_INTEGER, {number}};
}

void addNumber(Elements* elements, int element, const std::optional<double>& number) {
  if (!number) return;
  Value& value = (*elements)[element].emplace_back();
  value.data.type = ZEM_VALUE_DOUBLE;
  value.data.number = *number;
}

void addText(Elements* elements, int element, const std::string& text) {
  Value& value = (*elements)[element].emplace_back();
  value.text = plat::ToUtf16(text);
  value.data.type = ZEM_VALUE_TEXT;
  value.data.text = value.text.c_str();
}

// Adds a selected item to the data of a step, which describes one action when a product is put
// together. The data consist of several lists, and `element` (ZEM_STEP_...) is the number of the
// list to which the item is added. For a selected component, the model that it shows is added
// instead.
void addSelection(Elements* elements, int element, Model* model, const Reference& reference) {
  Value& value = (*elements)[element].emplace_back();
  value.selection = selectionOf(model, {reference});
  const Component* component = componentAt(*model, reference.path);
  if (reference.type == ZEM_ITEM_COMPONENT_PATH && component && component->model) {
    value.selection.item = {component->model->type, 0, handleOf(component->model)};
  }
  value.data.type = ZEM_VALUE_SELECTION;
  value.data.selection = handleOf(&value.selection);
}

struct StepElements {
  std::map<int, Elements> steps;  // by id
};

// Returns the data of a step. They replace those of the last call, which may name models that have
// been erased since.
Elements& makeElements(Model* model, const Step& step) {
  Elements& elements = model->record<StepElements>().steps[step.id];
  elements.clear();
  addNumber(&elements, ZEM_STEP_TYPE, step.type);
  if (step.type == ZEM_STEP_GENERAL) addText(&elements, ZEM_STEP_TYPE_NAME, step.typeName);
  for (const std::string& line : step.description) addText(&elements, ZEM_STEP_DESCRIPTION, line);
  if (step.representation > 0) addNumber(&elements, ZEM_STEP_SIMPREP, step.representation);
  if (step.explode > 0) addNumber(&elements, ZEM_STEP_EXPLODE, step.explode);
  addNumber(&elements, ZEM_STEP_TIME, step.time);
  addNumber(&elements, ZEM_STEP_COST, step.cost);
  for (const Reference& item : step.items) {
    addSelection(&elements, step.type == ZEM_STEP_GENERAL ? ZEM_STEP_ITEMS : ZEM_STEP_COMPONENTS,
                 model, item);
  }
  return elements;
}

template <class T>
int readStateName(const std::vector<T>& states, JsonObject& json, const char* key) {
  if (!json.has(key)) return -1;
  const T* found = findByName(states, json.get<std::string>(key));
  if (!found) json.fail(key, "names what isn't there");
  return found->id;
}

}  // namespace

// Adds a feature for each step; readSteps reads the rest of the step later. The features are needed
// before the notes are read, because a note can belong to a step.
void host::readStepFeatures(JsonObject& json, Model* model) {
  json.forEach("steps", [&](JsonObject& item) { addFeature(item, ZEM_FEAT_PROCESS_STEP, model); });
}

void host::readSteps(JsonObject& json, Model* model) {
  States& states = model->record<States>();
  json.forEach("steps", [&](JsonObject& item) {
    Step step;
    step.id = item.get<int>("id");
    const auto type = item.get<std::string>("type");
    const auto known = std::find_if(std::begin(kTypes), std::end(kTypes),
                                    [&](const auto& entry) { return type == entry.first; });
    step.type = known == std::end(kTypes) ? ZEM_STEP_GENERAL : known->second;
    if (step.type == ZEM_STEP_GENERAL) step.typeName = type;
    const char* key = step.type == ZEM_STEP_GENERAL ? "items" : "components";
    step.items = readReferences(item, key, *model);
    step.description = item.get<std::vector<std::string>>("description", {});
    step.time = item.getIf<double>("time");
    step.cost = item.getIf<double>("cost");
    step.representation = readStateName(states.representations, item, "representation");
    step.explode = readStateName(states.explodes, item, "explode");
    states.steps.push_back(std::move(step));
  });
}

namespace serve {

int ZemProcstepVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Step& step : modelOf(model)->record<States>().steps) {
    const ZemFeature item = {ZEM_ITEM_FEATURE, step.id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemProcstepActiveGet(ZemMdl model, ZemFeature* item) {
  const States& states = modelOf(model)->record<States>();
  if (states.activeStep < 0) return ZEM_TK_E_NOT_FOUND;
  *item = {ZEM_ITEM_FEATURE, states.steps[states.activeStep].id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemProcstepActiveSet(ZemMdl model, const ZemFeature* item) {
  States& states = modelOf(model)->record<States>();
  const Step* step = stepOf(item);
  if (!step) return ZEM_TK_E_NOT_FOUND;
  states.activeStep = placeOf(states, step);
  states.activeExplode = states.activeRepresentation = -1;
  return ZEM_TK_NO_ERROR;
}

int ZemProcstepNumberGet(ZemMdl model, const ZemFeature* item, int* number) {
  const Step* step = stepOf(item);
  if (!step) return ZEM_TK_E_NOT_FOUND;
  return answer(placeOf(modelOf(model)->record<States>(), step) + 1, number);
}

int ZemSolidDisplay(ZemMdl) { return ZEM_TK_NO_ERROR; }

int ZemSolidDispCompVisit(ZemMdl model, ZemCompAction action, ZemCompFilter filter, void* data) {
  Path path;
  return visit({modelOf(model), modelOf(model)->record<States>(), action, filter, data}, &path,
               modelOf(model));
}

int ZemFeatureElemtreeCreate(const ZemFeature* item, ZemElemtree* tree) {
  const Step* step = stepOf(item);
  if (!step) return ZEM_TK_E_NOT_FOUND;
  *tree = handleTo<ZemElemtree>(makeElements(modelOf(item->owner), *step));
  return ZEM_TK_NO_ERROR;
}

int ZemElempathAlloc(ZemElempath* path) {
  *path = reinterpret_cast<ZemElempath>(handOutOne(0));
  return ZEM_TK_NO_ERROR;
}

int ZemElempathDataSet(ZemElempath path, const ZemElempathItem* items, int count) {
  if (count != 1 || items->type != 1) return ZEM_TK_BAD_INPUTS;
  *reinterpret_cast<int*>(path) = items->id;
  return ZEM_TK_NO_ERROR;
}

int ZemElempathFree(ZemElempath* path) {
  giveBack(*path);
  *path = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemElemtreeElementGet(ZemElemtree tree, ZemElempath path, ZemElement* element) {
  const Elements& elements = *reinterpret_cast<const Elements*>(tree);
  const auto* values = lookUp(elements, *reinterpret_cast<const int*>(path));
  if (!values) return ZEM_TK_E_NOT_FOUND;
  *element = handleTo<ZemElement>(*values);
  return ZEM_TK_NO_ERROR;
}

int ZemElementValuesGet(ZemElement element, ZemValue** values) {
  for (const Value& value : *reinterpret_cast<const std::deque<Value>*>(element)) {
    const auto handle = handleTo<ZemValue>(value);
    appendToArray(reinterpret_cast<void**>(values), 1, &handle);
  }
  return ZEM_TK_NO_ERROR;
}

int ZemValueDataGet(ZemValue value, ZemValuedata* data) {
  *data = reinterpret_cast<const Value*>(value)->data;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
