// Mutexes on which threads wait for each other.
//
//   class Tank : public thrCondition {
//     bool Test(bool) override { return litres > 0; }
//     ...
//   };
//   tank.Wait();     // locked from here on, and litres > 0
//   litres--;
//   tank.Unlock();
//
// Whoever fills the tank locks it, does so and signals. A thread that waits leaves the mutex, however often it has
// locked it, and has it as often afterwards. While threads are off, waits return at once with nothing locked.
#pragma once

#include <utility>

#include "toolkit/core/time.h"
#include "toolkit/threads/mutex.h"

class thrCondition : public thrMutex {
 public:
  thrCondition() : thrMutex(1) {}

  void Wait();  // until Test says true
  bool TimedWait(
      const btkTimeVal& limit);  // for all of it; false when the time is over. Locked all the same

  void Signal();  // the thread that waits longest looks again
  void Broadcast();

  // Whether a thread may go on, with the mutex locked: before it waits, and each time that it was signalled. This one
  // waits for a signal.
  virtual bool Test(bool isSignalled) { return isSignalled; }

 protected:
  // As Wait, for a caller that has the mutex and another question. False when the time is over.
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

  Waiter* first_ = nullptr;  // the one that waits longest
};

inline thrCondition* thrConditionCreate() { return new thrCondition; }  // null without memory
inline void thrConditionSignal(thrCondition* condition) { condition->Signal(); }
inline void thrConditionBroadcast(thrCondition* condition) { condition->Broadcast(); }
inline bool thrConditionTimedWait(thrCondition* condition, double seconds) {
  return condition->TimedWait(btkTimeVal(seconds));
}

// With a plain function for the test. Without one nobody ever waits.
class thrCCondition : public thrCondition {
 public:
  using TestFunction = int32_t (*)(thrCCondition* condition, bool isSignalled);

  bool Test(bool isSignalled) override { return !test_ || test_(this, isSignalled) != 0; }
  TestFunction SetTest(TestFunction test) { return std::exchange(test_, test); }
  TestFunction GetTest() const { return test_; }

 private:
  TestFunction test_ = [](thrCCondition*, bool isSignalled) { return int32_t{isSignalled}; };
};
