// For tests: makes file records for Linux file names, and lists the contents of a folder.
#pragma once

#include <sys/stat.h>

#include <filesystem>
#include <map>
#include <set>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"

inline pfaOwner fileAt(const std::string& path) {
  return pfaOwner(pfa_alloc_os_path(plat::ToUtf16("C:" + path).c_str()));
}
inline pfaOwner dirAt(const std::string& path) {
  return pfaOwner(pfa_alloc_dir(("C:" + path).c_str()));
}

inline mode_t permissionsOf(const std::string& path) {
  struct stat info = {};
  lstat(path.c_str(), &info);
  return info.st_mode & 07777;
}

// Returns everything below a folder: each file with its contents, each folder with a '/' at its
// end, each symbolic link with its target.
inline std::map<std::string, std::string> treeAt(const std::string& root) {
  std::map<std::string, std::string> tree;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
    const std::string name = entry.path().string().substr(root.size());
    if (entry.is_symlink()) {
      tree[name] = "-> " + std::filesystem::read_symlink(entry.path()).string();
    } else if (entry.is_directory()) {
      tree[name + "/"] = "";
    } else {
      std::ostringstream contents;
      contents << std::ifstream(entry.path()).rdbuf();
      tree[name] = contents.str();
    }
  }
  return tree;
}
