// The operations on processes, as a table of functions that can be replaced for recording and
// replay.
#pragma once

#include <cstdint>

#include "platform/win/types.h"

struct btkProcessFunctions {
  bool (*kill)(win::Handle process);  // the exit code is then 2
  bool (*open)(win::Handle* process, uint32_t id);
  bool (*close)(win::Handle process);
  bool (*signal)(uint32_t group);  // interrupts the process that leads this group, and its children
  bool (*canWait)(win::Handle process);
  // Returns false while the process is running. Otherwise stores its exit code, or 0xFFFFFFFF if
  // only the parent may know it.
  bool (*wait)(win::Handle process, uint32_t* code, bool wait, bool close);
  bool (*checkExist)(win::Handle process);
  bool (*checkZombie)(win::Handle process);
  win::Handle (*getCurrent)();
  uint32_t (*getCurrentId)();
};
extern const btkProcessFunctions btkDefaultProcessFunctions;

const btkProcessFunctions& btk_process_functions();  // those in use
// Call this only while no other threads use the functions. Null restores the default functions.
void btk_set_process_functions(const btkProcessFunctions* functions);
