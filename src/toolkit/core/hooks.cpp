#include "toolkit/core/hooks.h"

#include <cstdio>
#include <type_traits>

#include "platform/win/except.h"
#include "platform/win/thread.h"
#include "platform/win/time.h"
#include "toolkit/core/context.h"

namespace {

template <class Hook>
void install(std::atomic<Hook> btkHooks::*place, std::type_identity_t<Hook> hook) {
  LIBS_CTX* module = btk_get_library_context();
  if (!module) return;
  module->hooks.*place = hook;
  if (module->isFirst()) module->root->hooks.*place = hook;
}

template <class Hook>
Hook find(std::atomic<Hook> btkHooks::*place) {
  const LIBS_CTX* module = btk_get_library_context();
  if (!module) return nullptr;
  const Hook own = module->hooks.*place;
  return own ? own : (module->root->hooks.*place).load();
}

bool isInteractive() {
  const LIBS_CTX* module = btk_get_library_context();
  return !module || module->root->isInteractive;
}

}  // namespace

void btk_set_abort_hook(btkAbortHook hook) { install(&btkHooks::abort, hook); }
void btk_set_crash_hook(btkCrashHook hook) { install(&btkHooks::crash, hook); }
void btk_set_traceback_hook(btkTracebackHook hook) { install(&btkHooks::traceback, hook); }
void btk_set_exit_hook(btkExitHook hook) { install(&btkHooks::exit, hook); }

void btk_set_traceback_hook_ex(btkTracebackHook hook, bool force) {
  const LIBS_CTX* module = btk_get_library_context();
  if (force || (module && module->isFirst())) btk_set_traceback_hook(hook);
}

btkAbortHook btk_get_abort_hook() { return find(&btkHooks::abort); }
btkCrashHook btk_get_crash_hook() { return find(&btkHooks::crash); }
btkTracebackHook btk_get_traceback_hook() { return find(&btkHooks::traceback); }
btkExitHook btk_get_exit_hook() { return find(&btkHooks::exit); }

void btk_abort(const char* message, const char* function, const char* file, int line) {
  const btkAbortHook hook = btk_get_abort_hook();
  if (hook && hook(message, file, line, function) == 0) return;
  if (message) {
    printf("%s\n", message);
    fflush(stdout);  // a process that crashes doesn't flush its streams
  }
  if (!isInteractive()) btk_crash("Non-interactive mode - aborting");
  btk_crash(message);
}

int32_t btk_crash(const char* message) {
  if (const btkCrashHook hook = btk_get_crash_hook()) return hook(message);
  win::RaiseException(win::FAILURE_NO_CONTINUING);
}

void btk_call_traceback_hook(void* exception) {
  if (const btkTracebackHook hook = btk_get_traceback_hook()) hook(exception);
}

// ---- The traceback

// Returns true if the calling thread has to write the traceback. In other threads, waits until the
// traceback is written, and returns false. With `justAsk`, the calling thread doesn't become the
// one that writes.
//
// Uses neither a lock nor a condition variable, since the thread may have crashed while holding any
// lock, and runs a signal handler now. For the same reason it waits only for a limited time.
bool btk_traceback_claim(bool justAsk) {
  const LIBS_CTX* module = btk_get_library_context();
  if (!module) return true;
  std::atomic<uint32_t>& writer = module->root->tracebackWriter;
  const uint32_t thisThread = win::GetCurrentThreadId();
  uint32_t nobody = 0;
  if (justAsk ? writer == 0 : writer.compare_exchange_strong(nobody, thisThread)) return true;
  constexpr int kLongest = 1000;  // number of pauses of 10 ms
  for (int i = 0; i < kLongest; i++) {
    const uint32_t now = writer;
    // Wait until another thread has written the traceback. If this thread itself is writing it, it
    // has crashed again meanwhile, so don't wait.
    if (now == BTK_TRACEBACK_WRITTEN || now == thisThread) break;
    win::Sleep(10);
  }
  return false;
}

void btk_traceback_done() {
  if (const LIBS_CTX* module = btk_get_library_context()) {
    module->root->tracebackWriter = BTK_TRACEBACK_WRITTEN;
  }
}

// ---- Inside the library

void btkHooksLeaveModule(LIBS_CTX* module) {
  if (!module->isFirst()) return;
  btkHooks& shared = module->root->hooks;
  shared.abort = nullptr;
  shared.crash = nullptr;
  shared.traceback = nullptr;
  shared.exit = nullptr;
}
