// Listening to the events of portable file access: their numbers and arguments are in host.h.
#pragma once

#include "toolkit/files/host.h"

// The listener's id, or -1 (reported). `release`, which may be null, is called with the data when the listener goes.
int32_t pfa_notify_add(int32_t event, btkFunction* function, void* data,
                       btkNotificationRelease* release);
void pfa_notify_remove_func(int32_t event, btkFunction* function);  // the one that was added last
void pfa_notify_remove(int32_t event, int32_t id);
