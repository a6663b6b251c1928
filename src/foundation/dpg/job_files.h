// Files that jobs leave in a folder where somebody may have files of his own, such as changed models
// beside the models of the user.
//
//   FOLDER/.left_by_jobs   a line for each: size, checksum and name
//
// A job replaces a file there only when an earlier one has left it and nobody has changed it since.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct dpgJobFile {
  std::string from;        // full name of the new file
  std::string name;        // in the folder
  bool keepsFrom = false;  // it is copied, not moved
};

// Brings files into `folder`, which ends with '/'. A file that is there already with the same contents
// stays. False when one couldn't be brought (reported), or when something else has one of the names:
// `inTheWay` then gets its full name, nothing was brought, and the caller reports it.
bool dpgJobFilesBring(const std::string& folder, const std::vector<dpgJobFile>& files,
                      std::string* inTheWay);

// Whether the file `name` is there as an earlier job has left it.
bool dpgJobFilesHas(const std::string& folder, const std::string& name);

// Whether a file of that name in a folder is such a list, which nobody packs or unpacks.
bool dpgJobFilesIsList(std::string_view name);
