// The size of all that a model shows.

#include <algorithm>
#include <cmath>
#include <cstring>

#include "host/standin/serve.h"

using namespace host;

namespace {

// In the model's own units. Without geometry the low corner is above the high one.
struct Box {
  Point low = {HUGE_VAL, HUGE_VAL, HUGE_VAL};
  Point high = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
  bool isKnown = false;  // once the model has been asked
};

void extend(Box* box, const Point& point) {
  for (int i = 0; i < 3; i++) {
    box->low[i] = std::min(box->low[i], point[i]);
    box->high[i] = std::max(box->high[i], point[i]);
  }
}

const Box& outline(Model* model) {
  Box& box = model->record<Box>();
  if (box.isKnown) return box;
  for (const Face& face : model->faces) {
    for (const Point& point : face.mesh->points) extend(&box, point);
  }
  for (const Feature& feature : model->features) {
    const Component* component = feature.component.get();
    if (!component || !component->model) continue;
    const Box& child = outline(component->model);
    if (child.low[0] > child.high[0]) continue;
    for (int corner = 0; corner < 8; corner++) {
      Point point = {(corner & 1 ? child.high : child.low)[0],
                     (corner & 2 ? child.high : child.low)[1],
                     (corner & 4 ? child.high : child.low)[2]};
      extend(&box, transform(component->placement, point));
    }
  }
  box.isKnown = true;
  return box;
}

}  // namespace

namespace serve {

int ZemSolidOutlineGet(ZemMdl model, ZemPoint3d* corners) {
  const Box& box = outline(modelOf(model));
  if (box.low[0] > box.high[0]) return ZEM_TK_E_NOT_FOUND;
  memcpy(corners[0], box.low.data(), sizeof(ZemPoint3d));
  memcpy(corners[1], box.high.data(), sizeof(ZemPoint3d));
  return ZEM_TK_NO_ERROR;
}

int ZemSolidAccuracyGet(ZemMdl, int* type, double* value) {
  *type = 1;  // relative
  *value = 0.0012;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
