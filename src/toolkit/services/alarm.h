// An alarm, which calls its handler after some seconds unless it is cancelled first.
//
//   btk_signal(14, onAlarm);
//   alarm_start(30);
//
// The handler runs on a thread of its own, and gets 10. It may start the next alarm.
#pragma once

#include "toolkit/services/signals.h"

inline constexpr int32_t BTK_ALARM_SIGNAL = 14;

// For the alarm's signal, its handler, which is also the answer. For others as signal() of the C library.
btkSignalHandler btk_signal(int32_t signal, btkSignalHandler handler);

int32_t alarm_start(uint32_t seconds);  // in place of one that is pending. 0
int32_t alarm_cancel();                 // 1; without an alarm it says so
