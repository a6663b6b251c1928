// Changing the input mode (report/switches.h), and listening to its changes. Only programs outside
// the repository use this header.
#pragma once

#include <cstdint>

void set_input_mode(int32_t mode);  // calls the listeners if the mode changes

// A function that is called when the input mode changes, which says whether a user can answer
// questions. `mode` is the new mode, `data` the value that was passed to input_mode_listen, and
// `id` the number that input_mode_listen has returned. The second argument is always null. On
// failure input_mode_listen returns -1.
using btkInputModeListener = int32_t(int32_t id, void* null, int32_t mode, void* data);
int32_t input_mode_listen(btkInputModeListener* listener, void* data);
// The input mode says whether a user can answer questions. Removes a function that
// input_mode_listen has added, which is called when this mode changes. If it was added several
// times, it is removed completely. Returns 0.
int32_t input_mode_unlisten(btkInputModeListener* listener);
int32_t input_mode_unlisten_id(int32_t id);  // returns 0
int32_t input_mode_key();  // identifies these events in files/handles/notifications.h
