/*
 * Answers questions about drives and volumes as if there were a single fixed drive C:, with
 * numbers that stat and statvfs give for the file system of the folder. A root passes through
 * narrowOf and folderOf, so a null one means the current folder, and an empty Linux name ends the
 * query. Labels can't be set.
 */
#include "platform/win/volume.h"

#include <sys/stat.h>
#include <sys/statvfs.h>

#include "platform/win/error.h"
#include "platform/win/paths.h"
#include "platform/win/texts.h"

namespace win {
namespace {

// Returns the Linux name of a folder. An empty name stands for the current folder.
std::string folderOf(const std::string& name) { return fileOf(name.empty() ? "." : name.c_str()); }

// A null buffer means that the caller doesn't want the text, which is no error. answerText returns
// less than `room` just when it has copied: "NTFS" gives 4 for a room of 5, but 5 for a room of 4.
bool give(const char* text, char16_t* result, uint32_t room) {
  return !result || answerText(text, room, result) < room || Fail(ERROR_BUFFER_TOO_SMALL);
}

}  // namespace

// Bit 0 stands for A:, so C: is bit 2 and the result is 4.
uint32_t GetLogicalDrives() { return 1 << ('C' - 'A'); }

uint32_t GetDriveTypeA(const char* root) {
  return folderOf(narrowOf(root)).empty() ? DRIVE_UNKNOWN : DRIVE_FIXED;
}

uint32_t GetDriveTypeW(const char16_t* root) { return GetDriveTypeA(narrowOf(root).c_str()); }

bool GetVolumeInformationW(const char16_t* root, char16_t* label, uint32_t labelRoom,
                           uint32_t* serial, char16_t* fileSystem, uint32_t fileSystemRoom) {
  const std::string path = folderOf(narrowOf(root));
  struct stat info;
  if (path.empty() || (stat(path.c_str(), &info) != 0 && !failFor(path))) return false;
  if (serial) *serial = static_cast<uint32_t>(info.st_dev);
  // The serial number has been stored by now, even if a buffer turns out too small.
  return give("", label, labelRoom) && give("NTFS", fileSystem, fileSystemRoom);
}

bool GetDiskFreeSpaceEx(const char* folder, uint64_t* free, uint64_t* total) {
  const std::string path = folderOf(narrowOf(folder));
  struct statvfs info;
  if (path.empty() || (statvfs(path.c_str(), &info) != 0 && !failFor(path))) return false;
  // f_bavail leaves out the blocks reserved for the superuser. Both counts are in units of
  // f_frsize, and 64 bits keep the product from overflowing at 4 GB.
  if (free) *free = uint64_t{info.f_bavail} * info.f_frsize;
  if (total) *total = uint64_t{info.f_blocks} * info.f_frsize;
  return true;
}

bool SetVolumeLabelA(const char*, const char*) { return Fail(ERROR_NOT_SUPPORTED); }
bool SetVolumeLabelW(const char16_t*, const char16_t*) { return Fail(ERROR_NOT_SUPPORTED); }

}  // namespace win
