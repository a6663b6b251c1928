// Starting and stopping the operating-system layer. Its service, the letter case of texts
// (letter_case.h), starts it when it is first used.
#pragma once

#include <cstdint>

// Starts the layer and returns a status (core/status.h). For each start there has to be a stop; the
// last stop ends the layer. If another thread is already starting it, waits for that.
int32_t btk_oslayer_start();
void btk_oslayer_stop();
int32_t btk_oslayer_start_atexit();  // the stop is called when the module ends
inline void* btk_oslayer_start_passthrough(void* argument) {  // returns `argument`
  btk_oslayer_start();
  return argument;
}

// Start and stop the layer without counting, and without changing the stored status.
int32_t btk_oslayer_start_unconditional();
void btk_oslayer_stop_unconditional();
