// Locks for many readers or a single writer. The mode says whether readers or writers go first when
// both are waiting. If new ones of that kind keep coming, the others may wait for ever. Has no
// effect while threads are switched off, like all locks of this library (library.h). Only programs
// outside the repository use this header.
//
// A thread may lock for reading several times. In the mode WRITERS_FIRST that can deadlock if a
// writer is waiting.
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

// Creates a lock for many readers or a single writer. `mode` is READERS_FIRST or WRITERS_FIRST, and
// decides who goes first when both are waiting. Returns null when out of memory.
inline thrRWLock* thrRWLockCreate(int32_t mode) { return new thrRWLock(mode); }
inline void thrRWLockReadLock(thrRWLock* lock) { lock->ReadLock(); }
inline void thrRWLockReadUnlock(thrRWLock* lock) { lock->ReadUnlock(); }
inline void thrRWLockWriteLock(thrRWLock* lock) { lock->WriteLock(); }
inline void thrRWLockWriteUnlock(thrRWLock* lock) { lock->WriteUnlock(); }
