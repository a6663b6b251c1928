// Changing the input mode (report/switches.h), and listening to its changes.
#pragma once

#include <cstdint>

void set_input_mode(int32_t mode);  // calls the listeners if the mode changes

// Called with the `data` of input_mode_listen. That function returns an id, or -1 on failure.
using btkInputModeListener = int32_t(int32_t id, void* null, int32_t mode, void* data);
int32_t input_mode_listen(btkInputModeListener* listener, void* data);
// Removes all registrations of the listener. Returns 0.
int32_t input_mode_unlisten(btkInputModeListener* listener);
int32_t input_mode_unlisten_id(int32_t id);  // returns 0
int32_t input_mode_key();  // identifies these events in files/handles/notifications.h
