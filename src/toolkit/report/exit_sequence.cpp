#include "toolkit/report/exit_sequence.h"

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <mutex>

#include "platform/plat/env.h"
#include "platform/plat/module.h"
#include "toolkit/core/list.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/console.h"
#include "toolkit/report/exit.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/remove_at_exit.h"
#include "toolkit/report/run_mode.h"

namespace {

// ---- Callbacks

struct Callback {
  btkExitFunction* function;
  pid_t process;
};

constinit btkForkLock callbackLock;
constinit btkList<Callback> callbacks{};  // the newest last
// The process that has registered the newest callback. This tells a forked child whether it has
// callbacks of its own. If not, it doesn't touch the list, since its parent may have been changing
// it during the fork.
constinit std::atomic<pid_t> callbackProcess{0};

__attribute__((destructor)) void forgetCallbacks() {
  if (!plat::IsProcessExiting()) callbacks.clear();
}

// Removes the next exit callback from the list and returns it, or returns null. It is removed
// before it runs, so a callback that fails or ends the process isn't called again.
btkExitFunction* takeCallback() {
  const pid_t process = getpid();
  if (callbackProcess != process) return nullptr;
  const std::lock_guard guard(callbackLock);
  while (callbacks.count > 0) {
    const Callback last = callbacks.takeLast();
    if (last.process == process) return last.function;
  }
  return nullptr;
}

// ---- The other steps

constinit std::atomic<btkExitFunction*> exitHook{nullptr};
constinit std::atomic<btkExitFunction*> notifyFunction{nullptr};
constinit std::atomic<btkExitFunction*> eventFunction{nullptr};
constinit std::atomic<btkExitFunction*> finalFunction{nullptr};

void call(const std::atomic<btkExitFunction*>& place, int32_t value) {
  if (btkExitFunction* function = place) function(value);
}

// When the process ends, it does several things once each, such as calling the exit callbacks. For
// each of them, such a variable holds the id of the process that has done it. A forked child has
// another id, so it does them again.
using Step = std::atomic<pid_t>;
constinit Step memoryTold{0};
constinit Step notified{0};
constinit Step cleaned{0};
constinit Step finished{0};

bool isFirst(Step* step) {
  const pid_t process = getpid();
  return step->exchange(process) != process;
}

constinit std::atomic<pid_t> endingProcess{0};

// Marks the process as ending while its exit callbacks run. The destructor removes the mark,
// because the process may go on if a callback throws an exception.
class Ending {
 public:
  Ending() : before_(endingProcess.exchange(getpid())) {}
  ~Ending() { endingProcess = before_; }
  Ending(const Ending&) = delete;

 private:
  const pid_t before_;
};

btkExitReason reasonOf(int32_t status) {
  if (status == 0) return BTK_EXIT_GOOD;
  return status == 3 ? BTK_EXIT_ABNORMAL : BTK_EXIT_FAILED;
}

// Reads the environment variable ZEM_EXPECTED_EXIT_STATUS. Returns false when it isn't set or isn't
// a number.
bool expectedStatus(int32_t* status) {
  const char* text = plat::GetEnv("ZEM_EXPECTED_EXIT_STATUS");
  if (!text) return false;
  errno = 0;
  const int64_t number = strtoll(text, nullptr, 10);
  *status = static_cast<int32_t>(number);
  return errno == 0 && *status == number;
}

int32_t compareWithExpected(int32_t status) {
  int32_t expected = 0;
  if (!expectedStatus(&expected)) return status;
  if (status != 0 || expected != 0) {
    msg_printf("Status - expected: %d, actual: %d\n", expected, status);
  }
  return status == expected ? 0 : status;
}

}  // namespace

int32_t add_exit_callback(btkExitFunction* callback) {
  const std::lock_guard guard(callbackLock);
  callbackProcess = getpid();
  return callbacks.add({callback, getpid()});
}

int32_t remove_exit_callback(btkExitFunction* callback) {
  const std::lock_guard guard(callbackLock);
  for (int32_t i = callbacks.count - 1; i >= 0; i--) {
    if (callbacks.data[i].function != callback || callbacks.data[i].process != getpid()) continue;
    callbacks.remove(i);
    return 1;
  }
  return 0;
}

void set_zok_exit_func(btkExitFunction* hook) {
  if (exitHook.exchange(hook) && !run_mode_is_normal()) {
    msg_info("set_zok_exit_func", "zok_exit_func already set!");
  }
}

btkExitFunction* set_exit_notify_func(btkExitFunction* function) {
  return notifyFunction = function;
}
btkExitFunction* set_exit_event_func(btkExitFunction* function) { return eventFunction = function; }
btkExitFunction* set_final_exit_func(btkExitFunction* function) { return finalFunction = function; }

void btk_exit_low(int32_t status) {
  status = compareWithExpected(status);
  if (btkExitFunction* hook = exitHook) {
    hook(status);
    return;
  }
  const Ending ends;  // also during exit() of the C library
  run_exit_callbacks(reasonOf(status));
  btkEndProcess(status);
}

void run_exit_callbacks(int32_t reason) {
  const Ending ends;
  while (btkExitFunction* callback = takeCallback()) callback(reason);
  if (isFirst(&memoryTold)) memmgr_on_exit(1);
  exit_notify_and_cleanup(reason);
  if (isFirst(&finished)) call(finalFunction, reason);
}

void exit_notify_and_cleanup(int32_t reason) {
  if (isFirst(&notified)) {
    call(eventFunction, 1);
    call(notifyFunction, reason);
  }
  if (isFirst(&cleaned)) remove_registered_at_exit();
}

void notify_abnormal_exit() {
  call(eventFunction, 3);
  call(notifyFunction, 3);
}

bool btkIsEnding() { return endingProcess == getpid(); }
