#include "toolkit/threads/thread.h"

#include <cxxabi.h>
#include <pthread.h>
#include <unistd.h>

#include <cassert>
#include <cstdio>
#include <cstring>
#include <mutex>

#include "platform/plat/module.h"
#include "platform/win/except.h"
#include "platform/win/handle.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/processes/trace_log.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/threads/local.h"
#include "toolkit/threads/mutex.h"
#include "toolkit/threads/trap.h"

// A thread of the system. After the work of one thrThread object it can be used for that of
// another.
struct thrStartupInfo : btkHeapObject {
  thrStartupInfo(thrThread* firstOwner, bool isReusable)
      : owner(firstOwner), isReusable(isReusable) {}

  thrThread* owner;  // the object whose run it does; null while waiting for the next run
  bool isReusable;
  bool hasEnded = false;
  win::Handle handle = win::NO_HANDLE;
  btkWinEvent wake{false, false};
  uint32_t children = 0;
  char name[64] = {};
};

namespace {

// These functions set an event and wait for one. They call the system directly, because the
// library's usual functions record each call, so that a run of the program can be replayed
// (sandbox/controller.h). These calls must not be recorded.
void set(const btkWinEvent& event) { win::SetEvent(event.Handle()); }
bool wait(const btkWinEvent& event, const btkTimeVal& limit = btkTimeVal::Infinite()) {
  return win::WaitForSingleObject(event.Handle(), limit.ToWait()) == win::WAIT_DONE;
}

constexpr int32_t kMostWaiting = 15;
// The number of idle threads that wait for new work without a time limit. Any other idle thread
// ends if it gets no work for kIdleSeconds.
constexpr int32_t kAlwaysWaiting = 3;
constexpr int32_t kIdleSeconds = 60;

struct Threads {
  std::mutex lock;               // also protects the states of all objects
  btkList<thrStartupInfo*> all;  // includes threads that have ended, until their handles are closed
  btkList<thrStartupInfo*> waiting;  // the thread that has waited longest comes first
  int32_t runs;
  uint32_t anonymous;  // number of threads started by threads that aren't part of this library
  bool areEnding;
};
constinit Threads threads = {};

thread_local constinit thrStartupInfo* self = nullptr;

// Names a thread after the one that has started it. Threads that this library didn't start, such as
// the main thread, count as "0": the first thread that one of them starts is "0_1", and the third
// one started by that thread is "0_1_3".
void nameThread(thrStartupInfo* system) {
  const uint32_t number = self ? ++self->children : ++threads.anonymous;
  const std::string name = std::string(self ? self->name : "0") + '_' + std::to_string(number);
  system->name[name.copy(system->name, sizeof(system->name) - 1)] = 0;
  system->children = 0;  // counts threads that this run starts
}

void closeThread(thrStartupInfo* system) {
  win::WaitForSingleObject(system->handle, win::FOREVER);
  win::CloseHandle(system->handle);
  delete system;
}

void closeEndedThreads() {
  for (int32_t i = threads.all.count - 1; i >= 0; i--) {
    thrStartupInfo* system = threads.all.data[i];
    if (!system->hasEnded) continue;
    threads.all.remove(i);
    closeThread(system);
  }
}

// Waits until the thread gets new work. Returns false if the thread isn't needed any more.
bool waitForRun(thrStartupInfo* system) {
  std::unique_lock lock(threads.lock);
  btkList<thrStartupInfo*>& waiting = threads.waiting;
  if (!system->isReusable || threads.areEnding || waiting.count >= kMostWaiting ||
      !waiting.add(system)) {
    return false;
  }
  while (!threads.areEnding) {
    const bool isExtra = waiting.count > kAlwaysWaiting;
    lock.unlock();
    const bool isWoken = isExtra ? wait(system->wake, {kIdleSeconds, 0}) : wait(system->wake);
    lock.lock();
    if (system->owner) return true;
    if (!isWoken && waiting.count > kAlwaysWaiting) break;
  }
  waiting.remove(
      static_cast<int32_t>(std::find(waiting.begin(), waiting.end(), system) - waiting.begin()));
  return false;
}

// ---- Exceptions and crashes that a run doesn't handle

void print(const char* text) {  // also called from signal handlers
  if (write(STDOUT_FILENO, text, strlen(text)) < 0) return;
}

bool takeFailure(const win::Failure& failure) {
  static constinit std::atomic<bool> isTraced{false};
  void* const exception = const_cast<win::Failure*>(&failure);
  if (failure.code == win::FAILURE_CPP_EXCEPTION) {
    print("thrExceptionFilter continue from C++ exception\n");
    thrAbortMsg("Unhandled exception in secondary thread");
  } else if (failure.code == win::FAILURE_STACK_OVERFLOW) {
    btk_call_traceback_hook(exception);
  } else if (!isTraced.exchange(true)) {
    print("generate traceback and exit\n");
    btk_call_traceback_hook(exception);
  }
  return true;
}

}  // namespace

