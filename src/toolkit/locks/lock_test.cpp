/*
 * Tests btkThrMutex with its section in the record's block, in a separate block, given raw, and
 * behind a back end. The owner of a recursive lock always gets in, so otherThreadGets tries from a
 * second thread whether the lock is held. The counter `released` shows whether a lock freed its
 * section; tests that use it reset it first.
 */
#include "toolkit/locks/lock.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "toolkit/core/atomic.h"

namespace {

int released = 0;
void release(void* section) {
  released++;
  delete static_cast<win::CriticalSection*>(section);
}

win::CriticalSection* newSection() {
  auto* section = new win::CriticalSection;
  win::InitializeCriticalSection(section);
  return section;
}

bool otherThreadGets(btkThrMutex& lock) {
  bool result = false;
  std::thread([&] {
    result = lock.TryLock();
    if (result) lock.Unlock();
  }).join();
  return result;
}

TEST(btkThrMutex, OwnerLocksAgain) {
  for (const uint32_t flags : {0U, uint32_t{BTK_LOCK_SEPARATE}}) {
    btkThrMutex lock(flags);
    ASSERT_TRUE(lock.IsInitialized());
    lock.Lock();
    EXPECT_TRUE(lock.TryLock());
    lock.Unlock();
    // Two locks and one unlock leave the lock held once, so other threads stay out.
    EXPECT_FALSE(otherThreadGets(lock));
    lock.Unlock();
    EXPECT_TRUE(otherThreadGets(lock));
  }
}

TEST(btkThrMutex, SectionGoesWithItsOwner) {
  released = 0;
  { btkThrMutex lock(newSection(), release, 0); }
  EXPECT_EQ(released, 1);

  win::CriticalSection* section = newSection();
  { btkThrMutex lock(section, release, BTK_LOCK_NOT_OWNED); }
  EXPECT_EQ(released, 1);
  // The section outlived its lock and still has to work.
  win::EnterCriticalSection(section);
  win::LeaveCriticalSection(section);

  btkRelease given = nullptr;
  {
    btkThrMutex lock(section, release, 0);
    EXPECT_EQ(lock.Detach(&given), section);
    EXPECT_FALSE(lock.IsInitialized());
    lock.Lock();  // does nothing after Detach
  }
  // Detach made the caller responsible, so the count rises only when `given`, which is the
  // function passed in above, is called.
  EXPECT_EQ(released, 1);
  given(section);
  EXPECT_EQ(released, 2);
}

TEST(btkThrMutex, InlineSectionStays) {
  btkThrMutex lock;
  btkRelease given = nullptr;
  // The section shares the record's block, so it can be neither disowned nor detached.
  EXPECT_FALSE(lock.SetOwned(false));
  EXPECT_TRUE(lock.IsOwned());
  EXPECT_EQ(lock.Detach(&given), nullptr);

  btkThrMutex* made = nullptr;
  ASSERT_EQ(btkThrMutex::Create(&made, BTK_LOCK_SEPARATE), 0);
  EXPECT_TRUE(made->SetOwned(false));
  // Owned again, so that the delete below also frees the section.
  EXPECT_TRUE(made->SetOwned(true));
  delete made;
}

// A lock can use a critical section of the caller, or a record with its own operations.
TEST(btkThrMutex, StandsForWhatItIsGiven) {
  win::CriticalSection* section = newSection();
  {
    // Without BTK_LOCK_OWNED the section survives this lock and serves the next one.
    btkThrMutex lock(btkLockHandle{BTK_LOCK_RAW, section});
    EXPECT_EQ(lock.NativeHandle(), section);
    lock.Lock();
    EXPECT_FALSE(otherThreadGets(lock));
    lock.Unlock();
  }
  static int count;
  static constexpr struct Counting : ThrMutexAPI {
    void Lock(btkLockRecord* record) const override {
      count++;
      ThrMutexAPI::Lock(record);
    }
  } kCounting;
  count = released = 0;
  btkLockRecord record = {&kCounting, section, release};
  {
    // The record is a local variable, so BTK_LOCK_EMBEDDED keeps it from being freed.
    // BTK_LOCK_OWNED still has the section released.
    btkThrMutex lock(btkLockHandle{BTK_LOCK_VIRTUAL | BTK_LOCK_EMBEDDED | BTK_LOCK_OWNED, &record});
    lock.Lock();
    EXPECT_FALSE(otherThreadGets(lock));
    lock.Unlock();
    EXPECT_TRUE(otherThreadGets(lock));
    EXPECT_EQ(lock.NativeHandle(), nullptr);
  }
  // Only Lock is overridden, so the attempts by TryLock in the other threads aren't counted.
  EXPECT_EQ(count, 1);
  EXPECT_EQ(released, 1);
}

TEST(btkThrMutex, CountsWithEightThreads) {
  btkThrMutex lock;
  int count = 0;
  int32_t atomic = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([&] {
      for (int n = 0; n < 10000; n++) {
        const btkLocker locker(lock);
        // A plain int gives 8 * 10000 = 80000 only if the lock keeps the threads apart.
        count++;
        btk_atomic_inc32(&atomic);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count, 80000);
  EXPECT_EQ(btk_load_acquire32(&atomic), 80000);
  // The old value is returned either way: 80000 isn't 1, so nothing changes here, while the next
  // call stores 2.
  EXPECT_EQ(btk_atomic_cas32(&atomic, 1, 2), 80000);
  EXPECT_EQ(btk_atomic_cas32(&atomic, 80000, 2), 80000);
  EXPECT_EQ(btk_atomic_dec32(&atomic), 1);
}

}  // namespace
