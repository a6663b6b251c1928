// Libraries that are loaded at run time. Each is loaded once, however many parts
// of the program use it.
//
// Call all functions in the same thread. A dsoFile is valid until dsoFileClose was called as often
// as dsoFileOpen.
#pragma once

#include <cstdint>

struct dsoFile {
  dsoFile* next;      // the library that was loaded before this one
  char* name;         // absolute path
  int32_t (*info)();  // the library's function "dapiFileInfo"; set if the first user required it
  int32_t refCount;
  void* module;
};

void dsoInit();  // registers the module "dso"; later calls do nothing

// Loads a library, or returns the dsoFile of one that is already loaded. With `requireInfo`, a
// library without the function "dapiFileInfo" is refused when it is first loaded. Returns null
// after reporting an error.
dsoFile* dsoFileOpen(const char* name, bool requireInfo);

// Ends one use of a library, and unloads it after its last use; `file` is then no longer valid.
// Returns 0, or -1 after reporting that the system can't unload the library.
int dsoFileClose(dsoFile* file);

void* dsoFileGetSymbolAddress(dsoFile* file, const char* symbol);  // null when missing

// Stores the address of the library's function `symbol` in *function. Returns false when the
// library has no such function.
template <class Function>
bool dsoFileResolve(dsoFile* file, const char* symbol, Function* function) {
  *function = reinterpret_cast<Function>(dsoFileGetSymbolAddress(file, symbol));
  return *function != nullptr;
}

int32_t dsoFileGetInfo(dsoFile* file);  // returns 0 after a warning when there is no `info`

// Loads a library and returns the system's handle for it, or null on failure. Unlike dsoFileOpen,
// this doesn't record the library as loaded or count its uses.
void* dsoLoadLibrary(const char* name);
