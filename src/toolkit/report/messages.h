// Messages of the toolkit itself, on standard error or in a file:
//
//   *** FATAL ERROR in xar_str_delete : ***
//           bad index 7
//
// They are printed only after set_message_output. After set_stop_on_fatal, a fatal message
// ends the process, even if it isn't printed. Errors made by callers of the toolkit are
// reported with errors.h.
#pragma once

#include <cstdarg>
#include <cstdint>

enum btkMessageLevel : int32_t {
  BTK_MESSAGE_INFO = 0,
  BTK_MESSAGE_ERROR = 1,
  BTK_MESSAGE_FATAL = 2
};

// `routine` is the function that reports the message. The text is cut after 1023 bytes; formats are
// those of runtime/print.h.
void msg_info(const char* routine, const char* format, ...);
void msg_error(const char* routine, char severity, const char* format, ...);
void msg_fatal(const char* routine, const char* format, ...);

// Writes a message. If writing it causes another message in the same thread, that one is dropped.
void msg_write(btkMessageLevel level, const char* routine, char severity, const char* format,
               va_list arguments);

void set_message_output(int32_t on);
void set_stop_on_fatal(int32_t on);

// Called before a fatal message ends the process. If it returns 0, the process continues. Null
// removes the filter.
using btkStopFilter = int32_t(const char* routine);
btkStopFilter* set_fatal_stop_filter(btkStopFilter* filter);

// Selects the file for messages; "" selects standard error. The first message deletes the file's
// old contents. Returns the stored name, which is cut after 259 bytes.
const char* set_message_file(const char* name);
