// Harnesses and cables: no model has any.

#include "host/standin/serve.h"

using namespace host;

namespace serve {

int ZemHarnessCheck(ZemMdl, int* flag) { return answer(0, flag); }
int ZemCablingIsHarness(ZemMdl, int* flag) { return answer(0, flag); }

}  // namespace serve
