// Switches the thread library on and off, and declares what all its objects have in common.
//
// Until threads are switched on, locks have no effect and no thread can be started. Switch threads
// on while no lock is held, since a lock that had no effect can't be unlocked later.
//
//   thrEnableThreading();
//
// Unloading a module waits until its threads have ended.
//
// Threads: thread.h. Locks: mutex.h, condition.h, rwlock.h, guard.h.
#pragma once

#include <atomic>
#include <cstdint>

#include "toolkit/core/heap_object.h"
#include "toolkit/core/statics_in_use.h"  // part of this library, too

void thrEnableThreading();
void thrDisableThreading();

inline constinit std::atomic<bool> thrEnabledFlag{false};
inline bool thrThreadingEnabled() { return thrEnabledFlag.load(std::memory_order_relaxed); }

// Returns whether the calling thread is the main thread. That is the first one of the process that
// switched threads on, unless the environment variable MAIN_THREAD_ENV names another one by the ids
// of its process and thread, as "process:thread".
bool thrIsMainThread();         // always true while threads are switched off
uint32_t thrGetMainThreadId();  // 1 while threads are switched off

inline int32_t thrThreadsInUse() { return 1; }  // always 1, so callers take the library lock
int32_t thrThreadCount();                       // number of threads that are running
uint32_t thrGetCurrentThreadId();

// ---- Locks for data that has no lock of its own. To initialise something once use btkCallOnce

void thrLibraryLock();  // not recursive
void thrLibraryUnlock();
void thrLibraryLightLock();  // recursive, and also works while threads are switched off
void thrLibraryLightUnlock();

// ---- Wrong use aborts the process, unless a hook (core/abort.h) lets it continue

void thrAbortMsg(const char* message);

class thrCThread;
class thrLocalObject;
class thrMutex;
class thrSemaphore;

// The base class of all objects of this library, such as threads and mutexes. Each operator
// converts the object to a pointer to a certain derived class. If the object doesn't have that
// class, this is reported as wrong use, and the result is null.
class thrBaseObject : public btkHeapObject {
 public:
  virtual operator thrCThread*();
  virtual operator thrLocalObject*();
  virtual operator thrMutex*();
  virtual operator thrSemaphore*();
  virtual ~thrBaseObject() = default;

 protected:
  thrBaseObject() = default;
  thrBaseObject(const thrBaseObject&) = delete;
};
