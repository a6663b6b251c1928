#include "toolkit/core/cleanup.h"
#include "toolkit/core/once.h"
#include "toolkit/files/stream.h"

namespace {

// Holds the file record of a standard stream. It is opened when first used, and opened again if
// somebody has closed it.
struct Standard {
  const char* name;
  const char* mode;
  btkOnce once;
  pfa* file;

  pfa* get() {
    btkCallOnce(
        &once, this, [](void* self) { static_cast<Standard*>(self)->open(); }, nullptr);
    if (file && !pfa_is_open(file) && pfa_fopen_a(file, PFA_AS_NAMED, mode) != 0) return nullptr;
    return file;
  }
  void open() {
    file = pfa_fopen_name(name, mode, PFA_AS_NAMED);
    btk_module_register_object([](void* self) { pfa_dispose(&static_cast<Standard*>(self)->file); },
                               this);
  }
};

constinit Standard input = {"stdio://in", "r", {}, nullptr};
constinit Standard output = {"stdio://out", "w", {}, nullptr};
constinit Standard errors = {"stdio://err", "w", {}, nullptr};

}  // namespace

pfa* pfa_stdin() { return input.get(); }
pfa* pfa_stdout() { return output.get(); }
pfa* pfa_stderr() { return errors.get(); }
