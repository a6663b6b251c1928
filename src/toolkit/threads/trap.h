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
// Removes the newest trap, which is a place to which raising an error code jumps. Drops the
// function calls that were added to it, without making them. Returns 1, or 0 if there is no trap.
int32_t thrTrapPop();

// Adds a function call to the newest trap, which is a place to which raising an error code jumps.
// The call is made before the jump. `count` is the number of arguments, up to 16 of pointer size,
// which follow. Returns 1, or 0 if there is no trap or a code is being raised.
int32_t thrTrapAddCall(thrTrapFunction function, int32_t count, ...);
int32_t thrTrapDropCall();  // removes the newest call of the newest trap

// Raises an error code: jumps to the newest trap whose mask has a bit in common with the code. A
// trap is a place in the program that was stored with thrTrapPush. Returns only if no trap accepts
// the code, or while traps are disabled. thrTrapEnable then raises the last code that came while
// they were disabled.
void thrTrapRaise(int32_t code);
void thrTrapDisable();
void thrTrapEnable();
int32_t thrTrapIsEnabled();

// Inside the library: removes the traps of a thread that has finished its work. Traps are places to
// which raising an error code jumps. Call this only when the thread raises no error codes any more.
void thrForgetTraps();
