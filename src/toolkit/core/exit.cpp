#include "toolkit/core/exit.h"

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <mutex>

#include "platform/win/except.h"
#include "platform/win/thread.h"
#include "platform/win/time.h"
#include "toolkit/core/hooks.h"
#include "toolkit/report/exit_sequence.h"
#include "toolkit/report/fork_lock.h"

namespace {

// By the C library: what fails then can't be survived.
constinit std::atomic<bool> isExiting{false};

// One thread ends the process and the others wait: two that call `exit` together free the C library's list twice.
constinit btkForkLock ending;
constexpr uint32_t kPatience = 1000;  // milliseconds

// What the process does at its end may wait for the calling thread, which therefore ends after a while. Nobody waits
// for the first thread, and without it the system no longer tells much of the process.
void waitForOtherEnd() {
  constexpr uint32_t kPause = 10;
  for (uint32_t waited = 0; !ending.try_lock(); waited += kPause) {
    if (waited >= kPatience && gettid() != getpid()) win::ExitThread(0);
    win::Sleep(kPause);
  }
}

bool succeeds(const std::function<void()>& step) {
  return win::runGuarded([](const win::Failure&) { return !isExiting; }, step);
}

}  // namespace

void btk_exit(int32_t status) {
  waitForOtherEnd();
  const std::lock_guard guard(ending, std::adopt_lock);
  if (succeeds([&] { btk_exit_low(status); })) return;
  if (succeeds([] { exit_notify_and_cleanup(BTK_EXIT_ABNORMAL); })) return;
  succeeds(notify_abnormal_exit);
}

void btkEndProcess(int32_t status) {
  if (const btkExitHook hook = btk_get_exit_hook()) hook(status);
  const bool wouldBeGood = status != 0 && (status & 0xFF) == 0;  // the system keeps 8 bits
  isExiting = true;
  exit(wouldBeGood ? 0xFF : status);
}

int64_t btk_time64(int64_t* now) {
  const int64_t seconds = time(nullptr);
  if (now) *now = seconds;
  return seconds;
}

const char* btk_ctime64(const int64_t* time) {
  thread_local constinit char text[64];
  if (time && *time >= 0) return ctime_r(time, text);
  errno = EINVAL;
  return nullptr;
}
