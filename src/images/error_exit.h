// Inside the library: the way back from C libraries whose error functions must not return.
#pragma once

#include <csetjmp>

struct dpiErrorExit {
  jmp_buf back;
};

// Runs a step that calls the library; its error function ends in `longjmp(exit->back, 1)`, and then
// the answer is false. The jump skips destructors: `step` makes no object that has one, and nothing
// that may throw runs in it.
template <class Step>
[[gnu::noinline]] bool dpiAttempt(dpiErrorExit* exit, const Step& step) {
  if (setjmp(exit->back) != 0) return false;
  step();
  return true;
}
