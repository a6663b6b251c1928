// Inside the library: the files that a list names, as far as the user who wrote the list could change
// them himself.
//
// Whoever may write into an output folder can leave a list of unfinished work or a structure file
// there. A job that does what these say has rights of its own, and must not lend them: it gets at such
// files through dvfUserReach alone.
#pragma once

#include <sys/types.h>

#include <map>
#include <optional>
#include <string>

class dvfUserReach {
 public:
  // `folder` ends with '/'. The job's own user reaches everything, also through links.
  dvfUserReach(const std::string& folder, uid_t user);
  ~dvfUserReach();
  dvfUserReach(const dvfUserReach&) = delete;

  // A file as unlinkat() and renameat() take it, valid while the reach lives.
  struct Place {
    int folder;
    std::string name;
  };

  // The place of a file, which needn't exist; `name` is seen from the folder. Nothing when a link leads
  // there, or when the user couldn't remove or replace it.
  std::optional<Place> find(const std::string& name);

 private:
  int folderOf(const std::string& name);

  const std::string folder_;
  const uid_t user_;
  const bool isOwn_;
  std::map<std::string, int>
      folders_;  // descriptors by name, which ends with '/'; -1: out of reach
};
