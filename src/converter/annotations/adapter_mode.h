// Switches the host's option "adapter_mode" on, which makes the host lay out some annotations anew.
#pragma once

#include <string>

#include "converter/entry/options.h"
#include "foundation/dpg/error.h"

// The host's option "adapter_mode" makes it lay out some annotations anew. Sets this option to
// "yes" until the end of the scope. Then restores its former value, unless the host couldn't tell
// it.
class dtarnAdapterMode {
 public:
  dtarnAdapterMode() {
    isKnown_ = dtarnConfigoptGet(kOption, &before_) == 0;
    const int status = dtarnConfigoptSet(kOption, "yes");
    if (status != 0) {
      dpgWarning(1, "Failed to set config option adapter_mode=yes err=[%d]", status);
    }
  }
  dtarnAdapterMode(const dtarnAdapterMode&) = delete;
  dtarnAdapterMode& operator=(const dtarnAdapterMode&) = delete;
  ~dtarnAdapterMode() {
    if (isKnown_) dtarnConfigoptSet(kOption, before_.c_str());
  }

 private:
  static constexpr char kOption[] = "adapter_mode";
  std::string before_;
  bool isKnown_;
};
