// Libraries loaded at run time, each once for all its users.
//
// Everything happens on the caller's thread. A record stays valid until dsoFileClose was called as
// often as dsoFileOpen.
#pragma once

#include <cstdint>

struct dsoFile {
  dsoFile* next;      // the one loaded before
  char* name;         // absolute
  int32_t (*info)();  // its "dapiFileInfo", when the first user required it
  int32_t refCount;
  void* module;
};

void dsoInit();  // registers the module "dso" once

// With `requireInfo` a library without the entry "dapiFileInfo" is refused; one that is loaded
// already isn't examined again. Null on failure (reported).
dsoFile* dsoFileOpen(const char* name, bool requireInfo);

// 0, or -1 when the system can't unload the library (reported); the record is gone all the same.
int dsoFileClose(dsoFile* file);

void* dsoFileGetSymbolAddress(dsoFile* file, const char* symbol);  // null when missing

// The same into a pointer of the function's type. False when it is missing.
template <class Function>
bool dsoFileResolve(dsoFile* file, const char* symbol, Function* function) {
  *function = reinterpret_cast<Function>(dsoFileGetSymbolAddress(file, symbol));
  return *function != nullptr;
}

int32_t dsoFileGetInfo(dsoFile* file);  // 0, with a warning, without an info function

// The system's handle of a library, without a record.
void* dsoLoadLibrary(const char* name);
