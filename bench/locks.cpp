// Compares locks with those of the standard library.
//
// Aims, for a lock that no other thread wants: a light lock takes at most twice as long as
// std::mutex, and a completed call-once no longer than std::call_once. A mutex of the thread
// library costs more, since it knows its owner, and so does a mutex of the system, since a thread
// can wait for it together with other objects. The last benchmarks measure locks that several
// threads share; 19 of 20 accesses only read.
#include <benchmark/benchmark.h>

#include <mutex>
#include <shared_mutex>

#include "ratios.h"
#include "toolkit/core/once.h"
#include "toolkit/locks/lock.h"
#include "toolkit/locks/rwlock.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/threads/mutex.h"

namespace {

template <class Lock>
void lockAndUnlock(benchmark::State& state) {
  static Lock lock;
  for (auto _ : state) {
    if constexpr (requires { lock.Lock(); }) {
      lock.Lock();
      lock.Unlock();
    } else {
      lock.lock();
      lock.unlock();
    }
  }
}
BENCHMARK_TEMPLATE(lockAndUnlock, std::mutex);
BENCHMARK_TEMPLATE(lockAndUnlock, std::recursive_mutex);
BENCHMARK_TEMPLATE(lockAndUnlock, btkThrMutex);

void mutexOfTheSystem(benchmark::State& state) {
  const btkWinMutex mutex;
  for (auto _ : state) {
    mutex.Lock();
    mutex.Release();
  }
}
BENCHMARK(mutexOfTheSystem);

void mutexOfThreads(benchmark::State& state) {
  thrEnableThreading();
  thrMutex mutex;
  for (auto _ : state) {
    mutex.Lock();
    mutex.Unlock();
  }
}
BENCHMARK(mutexOfThreads);

void callOnceOfTheStandard(benchmark::State& state) {
  std::once_flag once;
  for (auto _ : state) std::call_once(once, [] {});
}
BENCHMARK(callOnceOfTheStandard);

void callOnce(benchmark::State& state) {
  btkOnce once;
  for (auto _ : state)
    btkCallOnce(
        &once, nullptr, [](void*) {}, nullptr);
}
BENCHMARK(callOnce);

template <class Lock>
void readMostly(benchmark::State& state) {
  static Lock lock;
  static int64_t value = 0;
  int step = state.thread_index();
  for (auto _ : state) {
    const bool isWriter = ++step % 20 == 0;
    if constexpr (requires { lock.ReadLock(); }) {
      isWriter ? lock.WriteLock() : lock.ReadLock();
      benchmark::DoNotOptimize(isWriter ? ++value : value);
      lock.Unlock();
    } else if (isWriter) {
      const std::unique_lock locker(lock);
      benchmark::DoNotOptimize(++value);
    } else {
      const std::shared_lock locker(lock);
      benchmark::DoNotOptimize(value);
    }
  }
}
BENCHMARK_TEMPLATE(readMostly, std::shared_mutex)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(readMostly, btkSRWLock)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(readMostly, btkReRWLock)->Threads(1)->Threads(8)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv,
                       {{"mutexOfThreads", "lockAndUnlock<std::mutex>", 1.5},
                        {"mutexOfTheSystem", "lockAndUnlock<std::mutex>", 3}});
}
