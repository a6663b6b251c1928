#include "toolkit/report/exit.h"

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

// True after exit() of the C library was called. From then on, crashes aren't caught any more,
// since exit() can't be called again.
constinit std::atomic<bool> isExiting{false};

// Held by the thread that ends the process. If two threads called exit() at the same time, the C
// library would free its list of exit functions twice.
constinit btkForkLock ending;
constexpr uint32_t kPatience = 1000;  // milliseconds

// Waits until no other thread is ending the process. After a while the calling thread ends itself,
// since a clean-up may be waiting for it. The main thread never does that: nobody waits for it, and
// the system reports little about a process without its main thread.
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
  // The system keeps only the lowest 8 bits of the status. If these are 0, a failure would look
  // like success, so 0xFF is passed instead.
  const bool wouldBeGood = status != 0 && (status & 0xFF) == 0;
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
