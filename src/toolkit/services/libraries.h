// Libraries that are loaded at run time, and what a program knows of the files behind its modules.
//
// Calls answer 1 for success, else 0 with a report (report/errors.h) that names the system's error.
#pragma once

#include <cstdint>
#include <cstring>

#include "platform/win/module.h"
#include "platform/win/process.h"

// ZEM_TK_DBG_DLL_LOAD prints a failure as a message instead.
int32_t dll_load(const char* name, win::Module* module, int32_t unused);

// `moduleName` is for the report, and may be null. The quiet one reports only when D_ZDEV_DLLSYM_MSGS was set at the
// first look-up.
int32_t dll_get_func_ptr(win::Module module, const char16_t* moduleName, const char* name,
                         void** function);
int32_t dll_get_func_ptr_quiet(win::Module module, const char16_t* moduleName, const char* name,
                               void** function);
int32_t dll_get_func_ptr_msgq(win::Module module, const char16_t* moduleName, const char* name,
                              void** function, int32_t reports);
int32_t dll_unload(win::Module module, const char16_t* moduleName);
int32_t dll_noop(void* unused, void* alsoUnused);  // 1

// ---- Full names. 0 when there is none or it doesn't fit: nothing is written then

int32_t module_path_of_address(const void* address, char16_t* path, uint32_t room);
int32_t module_path_of_caller(char16_t* path, uint32_t room);
int32_t process_exe_path(char16_t* path, uint32_t room);

// ---- The first 80 bytes of a file, valid until the next call

int32_t zemdevtest_get_header(const char* fileName, char** header, uint32_t* size);
int32_t zemdevtest_check_header(const char* fileName);

// ---- Calls of the system. 0 is success for the copy alone

int32_t os_copy_file_w(const char16_t* from, const char16_t* to, int32_t onlyNew);
int32_t os_set_current_dir_w(const char16_t* folder);  // of the whole process
int32_t os_get_current_dir_w(char16_t folder[259]);    // its length
int32_t os_volume_info_w(const char16_t* root, char16_t label[259], char16_t fileSystem[31]);
char* os_tempnam(const char* folder, const char* prefix);  // for free()

// ---- Names that the C library has, too

inline uint32_t btk_getpid() { return win::GetCurrentProcessId(); }
inline int32_t btk_getuid() { return 0; }  // files report the same owner (btk_stat)
inline int32_t btk_getgid() { return 0; }
inline int32_t btk_bzero(void* bytes, uint32_t count) {
  if (count) memset(bytes, 0, count);
  return 0;
}
inline int32_t btk_bcopy(const void* from, void* to, uint32_t count) {
  if (count) memmove(to, from, count);
  return 0;
}
