// Inside the library: the order of all calls of a process. Each call takes the next step when it is
// done. In a replay, a call waits until all steps before its own were taken.
//
// A replay never waits for ever: if no step is taken for a while, it stops and prints which call
// waits for which.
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

// An entry of THREAD.PROCESS.events, which lists the calls of a thread. Their data are in
// THREAD.PROCESS.args.
struct btkSbEvent {
  void exchange(btkSbRecord& record);
  // The depth of nested callbacks, the number of the call, and its difference from
  // the previous number.
  int32_t depth, number, delta;
  std::string name;
  uint32_t step, size;
};

// Returns the .events files of all threads in a recording.
std::vector<std::string> btkSbEventFiles(const btkSbSettings& settings, const std::string& folder);

class btkSbSteps {
 public:
  static constexpr uint32_t kNever = UINT32_MAX;  // step of a call in which its thread has ended

  explicit btkSbSteps(const btkSbSettings& settings) : settings_(settings) {}

  // Reads the steps of the recording to be replayed. Stops if the recording is damaged.
  void Load();
  uint32_t End() const { return old_; }  // number of steps in the old recording

  uint32_t Next() const { return next_; }
  void Take();  // call this with the lock held

  // Only the thread that holds this recursive lock can take steps.
  void lock() { owner_.lock(); }
  void unlock() { owner_.unlock(); }

  // For replays. `who` is the beginning of an error message, such as "thread 0 waits with time".
  void WaitFor(uint32_t step, const std::string& who);
  // Call this at the thread's turn: `tryLock` is repeated until it succeeds.
  void WaitForLock(const std::function<bool()>& tryLock, const std::string& who);
  [[noreturn]] void WaitForEnd(const std::string& who);  // waits until the thread or process ends

 private:
  // Measures how long no step has been taken.
  struct Patience {
    explicit Patience(const btkSbSteps& all) : steps(all), seen(all.next_) {}
    bool HasEnded();
    const btkSbSteps& steps;
    uint32_t seen;
    std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now();
  };
  template <class Condition, class Duration>
  bool waitUntil(const Condition& isMet, Duration pause);  // returns false after a time-out
  std::string whoseStep(uint32_t step) const;

  const btkSbSettings& settings_;
  std::recursive_mutex owner_;
  std::atomic<uint32_t> next_{0};
  uint32_t old_ = 0;  // number of steps in the old recording

  std::mutex changing_;
  std::condition_variable changed_;
};
