#include "platform/plat/module.h"

#include <dlfcn.h>
#include <unwind.h>

#include <cstdio>
#include <cstdlib>

#include "platform/plat/path.h"

namespace plat {
namespace {

// The last error message of this thread. This is an array and no std::string, since the system
// can't unload a library while a thread still has an object of it with a destructor.
thread_local char lastError[1024];

void KeepError(const std::string& text) {
  snprintf(lastError, sizeof lastError, "%s", text.c_str());
}

void* Open(const std::string& path) {
  void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!module) KeepError(dlerror());
  return module;
}

}  // namespace

void* ModuleLoad(const char* name) {
  const std::string path = ExistingPath(name);
  if (path.empty()) {  // an empty name would load the program itself
    KeepError("no library has this name");
    return nullptr;
  }
  void* module = Open(path);
  if (module || !path.ends_with(".dll")) return module;

  const std::string firstError = lastError;
  const std::string shared = path.substr(0, path.size() - 3) + "so";
  const size_t base = shared.rfind('/') + 1;  // 0 when the path has no folder
  module = Open(shared);
  if (!module) module = Open(shared.substr(0, base) + "lib" + shared.substr(base));
  if (!module) KeepError(firstError);
  return module;
}

void* ModuleSymbol(void* module, const char* name) {
  void* symbol = dlsym(module, name);
  if (!symbol) {
    const char* text = dlerror();
    KeepError(text ? text : std::string(name) + " is null");
  }
  return symbol;
}

bool ModuleUnload(void* module) { return !module || dlclose(module) == 0; }

std::string ModuleError() { return lastError; }

// Whether the process is exiting: searches the call stack for the function exit(). A handler set
// with atexit() would tell too late: for a module that the program is linked with, it runs after
// the module's destructors.
bool IsProcessExiting() {
  bool isFound = false;
  _Unwind_Backtrace(
      [](_Unwind_Context* frame, void* isFound) {
        if (_Unwind_GetRegionStart(frame) != reinterpret_cast<uintptr_t>(exit)) {
          return _URC_NO_REASON;
        }
        *static_cast<bool*>(isFound) = true;
        return _URC_END_OF_STACK;
      },
      &isFound);
  return isFound;
}

}  // namespace plat
