// Inside the library: names that jobs at work have taken in a folder, so that two which run at the
// same time never want the same one for different files.
//
// A job appends what it wants to a file that all of them share, and the first entry of a name counts.
// Each holds a shared lock on the file, and the last one to leave removes it.
#pragma once

#include <sys/types.h>

#include <string>
#include <unordered_map>

#include "foundation/dpg/folder_lock.h"

class dvfTakenNames {
 public:
  dvfTakenNames() = default;
  ~dvfTakenNames() { close(); }
  dvfTakenNames(const dvfTakenNames&) = delete;

  // Waits at most so long for a process that keeps others out. Without a regular file that can be locked
  // every name is free.
  void open(const std::string& path, int seconds = dpgLockSeconds);
  void close();
  int descriptor() const { return descriptor_; }

  // False when another job has the name for another `owner`.
  bool take(const std::string& name, const std::string& owner);

 private:
  std::string path_;
  int descriptor_ = -1;
  off_t read_ = 0;  // how much of the file is in `owners_`
  std::unordered_map<std::string, std::string> owners_;
};

// Closes the file and removes it when nobody else has it. By system calls alone, for signal handlers.
void dvfTakenNamesLeave(int descriptor, const char* path);
