// Threads run random programs that use all kinds of locks. Each lock protects two plain numbers
// that are equal whenever nobody writes. If a lock fails, the numbers differ or the thread
// sanitizer reports a race.
#include <gtest/gtest.h>

#include <chrono>
#include <deque>
#include <functional>
#include <random>
#include <thread>
#include <vector>

#include "toolkit/core/once.h"
#include "toolkit/locks/condition.h"
#include "toolkit/locks/crit_sec.h"
#include "toolkit/locks/rwlock.h"
#include "toolkit/locks/win_handle.h"

namespace {

constexpr int kThreads = 6;

void onThreads(const std::function<void(int thread)>& function) {
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; i++) threads.emplace_back(function, i);
  for (std::thread& thread : threads) thread.join();
}

// One way to use a lock, and the two numbers it protects. They must stay plain integers: atomic
// ones would hide a lost update or a race.
struct Guarded {
  const char* name;
  std::function<void(bool writes)> enter;
  std::function<void()> leave;
  bool isReentrant = false;
  int first = 0, second = 0;
};

TEST(Locks, KeepNumbersEqual) {
  btkThrMutex light;
  btkReRWLock reentrant;
  btkSRWLock slim;
  btkCritSec section(0);
  btkCountedCritSec counted(0);
  btkWinMutex mutex;
  // With a count of 1, a semaphore works as a lock. So does the event below: it starts set, a wait
  // that succeeds resets it, and Set lets the next thread in.
  btkWinSemaphore semaphore(1);
  btkWinEvent event(false, true);
  Guarded all[] = {
      {"light", [&](bool) { light.Lock(); }, [&] { light.Unlock(); }, true},
      {"light, tried",
       [&](bool) {
         while (!light.TryLock()) std::this_thread::yield();
       },
       [&] { light.Unlock(); }, true},
      {"readers and writers",
       [&](bool writes) { writes ? reentrant.WriteLock() : reentrant.ReadLock(); },
       [&] { reentrant.Unlock(); }, true},
      {"slim", [&](bool writes) { writes ? slim.WriteLock() : slim.ReadLock(); },
       [&] { slim.Unlock(); }},
      {"section", [&](bool) { section.Enter(); }, [&] { section.Leave(); }, true},
      {"counted", [&](bool) { counted.Enter(); }, [&] { counted.Leave(); }, true},
      {"mutex", [&](bool) { EXPECT_EQ(mutex.Lock(), 0); }, [&] { EXPECT_EQ(mutex.Release(), 0); },
       true},
      {"semaphore", [&](bool) { EXPECT_EQ(semaphore.Wait(), 0); },
       [&] { EXPECT_EQ(semaphore.Release(), 0); }},
      {"event", [&](bool) { EXPECT_EQ(event.WaitTimed(-1), 0); },
       [&] { EXPECT_TRUE(event.Set()); }},
  };
  std::atomic<int> writes[std::size(all)] = {};
  std::atomic<int> differences = 0;

  onThreads([&](int thread) {
    // The thread's number is the seed, so each thread makes the same choices in every run; only
    // the timing differs.
    std::mt19937 random(thread);
    for (int step = 0; step < 2000; step++) {
      const size_t which = random() % std::size(all);
      Guarded& guarded = all[which];
      const bool isWriter = random() % 4 == 0;
      const int depth = guarded.isReentrant ? 1 + random() % 3 : 1;
      // The first entry decides whether the thread writes. A writer may enter again to read or
      // write, but a reader never asks to write, because with btkReRWLock it would wait for itself
      // for ever.
      for (int i = 0; i < depth; i++) guarded.enter(isWriter && (i == 0 || random() % 2));
      const int first = isWriter ? ++guarded.first : guarded.first;
      // Gives other threads a chance to get in between the two numbers, where a failing lock
      // shows.
      if (random() % 2 == 0) std::this_thread::yield();
      const int second = isWriter ? ++guarded.second : guarded.second;
      differences += first != second;
      writes[which] += isWriter;
      for (int i = 0; i < depth; i++) guarded.leave();
    }
  });

  EXPECT_EQ(differences, 0);
  // Finds lost updates too: if two writers both turn 7 into 8, `first` ends one below the atomic
  // count.
  for (size_t i = 0; i < std::size(all); i++) EXPECT_EQ(all[i].first, writes[i]) << all[i].name;
}

