// Random programs with locks, queues and conditions. The data that a lock protects are plain
// numbers, so the thread sanitizer reports it when two threads access them at the same time.
#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <random>
#include <vector>

#include "toolkit/threads/guard.h"
#include "toolkit/threads/local.h"
#include "toolkit/threads/queue.h"
#include "toolkit/threads/rwlock.h"
#include "toolkit/threads/semaphore.h"
#include "toolkit/threads/test_thread.h"

namespace {

// Starts groups of threads that use shared locks, queues and conditions in mixed orders, and then
// checks totals that only come out right if no update was lost. Each test switches threads on
// first, since locks have no effect before that and no thread could start. Clearing a vector of
// threads waits for their runs to end, so the main thread can then read the results without locks.
// A lost wake-up shows as a test that hangs.
constexpr int kThreads = 6;
constexpr int kSteps = 400;

struct Sum {
  // Recursive, because step() locks the mutex of sum 0 twice when it picks that sum as its second
  // one.
  thrMutex mutex{1};
  int64_t value = 0;
};

struct Pool {
  std::array<Sum, 3> sums;
  thrRWLock locks[2] = {thrRWLock(thrRWLock::READERS_FIRST), thrRWLock(thrRWLock::WRITERS_FIRST)};
  int64_t written[2] = {};
  thrSemaphore units;
  thrLocalObject local;
};

// What the thread has added to each sum.
struct Worker {
  std::array<int64_t, 3> added = {};
  int64_t written[2] = {};

  void run(Pool& pool, int seed) {
    std::minstd_rand random(seed);
    pool.local.SetValue(this);
    for (int i = 0; i < kSteps; i++) step(pool, random);
    EXPECT_EQ(pool.local.GetValue(), this);
  }

  void step(Pool& pool, std::minstd_rand& random) {
    const int which = random() % 3;
    const int amount = random() % 10;
    Sum& sum = pool.sums[which];
    // Numbers 0 and 2 choose lock 0, where readers go first; 1 chooses lock 1, where writers do.
    // `written` has the same index as its lock.
    thrRWLock& lock = pool.locks[which % 2];
    switch (random() % 6) {
      case 0:
        if (!sum.mutex.TryLock()) break;
        add(sum, which, amount);
        sum.mutex.Unlock();
        break;
      case 1: {  // several locks, always in the same order
        // Sum 0 always comes first, so two threads can't each hold a mutex that the other one
        // needs. With `which` 2 and `amount` 7, sum 0 loses 7 and sum 2 gains 7.
        const thrLocker outer(&pool.sums[0].mutex), inner(&sum.mutex);
        add(pool.sums[0], 0, -amount);
        add(sum, which, amount);
        break;
      }
      case 2:
        lock.WriteLock();
        pool.written[which % 2] += amount;
        lock.WriteUnlock();
        written[which % 2] += amount;
        break;
      case 3: {
        lock.ReadLock();
        // Reads twice under one read lock. A writer let in between could change the number.
        const int64_t before = pool.written[which % 2];
        EXPECT_EQ(pool.written[which % 2], before);
        lock.ReadUnlock();
        break;
      }
      case 4:
        pool.units.Increment();
        break;
      default:
        // Needs a limit: the other threads may have finished, and then nobody would increment the
        // semaphore any more.
        pool.units.TimedDecrement({0, 100});
    }
  }

