// Inside the library: the one order of all calls. Each takes the next step when it is done, and a replay keeps a call
// until the steps before its own are taken.
//
// A replay never waits for ever: when no step is taken for a while, it stops and says who waits for whom.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "toolkit/sandbox/record.h"

struct btkSbSettings;

// What THREAD.PROCESS.events holds of each call of the thread. Its data are in THREAD.PROCESS.args.
struct btkSbEvent {
  void exchange(btkSbRecord& record);
  int32_t depth, number, delta;  // of callbacks; of the call; to the one before
  std::string name;
  uint32_t step, size;
};

// A recording's .events of all threads.
std::vector<std::string> btkSbEventFiles(const btkSbSettings& settings, const std::string& folder);

class btkSbSteps {
 public:
  static constexpr uint32_t kNever = UINT32_MAX;  // of a call in which its thread has ended

  explicit btkSbSteps(const btkSbSettings& settings) : settings_(settings) {}

  // Of the recording that is to be replayed. Stops when they can't be those of a program.
  void Load();
  uint32_t End() const { return old_; }  // the step after the last one

  uint32_t Next() const { return next_; }
  void Take();  // by the owner of the lock

  // Who has it takes the next steps. May be locked again.
  void lock() { owner_.lock(); }
  void unlock() { owner_.unlock(); }

  // Of a replay. `who` is for the message: "thread 0 waits with time".
  void WaitFor(uint32_t step, const std::string& who);
  void WaitForLock(const std::function<bool()>& tryLock, const std::string& who);  // at its turn
  [[noreturn]] void WaitForEnd(const std::string& who);  // of the thread or the process

 private:
  // Ends when no step has been taken for a while.
  struct Patience {
    explicit Patience(const btkSbSteps& all) : steps(all), seen(all.next_) {}
    bool HasEnded();
    const btkSbSteps& steps;
    uint32_t seen;
    std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now();
  };
  template <class Condition, class Duration>
  bool waitUntil(const Condition& isMet, Duration pause);  // false: nobody goes on
  std::string whoseStep(uint32_t step) const;

  const btkSbSettings& settings_;
  std::recursive_mutex owner_;
  std::atomic<uint32_t> next_{0};
  uint32_t old_ = 0;  // of the old recording

  std::mutex changing_;
  std::condition_variable changed_;
};
