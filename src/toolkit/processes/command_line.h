// Joining and cleaning up command lines. Don't use them to start programs, but pass separate
// arguments (spawn.h): in a joined line, quotes that belong to an argument can't be told from those
// around it.
#pragma once

#include <cstddef>

// These two functions tidy a command line: they remove blanks at both ends and reduce other runs of
// blanks to a single one. Text between two quotes of the same kind is unchanged, and so is text
// after a quote that is never closed.
char16_t* btk_cmdline_normalize(char16_t* line);  // changes `line` and returns it
// Returns a tidied copy of the line, which the caller frees with btk_dealloc. Returns null if
// `line` is null.
char16_t* btk_cmdline_normalize_dup(const char16_t* line);

// The four functions below join a program and its arguments with blanks between them. The quoted
// forms put words that contain white space in double quotes. The caller frees the result with
// btk_dealloc.
char16_t* btk_cmdline_join(const char* program, const char* const* arguments);
char16_t* btk_cmdline_join_w(const char16_t* program, const char16_t* const* arguments);
char16_t* btk_cmdline_join_quoted(const char* program, const char* const* arguments);
char16_t* btk_cmdline_join_quoted_w(const char16_t* program, const char16_t* const* arguments);

bool btk_has_space(const char* text);
bool btk_has_space_w(const char16_t* text);
