// What an action of the host's visits answers for its work:
//
//   int weldAction(const ZemFeature* feature, int, void* data) {
//     return dtarnVisitAnswer([=] { convertWeld(static_cast<dtarnFile*>(data), feature); });
//   }
#pragma once

#include <type_traits>

#include "foundation/dpg/guard.h"

// 0 to go on. -1, which ends the visit, when the work throws or answers false.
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