  void add(Sum& sum, int which, int64_t amount) {
    sum.value += amount;
    // Needs no lock, since only the worker's own thread writes it while the threads run.
    added[which] += amount;
  }
};

TEST(Random, LocksKeepThreadsApart) {
  thrEnableThreading();
  for (int round = 0; round < 20; round++) {
    SCOPED_TRACE(round);
    Pool pool;
    std::array<Worker, kThreads> workers;
    std::vector<std::unique_ptr<TestThread>> threads;
    for (int i = 0; i < kThreads; i++) {
      // The seeds differ in all rounds and are never 0: round 0 uses 1 to 6, round 1 uses 7 to 12.
      threads.push_back(
          std::make_unique<TestThread>([&, i] { workers[i].run(pool, round * kThreads + i + 1); }));
    }
    threads.clear();
    for (const Worker& worker : workers) {
      // Subtracts what each thread noted for itself. An update lost in the shared number leaves a
      // remainder.
      for (int i = 0; i < 3; i++) pool.sums[i].value -= worker.added[i];
      for (int i = 0; i < 2; i++) pool.written[i] -= worker.written[i];
    }
    for (const Sum& sum : pool.sums) EXPECT_EQ(sum.value, 0);
    for (const int64_t written : pool.written) EXPECT_EQ(written, 0);
  }
}

// Each element arrives exactly once, those of one producer arrive in order, and no thread waits for
// ever.
TEST(Random, QueuesLoseNothing) {
  thrEnableThreading();
  struct Element {
    int producer, number;
  };
  constexpr int kProducers = 3;
  constexpr int kConsumers = 4;
  for (int round = 0; round < 20; round++) {
    SCOPED_TRACE(round);
    thrQueue<Element> queue;
    std::array<std::vector<Element>, kConsumers> taken;
    std::vector<std::unique_ptr<TestThread>> consumers, producers;
    for (int i = 0; i < kConsumers; i++) {
      consumers.push_back(std::make_unique<TestThread>([&, i] {
        std::minstd_rand random(round + i + 1);
        for (;;) {
          Element element = {-1, 0};
          const int way = random() % 3;
          if (way == 0 && !queue.TryGet(&element)) continue;
          if (way == 1 && !queue.Get(&element, {0, 50})) continue;
          if (way == 2) element = queue.Get();
          // A negative producer is the stop mark. The consumer leaves after taking one, so each
          // consumer needs its own.
          if (element.producer < 0) break;
          taken[i].push_back(element);
        }
      }));
    }
    for (int i = 0; i < kProducers; i++) {
      producers.push_back(std::make_unique<TestThread>([&, i] {
        for (int number = 0; number < kSteps; number += 2) {
          const Element two[] = {{i, number}, {i, number + 1}};
          if (number % 4 == 0) {
            queue.PutMany(two, 2);
          } else {
            for (const Element& element : two) queue.Put(element);
          }
        }
      }));
    }
    // All producers must have ended before the stop marks are added. The queue then hands out
    // every real element before the first mark.
    producers.clear();
    for (int i = 0; i < kConsumers; i++) queue.Put({-1, 0});
    consumers.clear();

    std::array<std::vector<bool>, kProducers> seen;
    for (auto& numbers : seen) numbers.resize(kSteps);
    for (const auto& elements : taken) {
      std::array<int, kProducers> last;
      // Starts at -1 so that number 0 counts as greater. Gaps are fine, as other consumers take
      // the numbers between.
      last.fill(-1);
      for (const Element& element : elements) {
        EXPECT_GT(element.number, last[element.producer]);
        last[element.producer] = element.number;
        EXPECT_FALSE(seen[element.producer][element.number]);
        seen[element.producer][element.number] = true;
      }
    }
    for (const auto& numbers : seen) EXPECT_EQ(numbers, std::vector<bool>(kSteps, true));
  }
}

// Threads pass a turn from one to the next, so each wait needs its own notification.
TEST(Random, GuardsAndConditionsPassTurnsOn) {
  thrEnableThreading();
  struct Turn : thrCondition {
    // The answer depends on the calling thread, whose number is thread-local. With 6 threads, turn
    // 13 belongs to thread 1.
    bool Test(bool) override { return turn % kThreads == mine(); }
    int mine() const { return static_cast<int>(reinterpret_cast<intptr_t>(number.GetValue())); }
    thrLocalObject number;
    int turn = 0;
  } turn;
  thrGuard guard;
  int guarded = 0;
  std::vector<std::unique_ptr<TestThread>> threads;
  for (intptr_t i = 0; i < kThreads; i++) {
    threads.push_back(std::make_unique<TestThread>([&, i] {
      turn.number.SetValue(reinterpret_cast<void*>(i));
      for (int round = 0; round < 100; round++) {
        turn.Wait();
        turn.turn++;
        // Only one thread can use the new turn, so all are woken.
        turn.Broadcast();
        // Wait returned with the mutex locked.
        turn.Unlock();

        const thrGuardLocker locker(guard);
        while (guarded % kThreads != i) guard.Wait();
        guarded++;
        guard.NotifyAll();
      }
    }));
  }
  threads.clear();
  EXPECT_EQ(turn.turn, 100 * kThreads);
  EXPECT_EQ(guarded, 100 * kThreads);
}

}  // namespace
