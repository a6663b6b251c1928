// A trace of calls in a file, for whoever looks for an error:
//
//   llog:|regenerate
//   llog:|...|3 features
//   llog:|regenerate done
//
// It is written between llog_open and llog_close, and only with ZEM_LLOG in the environment. Don't log passwords or
// keys. One thread at a time; what has no other answer answers 1.
#pragma once

#include <cstdarg>
#include <cstdint>

bool llog_open(const char* path);  // false also when a log is open
int32_t llog_close();
int32_t llog_flush();
bool llog_is_open();
const char* llog_file_name();  // of the last one

// Formats: runtime/print.h. The names of both calls are the same, or it is reported.
int32_t llog_enter(const char* name);
int32_t llog_printf(const char* format, ...);
int32_t llog_vprintf(const char* format, va_list arguments);
int32_t llog_return(const char* name, const char* format, ...);
int32_t llog_vreturn(const char* name, const char* format, va_list arguments);
template <class... Arguments>
void llog_noop(const Arguments&...) {}  // in place of a call that is switched off

// Deeper calls are counted, not written. Not below the present depth: false.
bool llog_set_max_depth(int32_t depth);
int32_t llog_get_max_depth();  // 100 at first

// ---- The names of the calls that are going on

bool llog_push_name(const char* name);           // at most 100
bool llog_pop_name(char* buffer, int32_t room);  // a buffer may be null
void llog_reset_names();
