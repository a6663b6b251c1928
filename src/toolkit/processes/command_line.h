// Command lines as text. Programs are started with their arguments themselves (spawn.h): a line that was joined here
// doesn't tell an argument's own quotes from those around it.
#pragma once

#include <cstddef>

// Without blanks at both ends, and with one for each run of them. What stands between two quotes of a kind stays as
// it is, also behind a quote that nothing closes.
char16_t* btk_cmdline_normalize(char16_t* line);            // answers the line
char16_t* btk_cmdline_normalize_dup(const char16_t* line);  // for btk_dealloc; null for null

// A blank between the words. The quoted forms put words with white space in double quotes. For btk_dealloc.
char16_t* btk_cmdline_join(const char* program, const char* const* arguments);
char16_t* btk_cmdline_join_w(const char16_t* program, const char16_t* const* arguments);
char16_t* btk_cmdline_join_quoted(const char* program, const char* const* arguments);
char16_t* btk_cmdline_join_quoted_w(const char16_t* program, const char16_t* const* arguments);

bool btk_has_space(const char* text);
bool btk_has_space_w(const char16_t* text);
