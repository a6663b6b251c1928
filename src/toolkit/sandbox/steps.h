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

// The record of a call in the file THREAD.PROCESS.events, which lists the calls of a thread. The
// data of the call are in THREAD.PROCESS.args.
struct btkSbEvent {
  void exchange(btkSbRecord& record);
  // `depth` is the number of callbacks that were running when the call was made, one inside the
  // other. `number` counts the calls of the thread, and `delta` is its difference from the number
  // of the thread's previous call.
  int32_t depth, number, delta;
  std::string name;
  uint32_t step, size;
};

// Returns the names of the .events files of all threads in a recording.
std::vector<std::string> btkSbEventFiles(const btkSbSettings& settings, const std::string& folder);

class btkSbSteps {
 public:
  static constexpr uint32_t kNever = UINT32_MAX;  // step of a call in which its thread has ended

  explicit btkSbSteps(const btkSbSettings& settings) : settings_(settings) {}

  // Reads the order of the calls from the recording that will be replayed. Stops the process if the
  // recording is damaged.
  void Load();
  uint32_t End() const { return old_; }  // number of steps in the old recording

  uint32_t Next() const { return next_; }
  void Take();  // call this with the lock held

  // Until unlock() is called, no other thread can complete a recorded call. A thread can call
  // lock() several times, and must then call unlock() as often.
  void lock() { owner_.lock(); }
  void unlock() { owner_.unlock(); }

  // For a replay: waits until it is the turn of the call with the number `step`. `who` is the
  // beginning of an error message, such as "thread 0 waits with time".
  void WaitFor(uint32_t step, const std::string& who);
  // For a replay: takes a lock by calling `tryLock` until it returns true. Call this when all calls
  // that were recorded before this one have been made, so that the owner will soon unlock the lock.
  // If that doesn't happen, the replay stops with an error message that begins with `who`.
  void WaitForLock(const std::function<bool()>& tryLock, const std::string& who);
  [[noreturn]] void WaitForEnd(const std::string& who);  // waits until the thread or process ends

 private:
  // Measures for how long no thread has completed a call, so that a replay can stop if that is too
  // long.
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
