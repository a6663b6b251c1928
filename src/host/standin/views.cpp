// Named views: each model has one, straight from the front.

#include <cstring>

#include "host/standin/serve.h"
#include "platform/plat/text.h"

using namespace host;

namespace serve {

int ZemViewNameToView(ZemMdl model, const char16_t* name, ZemView* view) {
  if (plat::ToUtf8(name) != "DEFAULT") return ZEM_TK_E_NOT_FOUND;
  *view = reinterpret_cast<ZemView>(model);
  return ZEM_TK_NO_ERROR;
}

int ZemViewMatrixGet(ZemMdl, ZemView, double* matrix) {
  Matrix front = identity();
  memcpy(matrix, front.data(), sizeof(front));
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
