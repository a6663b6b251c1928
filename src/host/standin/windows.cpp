// Windows: none shows a model.

#include "host/standin/serve.h"

namespace serve {

int ZemMdlWindowGet(ZemMdl, int*) { return ZEM_TK_E_NOT_FOUND; }

}  // namespace serve
