// Threads. An object is one piece of work, and can be started again when it has ended:
//
//   thrThread thread;
//   thread.SetRunFunction([](thrThread*) { work(); });
//   if (thread.Start(thrThread::JOINABLE)) thread.Wait();
//
// A thread of the system that has ended its run waits for the next one: up to 15 do.
//
// What a run holds when it ends is given back: mutexes (mutex.h), its values (local.h), its part of the toolkit's
// records. An exception or a crash in it ends the process, unless hooks (core/hooks.h) say otherwise.
//
// Kill only asks: the thread ends where it next waits. A `catch (...)` on the way has to rethrow.
//
// For a forked child the runs of its parent's other threads have ended, as if they had been killed.
#pragma once

#include <utility>

#include "toolkit/core/list.h"
#include "toolkit/core/win_handle.h"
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

// Ends the process, unless a hook lets it go on.
void thrDefaultUnhandledHandler(thrThread* thread, const char* message);

class thrThread : public thrBaseObject {
 public:
  using Function = void (*)(thrThread* thread);
  using UnhandledFunction = void (*)(thrThread* thread, const char* message);
  enum Kind : int32_t { DETACHED = 1, JOINABLE = 2 };

  // With `isDeletedOnExit` the object is the library's from the start on: nobody else touches it then.
  explicit thrThread(bool isDeletedOnExit = false) : isDeletedOnExit_(isDeletedOnExit) {}
  ~thrThread() override;

  virtual void Run();
  virtual void OnExit();  // on the thread, after Run
  virtual void OnUnhandledException(const char* message);

  // False when the system has no thread left.
  bool Start(int32_t kind, thrThreadPriority priority = THR_PRIORITY_DEFAULT) {
    return StartThread(kind, 0, priority);
  }
  bool StartThread(int32_t kind, uint32_t stackSize, thrThreadPriority priority);

  void Wait();               // until the run has ended; not for a detached one, nor for itself
  void Kill();               // not a detached run
  [[noreturn]] void Exit();  // by the thread itself

  bool AddOnExitFunc(void (*function)(void* argument), void* argument);  // the last one runs first

  // These answer the one before.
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
  thrStartupInfo* system_ = nullptr;  // while it runs
  btkWinEvent ended_{true, true};
  btkList<OnExitFunction> onExit_ = {};
  Function run_ = nullptr;
  Function exit_ = nullptr;
  UnhandledFunction unhandled_ = thrDefaultUnhandledHandler;
  void* userData_ = nullptr;
};

thrThread* thrGetCurrentThread();  // null for threads of others
void thrThreadSleep(uint32_t milliseconds);

void thrIdlePoolShutdown();  // inside the library: ends the threads that wait, and waits for the others

// ---- For callers with plain functions

class thrCThread : public thrThread {
 public:
  using thrThread::thrThread;
  operator thrCThread*() override { return this; }
};

inline thrCThread* thrCThreadCreate() { return new thrCThread; }  // null without memory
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
