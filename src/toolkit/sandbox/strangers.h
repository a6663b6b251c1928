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

  // Call this after each call of a stranger. `beginning` describes its first call.
  void Follow(const std::string& thread, const std::string& beginning);

  void Forget();  // removes the mark that an earlier recording in this folder can't be replayed

  // For a replay. Stops if the recording can't be replayed.
  void Load();
  // Returns the name of the next recorded stranger with this first call. Stops if there is none.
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
