// The size of all that a model shows.

#include <cstring>

#include "host/standin/measure.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

// In the model's own units.
struct Outline {
  Box box;
  bool isKnown = false;  // once the model has been asked
};

const Box& outline(Model* model) {
  Outline& outline = model->record<Outline>();
  Box& box = outline.box;
  if (outline.isKnown) return box;
  for (const Face& face : model->faces) {
    if (face.body < 0) continue;
    if (face.mesh) {
      for (const Point& point : face.mesh->points) box.add(point);
    } else {
      box.add(boxOf(*face.exact));
    }
  }
  for (const Feature& feature : model->features) {
    const Component* component = feature.component.get();
    if (!component || !component->model) continue;
    const Box& child = ::outline(component->model);
    if (child.isEmpty()) continue;
    for (int corner = 0; corner < 8; corner++) {
      const Point point = {(corner & 1 ? child.high : child.low)[0],
                           (corner & 2 ? child.high : child.low)[1],
                           (corner & 4 ? child.high : child.low)[2]};
      box.add(transform(component->placement, point));
    }
  }
  outline.isKnown = true;
  return box;
}

struct Accuracy {
  int type = 1;  // relative to the size; 2: in the model's unit
  double value = 0.0012;
};

}  // namespace

void host::readAccuracy(JsonObject& json, Model* model) {
  if (json.has("accuracy")) model->record<Accuracy>() = {2, json.get<double>("accuracy")};
}

namespace serve {

int ZemSolidOutlineGet(ZemMdl model, ZemPoint3d* corners) {
  const Box& box = outline(modelOf(model));
  if (box.isEmpty()) return ZEM_TK_E_NOT_FOUND;
  memcpy(corners[0], box.low.data(), sizeof(ZemPoint3d));
  memcpy(corners[1], box.high.data(), sizeof(ZemPoint3d));
  return ZEM_TK_NO_ERROR;
}

int ZemSolidAccuracyGet(ZemMdl model, int* type, double* value) {
  const Accuracy& accuracy = modelOf(model)->record<Accuracy>();
  *type = accuracy.type;
  *value = accuracy.value;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
