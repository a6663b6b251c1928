// Reads the list "solids" of a model file: whole bodies whose faces have ids that count up from
// that of the solid. Also measures the size of models.

#include <climits>

#include "host/standin/appearances.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/body.h"
#include "host/standin/geometry/measure.h"
#include "host/standin/serve.h"
#include "host/standin/tubes.h"
#include "host/standin/units.h"

using namespace host;

namespace {

// The box around a model, in the model's own units, which is computed when it is first needed.
struct Outline {
  Box box;
  bool isKnown = false;  // true after the first computation
};

const Box& outline(Model* model) {
  Outline& outline = model->record<Outline>();
  Box& box = outline.box;
  if (outline.isKnown) return box;
  for (const Face& face : model->faces) {
    if (face.body < 0 || !isPresent(*model, ZEM_ITEM_SURFACE, face.id)) continue;
    if (face.mesh) {
      for (const Point& point : face.mesh->points) box.add(point);
    } else {
      box.add(boxOf(*face.exact));
    }
  }
  box.add(boxOfTubes(model));
  for (const Feature& feature : model->features) {
    const Component* component = feature.component.get();
    if (!component || !component->model) continue;
    const Box& child = ::outline(component->model);
    if (child.isEmpty()) continue;
    const Matrix placement = withUnits(component->placement, component->model, model);
    for (int corner = 0; corner < 8; corner++) {
      const Point point = {(corner & 1 ? child.high : child.low)[0],
                           (corner & 2 ? child.high : child.low)[1],
                           (corner & 4 ? child.high : child.low)[2]};
      box.add(transform(placement, point));
    }
  }
  outline.isKnown = true;
  return box;
}

struct Accuracy {
  int type = 1;  // 1: relative to the model's size; 2: in the model's unit
  double value = 0.0012;
};

}  // namespace

void host::readAccuracy(JsonObject& json, Model* model) {
  if (json.has("accuracy")) model->record<Accuracy>() = {2, json.get<double>("accuracy")};
}

void host::readSolidsOf(JsonObject& json, int body, Model* model) {
  auto& appearances = model->record<Appearances>().faces;
  json.forEach("solids", [&](JsonObject& item) {
    std::vector<ExactFace> faces = readBody(item);
    if (model->findItem(ZEM_ITEM_SURFACE, item.get<int>("id"))) {
      item.fail("id",
                "is used twice: the faces of a solid have ids, too, which count up from its own");
    }
    int id = addItem(item, ZEM_ITEM_SURFACE, model->faces.size(), model);
    const std::optional<Appearance> appearance = readAppearance(item);
    auto& items = model->items[ZEM_ITEM_SURFACE];
    if (id > INT_MAX - static_cast<int>(faces.size())) item.fail("id", "is too large");
    for (size_t i = 0; i < faces.size(); i++, id++) {
      Item own = items[id - (i > 0)];
      own.index = model->faces.size();
      if (i > 0 && !items.try_emplace(id, own).second) {
        item.fail("id", "leads to face " + std::to_string(id) + ", which is there already");
      }
      if (appearance) appearances[id] = *appearance;
      Face face = {model, id, nullptr, std::make_shared<ExactFace>(std::move(faces[i]))};
      face.body = body;
      model->faces.push_back(std::move(face));
    }
  });
}

// Reads the solids of a model. "hidden" at the top of the file hides all of its solid geometry.
void host::readSolids(JsonObject& json, Model* model) {
  constexpr int kAll = -1;
  if (json.get("hidden", false)) model->items[ZEM_ITEM_SOLID_GEOMETRY][kAll].isHidden = true;
  readSolidsOf(json, 0, model);
}

namespace serve {

int ZemSolidOutlineGet(ZemMdl model, ZemPoint3d* corners) {
  return answer(outline(modelOf(model)), corners);
}

int ZemSolidAccuracyGet(ZemMdl model, int* type, double* value) {
  const Accuracy& accuracy = modelOf(model)->record<Accuracy>();
  *type = accuracy.type;
  *value = accuracy.value;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
