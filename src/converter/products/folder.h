// Inside the products: where the host writes files. It writes them into its working directory, which is
// back as it was at the end of a scope.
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
  dtarnWorkFolder();  // a failure is reported
  dtarnWorkFolder(const dtarnWorkFolder&) = delete;
  dtarnWorkFolder& operator=(const dtarnWorkFolder&) = delete;
  ~dtarnWorkFolder();
  bool isReady() const { return !path_.empty(); }
  const std::string& path() const { return path_; }  // ends with '/'

 private:
  std::string path_;
};
