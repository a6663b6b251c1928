// Writes a trace of function calls to a file, as a help for finding errors:
//
//   llog:|regenerate
//   llog:|...|3 features
//   llog:|regenerate done
//
// The log is written between llog_open and llog_close, and only if ZEM_LLOG is set in the
// environment. Don't log passwords or keys. Only one thread at a time may use these functions.
// Those that return an int32_t always return 1, except llog_get_max_depth.
#pragma once

#include <cstdarg>
#include <cstdint>

bool llog_open(const char* path);  // returns false if a log is already open
int32_t llog_close();
int32_t llog_flush();
bool llog_is_open();
const char* llog_file_name();  // name of the last log

// Begin and end the log of a call; llog_return reports an error when `name` isn't that of
// llog_enter. Formats are those of runtime/print.h.
int32_t llog_enter(const char* name);
int32_t llog_printf(const char* format, ...);
int32_t llog_vprintf(const char* format, va_list arguments);
int32_t llog_return(const char* name, const char* format, ...);
int32_t llog_vreturn(const char* name, const char* format, va_list arguments);
template <class... Arguments>
void llog_noop(const Arguments&...) {}  // write this instead of a call to switch it off

// Calls that are nested more deeply are counted, but not written. Returns false for a depth below
// the current one.
bool llog_set_max_depth(int32_t depth);
int32_t llog_get_max_depth();  // 100 by default

// ---- Names of the calls that haven't returned yet

bool llog_push_name(const char* name);           // holds at most 100 names
bool llog_pop_name(char* buffer, int32_t room);  // `buffer` may be null
void llog_reset_names();
