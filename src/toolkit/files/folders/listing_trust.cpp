#include "toolkit/files/folders/listing_trust.h"

#include <linux/magic.h>
#include <sys/statfs.h>

#include <algorithm>
#include <atomic>

#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/flags.h"

namespace {

constexpr int32_t OFF = 0;
std::atomic<int32_t> gMode = 2;

// While the program's calls are recorded or replayed for a test, every folder counts as changed.
// Otherwise it would depend on the time whether the program reads a folder again, and a replay
// would make other calls than those that were recorded.
bool isOff() { return gMode == OFF || btkSbFlags(); }

// Returns true for a disk that only this computer can change, and false for network disks.
bool isLocal(const char* path) {
  constexpr int64_t kZfs = 0x2FC12FC1;
  constexpr int64_t kLocal[] = {
      EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC,  BTRFS_SUPER_MAGIC,     kZfs,
      TMPFS_MAGIC,      F2FS_SUPER_MAGIC, OVERLAYFS_SUPER_MAGIC, RAMFS_MAGIC};
  struct statfs disk;
  return statfs(path, &disk) == 0 && std::ranges::count(kLocal, static_cast<int64_t>(disk.f_type));
}

// Returns true if a folder changed so recently that its next change might get the same time, since
// disks store times in steps of up to two seconds. Times in the future aren't recent: the next
// change will get a different time.
bool isTooRecent(const timespec& changed) {
  constexpr time_t kCoarsestStep = 2;
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  const time_t seconds = now.tv_sec - changed.tv_sec;
  return seconds >= 0 && seconds <= kCoarsestStep;
}

}  // namespace

pfaFolderStamp nt_folder_stamp(const std::string& path) {
  struct stat info;
  if (isOff() || btk_disk().stat(path.c_str(), &info) != 0) return {};
  return nt_folder_stamp(path, info);
}

pfaFolderStamp nt_folder_stamp(const std::string& path, const struct stat& info) {
  if (isOff()) return {};
  return {!isTooRecent(info.st_ctim) && isLocal(path.c_str()), info.st_dev, info.st_ino,
          info.st_ctim};
}

bool nt_directory_cache_check(const std::string& path, const pfaFolderStamp& stamp) {
  struct stat info;
  return !isOff() && stamp.isVouched && btk_disk().stat(path.c_str(), &info) == 0 &&
         info.st_dev == stamp.device && info.st_ino == stamp.node &&
         info.st_ctim.tv_sec == stamp.changed.tv_sec &&
         info.st_ctim.tv_nsec == stamp.changed.tv_nsec;
}

int32_t set_nt_directory_caching(int32_t mode) {
  if (gMode != OFF && mode != OFF) {
    dbg_err_info("set_nt_directory_caching", "existing dirs may act strange");
  }
  gMode = mode;
  return mode;
}

int32_t get_nt_directory_caching() { return gMode; }
