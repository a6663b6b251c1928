// Switches the host's option "adapter_mode" on, which makes the host lay out some annotations anew.
#pragma once

#include "converter/entry/options.h"
#include "foundation/dpg/error.h"

// The host's option "adapter_mode" makes it lay out some annotations anew. Sets this option to
// "yes" until the end of the scope.
class dtarnAdapterMode {
 public:
  dtarnAdapterMode() {
    const int status = dtarnConfigoptSet(kOption, "yes");
    if (status != 0) {
      dpgWarning(1, "Failed to set config option adapter_mode=yes err=[%d]", status);
    }
  }

 private:
  static constexpr char kOption[] = "adapter_mode";
  const dtarnOptionScope before_{kOption};
};
