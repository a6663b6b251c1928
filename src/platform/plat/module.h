#pragma once

#include <string>

namespace plat {

// Loads a shared library. When "x.dll" doesn't exist, "x.so" and "libx.so" are tried. Returns null
// on failure; ModuleError then has the reason.
void* ModuleLoad(const char* name);
void* ModuleSymbol(void* module, const char* name);
bool ModuleUnload(void* module);  // returns false when the system refuses

// Returns why the last call of a Module function failed in this thread.
std::string ModuleError();

// For destructors that run when a module is unloaded. Returns true when the whole process is
// exiting; other threads may still be running then, so free nothing. Returns false when only the
// module is being unloaded; then free everything.
bool IsProcessExiting();

}  // namespace plat
