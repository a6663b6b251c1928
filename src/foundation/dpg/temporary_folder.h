// A new temporary folder, which is removed with its contents at the end of the scope.
#pragma once

#include <string>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/memory.h"

class dpgTemporaryFolder {
 public:
  explicit dpgTemporaryFolder(const char* name) : path_(dpgTempDirectoryCreate(nullptr, name)) {}
  ~dpgTemporaryFolder() {
    if (path_) dpgDirectoryRemoveTree(path_.get());
  }
  dpgTemporaryFolder(const dpgTemporaryFolder&) = delete;
  dpgTemporaryFolder& operator=(const dpgTemporaryFolder&) = delete;

  explicit operator bool() const { return path_ != nullptr; }  // false after an error (reported)
  std::string path() const { return path_.get(); }             // ends with '/'

 private:
  const dpgOwned<char> path_;
};
