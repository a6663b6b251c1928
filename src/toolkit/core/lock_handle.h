// Inside the library: what light locks, conditions and slim reader/writer locks have in common (lock.h,
// condition.h, rwlock.h).
//
// Each is two words and fits into any record. It makes an object of the system, or stands for one that somebody
// made before, and can hand its own over. One that couldn't be made (IsInitialized) locks nothing.
#pragma once

#include <cstdint>

#include "toolkit/core/heap_object.h"

enum btkLockFlags : uint64_t {
  BTK_LOCK_VIRTUAL = 0x1,    // a btkThrMutex: each operation goes to the record's back end
  BTK_LOCK_NATIVE = 0x2,     // the target leads to an object of the system
  BTK_LOCK_RAW = 0x4,        // no record: the target is the object
  BTK_LOCK_EMBEDDED = 0x8,   // the target lies in a block that somebody else frees
  BTK_LOCK_OWNED = 0x20,     // the object goes with the lock
  BTK_LOCK_SEPARATE = 0x40,  // also asks a constructor for an object that can be handed over
  BTK_LOCK_INITIALIZED = 0x80,
  BTK_LOCK_NOT_OWNED = 0x10000,  // asks a constructor to leave the object to others
};

using btkRelease = void (*)(void* object);
class ThrMutexAPI;

struct btkLockRecord {
  const ThrMutexAPI* backEnd;  // with BTK_LOCK_VIRTUAL
  void* object;
  btkRelease release;  // of the object's memory; null when that is no block of its own
};

// The two words, for a lock around what the caller keeps in one of the forms above.
struct btkLockHandle {
  uint64_t flags = 0;
  void* target = nullptr;
};

template <class Object>
class btkLockBase : public btkHeapObject {
 public:
  static constexpr btkStatus FAILURE = BTK_E_NO_MEMORY;

  explicit btkLockBase(uint32_t flags = 0) : btkLockBase(make(flags)) {}

  // Around an object that is ready for use, which `release` gets back unless BTK_LOCK_NOT_OWNED says that
  // others go on with it. Null makes one.
  btkLockBase(Object* object, btkRelease release, uint32_t flags)
      : btkLockBase(object ? wrap(object, release, flags) : makeSeparate(flags)) {}
  explicit btkLockBase(const btkLockHandle& handle) : handle_(handle) {
    if (handle_.target) handle_.flags |= BTK_LOCK_INITIALIZED;
    if (handle_.flags & BTK_LOCK_RAW) handle_.flags |= BTK_LOCK_NATIVE;
  }
  ~btkLockBase();
  btkLockBase(const btkLockBase&) = delete;
  btkLockBase& operator=(const btkLockBase&) = delete;

  // Null for one that has none, or isn't initialised.
  Object* NativeHandle() const {
    constexpr uint64_t kPlain = BTK_LOCK_INITIALIZED | BTK_LOCK_NATIVE;
    if ((handle_.flags & (kPlain | BTK_LOCK_VIRTUAL)) != kPlain) return nullptr;
    return static_cast<Object*>(handle_.flags & BTK_LOCK_RAW ? handle_.target : record()->object);
  }
  bool IsInitialized() const { return handle_.flags & BTK_LOCK_INITIALIZED; }
  bool IsOwned() const { return IsInitialized() && handle_.flags & BTK_LOCK_OWNED; }

  // The caller's from now on, with what frees it; null unless it is separate. The lock is none any more.
  Object* Detach(btkRelease* release);

  // Whether the object goes with the lock. One that isn't separate always does: false when it can't be left.
  bool SetOwned(bool owned);

  // On the heap, to be deleted by the caller: the pointer, and what a constructor takes. 0, or BTK_E_NO_MEMORY
  // with the pointer as it was.
  template <class Lock, class... Arguments>
  static int32_t Create(Lock** lock, Arguments... arguments) {
    int32_t status = BTK_E_OK;
    if (Lock* made = btkMake<Lock>(&status, arguments...)) *lock = made;
    return status;
  }

 protected:
  btkLockRecord* record() const { return static_cast<btkLockRecord*>(handle_.target); }
  static btkLockHandle make(uint32_t flags);  // without a target when there is no memory
  static void destroyRecord(btkLockRecord* record, uint64_t flags);

  btkLockHandle handle_;

 private:
  static btkLockHandle makeSeparate(uint32_t flags);
  static btkLockHandle wrap(Object* object, btkRelease release, uint32_t flags);
};
