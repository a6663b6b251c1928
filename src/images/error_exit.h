// Inside the library: returns from C libraries whose error functions must not return.
#pragma once

#include <csetjmp>

struct dpiErrorExit {
  jmp_buf back;
};

// Runs `step`, which calls the library. Returns false if the library's error function was called;
// that function must end with `longjmp(exit->back, 1)`. The jump skips destructors, so `step` must
// not create objects that have one, and must not call anything that may throw.
template <class Step>
[[gnu::noinline]] bool dpiAttempt(dpiErrorExit* exit, const Step& step) {
  if (setjmp(exit->back) != 0) return false;
  step();
  return true;
}
