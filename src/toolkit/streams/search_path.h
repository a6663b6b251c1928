// A list of folders in which files are searched. The list is a single text, with blanks between the
// folders.
#pragma once

#include "toolkit/strings/string.h"

class btkSearchPath {
 public:
  btkSearchPath() = default;
  explicit btkSearchPath(const char* folders) : folders_(folders) {}

  // Null: the list is empty.
  const char* Get() const { return folders_.IsNull() ? nullptr : folders_.c_str(); }
  void Clear() { folders_ = btkString(); }
  const char* Append(const char* folder);
  const char* Remove(const char* folder);  // removes every occurrence

  // Find the first folder that contains a readable file of this name. FindDirectory returns the
  // folder, FindFile the path of the file; both are null when there is none.
  btkString FindDirectory(const char* file) const;
  btkString FindFile(const char* file) const;

 private:
  btkString folders_;
};
