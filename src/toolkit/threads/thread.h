// Threads. An object stands for one piece of work, called a run, and can be started again when that
// has ended:
//
//   thrThread thread;
//   thread.SetRunFunction([](thrThread*) { work(); });
//   if (thread.Start(thrThread::JOINABLE)) thread.Wait();
//
// System threads are reused: after a run, up to 15 of them wait for the next one.
//
// At the end of a run its resources are released: locked mutexes (mutex.h), thread-local values
// (local.h), and its entries in the toolkit's records. An uncaught exception or a crash ends the
// process, unless hooks (core/hooks.h) decide otherwise.
//
// Kill only sends a request: the thread ends when it next waits, reads or writes. It doesn't end
// while it waits for a mutex, or while it closes a stream, a process or a server. Code with
// `catch (...)` has to rethrow, so that the thread can end.
//
// After a fork, the child treats the runs of all other threads as killed.
#pragma once

#include <utility>

#include "toolkit/core/list.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/threads/library.h"

struct thrStartupInfo;
class thrThread;

enum thrThreadPriority : int32_t {
  THR_PRIORITY_DEFAULT,
  THR_PRIORITY_LOWEST,
  THR_PRIORITY_LOW,
  THR_PRIORITY_NORMAL,
  THR_PRIORITY_HIGH,
  THR_PRIORITY_HIGHEST,
};

// What happens by default after an uncaught exception or a crash in a thread: ends the process,
// unless a hook (core/hooks.h) lets it continue.
void thrDefaultUnhandledHandler(thrThread* thread, const char* message);

class thrThread : public thrBaseObject {
 public:
  using Function = void (*)(thrThread* thread);
  using UnhandledFunction = void (*)(thrThread* thread, const char* message);
  enum Kind : int32_t { DETACHED = 1, JOINABLE = 2 };

  // Creates an object, which does nothing until Start is called. With `isDeletedOnExit`, the
  // library owns the object from its start on and deletes it at the end; nobody else may use it
  // then.
  explicit thrThread(bool isDeletedOnExit = false) : isDeletedOnExit_(isDeletedOnExit) {}
  // Waits until the thread has finished its work, unless it was started as DETACHED. A derived class
  // whose members the work uses has to call Wait in its own destructor.
  ~thrThread() override;

  virtual void Run();
  virtual void OnExit();  // called by the thread after Run
  virtual void OnUnhandledException(const char* message);

  // Start and StartThread let a system thread call Run. `kind` is JOINABLE if others may wait for
  // the end with Wait, otherwise DETACHED. Both functions return false when the system can't create
  // another thread.
  bool Start(int32_t kind, thrThreadPriority priority = THR_PRIORITY_DEFAULT) {
    return StartThread(kind, 0, priority);
  }
  bool StartThread(int32_t kind, uint32_t stackSize, thrThreadPriority priority);

  // Waits until the thread has finished its work. Returns at once if the thread was started as
  // DETACHED, or if it calls this itself.
  void Wait();
  void Kill();               // not for a detached run
  [[noreturn]] void Exit();  // only called by the thread itself

  // When the thread has finished its work, function(argument) is called. The function that was
  // added last is called first. Returns false if there isn't enough memory.
  bool AddOnExitFunc(void (*function)(void* argument), void* argument);

  // With the functions below, a program sets what the thread calls, so it needn't derive a class
  // that overrides Run, OnExit and OnUnhandledException. They return the function that was set
  // before. The function for unhandled exceptions is only called if a hook (core/hooks.h) has kept
  // the process from ending, and its `message` is always null.
  Function SetRunFunction(Function function) { return std::exchange(run_, function); }
  Function SetExitFunction(Function function) { return std::exchange(exit_, function); }
  UnhandledFunction SetUnhandledFunction(UnhandledFunction function) {
    return std::exchange(unhandled_, function);
  }
  Function GetRunFunction() const { return run_; }
  Function GetExitFunction() const { return exit_; }
  UnhandledFunction GetUnhandledFunction() const { return unhandled_; }
  void* GetUserData() const { return userData_; }
  void SetUserData(void* data) { userData_ = data; }

  static int32_t GetWinPriority(thrThreadPriority priority);

 private:
  friend class thrRun;
  friend void thrForgetThreadsInChild();
  enum class State : uint8_t { Idle, Running, Finished, Killed };
  struct OnExitFunction {
    void (*function)(void* argument);
    void* argument;
  };

  void runOnExitFunctions();
  bool finish();

  const bool isDeletedOnExit_;
  int32_t kind_ = JOINABLE;
  State state_ = State::Idle;
  thrStartupInfo* system_ = nullptr;  // null while no run is active
  btkWinEvent ended_{true, true};
  btkList<OnExitFunction> onExit_ = {};
  Function run_ = nullptr;
  Function exit_ = nullptr;
  UnhandledFunction unhandled_ = thrDefaultUnhandledHandler;
  void* userData_ = nullptr;
};

thrThread* thrGetCurrentThread();  // null for threads that this library didn't start
void thrThreadSleep(uint32_t milliseconds);

// Inside the library: ends the idle threads, which are kept for new work. Waits until the threads
// that are still working have finished.
void thrIdlePoolShutdown();

// ---- Functions for callers that use plain functions instead of a derived class

class thrCThread : public thrThread {
 public:
  using thrThread::thrThread;
  operator thrCThread*() override { return this; }
};

inline thrCThread* thrCThreadCreate() { return new thrCThread; }  // null when out of memory
inline bool thrThreadStart(thrThread* thread, int32_t kind) { return thread->Start(kind); }
inline bool thrThreadStartPriority(thrThread* thread, int32_t kind, thrThreadPriority priority) {
  return thread->Start(kind, priority);
}
inline bool thrThreadStartStack(thrThread* thread, int32_t kind, uint32_t stackSize) {
  return thread->StartThread(kind, stackSize, THR_PRIORITY_DEFAULT);
}
inline void thrThreadWait(thrThread* thread) { thread->Wait(); }
inline void thrThreadKill(thrThread* thread) { thread->Kill(); }
inline int32_t thrThreadAddOnExit(thrThread* thread, void (*function)(void*), void* argument) {
  return thread && thread->AddOnExitFunc(function, argument);
}
inline void* thrThreadGetUserData(thrThread* thread) { return thread->GetUserData(); }
inline void thrThreadSetUserData(thrThread* thread, void* data) { thread->SetUserData(data); }

inline thrThread::Function thrCThreadSetRun(thrCThread* thread, thrThread::Function function) {
  return thread->SetRunFunction(function);
}
inline thrThread::Function thrCThreadSetOnExit(thrCThread* thread, thrThread::Function function) {
  return thread->SetExitFunction(function);
}
inline thrThread::UnhandledFunction thrCThreadSetOnUnhandled(
    thrCThread* thread, thrThread::UnhandledFunction function) {
  return thread->SetUnhandledFunction(function);
}
inline thrThread::Function thrCThreadGetRun(thrCThread* thread) { return thread->GetRunFunction(); }
inline thrThread::Function thrCThreadGetOnExit(thrCThread* thread) {
  return thread->GetExitFunction();
}
inline thrThread::UnhandledFunction thrCThreadGetOnUnhandled(thrCThread* thread) {
  return thread->GetUnhandledFunction();
}
