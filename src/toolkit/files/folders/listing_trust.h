// Inside the library: finds out whether a folder has changed since a listing of it was made.
//
//   pfaFolderStamp stamp = nt_folder_stamp(path);  // before the folder is read
//   ...
//   if (nt_directory_cache_check(path, stamp)) ...  // no entry was added, removed or renamed
//
// A change of a file's contents doesn't count as a change of its folder.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <ctime>
#include <string>

struct pfaFolderStamp {
  bool isVouched = false;
  uint64_t device = 0;
  uint64_t node = 0;
  // When the folder last changed (its ctime). Programs can set the time of modification back, but
  // not this one.
  timespec changed = {};
};

// Returns a stamp of the folder as it is now, with which a later change can be detected.
// `isVouched` tells whether the stamp can be relied on. It is false for a folder that changed in
// the last two seconds, since disks store times in steps, and for disks that other computers can
// change.
pfaFolderStamp nt_folder_stamp(const std::string& path);
pfaFolderStamp nt_folder_stamp(const std::string& path,
                               const struct stat& info);  // which stat gave

bool nt_directory_cache_check(const std::string& path, const pfaFolderStamp& stamp);

// Chooses whether the program may recognise that a folder hasn't changed, and returns the new mode.
// With mode 0, every folder counts as changed, so no listing is used again. All other modes allow
// it; the mode is 2 at first.
int32_t set_nt_directory_caching(int32_t mode);
int32_t get_nt_directory_caching();
