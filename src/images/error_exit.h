// Inside the library: gets out of a C library that has reported an error by calling an error
// function. Such a function must not return, so it jumps back to the caller of the library.
#pragma once

#include <csetjmp>

struct dpiErrorExit {
  jmp_buf back;
};

// Runs `step`, which calls a C library such as libjpeg. Returns false if the library has reported
// an error by calling its error function; that function must end with `longjmp(exit->back, 1)`. The
// jump skips destructors, so `step` must not create objects that have one, and must not call
// anything that may throw.
template <class Step>
[[gnu::noinline]] bool dpiAttempt(dpiErrorExit* exit, const Step& step) {
  if (setjmp(exit->back) != 0) return false;
  step();
  return true;
}
