// Traps for error codes, for C code: raising a code jumps back to the newest trap whose mask
// contains one of its bits.
//
//   jmp_buf place;
//   if (setjmp(place) == 0) {
//     thrTrapPush(&place, CODE);
//     thrTrapAddCall(reinterpret_cast<thrTrapFunction>(closeFile), 1, file);
//     work();                      // may call thrTrapRaise(CODE)
//   }
//   thrTrapPop();
//
// Calls that were added to traps are made before the jump, the newest first. The jump doesn't call
// destructors of C++ objects, but it unlocks the thread's mutexes (mutex.h). Each thread has its
// own traps.
#pragma once

#include <setjmp.h>

#include <cstdint>

using thrTrapFunction = void (*)();

int32_t thrTrapPush(const jmp_buf* place, int32_t mask);  // always returns 0
// Returns 1, or 0 if there is no trap; drops the trap's calls without making them.
int32_t thrTrapPop();

// Adds a call to the newest trap. It can have up to 16 arguments of pointer size. Returns 1, or 0
// if there is no trap or one is being raised.
int32_t thrTrapAddCall(thrTrapFunction function, int32_t count, ...);
int32_t thrTrapDropCall();  // removes the newest call of the newest trap

// Jumps to a trap. Returns only if no trap accepts the code, or while traps are disabled; in that
// case thrTrapEnable raises the last code.
void thrTrapRaise(int32_t code);
void thrTrapDisable();
void thrTrapEnable();
int32_t thrTrapIsEnabled();

// Inside the library: called at the end of a thread's run, when no jump is possible any more.
void thrForgetTraps();
