#include "platform/plat/module.h"

#include <dlfcn.h>

#include "platform/plat/path.h"

namespace plat {
namespace {

thread_local std::string last_error;

void* Open(const std::string& path) {
  void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!module) last_error = dlerror();
  return module;
}

}  // namespace

void* ModuleLoad(const char* name) {
  const std::string path = ExistingPath(name);
  void* module = Open(path);
  if (module || !path.ends_with(".dll")) return module;

  const std::string first_error = last_error;
  const std::string shared = path.substr(0, path.size() - 3) + "so";
  const size_t base = shared.rfind('/') + 1;  // 0 without a folder
  module = Open(shared);
  if (!module) module = Open(shared.substr(0, base) + "lib" + shared.substr(base));
  if (!module) last_error = first_error;
  return module;
}

void* ModuleSymbol(void* module, const char* name) {
  void* symbol = dlsym(module, name);
  if (!symbol) {
    const char* text = dlerror();
    last_error = text ? text : std::string(name) + " is null";
  }
  return symbol;
}

bool ModuleUnload(void* module) { return !module || dlclose(module) == 0; }

std::string ModuleError() { return last_error; }

}  // namespace plat
