// Mutexes with a condition that threads can wait for.
//
//   class Tank : public thrCondition {
//     bool Test(bool) override { return litres > 0; }
//     ...
//   };
//   tank.Wait();     // now the mutex is locked, and litres > 0
//   litres--;
//   tank.Unlock();
//
// A thread that changes the condition locks the mutex, makes the change and calls Signal. A waiting
// thread releases the mutex completely, and afterwards has it locked as many times as before. While
// threads are switched off, waiting returns at once without locking anything.
#pragma once

#include <utility>

#include "toolkit/threads/mutex.h"
#include "toolkit/time/time.h"

class thrCondition : public thrMutex {
 public:
  thrCondition() : thrMutex(1) {}

  void Wait();  // waits until Test returns true, with the mutex locked afterwards
  // Waits until Test returns true, but for at most `limit`. Returns false when the time is over.
  // The mutex is locked afterwards in either case.
  bool TimedWait(const btkTimeVal& limit);

  void Signal();  // wakes the thread that has waited longest, to call Test again
  void Broadcast();

  // Returns whether a thread may stop waiting. Called with the mutex locked: once before waiting,
  // with `isSignalled` false, and again after each signal, with `isSignalled` true. By default a
  // thread waits for one signal.
  virtual bool Test(bool isSignalled) { return isSignalled; }

 protected:
  // Waits until the function `mayGoOn` returns true. The virtual function Test, which decides that
  // for other waits, isn't called. The mutex has to be locked already. Returns false when the time
  // is over.
  template <class MayGoOn>
  bool waitUntil(const MayGoOn& mayGoOn, const btkTimeVal& limit = btkTimeVal::Infinite()) {
    if (mayGoOn(false)) return true;
    const btkDeadline deadline(limit);
    while (waitForSignal(deadline)) {
      if (mayGoOn(true)) return true;
    }
    return false;
  }

 private:
  struct Waiter;
  bool waitForSignal(const btkDeadline& deadline);
  void signalFirst();

  Waiter* first_ = nullptr;  // the thread that has waited longest
};

inline thrCondition* thrConditionCreate() { return new thrCondition; }  // null when out of memory
inline void thrConditionSignal(thrCondition* condition) { condition->Signal(); }
inline void thrConditionBroadcast(thrCondition* condition) { condition->Broadcast(); }
inline bool thrConditionTimedWait(thrCondition* condition, double seconds) {
  return condition->TimedWait(btkTimeVal(seconds));
}

// A condition for which callers set a function that decides whether a thread may stop waiting, so
// no derived class is needed. If the function is null, threads never wait.
class thrCCondition : public thrCondition {
 public:
  using TestFunction = int32_t (*)(thrCCondition* condition, bool isSignalled);

  bool Test(bool isSignalled) override { return !test_ || test_(this, isSignalled) != 0; }
  TestFunction SetTest(TestFunction test) { return std::exchange(test_, test); }
  TestFunction GetTest() const { return test_; }

 private:
  TestFunction test_ = [](thrCCondition*, bool isSignalled) { return int32_t{isSignalled}; };
};
