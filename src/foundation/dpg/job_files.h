// Files that jobs leave in a folder where the user may have files of his own, such as changed
// models beside the original ones.
//
//   FOLDER/.left_by_jobs   one line for each file: size, checksum and name
//
// A job replaces a file there only if an earlier job has left it and nobody has changed it since.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

struct dpgJobFile {
  std::string from;        // full name of the new file
  std::string name;        // without the folder
  bool keepsFrom = false;  // copy the file instead of moving it
};

// Moves or copies the files of a job to `folder`, which ends with '/'. A file that exists there
// with the same contents is kept. Returns false after reporting an error. Also returns false when
// one of the names belongs to a file of the user: `inTheWay` then receives its full name, nothing
// was moved, and the caller has to report it.
//
// `target`, unless it is null, returns the full name under which the new file `name` is written for
// now. `isNew` tells that the folder has no earlier file of this name.
bool dpgJobFilesBring(
    const std::string& folder, const std::vector<dpgJobFile>& files, std::string* inTheWay,
    const std::function<std::string(const std::string& name, bool isNew)>& target = nullptr);

// Returns true when `folder` contains the file `name`, an earlier job has left it there, and nobody
// has changed it since.
bool dpgJobFilesHas(const std::string& folder, const std::string& name);

// Returns true for ".left_by_jobs", the name of the list in which jobs record their files, also in
// capitals. The list is never packed or unpacked.
bool dpgJobFilesIsList(std::string_view name);
