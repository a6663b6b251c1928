// The host lays some annotations out anew while its option "adapter_mode" is on.
#pragma once

#include <string>

#include "converter/entry/options.h"
#include "foundation/dpg/error.h"

// On for the scope; afterwards as it was, unless the host couldn't say.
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
