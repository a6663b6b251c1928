// Loading libraries, finding the files of modules and programs, and reading the version of a
// library. Only programs outside the repository use this header.
//
// Results are those of core/status.h: BTK_E_MODULE_NOT_FOUND for an address that belongs to no
// module, BTK_E_BUFFER_OVERFLOW for a text that doesn't fit. A narrow buffer is then empty; a wide
// buffer holds the part that fits.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/module.h"
#include "platform/win/types.h"
#include "toolkit/core/status.h"
#include "toolkit/strings/string.h"

// ---- Loading

btkStatus btk_module_load(win::Module* module, const char* name);
btkStatus btk_module_load_w(win::Module* module, const char16_t* name);
// Loads a library from a folder, which may be null. ".dll" is always appended to the name.
btkStatus btk_module_load_dir(win::Module* module, const char* folder, const char* name);
btkStatus btk_module_load_dir_w(win::Module* module, const char16_t* folder, const char16_t* name);
btkStatus btk_module_free(win::Module module);

// ---- The file of the module that contains an address

btkStatus btk_module_file_name(const void* address, char* path, size_t room);
btkStatus btk_module_file_name_w(const void* address, char16_t* path, size_t room);
btkStatus btk_module_file_name_str(const void* address, btkString* path);
btkStatus btk_module_file_name_wstr(const void* address, btkWString* path);

// ---- The program file of a process, and of this process

btkStatus btk_process_image_name(win::Handle process, char* path, size_t room);
btkStatus btk_process_image_name_w(win::Handle process, char16_t* path, size_t room);
btkStatus btk_process_image_name_str(win::Handle process, btkString* path);
btkStatus btk_process_image_name_wstr(win::Handle process, btkWString* path);

btkStatus btk_self_image_name(char* path, size_t room);
btkStatus btk_self_image_name_w(char16_t* path, size_t room);
btkStatus btk_self_image_name_str(btkString* path);
btkStatus btk_self_image_name_wstr(btkWString* path);

// Gets a short name for the program. That is the name it has set (core/folders.h), or else the name
// of the file that contains the toolkit.
btkStatus btk_program_base_name(btkString* name);

// ---- Versions

// The version of a library, as its function DllGetVersion tells it. For files without that
// function, the functions below return BTK_E_MODULE_NOT_FOUND.
struct btkModuleVersion {
  uint32_t major;
  uint32_t minor;
  uint32_t unused;  // always 0
  uint32_t build;
};

btkStatus btk_dll_get_version(const char* name, btkModuleVersion* version);
btkStatus btk_dll_get_version_w(const char16_t* name, btkModuleVersion* version);
bool btk_module_dll_version(win::Module module, btkModuleVersion* version);
