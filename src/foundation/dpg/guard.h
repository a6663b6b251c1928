// Protects the host, the CAD program that has loaded this library, from side effects. Exceptions
// must not reach the host's functions, the decimal comma of the host's locale must not get into
// files, and a file beyond the limit on file sizes must not end the process by a signal.
//
// Every function that the host calls does its work in a dpgGuard.
#pragma once

#include <exception>
#include <new>
#include <stdexcept>

#include "foundation/dpg/error.h"
#include "platform/plat/locale.h"
#include "platform/plat/pipe_signal.h"

// Calls `step` and returns its result. If `step` throws an exception, reports the exception, makes
// the job fail and returns `failure`.
template <class T, class Step>
T dpgGuard(T failure, const Step& step) {
  constexpr int32_t kCode = 1001;
  const plat::PlainLocale locale;
  const plat::FileSizeSignalHeld fileSizeSignal;
  try {
    return step();
  } catch (const std::bad_alloc&) {
    dpgError(kCode, 1, "Not enough memory\n");
  } catch (const std::length_error&) {  // a container was asked for more than any memory could hold
    dpgError(kCode, 1, "Not enough memory\n");
  } catch (const std::exception& e) { dpgError(kCode, 1, "%s\n", e.what()); }
  dpgErrors.jobFailed = true;
  return failure;
}
