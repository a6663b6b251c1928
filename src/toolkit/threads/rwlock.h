// Locks for many readers or one writer, with a choice of who goes first when both wait. A steady stream of the one kind
// keeps the other waiting. Empty while threads are off, as all locks of this library (library.h).
//
// Who reads may read again, but with writers first not while one waits.
#pragma once

#include "toolkit/threads/condition.h"

class thrRWLock : public thrCondition {
 public:
  enum Mode : int32_t { READERS_FIRST = 0, WRITERS_FIRST = 1 };
  explicit thrRWLock(int32_t mode) : writersFirst_(mode != READERS_FIRST) {}

  void ReadLock();
  void ReadUnlock();
  void WriteLock();
  void WriteUnlock();

 private:
  const bool writersFirst_;
  int32_t readers_ = 0;
  bool isWriting_ = false;
  int32_t waitingReaders_ = 0;
  int32_t waitingWriters_ = 0;
};

inline thrRWLock* thrRWLockCreate(int32_t mode) {
  return new thrRWLock(mode);
}  // null without memory
inline void thrRWLockReadLock(thrRWLock* lock) { lock->ReadLock(); }
inline void thrRWLockReadUnlock(thrRWLock* lock) { lock->ReadUnlock(); }
inline void thrRWLockWriteLock(thrRWLock* lock) { lock->WriteLock(); }
inline void thrRWLockWriteUnlock(thrRWLock* lock) { lock->WriteUnlock(); }
