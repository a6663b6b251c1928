#include "toolkit/runtime/table_guest.h"

#include "toolkit/runtime/table.h"

extern "C" __attribute__((visibility("default"))) const TableGuest* tableGuest() {
  static constexpr TableGuest kGuest = {
      [](const char* name, int mode) { return btk_access(name, mode); },
      [] {
        btkRtlFuncs functions;
        functions.set(btk_access, [](const char*, int) { return int{TableGuest::kReplaced}; });
        btk_rtl_install_overrides(functions);
      },
  };
  return &kGuest;
}
