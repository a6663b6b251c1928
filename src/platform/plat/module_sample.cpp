// A library for module_test. It loads another library itself.
#include "platform/plat/module.h"

extern "C" __attribute__((visibility("default"))) bool findsNothing() {
  return !plat::ModuleLoad("absent.so") && !plat::ModuleError().empty();
}
