// Locks for many readers or one writer.
//
// btkReRWLock is for code that calls itself. Who reads may read again, who writes may write again and read;
// Unlock ends the writing first. Only going on from reading to writing isn't possible: it waits for itself.
// Readers come in while a writer waits.
//
// btkSRWLock costs half, and a writer that waits goes before new readers. No thread may have it twice.
#pragma once

#include "toolkit/core/lock.h"

class btkReRWLock : public btkHeapObject {
 public:
  btkReRWLock();
  ~btkReRWLock();
  btkReRWLock(const btkReRWLock&) = delete;
  btkReRWLock& operator=(const btkReRWLock&) = delete;

  // On the heap, to be deleted by the caller. 0, or BTK_E_NO_MEMORY with the pointer as it was. No flag counts.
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

  win::CriticalSection section_;  // guards the others, and is never held for long
  win::ConditionVariable changed_;
  uint32_t writer_ = 0;  // thread
  int32_t writes_ = 0;
  int32_t reads_ = 0;  // also the writer's own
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
  btkReRWLock* own() const;  // in place of the system's: null without
};

// False with BTK_USE_NATIVE_SRWLCK=f: then a btkSRWLock has a btkReRWLock inside.
bool btk_srwlock_is_native();
