// Where the host writes files: into its working directory, which is back as it was at the end of a
// scope.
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

// A new temporary folder. It goes with the scope, and so does what is left in it.
class dtarnWorkFolder {
 public:
  dtarnWorkFolder();
  dtarnWorkFolder(const dtarnWorkFolder&) = delete;
  dtarnWorkFolder& operator=(const dtarnWorkFolder&) = delete;
  ~dtarnWorkFolder() { remove(); }
  bool isReady() const { return isHostThere_; }      // if not, that has been reported
  const std::string& path() const { return path_; }  // ends with '/'

 protected:
  bool remove();  // before the end of the scope. False when something is left (reported)

 private:
  std::string path_;
  bool isHostThere_ = false;
};
