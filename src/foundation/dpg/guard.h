// Steps below a frame of the host's. It can't be unwound, but steps may throw, above all those that need
// more memory than there is. Its locale may have a decimal comma, which must not get into files, and a file
// beyond the limit on sizes must not end it.
//
// Whatever the host calls does its work in a dpgGuard.
#pragma once

#include <exception>
#include <new>
#include <stdexcept>

#include "foundation/dpg/error.h"
#include "platform/plat/locale.h"
#include "platform/plat/pipe_signal.h"

// What `step` answers. When it throws, that is reported, the job fails, and the answer is `failure`.
template <class T, class Step>
T dpgGuard(T failure, const Step& step) {
  constexpr int32_t kCode = 1001;
  const plat::PlainLocale locale;
  const plat::FileSizeSignalHeld fileSizeSignal;
  try {
    return step();
  } catch (const std::bad_alloc&) {
    dpgError(kCode, 1, "Not enough memory\n");
  } catch (const std::length_error&) {  // more than any memory could hold
    dpgError(kCode, 1, "Not enough memory\n");
  } catch (const std::exception& e) { dpgError(kCode, 1, "%s\n", e.what()); }
  dpgErrors.jobFailed = true;
  return failure;
}
