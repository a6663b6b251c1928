// Computes the return value of a function that the host calls for each item of a list:
//
//   int weldAction(const ZemFeature* feature, int, void* data) {
//     return dtarnVisitAnswer([=] { convertWeld(static_cast<dtarnFile*>(data), feature); });
//   }
//
// For a function that itself decides what to return, pass `dtarnGuarded<weldAction>` to the host
// instead of weldAction.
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

template <auto action>
struct dtarnGuardedAction;
template <class... P, int (*action)(P...)>
struct dtarnGuardedAction<action> {
  static int run(P... arguments) {
    return dpgGuard(-1, [&] { return action(arguments...); });
  }
};

// Does the same as the function `action`, but returns -1 if that throws an exception.
template <auto action>
constexpr auto dtarnGuarded = dtarnGuardedAction<action>::run;
