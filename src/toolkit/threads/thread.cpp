#include "toolkit/threads/thread.h"

#include <cxxabi.h>
#include <pthread.h>
#include <unistd.h>

#include <cassert>
#include <cstdio>
#include <cstring>
#include <mutex>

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

// A thread of the system, which can be used for several runs.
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

// Set an event of the library itself, or wait for one. These calls aren't recorded for a replay.
void set(const btkWinEvent& event) { win::SetEvent(event.Handle()); }
bool wait(const btkWinEvent& event, const btkTimeVal& limit = btkTimeVal::Infinite()) {
  return win::WaitForSingleObject(event.Handle(), limit.ToWait()) == win::WAIT_DONE;
}

constexpr int32_t kMostWaiting = 15;
// Threads beyond this number end when they aren't needed for a while.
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

// Names a thread after its parent: the first thread that an unknown thread starts is "0_1", and the
// third one started by that thread is "0_1_3".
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

// Waits for the next run. Returns false if the thread isn't needed any more.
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
    // Otherwise the killed thread would end in one of its next waits.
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

// Called in the child after a fork, which has only the forking thread.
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

// Registers the fork handlers. Only when the first thread starts, so that they are registered after
// those of the system layer: handlers that run before a fork are called in reverse order, and this
// lock has to be taken first.
void watchForks() {
  [[maybe_unused]] static const int result = pthread_atfork(
      [] { threads.lock.lock(); }, [] { threads.lock.unlock(); }, thrForgetThreadsInChild);
}

}  // namespace

// ---- The object

thrThread::~thrThread() { onExit_.clear(); }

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
  // Only checks the value: the system doesn't let programs choose priorities.
  GetWinPriority(priority);
  if (!thrThreadingEnabled()) {
    thrAbortMsg("Threading must be enabled before using threads");
    return false;
  }
  watchForks();
  // Called without the lock, because a replay may let other threads continue first.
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

// Marks the run as finished. Returns false if it was killed.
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
