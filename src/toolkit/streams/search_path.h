// A list of folders in which files are searched. The list is a single text, with blanks between the
// folders. Only programs outside the repository use this header.
#pragma once

#include "toolkit/strings/string.h"

class btkSearchPath {
 public:
  btkSearchPath() = default;
  explicit btkSearchPath(const char* folders) : folders_(folders) {}

  // Returns the list as text, with blanks between the folders, or null if it is empty.
  const char* Get() const { return folders_.IsNull() ? nullptr : folders_.c_str(); }
  void Clear() { folders_ = btkString(); }
  const char* Append(const char* folder);
  const char* Remove(const char* folder);  // removes every occurrence

  // Both functions search the folders for a readable file of this name. FindDirectory returns the
  // first folder that contains one, FindFile the path of that file. They return a null string when
  // there is none.
  btkString FindDirectory(const char* file) const;
  btkString FindFile(const char* file) const;

 private:
  btkString folders_;
};
