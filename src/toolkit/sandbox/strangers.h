// Inside the library: threads that others have started, as std::thread does. Nobody here knows their maker, so a replay
// knows them by the first call that they make, and by what it asks for.
//
// Threads that begin alike can be told apart only when one has made its last call before the other is there. Else a
// recording says that it can't be replayed.
#pragma once

#include <cstdint>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct btkSbSettings;

inline constexpr char kStranger[] = "other";  // with a number, the name of such a thread

class btkSbStrangers {
 public:
  explicit btkSbStrangers(const btkSbSettings& settings) : settings_(settings) {}

  // After each call of such a thread. `beginning` is that of its first.
  void Follow(const std::string& thread, const std::string& beginning);

  void Forget();  // that an earlier recording in the same place can't be replayed

  // Of a replay: stops when the recording can't be replayed.
  void Load();
  // The next recorded thread that has begun so. Stops when there is none.
  std::string Recognise(const std::string& call, const std::string& question);

 private:
  struct Stranger {
    std::string name, beginning;
    std::set<int> beside;  // threads that were there at its last call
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
  std::vector<Recorded> recorded_;   // in the same, until they come
  bool isRefused_ = false;
};
