// Loading libraries at run time, and finding the files of modules and programs.
//
// The functions return 1 on success. On failure they return 0 and report the system's error
// (report/errors.h).
#pragma once

#include <cstdint>
#include <cstring>

#include "platform/win/module.h"
#include "platform/win/process.h"

// Loads a library and returns 1, or 0 on failure. If the environment variable ZEM_TK_DBG_DLL_LOAD
// is set, a failure is printed as a message instead of being reported as an error.
int32_t dll_load(const char* name, win::Module* module, int32_t unused);

// Finds a function of a loaded library by its name. Returns 1, or 0 if the library has no such
// function. `moduleName` is only used for error reports and may be null. dll_get_func_ptr_quiet
// does the same, but reports failures only if the environment variable D_ZDEV_DLLSYM_MSGS was set
// at the first call.
int32_t dll_get_func_ptr(win::Module module, const char16_t* moduleName, const char* name,
                         void** function);
int32_t dll_get_func_ptr_quiet(win::Module module, const char16_t* moduleName, const char* name,
                               void** function);
int32_t dll_get_func_ptr_msgq(win::Module module, const char16_t* moduleName, const char* name,
                              void** function, int32_t reports);
int32_t dll_unload(win::Module module, const char16_t* moduleName);
int32_t dll_noop(void* unused, void* alsoUnused);  // always returns 1

// ---- Full names of files. Return 0 and write nothing if there is no name or it doesn't fit

int32_t module_path_of_address(const void* address, char16_t* path, uint32_t room);
int32_t module_path_of_caller(char16_t* path, uint32_t room);
int32_t process_exe_path(char16_t* path, uint32_t room);

// ---- Functions that the C library has under similar names

inline uint32_t btk_getpid() { return win::GetCurrentProcessId(); }
inline int32_t btk_getuid() { return 0; }  // btk_stat reports the same owner for files
inline int32_t btk_getgid() { return 0; }
inline int32_t btk_bzero(void* bytes, uint32_t count) {
  if (count) memset(bytes, 0, count);
  return 0;
}
inline int32_t btk_bcopy(const void* from, void* to, uint32_t count) {
  if (count) memmove(to, from, count);
  return 0;
}
