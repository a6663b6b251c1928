#include "toolkit/threads/rwlock.h"

namespace {

// Counts a thread that waits for the lock. If the thread is ended while it waits, wakes all others,
// since one of them may be able to go on now.
struct Waiting {
  Waiting(thrCondition* lock, int32_t* threads) : lock(lock), threads(threads) { ++*threads; }
  ~Waiting() {
    --*threads;
    if (!hasLock) lock->Broadcast();
  }
  Waiting(const Waiting&) = delete;

  thrCondition* const lock;
  int32_t* const threads;
  bool hasLock = false;
};

}  // namespace

void thrRWLock::ReadLock() {
  if (!isOn()) return;
  const thrLocker lock(this);
  Waiting waiting(this, &waitingReaders_);
  waitUntil([this](bool) { return !isWriting_ && !(writersFirst_ && waitingWriters_ > 0); });
  waiting.hasLock = true;
  readers_++;
}

void thrRWLock::WriteLock() {
  if (!isOn()) return;
  const thrLocker lock(this);
  Waiting waiting(this, &waitingWriters_);
  waitUntil([this](bool) {
    return !isWriting_ && readers_ == 0 && (writersFirst_ || waitingReaders_ == 0);
  });
  waiting.hasLock = true;
  isWriting_ = true;
}

void thrRWLock::ReadUnlock() {
  if (!isOn()) return;
  const thrLocker lock(this);
  if (--readers_ == 0) Broadcast();  // not Signal, which might wake a reader that still has to wait
}

void thrRWLock::WriteUnlock() {
  if (!isOn()) return;
  const thrLocker lock(this);
  isWriting_ = false;
  Broadcast();
}
