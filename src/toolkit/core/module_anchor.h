// Clean-ups for modules without a toolkit of their own, such as a library that a program with the toolkit has loaded.
// They run when that module ends, and those of a thread when the thread ends, if that comes first.
//
//   void leave() { btk_unregister_module(reinterpret_cast<void*>(leave)); }
//   ...
//   if (btk_module_register_object(reinterpret_cast<void*>(leave), freeTable, table) == 1) atexit(leave);
//
// An anchor is any address in the module: of a function, or of a variable. A module with the toolkit has cleanup.h.
#pragma once

#include <cstdint>

#include "toolkit/core/cleanup.h"
#include "toolkit/core/start.h"
#include "toolkit/core/status.h"

// Where the module begins in memory. BTK_E_MODULE_NOT_FOUND for an address that is in none.
btkStatus btk_module_base(uintptr_t* base, const void* address);

// 1 when it is the module's first one: then the module has to see to it that btk_unregister_module is called at its end.
// 0 for a further one, -1 when it can't be registered.
int32_t btk_module_register_object(const void* anchor, void (*function)(void*), void* argument);
int32_t btk_thread_register_object(const void* anchor, void (*function)(void*), void* argument);

// 1 when there was one; the latest goes. `argument` may be null.
int32_t btk_module_unregister_object(const void* anchor, void (*function)(void*), void** argument);
int32_t btk_thread_unregister_object(const void* anchor, void (*function)(void*), void** argument);
void (*btk_module_pop_object(const void* anchor, void** argument))(void*);
void (*btk_thread_pop_object(const void* anchor, void** argument))(void*);

// Runs all that the module has registered, that of threads first, the latest first.
void btk_unregister_module(const void* anchor);

// ---- Set-up that a source file needs once, and that this toolkit's end takes back

struct btkLibraryReference {
  int32_t (*initialise)() = btk_initialize;
  void (*release)() = btk_terminate;
  int32_t status = BTK_E_NOT_INITIALIZED;
};
int32_t btk_module_reference(btkLibraryReference* reference);  // its status
