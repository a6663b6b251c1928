// Locks for many readers or one writer. Only programs outside the repository use this header.
//
// btkReRWLock is recursive: readers may read again, and a writer may write again and read; Unlock
// then ends the writing first. But a reader that asks to write waits for itself for ever. New
// readers get in while a writer waits.
//
// btkSRWLock takes half the time, and new readers have to wait while a writer waits. No thread may
// lock it twice.
#pragma once

#include "toolkit/locks/lock.h"

class btkReRWLock : public btkHeapObject {
 public:
  btkReRWLock();
  ~btkReRWLock();
  btkReRWLock(const btkReRWLock&) = delete;
  btkReRWLock& operator=(const btkReRWLock&) = delete;

  // Creates a lock on the heap, which the caller deletes. Returns 0, or BTK_E_NO_MEMORY and leaves
  // `*lock` unchanged. `flags` has no effect.
  static int32_t Create(btkReRWLock** lock, uint32_t flags = 0);

  void ReadLock() { readInOrder(true); }
  bool TryReadLock() { return readInOrder(false); }
  void WriteLock() { writeInOrder(true); }
  bool TryWriteLock() { return writeInOrder(false); }
  void Unlock();

 private:
  bool readInOrder(bool waits);
  bool writeInOrder(bool waits);
  bool read(bool waits);
  bool write(bool waits);
  bool mayRead() const;
  bool mayWrite() const;

  win::CriticalSection section_;  // protects the other members; held only for a moment
  win::ConditionVariable changed_;
  uint32_t writer_ = 0;  // id of the thread that writes, or 0
  int32_t writes_ = 0;
  int32_t reads_ = 0;  // number of read locks, including those of the writer
};

class btkSRWLock : public btkLockBase<win::SRWLock> {
 public:
  explicit btkSRWLock(uint32_t flags = 0);
  btkSRWLock(win::SRWLock* lock, btkRelease release, uint32_t flags)
      : btkLockBase(lock, release, flags) {}
  ~btkSRWLock();

  void ReadLock();
  bool TryReadLock();
  void WriteLock();
  bool TryWriteLock();
  void Unlock();

 private:
  btkReRWLock* own() const;  // used instead of the system's lock, or null
};

// Returns true if a btkSRWLock uses the lock of the system. Returns false if the environment
// variable BTK_USE_NATIVE_SRWLCK is "f"; then each btkSRWLock contains a btkReRWLock instead.
bool btk_srwlock_is_native();
