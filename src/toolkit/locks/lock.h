// Light locks. A btkThrMutex is recursive: its owner may lock it again, and has
// to unlock it as often.
//
//   const btkLocker locker(lock);
//
// For a global variable use a constinit std::mutex instead: it has no destructor, and threads may
// still be running when the process exits.
//
// Condition variables: condition.h. Locks for readers and writers: rwlock.h. Atomic numbers:
// core/atomic.h. The thread library (threads/mutex.h) has locks that do nothing until threads are
// enabled, and that stop the process when they are misused.
#pragma once

#include "platform/win/sync.h"
#include "toolkit/locks/lock_handle.h"
#include "toolkit/sandbox/locks.h"

// The functions that lock, unlock and destroy a btkThrMutex whose flags contain BTK_LOCK_VIRTUAL. A
// derived class can replace them. The functions of this class itself use the critical section to
// which `record->object` points.
class ThrMutexAPI {
 public:
  virtual void Destroy(btkLockRecord* record, uint64_t flags) const;
  virtual void Lock(btkLockRecord* record) const;
  virtual void Unlock(btkLockRecord* record) const;
  virtual bool TryLock(btkLockRecord* record) const;

 protected:
  ~ThrMutexAPI() = default;
};

class btkThrMutex : public btkLockBase<win::CriticalSection> {
 public:
  using btkLockBase::btkLockBase;
  ~btkThrMutex();

  void Lock() {
    btkSbTakeLock([this] { return lock(), true; },
                  [this] { return !IsInitialized() || tryLock(); });
  }
  void Unlock() {
    if (win::CriticalSection* section = NativeHandle()) {
      win::LeaveCriticalSection(section);
    } else if (isVirtual()) {
      record()->backEnd->Unlock(record());
    }
  }
  bool TryLock() {
    const auto take = [this] { return tryLock(); };
    return btkSbTakeLock(take, take);
  }

  // For condition variables: calls the function `wait`, which has to unlock this mutex, wait, and
  // lock it again. Returns the result of `wait`. The caller must hold the mutex.
  template <class Wait>
  bool Leave(const Wait& wait) {
    return btkSbLeaveLock(
        wait, [this] { Unlock(); }, [this] { return tryLock(); });
  }

 private:
  friend ThrMutexAPI;
  bool isVirtual() const { return handle_.flags & BTK_LOCK_VIRTUAL; }

  void lock() {
    if (win::CriticalSection* section = NativeHandle()) {
      win::EnterCriticalSection(section);
    } else if (isVirtual()) {
      record()->backEnd->Lock(record());
    }
  }
  bool tryLock() {
    if (win::CriticalSection* section = NativeHandle())
      return win::TryEnterCriticalSection(section);
    return isVirtual() && record()->backEnd->TryLock(record());
  }
};
static_assert(sizeof(btkThrMutex) == 16);

// Holds a lock during a scope.
class btkLocker {
 public:
  explicit btkLocker(btkThrMutex& lock) : lock_(lock) { lock_.Lock(); }
  ~btkLocker() { lock_.Unlock(); }
  btkLocker(const btkLocker&) = delete;

 private:
  btkThrMutex& lock_;
};
