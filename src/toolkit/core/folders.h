// Folders of the system and the user, as "C:\home\x". Each is looked up once, when somebody asks for it; "" when
// there is none. The texts stay valid until the module is unloaded.
#pragma once

#include <cstdint>

#include "toolkit/core/status.h"

enum class btkFolder {
  WINDOWS,
  SYSTEM,
  SYSTEM_32,
  PROGRAMS,
  PROGRAMS_32,
  COMMON_PROGRAMS,
  COMMON_PROGRAMS_32,
  USER_DATA,
  LOCAL_DATA,
  SHARED_DATA,
  START,      // the current one when the first module was loaded
  HOME,       // USER_DATA when there is none
  TEMPORARY,  // START when there is none
};
const char* btk_folder(btkFolder folder);
const char16_t* btk_folder_w(btkFolder folder);

// ---- Texts in a caller's buffer. The length, when there is room for the text and its end; else the room that it needs,
// and nothing is copied.

int32_t btk_start_folder_copy(char* buffer, int32_t room);
int32_t btk_start_folder_copy_w(char16_t* buffer, int32_t room);

// The program's name, for whoever looks for files beside it. The program sets it, or it is "".
btkStatus btk_program_name_set(const char* name);  // 35 for none
btkStatus btk_program_name_set(const char16_t* name);
int32_t btk_program_name_copy(char* buffer, int32_t room);
int32_t btk_program_name_copy_w(char16_t* buffer, int32_t room);

// A path that a program keeps for those who know of it. The toolkit doesn't use it.
btkStatus btk_host_path_set(const char* path);
btkStatus btk_host_path_set(const char16_t* path);
int32_t btk_host_path_copy(char* buffer, int32_t room);
int32_t btk_host_path_copy_w(char16_t* buffer, int32_t room);
