// Clean-up functions for modules that don't contain the toolkit, such as a library that a program
// with the toolkit has loaded. They run when that module ends; those of a thread run when the
// thread ends, if that is earlier. Only programs outside the repository use this header.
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

// Finds the module (program or library) that contains `address`. `base` becomes the address at
// which the module begins. Returns BTK_E_MODULE_NOT_FOUND when `address` isn't in any module.
btkStatus btk_module_base(uintptr_t* base, const void* address);

// Registers a clean-up: `function` will be called with `argument` when the module (program or
// library) that contains the address `anchor` ends. Returns 1 for the first clean-up of a module,
// which then has to call btk_unregister_module when it ends. Returns 0 for further ones, and -1 on
// failure.
int32_t btk_module_register_object(const void* anchor, void (*function)(void*), void* argument);
int32_t btk_thread_register_object(const void* anchor, void (*function)(void*), void* argument);

// A clean-up is a function that is called when a module, which is a program or library, ends. If
// `function` was registered as a clean-up, removes its latest registration without calling it, and
// returns 1; otherwise returns 0. `anchor` is any address in the module. `argument` may be null; it
// receives the argument with which `function` would have been called.
int32_t btk_module_unregister_object(const void* anchor, void (*function)(void*), void** argument);
int32_t btk_thread_unregister_object(const void* anchor, void (*function)(void*), void** argument);
void (*btk_module_pop_object(const void* anchor, void** argument))(void*);
void (*btk_thread_pop_object(const void* anchor, void** argument))(void*);

// Calls all functions (clean-ups) that were registered for the end of the module, a program or
// library, that contains the address `anchor`: first those for the end of threads, then those for
// the end of the module. Of each kind, the newest is called first.
void btk_unregister_module(const void* anchor);

// ---- Initialisation that a source file needs once, and that is undone when this toolkit ends

struct btkLibraryReference {
  int32_t (*initialise)() = btk_initialize;
  void (*release)() = btk_terminate;
  int32_t status = BTK_E_NOT_INITIALIZED;
};
int32_t btk_module_reference(btkLibraryReference* reference);  // returns reference->status
