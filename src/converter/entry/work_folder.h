// Changes the host's working directory, into which it writes files, until the end of a scope.
#pragma once

#include <string>

class dtarnDirectoryScope {
 public:
  explicit dtarnDirectoryScope(const std::string& directory);
  dtarnDirectoryScope(const dtarnDirectoryScope&) = delete;
  dtarnDirectoryScope& operator=(const dtarnDirectoryScope&) = delete;
  ~dtarnDirectoryScope();
  bool isReady() const { return isReady_; }

 private:
  bool isReady_;
};

// Creates a temporary folder and makes it the host's working directory. The destructor removes the
// folder with its contents.
class dtarnWorkFolder {
 public:
  dtarnWorkFolder();
  dtarnWorkFolder(const dtarnWorkFolder&) = delete;
  dtarnWorkFolder& operator=(const dtarnWorkFolder&) = delete;
  ~dtarnWorkFolder() { remove(); }
  bool isReady() const { return isHostThere_; }      // if false, an error has been reported
  const std::string& path() const { return path_; }  // ends with '/'

 protected:
  // Removes the folder before the end of the scope. Returns false after it has reported that
  // something couldn't be removed.
  bool remove();

 private:
  std::string path_;
  bool isHostThere_ = false;
};
