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
  // Returns whether the process has ended. If `wait` is set, waits for its end first. When it has
  // ended, `code` becomes its exit code, or 0xFFFFFFFF if only its parent may know that, and the
  // handle is closed if `close` is set.
  bool (*wait)(win::Handle process, uint32_t* code, bool wait, bool close);
  bool (*checkExist)(win::Handle process);
  bool (*checkZombie)(win::Handle process);
  win::Handle (*getCurrent)();
  uint32_t (*getCurrentId)();
};
extern const btkProcessFunctions btkDefaultProcessFunctions;

const btkProcessFunctions& btk_process_functions();  // those in use
// Sets the functions that are used for all operations on processes; null restores the default ones.
// Call this only while no other thread uses them.
void btk_set_process_functions(const btkProcessFunctions* functions);
