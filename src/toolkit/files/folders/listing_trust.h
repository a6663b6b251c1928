// Inside the library: whether a listing that somebody made earlier still tells what is in its folder.
//
//   pfaFolderStamp stamp = nt_folder_stamp(path);  // before it is read
//   ...
//   if (nt_directory_cache_check(path, stamp)) ...  // nothing came, went or was renamed since
//
// A change of a file's contents isn't one of its folder.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <ctime>
#include <string>

struct pfaFolderStamp {
  bool isVouched = false;
  uint64_t device = 0;
  uint64_t node = 0;
  timespec changed =
      {};  // of its entry on the disk: that can't be set back, as the time of writing can
};

// Not vouched for: a folder that changed in the last two seconds, since disks count time in steps, and disks that
// others change without our seeing it.
pfaFolderStamp nt_folder_stamp(const std::string& path);
pfaFolderStamp nt_folder_stamp(const std::string& path,
                               const struct stat& info);  // which stat gave

bool nt_directory_cache_check(const std::string& path, const pfaFolderStamp& stamp);

// 0: no listing is vouched for. Any other, at first 2: as above. The answer is the new mode.
int32_t set_nt_directory_caching(int32_t mode);
int32_t get_nt_directory_caching();
