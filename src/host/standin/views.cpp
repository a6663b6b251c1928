// Named views. Each model also has a standard view, straight from the front, which is called
// DEFAULT.

#include "host/standin/geometry/placement.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

constexpr double kMiddle[] = {kScreen[0] / 2, kScreen[1] / 2};

const View& standardView() {
  static const View view = [] {
    View standard;
    standard.name = "DEFAULT";
    for (int i = 0; i < 2; i++) standard.matrix[12 + i] = kMiddle[i];
    return standard;
  }();
  return view;
}

const View& viewOf(ZemView handle) {
  return handle ? *reinterpret_cast<const View*>(handle) : standardView();
}

const View* find(ZemMdl model, const char16_t* name) {
  return findByName(modelOf(model)->record<States>().views, plat::ToUtf8(name));
}

}  // namespace

void host::readViews(JsonObject& json, Model* model) {
  std::vector<View>& views = model->record<States>().views;
  json.forEach("views", [&](JsonObject& item) {
    View view;
    readState(item, ZEM_ITEM_VIEW, views.size(), model, &view);
    view.matrix = readPlacement(item);
    const double scale = item.get("scale", 1.0);
    const double zoom = item.get("zoom", 1.0);
    if (!(scale > 0)) item.fail("scale", "must be above 0");
    if (!(zoom > 0)) item.fail("zoom", "must be above 0");
    for (int i = 0; i < 12; i++) view.matrix[i] *= scale;
    const auto pan = item.get<std::array<double, 2>>("pan", {0, 0});
    for (int i = 0; i < 2; i++) {
      if (!item.has("at")) view.matrix[12 + i] = kMiddle[i];
      view.panZoom[12 + i] = pan[i];
    }
    for (int i = 0; i < 15; i += 5) view.panZoom[i] = zoom;
    views.push_back(std::move(view));
  });
}

namespace serve {

int ZemViewNamesGet(ZemMdl model, ZemLine** names, int, int* count) {
  const std::vector<View>& views = modelOf(model)->record<States>().views;
  void* lines = newArray(static_cast<int>(views.size()), sizeof(ZemLine), 1);
  *names = static_cast<ZemLine*>(lines);
  *count = static_cast<int>(views.size());
  for (int i = 0; i < *count; i++) copyText(views[i].name, (*names)[i], ZEM_LINE_SIZE);
  return ZEM_TK_NO_ERROR;
}

int ZemViewNameToView(ZemMdl model, const char16_t* name, ZemView* view) {
  const View* found = find(model, name);
  if (!found && plat::ToUtf8(name) == standardView().name) found = &standardView();
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *view = handleTo<ZemView>(*found);
  return ZEM_TK_NO_ERROR;
}

int ZemViewIdFromNameGet(ZemMdl model, const char16_t* name, int* id) {
  const View* view = find(model, name);
  return view ? answer(view->id, id) : ZEM_TK_E_NOT_FOUND;
}

int ZemViewFromModelitemGet(const ZemModelitem* item, ZemView* view) {
  const View* found = findById(modelOf(item->owner)->record<States>().views, item->id);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *view = handleTo<ZemView>(*found);
  return ZEM_TK_NO_ERROR;
}

int ZemViewNameGet(ZemView view, char16_t* name) {
  return copyText(viewOf(view).name, name, ZEM_NAME_SIZE);
}

int ZemViewMatrixGet(ZemMdl, ZemView view, double* matrix) {
  return answer(viewOf(view).matrix, matrix);
}

int ZemViewPanzoomMatrixGet(ZemMdl, ZemView view, double* matrix) {
  return answer(viewOf(view).panZoom, matrix);
}

int ZemViewStandardOrientationMatrixGet(ZemMdl, double* matrix) {
  return answer(standardView().matrix, matrix);
}

}  // namespace serve
