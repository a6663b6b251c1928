// Shared libraries loaded at run time.
#pragma once

#include <string>

namespace plat {

// "x.dll" that isn't there is looked for as "x.so" and "libx.so". Null on failure: see ModuleError.
void* ModuleLoad(const char* name);
void* ModuleSymbol(void* module, const char* name);
bool ModuleUnload(void* module);  // false when the system refuses

// Why the last call on this thread failed.
std::string ModuleError();

// For what runs when its module ends: whether the whole process exits, with threads that may still be at work. Else
// the module alone is being unloaded, and has to leave nothing behind.
bool IsProcessExiting();

}  // namespace plat
