// Computes the return value of a visit action, which the host calls for each visited item:
//
//   int weldAction(const ZemFeature* feature, int, void* data) {
//     return dtarnVisitAnswer([=] { convertWeld(static_cast<dtarnFile*>(data), feature); });
//   }
#pragma once

#include <type_traits>

#include "foundation/dpg/guard.h"

// Runs `work` and returns 0, so the visit goes on. Returns -1, which ends the visit, if `work`
// throws an exception or returns false.
template <class Work>
int dtarnVisitAnswer(const Work& work) {
  return dpgGuard(-1, [&work] {
    if constexpr (std::is_void_v<decltype(work())>) {
      work();
      return 0;
    } else {
      return work() ? 0 : -1;
    }
  });
}
