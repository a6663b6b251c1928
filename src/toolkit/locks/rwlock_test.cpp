/*
 * Checks btkReRWLock and btkSRWLock by asking from a second thread what the first thread's lock
 * still allows. The helpers try the lock in a thread that has ended by the time they return, so a
 * test can state step by step who may get in. Rules that both classes share run in a typed suite;
 * recursion and the choice by environment variable have tests of their own.
 */
#include "toolkit/locks/rwlock.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "toolkit/test_child.h"

namespace {

template <class Function>
auto inOtherThread(const Function& function) {
  decltype(function()) result;
  std::thread([&] { result = function(); }).join();
  return result;
}

template <class Lock>
bool otherReads(Lock& lock) {
  return inOtherThread([&] {
    const bool reads = lock.TryReadLock();
    // Must happen in the thread that got the lock, and leaves the lock as it was before.
    if (reads) lock.Unlock();
    return reads;
  });
}

template <class Lock>
bool otherWrites(Lock& lock) {
  return inOtherThread([&] {
    const bool writes = lock.TryWriteLock();
    if (writes) lock.Unlock();
    return writes;
  });
}

template <class Lock>
class ReadersAndWriters : public testing::Test {};
using Locks = testing::Types<btkReRWLock, btkSRWLock>;
TYPED_TEST_SUITE(ReadersAndWriters, Locks);

TYPED_TEST(ReadersAndWriters, ShareOrNot) {
  TypeParam lock;
  lock.ReadLock();
  EXPECT_TRUE(otherReads(lock));
  EXPECT_FALSE(otherWrites(lock));
  lock.Unlock();
  lock.WriteLock();
  EXPECT_FALSE(otherReads(lock));
  EXPECT_FALSE(otherWrites(lock));
  lock.Unlock();
  EXPECT_TRUE(otherWrites(lock));
}

TEST(btkReRWLock, WriterReadsWhileOthersWait) {
  btkReRWLock lock;
  lock.WriteLock();
  std::thread reader([&] {
    lock.ReadLock();
    lock.Unlock();
  });
  usleep(2000);  // the other thread most likely waits by now
  lock.ReadLock();
  lock.WriteLock();
  EXPECT_TRUE(lock.TryWriteLock());
  // By now the thread holds three write locks and one read lock. Three calls of Unlock end the
  // writing, and only the fourth ends the reading.
  for (int i = 0; i < 3; i++) {
    EXPECT_FALSE(otherReads(lock));
    lock.Unlock();
  }
  EXPECT_TRUE(otherReads(lock));  // the thread still holds the lock for reading
  EXPECT_FALSE(otherWrites(lock));
  lock.Unlock();
  EXPECT_TRUE(otherWrites(lock));
  reader.join();
}

TEST(btkSRWLock, DISABLED_Kind) {
  btkSRWLock lock;
  lock.WriteLock();
  // The second number tells the locks apart: the system's lock refuses a thread that already
  // writes (0), btkReRWLock lets it in again (1).
  printf("%d %d", btk_srwlock_is_native(), lock.TryWriteLock());
  exit(0);
}
TEST(btkSRWLock, EnvironmentChoosesWhatIsInside) {
  for (const char* other :
       {"BTK_USE_NATIVE_SRWLCK=", "BTK_USE_NATIVE_SRWLCK=false", "BTK_USE_NATIVE_SRWLCK=F"}) {
    EXPECT_EQ(runChild("btkSRWLock.DISABLED_Kind", {other}).output, "1 0") << other;
  }
  EXPECT_EQ(runChild("btkSRWLock.DISABLED_Kind", {"BTK_USE_NATIVE_SRWLCK=f"}).output, "0 1");
}

}  // namespace
