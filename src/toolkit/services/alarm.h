// An alarm that calls a handler after some seconds, unless it is cancelled before. Only programs
// outside the repository use this header.
//
//   btk_signal(14, onAlarm);
//   alarm_start(30);
//
// The handler runs on a thread of its own, with the argument 10. It may start the next alarm.
#pragma once

#include "toolkit/services/signals.h"

inline constexpr int32_t BTK_ALARM_SIGNAL = 14;

// If `signal` is BTK_ALARM_SIGNAL, sets the function that is called when the alarm's time is over,
// and returns `handler`. For any other signal, works like signal() of the C library.
btkSignalHandler btk_signal(int32_t signal, btkSignalHandler handler);

int32_t alarm_start(uint32_t seconds);  // replaces a pending alarm; always returns 0
int32_t alarm_cancel();  // returns 1; if there is no alarm, prints a message and returns its length
