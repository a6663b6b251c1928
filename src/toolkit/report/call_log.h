// Writes a trace of function calls to a file, as a help for finding errors:
//
//   llog:|regenerate
//   llog:|...|3 features
//   llog:|regenerate done
//
// The log is written between llog_open and llog_close, and only if ZEM_LLOG is set in the
// environment. Don't log passwords or keys. Only one thread at a time may use these functions.
// Those that return an int32_t always return 1, except llog_get_max_depth.
//
// Only programs outside the repository use this header.
#pragma once

#include <cstdarg>
#include <cstdint>

bool llog_open(const char* path);  // returns false if a log is already open
int32_t llog_close();
int32_t llog_flush();
bool llog_is_open();
const char* llog_file_name();  // name of the last log

// llog_enter begins the log of a function call, llog_return ends it, and llog_printf writes a line
// in between. If `name` in llog_return isn't that of the latest llog_enter, this is reported as an
// error. Formats are those of runtime/print.h.
int32_t llog_enter(const char* name);
int32_t llog_printf(const char* format, ...);
int32_t llog_vprintf(const char* format, va_list arguments);
int32_t llog_return(const char* name, const char* format, ...);
int32_t llog_vreturn(const char* name, const char* format, va_list arguments);
template <class... Arguments>
void llog_noop(const Arguments&...) {}  // write this instead of a call to switch it off

// Sets how deeply nested calls are written to the log. Deeper calls are only counted. Returns false
// and changes nothing if calls are nested more deeply than `depth` now.
bool llog_set_max_depth(int32_t depth);
int32_t llog_get_max_depth();  // 100 by default

// ---- Names of the calls that haven't returned yet

bool llog_push_name(const char* name);           // holds at most 100 names
bool llog_pop_name(char* buffer, int32_t room);  // `buffer` may be null
void llog_reset_names();
