// Inside the library: numbers the sockets of a recorded program in the order of their creation. A
// replay uses substitutes instead of real sockets.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>

#include "platform/win/types.h"

// A replay takes the results of many system calls from the recording, without making the call. If
// such a call returns a handle, a registry key or a search for files, the program gets this number
// instead.
inline constexpr int64_t kSbSubstitute = 0x12345678;

class btkSbHandles {
 public:
  // The recording refers to sockets by numbers. Gives the handle of a new socket the next number
  // and returns that. Returns -1 for the invalid handle -1.
  int32_t NumberHandle(int64_t handle) {
    const std::lock_guard lock(lock_);
    return handle == -1 ? -1 : numbers_[handle] = next_++;
  }
  int64_t FakeHandle(int32_t number) {
    if (number == -1) return -1;
    const std::lock_guard lock(lock_);
    const int64_t handle = kSbSubstitute + int64_t{4} * number;
    numbers_[handle] = number;
    return handle;
  }
  int32_t HandleNumber(int64_t handle) {  // -1 for an unknown handle
    const std::lock_guard lock(lock_);
    const auto found = numbers_.find(handle);
    return found == numbers_.end() ? -1 : found->second;
  }
  void ForgetHandle(int64_t handle) {
    const std::lock_guard lock(lock_);
    numbers_.erase(handle);
  }

  // Notes the handle of a file that was opened by a recorded call. Closing such a handle is
  // recorded, closing other handles isn't.
  void AddOpenHandle(win::Handle file) {
    const std::lock_guard lock(lock_);
    if (file != win::INVALID_HANDLE) files_.insert(file);
  }
  bool TakeOpenHandle(win::Handle file) {
    const std::lock_guard lock(lock_);
    return files_.erase(file) > 0;
  }

 private:
  std::mutex lock_;
  std::map<int64_t, int32_t> numbers_;
  int32_t next_ = 0;
  std::set<win::Handle> files_;
};
