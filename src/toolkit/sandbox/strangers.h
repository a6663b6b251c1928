// Inside the library: recognises "strangers", threads that were started from outside the toolkit,
// for example as std::thread. A replay identifies such a thread by its first call and the
// arguments of that call.
//
// Two strangers with the same first call can only be told apart if the first one has made
// its last call before the second one is started. Otherwise the recording is marked as one
// that can't be replayed.
#pragma once

#include <cstdint>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct btkSbSettings;

inline constexpr char kStranger[] = "other";  // the name of such a thread is this text and a number

class btkSbStrangers {
 public:
  explicit btkSbStrangers(const btkSbSettings& settings) : settings_(settings) {}

  // Call this after each recorded call of a stranger, which is a thread that was started from
  // outside the toolkit. Notes which threads existed at that time. That shows whether a replay can
  // tell strangers with the same first call apart. `thread` is the thread's name in the recording,
  // and `beginning` describes its first call.
  void Follow(const std::string& thread, const std::string& beginning);

  void Forget();  // removes the mark that an earlier recording in this folder can't be replayed

  // For a replay: reads from the recording which threads were started from outside the toolkit.
  // Stops the process if the recording can't be replayed.
  void Load();
  // For a replay: returns the name that a thread has in the recording if it was started from
  // outside the toolkit. Such a thread is recognised by its first call: `call` is the name of that
  // call, `question` contains its arguments. Among threads with the same first call, the next one
  // is chosen. Stops the process if there is none.
  std::string Recognise(const std::string& call, const std::string& question);

 private:
  struct Stranger {
    std::string name, beginning;
    std::set<int> beside;  // threads that existed at its last call
  };
  struct Recorded {
    std::string name, call, data;
    uint32_t step;
  };
  void refuse(const Stranger& one, const Stranger& other);
  std::string refusalFile() const;

  const btkSbSettings& settings_;
  std::mutex lock_;
  std::vector<Stranger> strangers_;  // in the order of their first calls
  std::vector<Recorded> recorded_;   // strangers that haven't appeared yet, in the same order
  bool isRefused_ = false;
};