void thrDefaultUnhandledHandler(thrThread* /*thread*/, const char* message) {
  btk_crash(message ? message : "Crash in secondary thread");
}

// ---- One run. The destructor ends it, however the thread leaves the run

class thrRun {
 public:
  explicit thrRun(thrThread* thread) : thread_(thread) {}
  ~thrRun();
  thrRun(const thrRun&) = delete;

  void work() {
    const bool isDone = win::runGuarded(takeFailure, [this] {
      thread_->Run();
      thread_->OnExit();
    });
    if (!isDone) thread_->OnUnhandledException(nullptr);
    // Another thread may have asked to end this one while it worked. Then end it here. Otherwise it
    // would end later, in the middle of a wait.
    if (!thread_->finish()) win::ExitThread(0);
  }

 private:
  thrThread* const thread_;
};

thrRun::~thrRun() {
  thread_->runOnExitFunctions();  // still registered if the run failed
  thrForgetTraps();
  thrReleaseThreadLocals();
  thrReleaseMyMutexes();
  if (btkThreadContext* context = btk_thread_context()) btk_thread_context_teardown(context);

  const bool isDeleted = thread_->isDeletedOnExit_;
  if (isDeleted) {
    self->owner = nullptr;
    delete thread_;
  }
  const std::lock_guard lock(threads.lock);
  self->owner = nullptr;
  threads.runs--;
  if (isDeleted) return;
  thread_->system_ = nullptr;
  set(thread_->ended_);  // after this call the object may be deleted at any time
}

namespace {

struct SystemThread {
  explicit SystemThread(thrStartupInfo* system) {
    self = system;
    if (btkThreadContext* context = btk_thread_context_create(nullptr)) context->name = self->name;
    const btkSbNested nested;  // prevents recording: which thread gets here first is random
    TracePath();  // determines the path now, because there may be no memory for it after a crash
  }
  ~SystemThread() {
    if (self->owner) {  // killed before the run began
      const thrRun neverBegun(self->owner);
    }
    btk_thread_context_delete(btk_thread_context());
    const std::lock_guard lock(threads.lock);
    self->hasEnded = true;
  }
  SystemThread(const SystemThread&) = delete;
};

uint32_t threadEntry(void* argument) {
  auto* const system = static_cast<thrStartupInfo*>(argument);
  const SystemThread thread(system);
  do { thrRun(system->owner).work(); } while (waitForRun(system));
  return 0;
}

}  // namespace

// ---- Forks

// Called in the child process after a fork. Of all threads, the child has only the one that has
// called fork. The others count as killed.
void thrForgetThreadsInChild() {
  for (thrStartupInfo* system : threads.all) {
    if (system == self) continue;
    if (thrThread* lost = std::exchange(system->owner, nullptr)) {
      lost->state_ = thrThread::State::Killed;
      lost->system_ = nullptr;
      lost->onExit_.clear();
      set(lost->ended_);
    }
    system->handle = win::NO_HANDLE;  // the child has no such thread
    system->hasEnded = true;
  }
  threads.waiting.count = 0;
  threads.runs = thrGetCurrentThread() ? 1 : 0;
  if (self) self->isReusable = false;  // the child process ends together with this thread
  threads.lock.unlock();
}

namespace {

// Lets the system call functions before and after each fork, so that the lock of `threads` is held
// during the fork. Before a fork, the system calls those functions first that were registered last.
// The lock of `threads` must be taken before the locks of the system layer, which has registered
// its own functions already. So these are registered late: when the first thread starts.
void watchForks() {
  [[maybe_unused]] static const int result = pthread_atfork(
      [] { threads.lock.lock(); }, [] { threads.lock.unlock(); }, thrForgetThreadsInChild);
}

}  // namespace

// ---- The object

// Waits until the run has ended, which still uses this object. When the process exits, a run may
// never end, so it isn't waited for.
thrThread::~thrThread() {
  const auto isAtWork = [this] {
    const std::lock_guard lock(threads.lock);
    return system_ && system_ != self;
  };
  if (isAtWork() && !plat::IsProcessExiting()) wait(ended_);
  onExit_.clear();
}

