// Inside the library: the files below an output folder, as far as a user may change them.
//
// Anybody who can write to an output folder can put a list of unfinished work, a structure file or
// a link there. A job that follows these could be misused to change files that only its own user
// may change. So it accesses files below the folder only through UserReach.
#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <map>
#include <optional>
#include <string>

namespace journal {

// Who has written a file, and the file's group. By default the user of this job.
struct FileOwner {
  uid_t id = geteuid();
  gid_t group = getegid();
};

// Returns whether the user may create files in this folder, and can get there from the root.
bool canChange(const FileOwner& user, const std::string& folder);

class UserReach {
 public:
  // Finds files that are named in a list of moves or a structure file, which `user` has written.
  // `folder` is the output folder, with a '/' at its end. If `user` is the user of this job, links
  // are followed unless they belong to somebody else. For other users no link is followed.
  UserReach(const std::string& folder, const FileOwner& user);
  ~UserReach();
  UserReach(const UserReach&) = delete;

  // A file in the form in which unlinkat() and renameat() take it: the descriptor of its folder,
  // and its name in this folder. The descriptor is valid until the next call of find().
  struct Place {
    int folder;
    std::string name;
  };

  // Returns the descriptor of the folder that contains a file, and the file's name in it. The file
  // needn't exist. `name` is relative to the output folder. Returns nothing and sets errno if the
  // user may not change the file, or if its folder is missing and `makesFolders` is false.
  std::optional<Place> find(const std::string& name, bool makesFolders = false);

 private:
  int folderOf(const std::string& name, bool makes);
  void forget();

  const std::string folder_;
  const FileOwner user_;
  const bool isOwn_;
  std::map<std::string, int> folders_;  // descriptors by name, which ends with '/'
};

}  // namespace journal

// Creates a folder, whose name ends with '/', and the folders above it. Each new folder gets the
// permissions of the folder that contains it. Links of other users aren't followed. Below the
// output folder `root`, names are case-sensitive. Returns false after an error.
bool dvfOutputFolderMake(const std::string& root, const std::string& folder);
