// The switch of the thread library, and what all its objects have in common.
//
// Until threads are switched on, its locks are empty and no thread can be started. Switch them on while no lock is held
// and nothing runs: what was locked before would be unlocked without an owner.
//
//   thrEnableThreading();
//
// A module can be unloaded when its threads have ended: it waits for them.
//
// Threads: thread.h. Locks: mutex.h, condition.h, rwlock.h, guard.h.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <string_view>

#include "toolkit/core/heap_object.h"

void thrEnableThreading();
void thrDisableThreading();

inline constinit std::atomic<bool> thrEnabledFlag{false};
inline bool thrThreadingEnabled() { return thrEnabledFlag.load(std::memory_order_relaxed); }

// The main thread is the one that switched threads on, or that MAIN_THREAD_ENV names as "process:thread".
bool thrIsMainThread();         // any is, while threads are off
uint32_t thrGetMainThreadId();  // 1 while threads are off

inline int32_t thrThreadsInUse() { return 1; }  // so whoever asks takes the library lock
int32_t thrThreadCount();                       // runs that haven't ended
uint32_t thrGetCurrentThreadId();

// ---- Locks for what has none of its own. For set-up that happens once take btkCallOnce

void thrLibraryLock();  // not twice: it isn't recursive
void thrLibraryUnlock();
void thrLibraryLightLock();  // this one is, and works also while threads are off
void thrLibraryLightUnlock();

// ---- Misuse stops the process, unless a hook (core/abort.h) lets it go on

void thrAbortMsg(const char* message);

class thrCThread;
class thrLocalObject;
class thrMutex;
class thrSemaphore;

// Each object is one of these; asking it for another is misuse, and gives null.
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

// ---- Static variables that are in use, and mustn't be from a second place. For one thread

class thrMTSafeStaticsSet {
 public:
  ~thrMTSafeStaticsSet();  // complains about those that are left

  bool AddToMTSafeSet(const char* name);  // which stays the caller's. True
  bool RemoveFromMTSafeSet(const char* name);
  bool IsInMTSafeSet(const char* name) const;
  bool AbortIfInMTSafeSet(const char* name) const;  // false, or the process ends with 999

 private:
  std::map<std::string_view, int32_t> counts_;
};
extern thrMTSafeStaticsSet thrMTSafeStatics;
