// Windows. Nothing is drawn, but each window knows the model that it shows. There is no window at
// the start.

#include <algorithm>
#include <cstring>
#include <map>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/states.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Windows {
  std::map<int, std::string> models;  // key of the model in each window; "" for none
  int last = 0, current = 0;
  bool haveScreen = true;
};
Windows windows;

bool isOpen(int window) { return windows.models.contains(window); }

int open() {
  windows.models[++windows.last] = "";
  return windows.last;
}

ZemStatus giveMatrix(int window, double scale, double* matrix) {
  if (!isOpen(window)) return ZEM_TK_E_NOT_FOUND;
  Matrix result = identity();
  for (int i = 0; i < 3; i++) result[5 * i] = scale;
  return answer(result, matrix);
}

}  // namespace

void host::readScreen(JsonObject& json) { windows.haveScreen = json.get("screen", true); }

bool host::displayModel(Model* model) {
  if (!windows.haveScreen) return false;
  if (!isOpen(windows.current)) windows.current = open();
  windows.models[windows.current] = model->key;
  return true;
}

bool host::isDisplayed(const Model& model) {
  return std::any_of(windows.models.begin(), windows.models.end(),
                     [&](const auto& window) { return window.second == model.key; });
}

void host::renameDisplayed(const std::string& key, const std::string& newKey) {
  for (auto& [id, shown] : windows.models) {
    if (shown == key) shown = newKey;
  }
}

void host::closeWindows() { windows.models.clear(); }

namespace serve {

int ZemMdlDisplay(ZemMdl model) {
  return displayModel(modelOf(model)) ? ZEM_TK_NO_ERROR : ZEM_TK_GENERAL_ERROR;
}

int ZemMdlCurrentGet(ZemMdl* model) {
  return isOpen(windows.current) ? ZemWindowMdlGet(windows.current, model) : ZEM_TK_E_NOT_FOUND;
}

int ZemMdlWindowGet(ZemMdl model, int* window) {
  for (const auto& [id, key] : windows.models) {
    if (key == modelOf(model)->key) return answer(id, window);
  }
  return ZEM_TK_E_NOT_FOUND;
}

int ZemWindowMdlGet(int window, ZemMdl* model) {
  if (!isOpen(window)) return ZEM_TK_BAD_INPUTS;
  const auto* found = lookUp(session.models, windows.models[window]);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *model = handleOf(found->get());
  return ZEM_TK_NO_ERROR;
}

int ZemWindowCurrentGet(int* window) {
  return isOpen(windows.current) ? answer(windows.current, window) : ZEM_TK_E_NOT_FOUND;
}

int ZemWindowCurrentSet(int window) {
  if (!isOpen(window)) return ZEM_TK_BAD_INPUTS;
  windows.current = window;
  return ZEM_TK_NO_ERROR;
}

int ZemWindowRepaint(int window) { return isOpen(window) ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS; }

int ZemWindowDelete(int window) {
  return windows.models.erase(window) ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

int ZemObjectwindowMdlnameCreate(const char16_t*, int, int* window) {
  return windows.haveScreen ? answer(open(), window) : ZEM_TK_GENERAL_ERROR;
}

int ZemAccessorywindowWithTreeMdlnameCreate(const char16_t* name, int type, int, int* window) {
  const Model* model = findModel(plat::ToUtf8(name), type);
  if (model && isDisplayed(*model)) return ZEM_TK_E_IN_USE;
  return windows.haveScreen ? answer(open(), window) : ZEM_TK_GENERAL_ERROR;
}

int ZemWindowCurrentMatrixGet(int window, double* matrix) { return giveMatrix(window, 1, matrix); }

// Gives the matrix that converts model coordinates to the window's logical units, in which texts on
// the screen are measured. They are inches here, while ZemWindowCurrentMatrixGet converts to
// millimetres.
int ZemWindowSLUMatrixGet(int window, double* matrix) {
  return giveMatrix(window, 1 / 25.4, matrix);
}

int ZemWindowViewportSizeGet(int window, double* width, double* height) {
  if (!isOpen(window)) return ZEM_TK_BAD_INPUTS;
  *width = kScreen[0];
  *height = kScreen[1];
  return ZEM_TK_NO_ERROR;
}

int ZemViewGetLogicalUnitsOutline(double width, double height, ZemPoint3d* corners) {
  const double ends[2][3] = {{0, 0, 0}, {width, height, 0}};
  memcpy(corners, ends, sizeof ends);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
