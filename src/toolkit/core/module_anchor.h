// Clean-up functions for modules that don't contain the toolkit, such as a library that a program
// with the toolkit has loaded. They run when that module ends; those of a thread run when the
// thread ends, if that is earlier.
//
//   void leave() { btk_unregister_module(reinterpret_cast<void*>(leave)); }
//   ...
//   if (btk_module_register_object(reinterpret_cast<void*>(leave), freeTable, table) == 1) {
//     atexit(leave);
//   }
//
// `anchor` is any address in the module, of a function or a variable. Modules that contain the
// toolkit use cleanup.h.
#pragma once

#include <cstdint>

#include "toolkit/core/cleanup.h"
#include "toolkit/core/start.h"
#include "toolkit/core/status.h"

// Finds the address at which a module begins. Returns BTK_E_MODULE_NOT_FOUND when `address` isn't
// in any module.
btkStatus btk_module_base(uintptr_t* base, const void* address);

// Return 1 for the first clean-up of a module, which then has to call btk_unregister_module when it
// ends. Return 0 for further ones, and -1 on failure.
int32_t btk_module_register_object(const void* anchor, void (*function)(void*), void* argument);
int32_t btk_thread_register_object(const void* anchor, void (*function)(void*), void* argument);

// Remove the clean-up that was registered last with this function. Return 1, or 0 when there is
// none. `argument` may be null.
int32_t btk_module_unregister_object(const void* anchor, void (*function)(void*), void** argument);
int32_t btk_thread_unregister_object(const void* anchor, void (*function)(void*), void** argument);
void (*btk_module_pop_object(const void* anchor, void** argument))(void*);
void (*btk_thread_pop_object(const void* anchor, void** argument))(void*);

// Runs all clean-ups of a module: first those of threads, and the newest first.
void btk_unregister_module(const void* anchor);

// ---- Initialisation that a source file needs once, and that is undone when this toolkit ends

struct btkLibraryReference {
  int32_t (*initialise)() = btk_initialize;
  void (*release)() = btk_terminate;
  int32_t status = BTK_E_NOT_INITIALIZED;
};
int32_t btk_module_reference(btkLibraryReference* reference);  // returns reference->status