// Half of the threads put numbers into a short queue, and the others take them out.
TEST(Conditions, HandOverEachNumberOnceAndInOrder) {
  constexpr int kCount = 3000;
  btkThrMutex lock;
  btkCondVariable hasRoom, hasNumbers;
  std::deque<int> queue;
  int taken = 0;
  std::vector<int> last(kThreads, -1);

  onThreads([&](int thread) {
    std::mt19937 random(thread);
    for (int i = 0; i < kCount; i++) {
      const btkLocker locker(lock);
      if (thread % 2 == 0) {
        while (queue.size() == 4) EXPECT_TRUE(hasRoom.Wait(lock));
        // The number tells who made it: thread 2 puts in 6000 to 8999, and dividing by 3000 gives
        // 2 again. Three threads put in 3000 numbers each and three take out as many, so none is
        // left waiting at the end.
        queue.push_back(thread * kCount + i);
        random() % 2 ? hasNumbers.Notify() : hasNumbers.NotifyAll();
      } else {
        while (queue.empty()) EXPECT_TRUE(hasNumbers.TimedWait(lock, btkTimeVal(60, 0)));
        const int number = queue.front();
        queue.pop_front();
        // One thread's numbers enter the queue in rising order, so a number taken twice or out of
        // order fails here. `last` starts at -1 because the first number is 0.
        EXPECT_LT(last[number / kCount], number);
        last[number / kCount] = number;
        taken++;
        hasRoom.Notify();
      }
    }
  });
  EXPECT_EQ(taken, kThreads / 2 * kCount);
  EXPECT_TRUE(queue.empty());
}

TEST(Conditions, WakingDoesNotMoveTheDeadline) {
  btkThrMutex lock;
  btkCondVariable condition;
  std::atomic<bool> isOver = false;
  int calls = 0;
  std::thread caller([&] {
    for (; !isOver && calls < 50000; calls++) {
      condition.NotifyAll();
      btkTimeVal(0, 100).Sleep();
    }
  });
  const auto start = std::chrono::steady_clock::now();
  const btkDeadline deadline(btkTimeVal(0, 20000));
  {
    const btkLocker locker(lock);
    while (condition.TimedWait(lock, deadline)) continue;
  }
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(20));
  isOver = true;
  caller.join();
  // If each wake-up started the 20 ms again, the wait would go on until the caller gave up after
  // 50000 calls.
  EXPECT_LT(calls, 50000);
}

// This happens when the process exits.
TEST(Conditions, MayEndWhileAThreadWaits) {
  btkThrMutex lock;
  auto condition = std::make_unique<btkCondVariable>();
  std::atomic<bool> isWaiting = false;
  std::thread waiter([&] {
    const btkLocker locker(lock);
    isWaiting = true;
    condition->Wait(lock);
  });
  while (!isWaiting) std::this_thread::yield();
  lock.Lock();  // succeeds only after the thread has released the lock to wait
  lock.Unlock();
  // The waiter sleeps in the condition now, and the lock is free. The join below returns only if
  // Wait comes back although its condition is gone.
  condition.reset();
  waiter.join();
}

TEST(Conditions, WaitOnlyWithALock) {
  btkThrMutex lock;
  btkRelease release = nullptr;
  btkThrMutex none(BTK_LOCK_SEPARATE);
  // Takes the section out of `none`, which then has no lock to wait with. The section now belongs
  // to the test, which deletes and releases it at the end.
  win::CriticalSection* section = none.Detach(&release);
  btkCondVariable* condition = btk_cond_new(nullptr);
  EXPECT_FALSE(condition->Wait(none));
  EXPECT_FALSE(btk_cond_wait(condition, nullptr));
  lock.Lock();
  EXPECT_FALSE(btk_cond_trywait(condition, &lock));
  lock.Unlock();
  btk_cond_free(&condition);
  btk_cond_free(&condition);
  EXPECT_EQ(condition, nullptr);
  win::DeleteCriticalSection(section);
  release(section);
}

TEST(Once, EachRecordOnceWhoeverComesFirst) {
  struct Record {
    btkOnce once;
    int value = 0;
  };
  std::vector<Record> records(500);
  onThreads([&](int thread) {
    std::mt19937 random(thread);
    for (int i = 0; i < 2000; i++) {
      Record& record = records[random() % records.size()];
      btkCallOnce(
          &record.once, &record.value, [](void* value) { ++*static_cast<int*>(value); }, nullptr);
      // A thread that arrives while another runs the function must wait for it, or it could read 0
      // here. A second run would make the value 2.
      EXPECT_EQ(record.value, 1);
    }
  });
}

}  // namespace
