// Information about drives. On this system there is only C:, a fixed drive.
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
// This struct is stored in recordings, so its size must not change.
static_assert(sizeof(win32_drive_info) == 828);

// Returns 0, or 4 if there is no such drive. The file system of a removable drive is only read with
// `force`.
int32_t get_drive_info(char letter, win32_drive_info* info, bool force);

// get_win32_drive_info can be recorded and replayed (sandbox/controller.h);
// get_win32_drive_info_low always asks the system.
int32_t get_win32_drive_info(char letter, win32_drive_info* info, bool force);
int32_t get_win32_drive_info_low(char letter, win32_drive_info* info, bool force);

// Returns the type of medium that a removable drive takes, 0 for a fixed drive. 1 to 22 are numbers
// of the system; 11 stands for any other medium.
int32_t get_removable_media_type(char letter);
// Returns 3, 5 or 8 inches; -1 for media that aren't diskettes.
int32_t media_form_factor(int32_t media);

// Appends the drives that the user's policies don't hide to a growing array. Returns the array's
// new length.
int32_t list_visible_drives(win32_drive_info** drives);
