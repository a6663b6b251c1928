// Folders in which a file is looked for, as one text with blanks between their names.
#pragma once

#include "toolkit/strings/string.h"

class btkSearchPath {
 public:
  btkSearchPath() = default;
  explicit btkSearchPath(const char* folders) : folders_(folders) {}

  const char* Get() const { return folders_.IsNull() ? nullptr : folders_.c_str(); }  // null: none
  void Clear() { folders_ = btkString(); }
  const char* Append(const char* folder);
  const char* Remove(const char* folder);  // wherever it stands

  // The first folder with such a file that can be read, or that file's path. Null when there is none.
  btkString FindDirectory(const char* file) const;
  btkString FindFile(const char* file) const;

 private:
  btkString folders_;
};