void thrThread::Run() {
  if (run_) run_(this);
}

void thrThread::OnExit() {
  if (exit_) exit_(this);
  runOnExitFunctions();
}

void thrThread::OnUnhandledException(const char* message) {
  if (unhandled_) unhandled_(this, message);
}

void thrThread::runOnExitFunctions() {
  while (onExit_.count > 0) {
    const OnExitFunction last = onExit_.takeLast();
    last.function(last.argument);
  }
}

bool thrThread::AddOnExitFunc(void (*function)(void* argument), void* argument) {
  return onExit_.add({function, argument});
}

int32_t thrThread::GetWinPriority(thrThreadPriority priority) {
  constexpr int32_t kPriorities[] = {0, -2, -1, 0, 1, 2};
  if (priority >= 0 && priority < std::ssize(kPriorities)) return kPriorities[priority];
  btk_abort("Unrecognized thrThreadPriority", "thrThread::GetWinPriority",
            "zaderiv/baselib/threadlibsrc/threadlib", 1405);
  return 0;
}

bool thrThread::StartThread(int32_t kind, uint32_t stackSize, thrThreadPriority priority) {
  // The priority has no effect, since the system doesn't let programs choose it. This call only
  // reports invalid values.
  GetWinPriority(priority);
  if (!thrThreadingEnabled()) {
    thrAbortMsg("Threading must be enabled before using threads");
    return false;
  }
  watchForks();
  // Call this before taking the lock. When a recorded run of the program is replayed
  // (sandbox/controller.h), this call may wait until other threads have gone on.
  btkSbThreadSync("thread_start");
  const std::lock_guard lock(threads.lock);
  if (threads.areEnding) return false;
  closeEndedThreads();

  assert(state_ != State::Running);
  const State before = std::exchange(state_, State::Running);
  kind_ = kind;
  kind == DETACHED ? win::SetEvent(ended_.Handle()) : win::ResetEvent(ended_.Handle());
  threads.runs++;
  if (stackSize == 0 && threads.waiting.count > 0) {
    system_ = threads.waiting.data[0];
    threads.waiting.remove(0);
    nameThread(system_);
    system_->owner = this;
    set(system_->wake);
    return true;
  }

  auto* const system = new thrStartupInfo(this, kind != DETACHED && stackSize == 0);
  if (system && threads.all.add(system)) {
    nameThread(system);
    system_ = system;
    if (win::CreateThread(threadEntry, system, stackSize, &system->handle, nullptr)) return true;
    threads.all.count--;
  }
  delete system;
  system_ = nullptr;
  threads.runs--;
  set(ended_);
  state_ = before;
  return false;
}

void thrThread::Wait() {
  if (!thrThreadingEnabled() || thrGetCurrentThread() == this) return;
  btkSbThreadSync("thread_wait");
  wait(ended_);
}

// Marks the work of the thread as finished. Returns false if the thread was killed.
bool thrThread::finish() {
  const std::lock_guard lock(threads.lock);
  if (state_ == State::Running) state_ = State::Finished;
  return state_ == State::Finished;
}

void thrThread::Kill() {
  if (!thrThreadingEnabled()) return;
  if (thrGetCurrentThread() == this) Exit();
  btkSbThreadSync("thread_kill");
  const std::lock_guard lock(threads.lock);
  if (kind_ == DETACHED || state_ != State::Running) return;
  state_ = State::Killed;
  win::TerminateThread(system_->handle, 0);
}

void thrThread::Exit() {
  assert(thrGetCurrentThread() == this);
  try {
    OnExit();
  } catch (const abi::__forced_unwind&) { throw; } catch (...) {  // the thread ends anyway
  }
  finish();
  win::ExitThread(0);
}

thrThread* thrGetCurrentThread() { return self ? self->owner : nullptr; }

int32_t thrThreadCount() {
  const std::lock_guard lock(threads.lock);
  return threads.runs;
}

void thrThreadSleep(uint32_t milliseconds) { btkTimeVal(milliseconds / 1000.0).Sleep(); }

void thrIdlePoolShutdown() {
  btkList<thrStartupInfo*> all;
  {
    const std::lock_guard lock(threads.lock);
    threads.areEnding = true;
    for (thrStartupInfo* system : threads.waiting) set(system->wake);
    all = std::exchange(threads.all, {});
  }
  for (thrStartupInfo* system : all) closeThread(system);
  all.clear();
  const std::lock_guard lock(threads.lock);
  threads.waiting.clear();
  threads.areEnding = false;
}
