/*
 * Implements a recursive lock for readers and writers, and btkSRWLock, which uses either the
 * system's slim lock or that recursive one. In the recursive lock, section_ is held only while the
 * counts are checked or changed; waiting threads sleep on changed_ until Unlock wakes them.
 * btkSRWLock tries NativeHandle first, then own(); with neither, it does nothing and its Try
 * methods return false.
 */
#include "toolkit/locks/rwlock.h"

#include <cassert>
#include <cstring>

#include "platform/plat/env.h"
#include "platform/win/thread.h"

namespace {

// Leaves the section on every return, including the early ones in read and write.
class Entered {
 public:
  explicit Entered(win::CriticalSection* section) : section_(section) {
    win::EnterCriticalSection(section_);
  }
  ~Entered() { win::LeaveCriticalSection(section_); }
  Entered(const Entered&) = delete;

 private:
  win::CriticalSection* section_;
};

}  // namespace

// ---- Recursive locks

btkReRWLock::btkReRWLock() {
  win::InitializeCriticalSection(&section_);
  win::InitializeConditionVariable(&changed_);
}

btkReRWLock::~btkReRWLock() {
  win::DeleteConditionVariable(&changed_);
  win::DeleteCriticalSection(&section_);
}

int32_t btkReRWLock::Create(btkReRWLock** lock, uint32_t) {
  auto* const made = new btkReRWLock;
  if (!made) return BTK_E_NO_MEMORY;
  *lock = made;
  return BTK_E_OK;
}

bool btkReRWLock::mayRead() const { return writes_ == 0 || writer_ == win::GetCurrentThreadId(); }
// Readers aren't known by thread, so a thread that holds only a read lock can't get the write
// lock, not even if it is the sole reader.
bool btkReRWLock::mayWrite() const {
  return writes_ > 0 ? writer_ == win::GetCurrentThreadId() : reads_ == 0;
}

bool btkReRWLock::read(bool waits) {
  const Entered entered(&section_);
  // Sleeping gives up section_ meanwhile. The check is repeated because a wait may end without a
  // reason or another thread may come first.
  while (!mayRead()) {
    if (!waits) return false;
    win::SleepConditionVariableCS(&changed_, &section_, win::FOREVER);
  }
  reads_++;
  return true;
}

bool btkReRWLock::write(bool waits) {
  const Entered entered(&section_);
  while (!mayWrite()) {
    if (!waits) return false;
    win::SleepConditionVariableCS(&changed_, &section_, win::FOREVER);
  }
  // The last Unlock doesn't reset writer_, so it means something only while writes_ is above 0.
  writer_ = win::GetCurrentThreadId();
  writes_++;
  return true;
}

bool btkReRWLock::readInOrder(bool waits) {
  return btkSbTakeLock([=, this] { return read(waits); }, [this] { return read(false); });
}
bool btkReRWLock::writeInOrder(bool waits) {
  return btkSbTakeLock([=, this] { return write(waits); }, [this] { return write(false); });
}

void btkReRWLock::Unlock() {
  const Entered entered(&section_);
  assert(writes_ > 0 ? writer_ == win::GetCurrentThreadId() : reads_ > 0);
  // Writes are taken back before reads. After a write and a read by one thread, the first Unlock
  // leaves writes_ 0 and reads_ 1: other readers may enter, writers keep waiting. All are woken
  // because both kinds sleep on the same variable.
  if (--(writes_ > 0 ? writes_ : reads_) == 0) win::WakeAllConditionVariable(&changed_);
}

// ---- Slim locks

bool btk_srwlock_is_native() {
  // The variable is read once, so the choice stays the same for all later locks. Only the exact
  // value "f" turns the system's locks off.
  static const bool isNative = [] {
    const char* choice = plat::GetEnv("BTK_USE_NATIVE_SRWLCK");
    return !choice || strcmp(choice, "f") != 0;
  }();
  return isNative;
}

// Leaving out BTK_LOCK_NATIVE is what lets own() recognise the recursive lock.
btkSRWLock::btkSRWLock(uint32_t flags)
    : btkLockBase(btk_srwlock_is_native() ? make(flags)
                                          : btkLockHandle{BTK_LOCK_OWNED, new btkReRWLock}) {}

// own() is null for a system lock, and deleting null does nothing.
btkSRWLock::~btkSRWLock() { delete own(); }

btkReRWLock* btkSRWLock::own() const {
  return handle_.flags & BTK_LOCK_NATIVE ? nullptr : static_cast<btkReRWLock*>(handle_.target);
}

void btkSRWLock::ReadLock() {
  if (win::SRWLock* lock = NativeHandle()) {
    btkSbTakeLock([=] { return win::AcquireSRWLockShared(lock), true; },
                  [=] { return win::TryAcquireSRWLockShared(lock); });
  } else if (own()) {
    own()->ReadLock();
  }
}

bool btkSRWLock::TryReadLock() {
  win::SRWLock* const lock = NativeHandle();
  if (!lock) return own() && own()->TryReadLock();
  const auto take = [=] { return win::TryAcquireSRWLockShared(lock); };
  return btkSbTakeLock(take, take);
}

void btkSRWLock::WriteLock() {
  if (win::SRWLock* lock = NativeHandle()) {
    btkSbTakeLock([=] { return win::AcquireSRWLockExclusive(lock), true; },
                  [=] { return win::TryAcquireSRWLockExclusive(lock); });
  } else if (own()) {
    own()->WriteLock();
  }
}

bool btkSRWLock::TryWriteLock() {
  win::SRWLock* const lock = NativeHandle();
  if (!lock) return own() && own()->TryWriteLock();
  const auto take = [=] { return win::TryAcquireSRWLockExclusive(lock); };
  return btkSbTakeLock(take, take);
}

// One call ends reading as well as writing; the caller doesn't say which it was.
void btkSRWLock::Unlock() {
  if (win::SRWLock* lock = NativeHandle()) {
    win::ReleaseSRWLock(lock);
  } else if (own()) {
    own()->Unlock();
  }
}
