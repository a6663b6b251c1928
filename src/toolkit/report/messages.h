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

// Writes a message. `routine` is the name of the function that reports it. The text is cut after
// 1023 bytes. Formats are those of runtime/print.h.
void msg_info(const char* routine, const char* format, ...);
void msg_error(const char* routine, char severity, const char* format, ...);
void msg_fatal(const char* routine, const char* format, ...);

// Writes a message of any level. `severity` is a letter that stands in the heading of an error,
// such as 'S' in "S-LEVEL ERROR"; other levels ignore it. If writing the message causes another one
// in the same thread, the second message is dropped.
void msg_write(btkMessageLevel level, const char* routine, char severity, const char* format,
               va_list arguments);

void set_message_output(int32_t on);
void set_stop_on_fatal(int32_t on);

// A function that is called before a fatal message ends the process. `routine` is the name of the
// function that reports the message. If the result is 0, the process continues.
using btkStopFilter = int32_t(const char* routine);
btkStopFilter* set_fatal_stop_filter(btkStopFilter* filter);

// Selects the file to which messages are written; "" selects standard error. The first message
// deletes the file's old contents. Returns the name, which is cut after 259 bytes.
const char* set_message_file(const char* name);
