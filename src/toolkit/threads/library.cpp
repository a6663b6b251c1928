#include "toolkit/threads/library.h"

#include <cstdio>
#include <mutex>

#include "platform/plat/lasting.h"
#include "platform/plat/module.h"
#include "platform/win/process.h"
#include "platform/win/thread.h"
#include "toolkit/core/abort.h"
#include "toolkit/core/context.h"
#include "toolkit/runtime/table.h"
#include "toolkit/threads/mutex.h"
#include "toolkit/threads/thread.h"

namespace {

constexpr const char* kSource = "zaderiv/baselib/threadlibsrc/threadlib";
constexpr const char* kMainThread = "MAIN_THREAD_ENV";

constinit uint32_t mainThread = 1;
constinit std::recursive_mutex lightLock;
plat::Lasting<thrMutex> libraryLock;

// Returns the main thread's id, on which all programs and libraries of this process agree that
// contain a copy of this library. The process that uses it can name the thread in an environment
// variable. Otherwise it is the first thread that asks.
uint32_t agreeOnMainThread() {
  const uint32_t process = win::GetCurrentProcessId();
  unsigned namedProcess = 0, thread = 0;
  const char* const known = btk_getenv(kMainThread);
  if (known && sscanf(known, "%u:%u", &namedProcess, &thread) == 2 && namedProcess == process) {
    return thread;
  }
  std::atomic<uint64_t>& agreed = btk_get_library_context()->root->mainThread;
  const uint64_t own = uint64_t{process} << 32 | win::GetCurrentThreadId();
  uint64_t first = agreed;
  if (first >> 32 != process && agreed.compare_exchange_strong(first, own)) first = own;
  thread = static_cast<uint32_t>(first);
  char assignment[64];
  snprintf(assignment, sizeof(assignment), "%s=%u:%u", kMainThread, process, thread);
  btk_putenv(assignment);
  return thread;
}

// Ends the thread library when the shared library that contains it is unloaded. Does nothing when
// the whole process exits, because running threads may still need their locks.
struct Shutdown {
  ~Shutdown() {
    if (plat::IsProcessExiting()) return;
    thrIdlePoolShutdown();
    thrEnabledFlag = false;
  }
};

}  // namespace

void thrEnableThreading() {
  if (thrThreadingEnabled()) return;
  if (thrThreadCount() > 0) thrAbortMsg("Threads are already in use");
  static const Shutdown shutdown;
  mainThread = agreeOnMainThread();
  thrEnabledFlag = true;
}

void thrDisableThreading() {
  if (!thrThreadingEnabled()) return;
  if (thrThreadCount() > 0) thrAbortMsg("Threads are already in use");
  thrEnabledFlag = false;
}

bool thrIsMainThread() { return !thrThreadingEnabled() || win::GetCurrentThreadId() == mainThread; }
uint32_t thrGetMainThreadId() { return thrThreadingEnabled() ? mainThread : 1; }
uint32_t thrGetCurrentThreadId() { return win::GetCurrentThreadId(); }

void thrLibraryLock() { libraryLock->Lock(); }
void thrLibraryUnlock() { libraryLock->Unlock(); }
void thrLibraryLightLock() { lightLock.lock(); }
void thrLibraryLightUnlock() { lightLock.unlock(); }

void thrAbortMsg(const char* message) { btk_abort(message, "thrAbortMsg", kSource, 336); }

// ---- The kinds of objects

#define THR_CAST(Type)                                                    \
  thrBaseObject::operator Type*() {                                       \
    btk_abort("Illegal casting from thrBaseObject to " #Type,             \
              "thrBaseObject::operator class " #Type " *", kSource, 256); \
    return nullptr;                                                       \
  }
THR_CAST(thrCThread)
THR_CAST(thrLocalObject)
THR_CAST(thrMutex)
THR_CAST(thrSemaphore)
#undef THR_CAST
