// Inside the library: the files below an output folder, as far as their names may be followed.
//
// Anybody who can write to an output folder can put a structure file or a link there. A job that
// follows these could be misused to change files that only its own user may change. So it accesses
// files below the folder only through UserReach, and asks who may have written their names.
#pragma once

#include <sys/stat.h>

#include <map>
#include <optional>
#include <string>

namespace journal {

class UserReach {
 public:
  // `folder` is the output folder, with a '/' at its end. Links below it are followed unless they
  // belong to another user.
  explicit UserReach(const std::string& folder) : folder_(folder) {}
  ~UserReach() { forget(); }
  UserReach(const UserReach&) = delete;

  // A file in the form in which unlinkat() and renameat() take it: the descriptor of its folder,
  // and its name in this folder. The descriptor is valid until the next call of find().
  struct Place {
    int folder;
    std::string name;
  };

  // Returns the descriptor of the folder that contains a file, and the file's name in it. The file
  // needn't exist. `name` is relative to the output folder. Returns nothing and sets errno if a
  // link isn't followed, or if the folder is missing and `makesFolders` is false.
  std::optional<Place> find(const std::string& name, bool makesFolders = false);

  // A file in the output folder, of which `list` tells the owner and the rights, names the file
  // `name`. Returns whether everybody who may write that list could also remove or overwrite `name`
  // himself. `state`, unless it is null, receives the file's state (stateOf).
  bool isFreeTo(const struct stat& list, const std::string& name, std::string* state = nullptr);

 private:
  int folderOf(const std::string& name, bool makes);
  void forget();

  const std::string folder_;
  std::map<std::string, int> folders_;  // descriptors by name, which ends with '/'
};

}  // namespace journal

// Creates a folder, whose name ends with '/', and the folders above it. Each new folder gets the
// permissions of the folder that contains it. Links of other users aren't followed. Below the
// output folder `root`, names are case-sensitive. Returns false after an error.
bool dvfOutputFolderMake(const std::string& root, const std::string& folder);
