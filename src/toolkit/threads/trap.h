// Traps for error codes, for C code: a raise jumps back to the newest trap that takes one of its bits.
//
//   jmp_buf place;
//   if (setjmp(place) == 0) {
//     thrTrapPush(&place, CODE);
//     thrTrapAddCall(reinterpret_cast<thrTrapFunction>(closeFile), 1, file);
//     work();                      // may call thrTrapRaise(CODE)
//   }
//   thrTrapPop();
//
// The calls that were added run before the jump, the newest first. The jump destroys no C++ object. Mutexes of the
// thread (mutex.h) are unlocked. Each thread has its own traps.
#pragma once

#include <setjmp.h>

#include <cstdint>

using thrTrapFunction = void (*)();

int32_t thrTrapPush(const jmp_buf* place, int32_t mask);  // 0
int32_t thrTrapPop();  // 1, or 0 when there is none. Its calls are forgotten

// Up to 16 arguments of a pointer's size. 1, or 0 without a trap and while one is being raised.
int32_t thrTrapAddCall(thrTrapFunction function, int32_t count, ...);
int32_t thrTrapDropCall();  // the newest of the newest trap

// Comes back when no trap takes the code, and while traps are off: the latest code is then raised by thrTrapEnable.
void thrTrapRaise(int32_t code);
void thrTrapDisable();
void thrTrapEnable();
int32_t thrTrapIsEnabled();

void thrForgetTraps();  // inside the library: at the end of a thread's run, whose places are gone
