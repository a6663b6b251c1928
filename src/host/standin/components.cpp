// Components of an assembly, and paths down to them.

#include <array>
#include <cstring>

#include "host/standin/serve.h"

using namespace host;

namespace {

Matrix readPlacement(JsonObject& json) {
  using Rows = std::array<Point, 3>;
  Rows axes = json.get<Rows>("axes", {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}});
  Point at = json.get<Point>("at", {0, 0, 0});
  Matrix matrix = identity();
  for (int column = 0; column < 3; column++) {
    for (int row = 0; row < 3; row++) matrix[row * 4 + column] = axes[row][column];
    matrix[12 + column] = at[column];
  }
  Matrix inverse;
  if (!invert(matrix, &inverse)) json.fail("axes", "lie in one plane");
  return matrix;
}

int answerAbout(const ZemModelitem* item, bool Component::*property, int* flag) {
  const Component* component = componentOf(item);
  return component ? answer(component->*property, flag) : ZEM_TK_BAD_INPUTS;
}

// The component at the end of a path, and its way up to the path's owner.
const Component* follow(const ZemAsmcomppath* path, Matrix* matrix) {
  const Component* component = nullptr;
  Model* model = modelOf(path->owner);
  *matrix = identity();
  for (int i = 0; i < path->count; i++) {
    const Feature* feature = model ? model->findFeature(path->ids[i]) : nullptr;
    component = feature ? feature->component.get() : nullptr;
    if (!component) return nullptr;
    *matrix = multiply(component->placement, *matrix);
    model = component->model;
  }
  return component;
}

}  // namespace

void host::readComponents(JsonObject& json, Model* model) {
  if (model->type != ZEM_MDL_ASSEMBLY && json.has("components")) {
    json.fail("components", "belong in an assembly");
  }
  json.forEach("components", [&](JsonObject& item) {
    auto component = std::make_unique<Component>();
    component->file = item.get<std::string>("model");
    if (component->file.find_first_of("/\\") != std::string::npos) {
      item.fail("model", "names a file outside the assembly's folder");
    }
    component->placement = readPlacement(item);
    component->isLoaded = item.get("loaded", true);
    component->isBulk = item.get("bulk", false);
    component->isPlaced = !item.get("unplaced", false);
    component->isFlexible = item.get("flexible", false);
    component->isSubstitute = item.get("substitute", false);
    addFeature(item, ZEM_FEAT_COMPONENT, model).component = std::move(component);
  });
}

namespace serve {

int ZemAsmcompMdlGet(const ZemFeature* item, ZemMdl* model) {
  const Component* component = componentOf(item);
  if (!component) return ZEM_TK_BAD_INPUTS;
  *model = handleOf(component->model);
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcompMdlMdlnameGet(const ZemFeature* item, int* fileType, char16_t* mdlname) {
  const Component* component = componentOf(item);
  if (!component) return ZEM_TK_BAD_INPUTS;
  Model name;
  readName(component->file, &name);
  *fileType = name.type;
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
int ZemAsmcompIsThingMark(const ZemFeature*, int* flag) { return answer(0, flag); }
int ZemAsmcompIsEmbedded(const ZemFeature*, int* flag) { return answer(0, flag); }
int ZemAsmcompIsConnector(const ZemAsmcomppath*, int* flag) { return answer(0, flag); }

int ZemAsmcomppathInit(ZemMdl model, const int* ids, int count, ZemAsmcomppath* path) {
  const int longest = sizeof(path->ids) / sizeof(path->ids[0]);
  if (count < 0 || count > longest) return ZEM_TK_BAD_INPUTS;
  *path = {model, {}, count};
  memcpy(path->ids, ids, count * sizeof(int));
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcomppathMdlGet(const ZemAsmcomppath* path, ZemMdl* model) {
  Matrix matrix;
  const Component* component = follow(path, &matrix);
  if (path->count > 0 && !component) return ZEM_TK_E_NOT_FOUND;
  *model = path->count > 0 ? handleOf(component->model) : path->owner;
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemAsmcomppathTrfGet(const ZemAsmcomppath* path, int bottomUp, double* result) {
  Matrix matrix;
  const Component* component = follow(path, &matrix);
  if (path->count > 0 && (!component || !component->model)) return ZEM_TK_E_NOT_FOUND;
  Matrix inverse;
  if (!bottomUp && !invert(matrix, &inverse)) return ZEM_TK_GENERAL_ERROR;
  memcpy(result, (bottomUp ? matrix : inverse).data(), sizeof(Matrix));
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcompInternalTrfGet(const ZemAsmcomppath* path, double* result) {
  Matrix matrix;
  if (!follow(path, &matrix)) return ZEM_TK_E_NOT_FOUND;
  memcpy(result, matrix.data(), sizeof(Matrix));
  return ZEM_TK_NO_ERROR;
}

int ZemAssemblyIsExploded(ZemMdl, int* flag) { return answer(0, flag); }
int ZemAssemblyUnexplode(ZemMdl) { return ZEM_TK_NO_ERROR; }

}  // namespace serve
