#include "toolkit/threads/condition.h"

// A thread that waits for a signal. The object is on that thread's stack, and in the condition's
// list until the thread is signalled. All of it is protected by the mutex of the condition.
struct thrCondition::Waiter {
  explicit Waiter(thrCondition& owner) : condition(owner), levels(owner.dropLevels()) {
    win::InitializeConditionVariable(&signal);
    Waiter** last = &condition.first_;
    while (*last) last = &(*last)->next;
    *last = this;
  }
  // If the thread is ended after it was signalled, but before it has noticed, the signal is passed
  // on to the next thread.
  ~Waiter() {
    if (isSignalled && !hasSeenSignal) condition.signalFirst();
    for (Waiter** place = &condition.first_; *place; place = &(*place)->next) {
      if (*place != this) continue;
      *place = next;
      break;
    }
    win::DeleteConditionVariable(&signal);
    condition.takeLevels(levels);
  }
  Waiter(const Waiter&) = delete;

  thrCondition& condition;
  const uint32_t levels;
  win::ConditionVariable signal;
  bool isSignalled = false;
  bool hasSeenSignal = false;
  Waiter* next = nullptr;
};

// Waits for a signal. Returns false when the time is over. If there was no memory for the mutex,
// returns true at once.
bool thrCondition::waitForSignal(const btkDeadline& deadline) {
  win::CriticalSection* const section = inner_ ? inner_->NativeHandle() : nullptr;
  if (!section) return true;
  Waiter waiter(*this);
  const auto sleep = [&] {
    while (!waiter.isSignalled && !deadline.HasPassed()) {
      win::SleepConditionVariableCS(&waiter.signal, section, btkWaitLimit(deadline).milliseconds);
    }
    return waiter.isSignalled;
  };
  return waiter.hasSeenSignal = inner_->Leave(sleep);
}

void thrCondition::signalFirst() {
  Waiter* const waiter = first_;
  if (!waiter) return;
  first_ = std::exchange(waiter->next, nullptr);
  waiter->isSignalled = true;
  win::WakeConditionVariable(&waiter->signal);
}

void thrCondition::Wait() {
  if (!isOn()) return;
  Lock();
  waitUntil([this](bool isSignalled) { return Test(isSignalled); });
}

bool thrCondition::TimedWait(const btkTimeVal& limit) {
  if (!isOn()) return false;
  Lock();
  return waitUntil([this](bool isSignalled) { return Test(isSignalled); }, limit);
}

void thrCondition::Signal() {
  if (!isOn() || !inner_) return;
  inner_->Lock();
  signalFirst();
  inner_->Unlock();
}

void thrCondition::Broadcast() {
  if (!isOn() || !inner_) return;
  inner_->Lock();
  while (first_) signalFirst();
  inner_->Unlock();
}
