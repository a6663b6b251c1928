#include "toolkit/services/alarm.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>

#include "platform/win/handle.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"
#include "toolkit/report/console.h"
#include "toolkit/report/fork_lock.h"

namespace {

constexpr int32_t kAlarmArgument = 10;

constinit std::atomic<btkSignalHandler> alarmHandler{nullptr};

struct Wait {
  win::Handle cancel;
  uint32_t milliseconds;
};

// The alarm that is pending, if any. When its time is over, the alarm's thread takes it from here;
// a caller who cancels it does the same. So only the first of them acts on it.
class Alarm {
 public:
  constexpr Alarm() = default;
  ~Alarm() {  // waits for the thread, because its code disappears when the module is unloaded
    cancel();
    if (thread_ != win::NO_HANDLE && win::GetThreadId(thread_) != win::GetCurrentThreadId()) {
      win::WaitForSingleObject(thread_, 1000);
    }
  }

  bool start(uint32_t milliseconds) {
    cancel();
    const std::lock_guard guard(lock_);
    const win::Handle event = win::CreateEvent(false, false);
    if (event == win::NO_HANDLE) return false;
    auto wait = std::make_unique<Wait>(Wait{event, milliseconds});
    win::Handle thread;
    if (!win::CreateThread(run, wait.get(), 0, &thread, nullptr)) {
      win::CloseHandle(event);
      return false;
    }
    wait.release();
    if (thread_ != win::NO_HANDLE) win::CloseHandle(thread_);
    thread_ = thread;
    pending_ = event;
    return true;
  }

  bool cancel() {
    const std::lock_guard guard(lock_);
    forgetParents();
    if (pending_ == win::NO_HANDLE) return false;
    win::SetEvent(pending_);
    pending_ = win::NO_HANDLE;
    return true;
  }

 private:
  static uint32_t run(void* argument);

  // Forgets the alarm of the parent process. After a fork, the child has copies of these variables,
  // but not the alarm's thread.
  void forgetParents() {
    const pid_t process = getpid();
    if (process_ != process) pending_ = thread_ = win::NO_HANDLE;
    process_ = process;
  }

  bool take(win::Handle event) {
    const std::lock_guard guard(lock_);
    if (pending_ != event) return false;
    pending_ = win::NO_HANDLE;
    return true;
  }

  btkForkLock lock_;
  pid_t process_ = 0;
  win::Handle pending_ = win::NO_HANDLE;
  win::Handle thread_ = win::NO_HANDLE;  // the thread started last
};

constinit Alarm alarmClock;

uint32_t Alarm::run(void* argument) {
  const std::unique_ptr<Wait> wait(static_cast<Wait*>(argument));
  win::WaitForSingleObject(wait->cancel, wait->milliseconds);
  const bool isDue = alarmClock.take(wait->cancel);
  win::CloseHandle(wait->cancel);
  const btkSignalHandler handler = alarmHandler;
  if (isDue && handler) handler(kAlarmArgument);
  return 0;
}

}  // namespace

btkSignalHandler btk_signal(int32_t signal, btkSignalHandler handler) {
  if (signal != BTK_ALARM_SIGNAL) return sig_replace_handler(signal, handler);
  alarmHandler = handler;
  return handler;
}

int32_t alarm_start(uint32_t seconds) {
  if (!alarmHandler.load()) return 0;
  const uint32_t milliseconds = std::min(seconds, win::FOREVER / 1000 - 1) * 1000;
  if (!alarmClock.start(milliseconds)) stdout_printf("Failed to create timer thread.\n");
  return 0;
}

int32_t alarm_cancel() {
  return alarmClock.cancel() ? 1 : stdout_printf("No alarm to terminate.\n");
}
