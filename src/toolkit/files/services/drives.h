// What a drive is. There is one, C:, a fixed one.
#pragma once

#include <cstdint>

struct win32_drive_info {
  char label[260];
  char server[260], share[260];  // of network drives
  char fileSystem[32];
  char letter;
  char unused[3];
  int32_t driveType;  // win::DriveType
  int32_t mediaType;  // of removable drives, as the next one
  int32_t formFactor;
};
static_assert(sizeof(win32_drive_info) == 828);  // recordings hold it as it is

// 0, or 4 without such a drive. With `force` the file system is told of removable drives, too.
int32_t get_drive_info(char letter, win32_drive_info* info, bool force);

// The same in a recording or a replay (sandbox/controller.h), and as the system says.
int32_t get_win32_drive_info(char letter, win32_drive_info* info, bool force);
int32_t get_win32_drive_info_low(char letter, win32_drive_info* info, bool force);

// What a removable drive takes: 1 to 22 are the system's numbers of media, 11 is any other one. 0 for a fixed drive.
int32_t get_removable_media_type(char letter);
int32_t media_form_factor(int32_t media);  // 3, 5 or 8 inches; -1 for what is no diskette

// Adds the drives that the user's policies don't hide to a growing array, which may be null. How many it has then.
int32_t list_visible_drives(win32_drive_info** drives);
