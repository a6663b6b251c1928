// Folders of the system and of the user, in the form "C:\home\x". Each one is determined when it is
// first needed; "" means that there is none. The texts are valid until the module is unloaded.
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
  START,      // the current folder when the first module was loaded
  HOME,       // or USER_DATA if there is no home folder
  TEMPORARY,  // or START if there is no temporary folder
};
const char* btk_folder(btkFolder folder);
const char16_t* btk_folder_w(btkFolder folder);

// ---- Copies of texts in the caller's buffer
//
// The functions below whose names end with _copy or _copy_w write a text into the caller's buffer.
// They return the length of the text if the buffer has room for it and a terminating zero.
// Otherwise they write nothing and return the size that is needed.

int32_t btk_start_folder_copy(char* buffer, int32_t room);
int32_t btk_start_folder_copy_w(char16_t* buffer, int32_t room);

// Sets the name of the program. Other code can use it to find files beside the program. Until it is
// set, btk_program_name_copy copies "".
btkStatus btk_program_name_set(const char* name);  // BTK_E_INVALID_ARG for null
btkStatus btk_program_name_set(const char16_t* name);
int32_t btk_program_name_copy(char* buffer, int32_t room);
int32_t btk_program_name_copy_w(char16_t* buffer, int32_t room);

// Stores a path for other code of the program, which reads it with btk_host_path_copy. The program
// decides what the path means; the toolkit itself doesn't use it.
btkStatus btk_host_path_set(const char* path);
btkStatus btk_host_path_set(const char16_t* path);
int32_t btk_host_path_copy(char* buffer, int32_t room);
int32_t btk_host_path_copy_w(char16_t* buffer, int32_t room);
