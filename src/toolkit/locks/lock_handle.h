// Inside the library: common base of light locks, condition variables and slim reader/writer locks
// (lock.h, condition.h, rwlock.h).
//
// Each of these objects has 16 bytes and refers to an object of the operating system, such as a
// critical section. It creates that object or uses an existing one, and can pass it on. A lock that
// couldn't be created (see IsInitialized) does nothing.
#pragma once

#include <cstdint>

#include "toolkit/core/heap_object.h"

enum btkLockFlags : uint64_t {
  BTK_LOCK_VIRTUAL = 0x1,    // only for btkThrMutex: the record's `backEnd` does all operations
  BTK_LOCK_NATIVE = 0x2,     // `target` leads to an object of the system
  BTK_LOCK_RAW = 0x4,        // `target` is the object itself, without a record
  BTK_LOCK_EMBEDDED = 0x8,   // `target` is part of a block that somebody else frees
  BTK_LOCK_OWNED = 0x20,     // the object is deleted with the lock
  BTK_LOCK_SEPARATE = 0x40,  // the object has its own block, so Detach can pass it on
  BTK_LOCK_INITIALIZED = 0x80,
  BTK_LOCK_NOT_OWNED = 0x10000,  // for constructors: don't delete the object with the lock
};

using btkRelease = void (*)(void* object);
class ThrMutexAPI;

struct btkLockRecord {
  const ThrMutexAPI* backEnd;  // used with BTK_LOCK_VIRTUAL
  void* object;
  btkRelease release;  // frees the object's memory; null if the object is part of another block
};

// The contents of a lock. If `flags` contains BTK_LOCK_RAW, `target` is the address of the system
// object itself, such as a critical section. Otherwise it is the address of a btkLockRecord. A lock
// that is constructed from a btkLockHandle uses the same system object.
struct btkLockHandle {
  uint64_t flags = 0;
  void* target = nullptr;
};

template <class Object>
class btkLockBase : public btkHeapObject {
 public:
  static constexpr btkStatus FAILURE = BTK_E_NO_MEMORY;

  explicit btkLockBase(uint32_t flags = 0) : btkLockBase(make(flags)) {}

  // Makes a lock that uses an existing object of the system, such as a critical section, or a new
  // one if `object` is null. That object is deleted with the lock, and the function `release` is
  // called to free its memory. If `flags` has BTK_LOCK_NOT_OWNED, neither is done.
  btkLockBase(Object* object, btkRelease release, uint32_t flags)
      : btkLockBase(object ? wrap(object, release, flags) : makeSeparate(flags)) {}
  explicit btkLockBase(const btkLockHandle& handle) : handle_(handle) {
    if (handle_.target) handle_.flags |= BTK_LOCK_INITIALIZED;
    if (handle_.flags & BTK_LOCK_RAW) handle_.flags |= BTK_LOCK_NATIVE;
  }
  ~btkLockBase();
  btkLockBase(const btkLockBase&) = delete;
  btkLockBase& operator=(const btkLockBase&) = delete;

  // Returns the system object behind this lock, such as a critical section. Returns null when the
  // lock has none or isn't initialised.
  Object* NativeHandle() const {
    constexpr uint64_t kPlain = BTK_LOCK_INITIALIZED | BTK_LOCK_NATIVE;
    if ((handle_.flags & (kPlain | BTK_LOCK_VIRTUAL)) != kPlain) return nullptr;
    return static_cast<Object*>(handle_.flags & BTK_LOCK_RAW ? handle_.target : record()->object);
  }
  bool IsInitialized() const { return handle_.flags & BTK_LOCK_INITIALIZED; }
  bool IsOwned() const { return IsInitialized() && handle_.flags & BTK_LOCK_OWNED; }

  // A lock uses an object of the system, such as a critical section. Returns that object, together
  // with the function that frees its memory (`release`). The lock can't be used after that. Returns
  // null if the object has no memory block of its own (see BTK_LOCK_SEPARATE).
  Object* Detach(btkRelease* release);

  // Sets whether the object of the system that the lock uses, such as a critical section, is
  // deleted with the lock. Returns false if the object must be deleted with the lock, since it has
  // no memory block of its own.
  bool SetOwned(bool owned);

  // Creates a lock on the heap, which the caller deletes. `arguments` are those of the constructor.
  // Returns 0, or BTK_E_NO_MEMORY and leaves `*lock` unchanged.
  template <class Lock, class... Arguments>
  static int32_t Create(Lock** lock, Arguments... arguments) {
    int32_t status = BTK_E_OK;
    if (Lock* made = btkMake<Lock>(&status, arguments...)) *lock = made;
    return status;
  }

 protected:
  btkLockRecord* record() const { return static_cast<btkLockRecord*>(handle_.target); }
  static btkLockHandle make(uint32_t flags);  // `target` is null when memory is short
  static void destroyRecord(btkLockRecord* record, uint64_t flags);

  btkLockHandle handle_;

 private:
  static btkLockHandle makeSeparate(uint32_t flags);
  static btkLockHandle wrap(Object* object, btkRelease release, uint32_t flags);
};
