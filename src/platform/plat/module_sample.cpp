// A library for module_test and lasting_test. It loads another library itself.
#include "platform/plat/lasting.h"
#include "platform/plat/module.h"

namespace {

struct Lasting {
  std::string* end = nullptr;
  ~Lasting() {
    if (end) *end += "lasting";
  }
};
plat::Lasting<Lasting> lasting;

struct Static {
  ~Static() {
    if (lasting->end) *lasting->end += "static, ";
  }
} ordinary;

}  // namespace

extern "C" {
__attribute__((visibility("default"))) bool findsNothing() {
  return !plat::ModuleLoad("absent.so") && !plat::ModuleError().empty();
}

// Has the destructors of this library's variables append their names to `end`.
__attribute__((visibility("default"))) void tellEnd(std::string* end) { lasting->end = end; }
}
