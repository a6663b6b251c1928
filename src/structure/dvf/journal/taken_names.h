// Inside the library: the names that running jobs have taken in a folder, so that two jobs never
// use the same name for different files.
//
// All jobs append the names that they want to one common file, and the first entry of a name
// counts. Each job holds a shared lock on the file. The last job to leave removes it.
#pragma once

#include <sys/types.h>

#include <string>
#include <unordered_map>

#include "foundation/dpg/abandon.h"

namespace journal {

// Name of the file in the output folder in which all running jobs list the names that they have
// taken.
inline constexpr char kTakenNames[] = ".unfinished_names";

class TakenNames {
 public:
  TakenNames() = default;
  ~TakenNames() { close(); }
  TakenNames(const TakenNames&) = delete;

  // Opens `path`, the file in which all running jobs list the names of the files that they write.
  // Waits at most `seconds` for a process that locks others out. Jobs do so only for a moment, and
  // a signal can't end this process while it waits. If there is no regular file that can be locked,
  // every name counts as free.
  void open(const std::string& path, int seconds = 10);
  void close();
  int descriptor() const { return descriptor_; }

  // Takes the name of a file for `owner`. Returns for whom the name is taken: the owner that
  // another job has named before, else `owner`. The owner of a shape is its structure file, that of
  // a structure file is the model. All names are free if the file is longer than jobs ever make it.
  std::string take(const std::string& name, const std::string& owner);

 private:
  std::string path_;
  int descriptor_ = -1;
  dpgAbandoned abandoned_;
  off_t read_ = 0;  // length of the part of the file that is in `owners_`
  std::unordered_map<std::string, std::string> owners_;
};

// Closes the file in which all running jobs list the names of the files that they write. Removes
// it if no other process uses it. Uses system calls only, so signal handlers can call it.
void leaveTakenNames(int descriptor, const char* path);

}  // namespace journal
