/*
 * Tests the system objects by class, by pointer and by handle, then two kinds of critical
 * sections. Since a mutex is recursive, its owner can't find out by trying whether it is free for
 * others, so triedByOther asks in another thread. Many checks build on the ones before them: a
 * lock or release changes the count that the next line expects.
 */
#include "toolkit/locks/win_handle.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/win/handle.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"
#include "toolkit/locks/crit_sec.h"

namespace {

int32_t triedByOther(btkWinMutex& mutex) {
  int32_t result = -1;
  std::thread([&] {
    result = mutex.TryLock();
    // A thread that ended while it owned the mutex would leave it abandoned, and the next attempt
    // would fail.
    if (result == 0) mutex.Release();
  }).join();
  return result;
}

TEST(btkWinMutex, HasOneOwner) {
  btkWinMutex mutex;
  EXPECT_EQ(mutex.Release(), BTK_E_ERROR);
  EXPECT_EQ(mutex.LockTimed(-5), 0);
  EXPECT_EQ(mutex.LockTimed(btkTimeVal::Infinite()), 0);
  // The mutex was locked twice, so after one release it still belongs to this thread, and after
  // the second it is free.
  EXPECT_EQ(mutex.Release(), 0);
  EXPECT_EQ(triedByOther(mutex), BTK_E_ERROR);
  EXPECT_EQ(mutex.Release(), 0);
  EXPECT_EQ(triedByOther(mutex), 0);

  const btkWinMutex none(false);
  EXPECT_FALSE(none.IsInitialized());
  EXPECT_EQ(none.Lock(), BTK_E_ERROR);
  EXPECT_EQ(none.Release(), BTK_E_ERROR);
}

// The first thread that tries to lock the mutex after its owner has ended fails, but
// the next one succeeds.
TEST(btkWinMutex, AbandonedOneIsNotLost) {
  btkWinMutex mutex;
  win::Handle thread;
  ASSERT_TRUE(win::CreateThread(
      [](void* mutex) { return uint32_t(static_cast<btkWinMutex*>(mutex)->Lock()); }, &mutex, 0,
      &thread, nullptr));
  const btkWinHandle ended(thread);
  ASSERT_EQ(ended.Wait(), 0);
  // isMet sees the abandoned mutex, releases it and reports failure. If it kept the mutex, the
  // other thread couldn't lock it in the next line.
  EXPECT_EQ(mutex.TryLock(), BTK_E_ERROR);
  EXPECT_EQ(triedByOther(mutex), 0);
}

TEST(btkWinHandle, KeepsTheHandleOrAnotherForTheSame) {
  const win::Handle event = win::CreateEvent(true, false);
  {
    const btkWinMutex mutex(win::CreateMutex(false), true);
    EXPECT_EQ(mutex.Lock(), 0);
    const btkWinMutex same(mutex.Handle(), false);
    EXPECT_NE(same.Handle(), mutex.Handle());
    // Works through the second handle because both name the same mutex and this thread owns it. It
    // was locked once, so the next release fails.
    EXPECT_EQ(same.Release(), 0);
    EXPECT_EQ(same.Release(), BTK_E_ERROR);
    const btkWinHandle adopted(event);
  }
  EXPECT_FALSE(win::SetEvent(event));  // the event is closed
  EXPECT_FALSE(btkWinMutex(event, false).IsInitialized());
  EXPECT_TRUE(btkWinMutex(win::NO_HANDLE, true).IsInitialized());
}

TEST(btkWinSemaphore, LetsAsManyThrough) {
  const btkWinSemaphore semaphore(2);
  EXPECT_EQ(semaphore.Wait(), 0);
  EXPECT_EQ(semaphore.TryWait(), 0);
  EXPECT_EQ(semaphore.WaitTimed(btkTimeVal(-5, 0)), BTK_E_ERROR);  // a time that is already over
  // The count went from 2 to 0, so the wait above failed; now it is 1 and one more wait succeeds.
  EXPECT_EQ(semaphore.Release(), 0);
  EXPECT_EQ(semaphore.TryWait(), 0);

  EXPECT_EQ(btkWinSemaphore(0x7FFFFFFF).Release(), BTK_E_ERROR);
  int32_t status = 0;
  EXPECT_EQ(btk_sem_create(0x80000000, &status), nullptr);
  EXPECT_EQ(status, BTK_E_ERROR);
}

TEST(btkWinEvent, ManualOrForOne) {
  for (const bool isManual : {false, true}) {
    const btkWinEvent event(isManual, true);
    EXPECT_EQ(event.WaitTimed(0), 0);
    // The first wait has reset the event unless it is manual.
    EXPECT_EQ(event.WaitTimed(0), isManual ? 0 : BTK_E_TIMEDOUT);
    EXPECT_TRUE(event.Set());
    EXPECT_TRUE(event.Reset());
    EXPECT_EQ(event.WaitTimed(btkTimeVal(0, 1000)), BTK_E_TIMEDOUT);

    win::Handle light;
    EXPECT_EQ(btk_event_create(&light, BTK_EVENT_SET | isManual * BTK_EVENT_MANUAL), 0);
    EXPECT_EQ(btk_event_wait(light), 0);
    EXPECT_EQ(btk_event_timedwait(light, 0), isManual ? 0 : BTK_E_TIMEDOUT);
    EXPECT_TRUE(win::CloseHandle(light));
    EXPECT_EQ(btk_event_timedwait(light, 0), BTK_E_SYSTEM_ERROR);
  }
}

TEST(ByPointer, NullIsABadArgument) {
  int32_t status = 0;
  btkWinMutex* mutex = btk_mutex_create(0, &status);
  EXPECT_EQ(mutex, nullptr);
  EXPECT_EQ(status, BTK_E_ERROR);
  EXPECT_EQ(btk_mutex_lock(mutex), BTK_E_INVALID_ARG);
  btk_mutex_destroy(&mutex);
  mutex = btk_mutex_create(1, nullptr);
  EXPECT_EQ(btk_mutex_lock(mutex), 0);
  EXPECT_EQ(btk_mutex_unlock(mutex), 0);
  EXPECT_EQ(btk_mutex_unlock(mutex), BTK_E_ERROR);
  btk_mutex_destroy(&mutex);
  EXPECT_EQ(mutex, nullptr);

  EXPECT_EQ(btk_winevent_create(nullptr, 0, 0), BTK_E_INVALID_ARG);
  EXPECT_EQ(btk_sem_get_count(nullptr, &status), -1);
  EXPECT_EQ(status, BTK_E_INVALID_ARG);
}

TEST(btkCritSec, SectionGoesWithItsOwner) {
  static int released;
  // The variable is static because a plain function pointer can't carry captures, so it must be
  // reset in case the test runs again.
  released = 0;
  const btkRelease release = [](void*) { released++; };
  win::CriticalSection section;
  win::InitializeCriticalSection(&section);
  { btkCritSec(&section, false, release).Enter(); }
  EXPECT_EQ(released, 0);
  {
    // This thread is still inside the section, which outlived the first object. TryEnter makes it
    // two levels, and the two calls of Leave undo both.
    btkCritSec owner(&section, true, release);
    EXPECT_TRUE(owner.TryEnter());
    owner.Leave();
    owner.Leave();  // matches the first Enter
  }
  EXPECT_EQ(released, 1);
}

TEST(btkCountedCritSec, ShowsThatItIsGone) {
  // The test provides the memory itself, so the numbers can still be read after the destructor has
  // run.
  alignas(btkCountedCritSec) char room[sizeof(btkCountedCritSec)];
  auto* section = new (room) btkCountedCritSec(0);
  section->Enter();
  EXPECT_TRUE(section->TryEnter());
  section->Leave();
  EXPECT_EQ(section->entries, 2U);
  EXPECT_EQ(section->exits, 1U);
  section->Leave();
  section->~btkCountedCritSec();
  EXPECT_EQ(section->entries, btkCountedCritSec::GONE);
  EXPECT_EQ(section->exits, btkCountedCritSec::GONE);
}

}  // namespace
