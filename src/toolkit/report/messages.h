// The toolkit's own messages, on standard error or in a file:
//
//   *** FATAL ERROR in xar_str_delete : ***
//           bad index 7
//
// They are off until set_message_output. A fatal one ends the process after set_stop_on_fatal, printed or not.
// Errors that callers of the toolkit make go to errors.h.
#pragma once

#include <cstdarg>
#include <cstdint>

enum btkMessageLevel : int32_t {
  BTK_MESSAGE_INFO = 0,
  BTK_MESSAGE_ERROR = 1,
  BTK_MESSAGE_FATAL = 2
};

// `routine` names who reports. The text has at most 1023 bytes; formats are those of runtime/print.h.
void msg_info(const char* routine, const char* format, ...);
void msg_error(const char* routine, char severity, const char* format, ...);
void msg_fatal(const char* routine, const char* format, ...);

// A message that comes up while its thread writes one is dropped.
void msg_write(btkMessageLevel level, const char* routine, char severity, const char* format,
               va_list arguments);

void set_message_output(int32_t on);
void set_stop_on_fatal(int32_t on);

// Asked before each stop: 0 goes on. Null stops always.
using btkStopFilter = int32_t(const char* routine);
btkStopFilter* set_fatal_stop_filter(btkStopFilter* filter);

// The first message empties the file. "" is standard error again. Answers the name as it is kept: 259 bytes at most.
const char* set_message_file(const char* name);
