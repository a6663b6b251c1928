// Components of an assembly, and paths down to them.

#include <algorithm>

#include "host/standin/geometry/placement.h"
#include "host/standin/inheritance.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "host/standin/units.h"
#include "host/standin/welds.h"

using namespace host;

namespace {

// The six flag getters below share this one body and differ in the member of Component that they
// pass. For an item that is no component, the flag stays as it was and the status is
// ZEM_TK_BAD_INPUTS.
ZemStatus answerAbout(const ZemModelitem* item, bool Component::*property, int* flag) {
  const Component* component = componentOf(item);
  return component ? answer(component->*property, flag) : ZEM_TK_BAD_INPUTS;
}

// Keeps two outcomes apart. When isThere is false, a step of the path led nowhere. When isThere is
// true and the model is null, the path ends at a component that isn't loaded, and the matrix is
// still good.
struct PathEnd {
  bool isThere = true;
  Model* model;                // null for a component that isn't loaded
  Matrix matrix = identity();  // from the component to the path's owner
};

// Finds the model to which a path of feature ids leads. Each feature on the path is a component or
// an inheritance feature, which copies another model into its own.
PathEnd follow(const ZemAsmcomppath* path) {
  // An empty path skips the loop and so ends at the owner itself, with the identity matrix.
  PathEnd end = {true, modelOf(path->owner)};
  const States& states = end.model->record<States>();
  for (int i = 0; i < path->count; i++) {
    // After a component that isn't loaded there is no model to search, so a further step counts as
    // not there. Such a component can only be the last one on a path.
    const Feature* feature = end.model ? end.model->findFeature(path->ids[i]) : nullptr;
    const Component* component = feature ? feature->component.get() : nullptr;
    const Inherited* inherited = feature ? inheritedBy(end.model, feature->id) : nullptr;
    if (!component && !inherited) return {false, nullptr};
    // The states are those of the path's owner, so a component is looked up by its whole path from
    // there. For the ids 5, 9 the second step passes {5, 9}, not just 9.
    const Matrix placement = component
                                 ? placementNow(states, {path->ids, path->ids + i + 1}, *component)
                                 : inherited->placement;
    Model* inner = component ? component->model : inherited->model.get();
    // The step's own placement is the first factor and what was gathered above it the second, so a
    // point goes from the inner model to the outer one and on to the owner. Without an inner model
    // there are no units to convert.
    end.matrix = multiply(inner ? withUnits(placement, inner, end.model) : placement, end.matrix);
    end.model = inner;
  }
  return end;
}

// Returns the file name of a variant from a family table: "wedge_l<wedge>.prt" for the variant
// WEDGE_L (`instance`) of the model wedge.prt (`file`).
std::string instanceFile(const std::string& instance, const std::string& file) {
  Model generic;
  readName(file, &generic);
  return lowered(instance) + "<" + generic.name + ">." + generic.extension;
}

}  // namespace

void host::readComponents(JsonObject& json, Model* model) {
  if (model->type != ZEM_MDL_ASSEMBLY && model->type != ZEM_MDL_MFG && json.has("components")) {
    json.fail("components", "belong in an assembly");
  }
  json.forEach("components", [&](JsonObject& item) {
    auto component = std::make_unique<Component>();
    // A suppressed component may leave out its model. Its file name then keeps the default.
    const bool isDeleted = item.get("suppressed", false) && !item.has("model");
    if (!isDeleted) component->file = readFileName(item, "model");
    // Must follow the reading of "model", since the variant's file name is built from that of the
    // generic model.
    if (item.has("instance")) {
      component->file = instanceFile(item.get<std::string>("instance"), component->file);
    }
    if (item.has("changes")) component->changes = item.at("changes");
    component->placement = readPlacement(item);
    component->isLoaded = item.get("loaded", true);
    component->isBulk = item.get("bulk", false);
    component->isPlaced = !item.get("unplaced", false);
    // Changes make a component flexible unless the key "flexible" says otherwise.
    component->isFlexible = item.get("flexible", item.has("changes"));
    component->isSubstitute = item.get("substitute", false);
    component->isEmbedded = item.get("embedded", false);
    component->isThingMark = item.get("thingmark", false);
    const int type = item.get<int>("type", ZEM_FEAT_COMPONENT);
    addFeature(item, type, model).component = std::move(component);
  });
}

namespace serve {

// Also accepts features that stand for a weld, which have a model but no Component. An item that
// is neither is a bad input; one whose model is null is not found.
int ZemAsmcompMdlGet(const ZemFeature* item, ZemMdl* model) {
  const Component* component = componentOf(item);
  Model* weld = weldSolidOf(modelOf(item->owner), item->id);
  if (!component && !weld) return ZEM_TK_BAD_INPUTS;
  *model = handleOf(component ? component->model : weld);
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcompMdlMdlnameGet(const ZemFeature* item, int* fileType, char16_t* mdlname) {
  const Component* component = componentOf(item);
  if (!component) return ZEM_TK_BAD_INPUTS;
  // The name comes from the file name, not from a model in memory, so this also works for a
  // component that isn't loaded. The Model here is only a place for the parts of the name.
  Model name;
  readName(component->file, &name);
  *fileType = name.fileType;
  return copyText(name.name, mdlname, ZEM_MDLNAME_SIZE);
}

int ZemAsmcompIsBulkitem(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isBulk, flag);
}
int ZemAsmcompIsPlaced(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isPlaced, flag);
}
int ZemAsmcompIsFlexible(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isFlexible, flag);
}
int ZemAsmcompIsSubstitute(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isSubstitute, flag);
}
int ZemAsmcompIsThingMark(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isThingMark, flag);
}
int ZemAsmcompIsEmbedded(const ZemFeature* item, int* flag) {
  return answerAbout(item, &Component::isEmbedded, flag);
}

int ZemAsmcomppathInit(ZemMdl model, const int* ids, int count, ZemAsmcomppath* path) {
  const int longest = sizeof(path->ids) / sizeof(path->ids[0]);
  // The limit is the size of the array in the path itself. A count of 0 is allowed and means the
  // owner.
  if (count < 0 || count > longest) return ZEM_TK_BAD_INPUTS;
  *path = {model, {}, count};
  std::copy_n(ids, count, path->ids);
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcomppathMdlGet(const ZemAsmcomppath* path, ZemMdl* model) {
  *model = handleOf(follow(path).model);
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcomppathTrfGet(const ZemAsmcomppath* path, int bottomUp, double* result) {
  const PathEnd end = follow(path);
  // This asks for the model, so a component that isn't loaded is not found here, while
  // ZemAsmcompInternalTrfGet still answers for it.
  if (!end.model) return ZEM_TK_E_NOT_FOUND;
  Matrix inverse;
  // Only the way down from the owner to the component needs the inverse, so a matrix that can't be
  // inverted fails only when bottomUp is 0.
  if (!bottomUp && !invert(end.matrix, &inverse)) return ZEM_TK_GENERAL_ERROR;
  return answer(bottomUp ? end.matrix : inverse, result);
}

int ZemAsmcompInternalTrfGet(const ZemAsmcomppath* path, double* result) {
  const PathEnd end = follow(path);
  if (!end.isThere || path->count == 0) return ZEM_TK_E_NOT_FOUND;
  return answer(end.matrix, result);
}

}  // namespace serve
