// Inheritance features. The faces that such a feature brings in become faces of the inheriting
// model. Annotations and datums stay in the inherited model, which the feature leads to.

#include "host/standin/inheritance.h"
#include "host/standin/geometry/placement.h"

#include "host/standin/appearances.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/exact_face.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/serve.h"
#include "host/standin/units.h"

using namespace host;

namespace {

// Returns a copy of the face for the inheriting model, scaled by the factor `unit` and then moved
// by `placement`. The copy has no edges, since they are found anew in that model.
std::shared_ptr<ExactFace> copyExact(const ExactFace& face, double unit, const Matrix& placement) {
  auto copy = std::make_shared<ExactFace>(face);
  for (Contour& contour : copy->contours) {
    for (Side& side : contour) {
      // The copied sides still refer to edges of the inherited model, so the loop clears them.
      side.edge = nullptr;
      side.runsAlong = true;
    }
  }
  // Scaling comes first because the shift in the placement is already in units of the inheriting
  // model. With a factor of 10 and a shift of 5, a coordinate of 2 becomes 25; the other order
  // would give 70.
  scale(copy.get(), unit);
  move(copy.get(), placement);
  return copy;
}

std::shared_ptr<Face::Mesh> copyMesh(const Face::Mesh& mesh, double unit, const Matrix& placement) {
  auto copy = std::make_shared<Face::Mesh>(mesh);
  for (Point& point : copy->points) point = transform(placement, unit * point);
  // Normals are directions, so they are turned but neither scaled nor shifted.
  for (Point& normal : copy->normals) normal = turn(placement, normal);
  return copy;
}

// Copies the present faces of body 0 and enters each in the item table under its new id.
// `inherited` must already hold its model, placement and offset.
void addFaces(JsonObject& json, const Inherited& inherited, int feature, Model* model) {
  const auto& appearances = inherited.model->record<Appearances>().faces;
  const double unit = unitIn(model, inherited.model.get());
  for (const Face& face : inherited.model->faces) {
    if (face.body != 0 || !isPresent(*inherited.model, ZEM_ITEM_SURFACE, face.id)) continue;
    Face copy = {model, face.id + inherited.offset, nullptr};
    if (face.exact) copy.exact = copyExact(*face.exact, unit, inherited.placement);
    if (face.mesh) copy.mesh = copyMesh(*face.mesh, unit, inherited.placement);
    Item item;
    item.feature = feature;
    // This is the position that push_back below gives to the copy, so it has to be taken before
    // that call.
    item.index = model->faces.size();
    // emplace leaves an existing entry alone and reports false. With an offset of 100, face 7
    // becomes 107, and reading fails if the model already has a surface 107.
    if (!model->items[ZEM_ITEM_SURFACE].emplace(copy.id, item).second) {
      json.fail("offset", "leads to ids that other faces have");
    }
    const Appearance* appearance = lookUp(appearances, face.id);
    if (appearance) model->record<Appearances>().faces[copy.id] = *appearance;
    model->faces.push_back(std::move(copy));
  }
}

}  // namespace

const Inherited* host::inheritedBy(Model* model, int feature) {
  return lookUp(model->record<Inheritances>().of, feature);
}

void host::readInherited(JsonObject& json, Model* model) {
  json.forEach("features", [&](JsonObject& item) {
    if (!item.has("inherits")) return;
    const int id = item.get<int>("id");
    std::unique_ptr<Model> inherited = readModel(model->directory + readFileName(item, "inherits"));
    // The back link is set while `inherited` still holds the model, since the move below empties
    // it. It is a plain pointer because the inheriting model owns the inherited one.
    inherited->record<Inheritances>().into = model;
    inherited->record<Inheritances>().feature = id;
    Inherited& record = model->record<Inheritances>().of[id];
    record = {std::move(inherited), readPlacement(item), item.get("offset", 0)};
    addFaces(item, record, id, model);
  });
}

namespace serve {

int ZemVariantfeatMdlGet(const ZemFeature* feature, ZemMdl* model) {
  const Inherited* inherited = inheritedBy(modelOf(feature->owner), feature->id);
  if (!inherited) return ZEM_TK_INVALID_TYPE;
  *model = handleOf(inherited->model.get());
  return ZEM_TK_NO_ERROR;
}

// Applies the same shift as addFaces, so the two have to stay in step.
int ZemVariantfeatItemidFromInheritidGet(const ZemFeature* feature, int, int inheritedId, int* id) {
  const Inherited* inherited = inheritedBy(modelOf(feature->owner), feature->id);
  return inherited ? answer(inheritedId + inherited->offset, id) : ZEM_TK_INVALID_TYPE;
}

int ZemMdlIsVariantfeatMdl(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<Inheritances>().into != nullptr, flag);
}

// The path starts at the inheriting model and has a single step, the id of the feature there.
int ZemMdlVariantfeatAsmcomppathGet(ZemMdl model, ZemAsmcomppath* path) {
  const Inheritances& inheritances = modelOf(model)->record<Inheritances>();
  if (!inheritances.into) return ZEM_TK_E_NOT_FOUND;
  *path = {handleOf(inheritances.into), {inheritances.feature}, 1};
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
