// Computes the return value of a function that the host calls for each item of a list:
//
//   int weldAction(const ZemFeature* feature, int, void* data) {
//     return dtarnVisitAnswer([=] { convertWeld(static_cast<dtarnFile*>(data), feature); });
//   }
#pragma once

#include <type_traits>

#include "foundation/dpg/guard.h"

// Runs `work` and returns 0, so that the host goes on to the next item. If `work` throws an
// exception or returns false, returns -1, so that the host stops.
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
