#include "toolkit/services/libraries.h"

#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/text/convert.h"

namespace {

const char* nameOf(const char16_t* module) {
  return module ? wstr_to_str_static(module) : "(null)";
}

int32_t fileNameOf(win::Module module, char16_t* path, uint32_t room) {
  const uint32_t length = win::GetModuleFileNameW(module, path, room);
  return length > 0 && length < room;
}

}  // namespace

int32_t dll_load(const char* name, win::Module* module, int32_t) {
  *module = LoadLibrary_AW(name);
  if (*module != win::NO_MODULE) return 1;
  const uint32_t error = win::GetLastError();
  if (btk_getenv("ZEM_TK_DBG_DLL_LOAD")) {
    msg_printf("%s: OS error %d while loading '%s'\n\n", "Tarn", error, name);
  } else {
    dbg_err_order_debug("dll_load", "OS error %d while loading '%s'", error, name);
  }
  return 0;
}

int32_t dll_get_func_ptr_msgq(win::Module module, const char16_t* moduleName, const char* name,
                              void** function, int32_t reports) {
  static const bool alwaysReports = btk_getenv("D_ZDEV_DLLSYM_MSGS");
  *function = win::GetProcAddress(module, name);
  if (*function) return 1;
  if (reports || alwaysReports) {
    dbg_err_order_debug("dll_get_func_ptr_msgq", "OS error %d while getting ptr to '%s' in '%s'",
                        win::GetLastError(), name, nameOf(moduleName));
  }
  return 0;
}

int32_t dll_get_func_ptr(win::Module module, const char16_t* moduleName, const char* name,
                         void** function) {
  return dll_get_func_ptr_msgq(module, moduleName, name, function, 1);
}
int32_t dll_get_func_ptr_quiet(win::Module module, const char16_t* moduleName, const char* name,
                               void** function) {
  return dll_get_func_ptr_msgq(module, moduleName, name, function, 0);
}

int32_t dll_unload(win::Module module, const char16_t* moduleName) {
  if (win::FreeLibrary(module)) return 1;
  dbg_err_order_debug("dll_unload", "OS error %d while unloading '%s'", win::GetLastError(),
                      nameOf(moduleName));
  return 0;
}

int32_t dll_noop(void*, void*) { return 1; }

// ---- Names of files

int32_t module_path_of_address(const void* address, char16_t* path, uint32_t room) {
  const win::Module module = win::ModuleOf(address);
  return module != win::NO_MODULE && fileNameOf(module, path, room);
}

__attribute__((noinline)) int32_t module_path_of_caller(char16_t* path, uint32_t room) {
  return module_path_of_address(__builtin_return_address(0), path, room);
}

int32_t process_exe_path(char16_t* path, uint32_t room) {
  return fileNameOf(win::NO_MODULE, path, room);
}
