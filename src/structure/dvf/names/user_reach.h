// Inside the library: the files below an output folder, as far as a user may change them.
//
// Whoever may write into an output folder can leave a list of unfinished work, a structure file or a link
// there. A job that does what these say has rights of its own, and must not lend them: it gets at files
// below the folder through dvfUserReach alone.
#pragma once

#include <sys/types.h>

#include <map>
#include <optional>
#include <string>

class dvfUserReach {
 public:
  // `folder` ends with '/'. `user` wrote the list or the structure file that names the files. The job's own
  // user reaches everything but what lies beyond another user's link; others reach nothing beyond any link.
  dvfUserReach(const std::string& folder, uid_t user);
  ~dvfUserReach();
  dvfUserReach(const dvfUserReach&) = delete;

  // A file as unlinkat() and renameat() take it, valid until the next one is looked for.
  struct Place {
    int folder;
    std::string name;
  };

  // The place of a file, which needn't exist; `name` is seen from the folder. Nothing, with errno, when it
  // is out of reach, or when its own folder isn't there and isn't to be made.
  std::optional<Place> find(const std::string& name, bool makesFolders = false);

 private:
  int folderOf(const std::string& name, bool makes);
  int openLinked(int parent, const char* name, const std::string& path) const;
  void forget();

  const std::string folder_;
  const uid_t user_;
  const bool isOwn_;
  std::map<std::string, int> folders_;  // descriptors by name, which ends with '/'
};

// Makes the folder, whose name ends with '/', with those above it. Below the output folder `root` it follows no
// other user's link. False after a report.
bool dvfOutputFolderMake(const std::string& root, const std::string& folder);
