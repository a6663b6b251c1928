// Information about drives. On this system there is only C:, a fixed drive. Only programs outside
// the repository use this header.
#pragma once

#include <cstdint>

struct win32_drive_info {
  char label[260];
  char server[260], share[260];  // only for network drives
  char fileSystem[32];
  char letter;
  char unused[3];
  int32_t driveType;  // win::DriveType
  int32_t mediaType;  // mediaType and formFactor are for removable drives
  int32_t formFactor;
};
// Tests replay recordings of the calls of a program, and these contain this struct, so its size
// must not change.
static_assert(sizeof(win32_drive_info) == 828);

// Gets information about a drive. Returns 0, or 4 if there is no such drive. The file system of a
// removable drive is only read with `force`, since that may take long.
int32_t get_drive_info(char letter, win32_drive_info* info, bool force);

// The two functions below get information about a drive. They return 0, or 4 if there is no such
// drive. The results of get_win32_drive_info can be recorded and replayed later
// (sandbox/controller.h); get_win32_drive_info_low always asks the system.
int32_t get_win32_drive_info(char letter, win32_drive_info* info, bool force);
int32_t get_win32_drive_info_low(char letter, win32_drive_info* info, bool force);

// Returns the type of medium that a removable drive takes, 0 for a fixed drive. 1 to 22 are the
// system's numbers for types of media; 11 stands for any medium that has no number of its own.
int32_t get_removable_media_type(char letter);
// Returns the size of a diskette in inches: 3, 5 or 8. Returns -1 for other media.
int32_t media_form_factor(int32_t media);

// Appends the drives that the user may see to the growing array `drives`, and returns its new
// length.
int32_t list_visible_drives(win32_drive_info** drives);
