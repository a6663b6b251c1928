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
  // Waits for at most `limit`, and returns false when the time is over. The mutex is locked then,
  // too.
  bool TimedWait(const btkTimeVal& limit);

  void Signal();  // wakes the thread that has waited longest, to call Test again
  void Broadcast();

  // Returns whether a thread may stop waiting. Called with the mutex locked: once before waiting,
  // and again after each signal. By default a thread waits for one signal.
  virtual bool Test(bool isSignalled) { return isSignalled; }

 protected:
  // Waits like Wait, but with another condition, and with the mutex already locked. Returns false
  // when the time is over.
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

// A condition whose test is a plain function. If that is null, threads never wait.
class thrCCondition : public thrCondition {
 public:
  using TestFunction = int32_t (*)(thrCCondition* condition, bool isSignalled);

  bool Test(bool isSignalled) override { return !test_ || test_(this, isSignalled) != 0; }
  TestFunction SetTest(TestFunction test) { return std::exchange(test_, test); }
  TestFunction GetTest() const { return test_; }

 private:
  TestFunction test_ = [](thrCCondition*, bool isSignalled) { return int32_t{isSignalled}; };
};
