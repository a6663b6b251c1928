// Libraries that are loaded by name, where modules and programs lie, and which version a library says it has.
//
// Results are those of core/status.h: BTK_E_MODULE_NOT_FOUND for an address in no module, BTK_E_BUFFER_OVERFLOW for a
// text that doesn't fit. A narrow buffer is then empty, a wide one holds what fits.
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
// Of a folder, which may be null. ".dll" is added to the name, whatever it ends in.
btkStatus btk_module_load_dir(win::Module* module, const char* folder, const char* name);
btkStatus btk_module_load_dir_w(win::Module* module, const char16_t* folder, const char16_t* name);
btkStatus btk_module_free(win::Module module);

// ---- The file of the module that holds an address

btkStatus btk_module_file_name(const void* address, char* path, size_t room);
btkStatus btk_module_file_name_w(const void* address, char16_t* path, size_t room);
btkStatus btk_module_file_name_str(const void* address, btkString* path);
btkStatus btk_module_file_name_wstr(const void* address, btkWString* path);

// ---- The program that a process runs, and that of this one

btkStatus btk_process_image_name(win::Handle process, char* path, size_t room);
btkStatus btk_process_image_name_w(win::Handle process, char16_t* path, size_t room);
btkStatus btk_process_image_name_str(win::Handle process, btkString* path);
btkStatus btk_process_image_name_wstr(win::Handle process, btkWString* path);

btkStatus btk_self_image_name(char* path, size_t room);
btkStatus btk_self_image_name_w(char16_t* path, size_t room);
btkStatus btk_self_image_name_str(btkString* path);
btkStatus btk_self_image_name_wstr(btkWString* path);

// A short name for the program: the one that it has set (core/folders.h), else that of the toolkit's module.
btkStatus btk_program_base_name(btkString* name);

// ---- Versions, for libraries that export DllGetVersion. Other files tell none here: BTK_E_MODULE_NOT_FOUND

struct btkModuleVersion {
  uint32_t major;
  uint32_t minor;
  uint32_t unused;  // 0
  uint32_t build;
};

btkStatus btk_dll_get_version(const char* name, btkModuleVersion* version);
btkStatus btk_dll_get_version_w(const char16_t* name, btkModuleVersion* version);
bool btk_module_dll_version(win::Module module, btkModuleVersion* version);
