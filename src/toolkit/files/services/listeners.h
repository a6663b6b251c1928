// Adding listeners for events of portable file access. host.h lists the events and their arguments.
// Only programs outside the repository use this header.
#pragma once

#include "toolkit/files/host.h"

// Adds a function that is called when an event happens. `event` is a pfaEvent, such as
// PFA_OPENS_FILE. Returns the listener's id, or -1 after reporting an error. `release` is called
// with `data` when the listener is removed, and may be null.
int32_t pfa_notify_add(int32_t event, btkFunction* function, void* data,
                       btkNotificationRelease* release);
// Removes a function that pfa_notify_add has added to this event. If it was added several times,
// only the latest is removed.
void pfa_notify_remove_func(int32_t event, btkFunction* function);
void pfa_notify_remove(int32_t event, int32_t id);
