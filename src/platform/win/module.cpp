/*
 * Offers the Windows calls for libraries on top of the loader of glibc. A Module is a number with
 * one of two meanings: the address of a row in kSystemFunctions, for modules that are built in, or
 * the address where a loaded library's mapping starts. The calls that take or look up a module
 * therefore try the table first. For real libraries, moduleOf() turns a loader handle into such a
 * number and loaded() turns it back.
 */
#include "platform/win/module.h"

#include <dlfcn.h>
#include <link.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "platform/plat/ascii.h"
#include "platform/plat/file.h"
#include "platform/plat/module.h"
#include "platform/plat/path.h"
#include "platform/win/error.h"
#include "platform/win/system.h"
#include "platform/win/texts.h"
#include "platform/win/thread.h"
#include "platform/win/time.h"

namespace win {
namespace {

// ---- Modules of the system that are asked for functions by name

uint32_t folderPath(void* /*window*/, int32_t folder, void* /*user*/, uint32_t /*flags*/,
                    char16_t* path) {
  const std::string found = GetKnownFolder(folder);
  if (found.empty()) return 0x80070057;  // ERROR_BAD_ARGUMENT as a Windows result code
  // answerText gives the length without the end if the text fits, and at least the room if it
  // doesn't.
  return answerText(found, NAME_ROOM, path) < NAME_ROOM ? 0 : 0x8007007A;  // ERROR_BUFFER_TOO_SMALL
}

// Callers cast `function` back to a type of their own, so its signature must be the one they
// expect for `name`. Rows of one module must spell `module` alike, since GetProcAddress compares
// it exactly.
const struct SystemFunction {
  const char* module;
  const char* name;
  void* function;
} kSystemFunctions[] = {
    {"kernel32", "GetThreadId", reinterpret_cast<void*>(GetThreadId)},
    {"kernel32", "GetTickCount64", reinterpret_cast<void*>(GetTickCount64)},
    {"kernel32", "GetSystemTimePreciseAsFileTime",
     reinterpret_cast<void*>(GetSystemTimeAsFileTime)},
    {"shell32", "SHGetFolderPathW", reinterpret_cast<void*>(folderPath)},
};

// Returns the first entry of the table for a Windows module such as "shell32", whose functions
// platform/win offers itself. The entry's address also serves as the module's handle. Returns null
// for any other name.
const SystemFunction* systemModule(std::string name) {
  // "KERNEL32.dll" becomes "KERNEL32", while a bare ".dll" stays as it is.
  if (name.size() > 4 && plat::IsSameIgnoringCase(&name[name.size() - 4], ".dll")) {
    name.resize(name.size() - 4);
  }
  for (const SystemFunction& row : kSystemFunctions) {
    if (plat::IsSameIgnoringCase(row.module, name)) return &row;
  }
  return nullptr;
}

// Compares addresses instead of following the number as a pointer, because it may just as well be
// a library's start or no module at all.
const SystemFunction* systemModule(Module module) {
  for (const SystemFunction& row : kSystemFunctions) {
    if (Module{reinterpret_cast<uintptr_t>(&row)} == module) return &row;
  }
  return nullptr;
}

// ---- Others

// Returns the record that the system's loader has of a module. Returns null, after setting the
// error, when the module isn't loaded.
link_map* loaded(Module module) {
  dl_find_object found;
  void* const address = reinterpret_cast<void*>(module);
  // The lookup succeeds for an address anywhere inside a library, but only its start counts as a
  // Module.
  if (_dl_find_object(address, &found) == 0 && found.dlfo_map_start == address) {
    return found.dlfo_link_map;
  }
  Fail(ERROR_NO_MODULE);
  return nullptr;
}

Module moduleOf(void* handle) {
  link_map* map = nullptr;
  // l_ld points to the library's dynamic section, which lies inside the mapping, so ModuleOf can
  // find the start from it. l_addr wouldn't do: it is an offset to the addresses in the file, and
  // 0 for a program at a fixed address.
  return dlinfo(handle, RTLD_DI_LINKMAP, &map) == 0 ? ModuleOf(map->l_ld) : NO_MODULE;
}

}  // namespace

Module LoadLibraryA(const char* name) {
  if (const SystemFunction* system = systemModule(narrowOf(name))) {
    return Module{reinterpret_cast<uintptr_t>(system)};
  }
  // The handle isn't closed here: its reference keeps the library loaded until FreeLibrary.
  if (void* const handle = plat::ModuleLoad(narrowOf(name).c_str())) return moduleOf(handle);
  Fail(plat::Exists(narrowOf(name).c_str()) ? ERROR_LIBRARY_FAILED : ERROR_NO_MODULE);
  return NO_MODULE;
}

Module LoadLibraryW(const char16_t* name) { return LoadLibraryA(narrowOf(name).c_str()); }

Module GetModuleHandleA(const char* name) {
  if (const SystemFunction* system = systemModule(narrowOf(name))) {
    return Module{reinterpret_cast<uintptr_t>(system)};
  }
  const std::string path = plat::ExistingPath(narrowOf(name));
  // RTLD_NOLOAD finds only what is loaded already, but still adds a reference, which dlclose()
  // below gives back. An empty path must not get here, as glibc would answer with the program
  // itself.
  void* const handle = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_NOLOAD);
  if (!handle) {
    Fail(ERROR_NO_MODULE);
    return NO_MODULE;
  }
  const Module module = moduleOf(handle);
  dlclose(handle);
  return module;
}

bool FreeLibrary(Module module) {
  if (systemModule(module)) return true;
  link_map* const map = loaded(module);
  // In glibc the handle from dlopen() is the link_map pointer, so the record can be closed
  // directly.
  return map && (dlclose(map) == 0 || Fail(ERROR_BAD_HANDLE));
}

void* GetProcAddress(Module module, const char* name) {
  void* function = nullptr;
  if (const SystemFunction* system = systemModule(module)) {
    for (const SystemFunction& row : kSystemFunctions) {
      // All rows are searched, since the module's number names just its first one.
      if (strcmp(row.module, system->module) == 0 && strcmp(row.name, name) == 0) {
        function = row.function;
      }
    }
  } else if (link_map* const map = loaded(module)) {
    function = dlsym(map, name);
  } else {
    // loaded() has set the error already; going on would replace it with ERROR_NO_FUNCTION.
    return nullptr;
  }
  if (!function) Fail(ERROR_NO_FUNCTION);
  return function;
}

Module ModuleOf(const void* address) {
  dl_find_object found;
  if (_dl_find_object(const_cast<void*>(address), &found) == 0) {
    return Module{reinterpret_cast<uintptr_t>(found.dlfo_map_start)};
  }
  Fail(ERROR_NO_MODULE);
  return NO_MODULE;
}

uint32_t GetModuleFileNameW(Module module, char16_t* path, uint32_t room) {
  // NO_MODULE stands for the program and must not reach loaded(), which would set an error.
  const link_map* const map = module == NO_MODULE ? nullptr : loaded(module);
  if (module != NO_MODULE && !map) return 0;
  std::error_code error;
  const std::filesystem::path file = map && *map->l_name  // the program's name is empty here
                                         ? std::filesystem::absolute(map->l_name, error)
                                         : std::filesystem::read_symlink("/proc/self/exe", error);
  if (!error) return answerText(windowsName(file), room, path);
  Fail(ErrorOf(error.value()));
  return 0;
}

}  // namespace win
