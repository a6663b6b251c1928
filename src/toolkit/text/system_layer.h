// Starts and stops the toolkit's operating-system layer: the toolkit itself (core/start.h), and the
// choice of the functions that convert letter case. text/letter_case.h starts it when necessary.
#pragma once

#include <cstdint>

// Starts the operating-system layer, which consists of the toolkit itself and the functions that
// convert letter case. Returns a status (core/status.h). For each start there has to be a stop; the
// last stop ends the layer. If another thread is already starting it, waits for that.
int32_t btk_oslayer_start();
void btk_oslayer_stop();
int32_t btk_oslayer_start_atexit();  // the stop is called when the module ends
inline void* btk_oslayer_start_passthrough(void* argument) {  // returns `argument`
  btk_oslayer_start();
  return argument;
}

// Starts the operating-system layer (the toolkit itself and the functions that convert letter
// case), however often it was started before; btk_oslayer_stop_unconditional stops it in the same
// way. The status that btk_oslayer_start returns doesn't change.
int32_t btk_oslayer_start_unconditional();
void btk_oslayer_stop_unconditional();
