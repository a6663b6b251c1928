// Running commands: in the foreground or background, directly or through the shell. Only programs
// outside the repository use this header.
//
// Formats are those of runtime/print.h. A command of more than 2047 bytes isn't run. The shell
// interprets the whole command, so never put text from outside into it; pass such text as a
// separate argument (spawn.h).
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/strings/string.h"

// ---- Starting programs. The functions return 1 when the program was started, else 0

// Starts a program, through the shell if `byShell` is set. Returns 1 if it was started, else 0.
// With `wait`, waits for its end, and `status` gets its exit code. With `inTemp`, the program runs
// in the folder for temporary files.
int32_t btk_run_process(const char* command, bool wait, bool byShell, bool inTemp, int32_t* status);

// Starts a program whose name may contain blanks. Returns 1 if it was started, else 0. If `program`
// is null, the first word of `arguments` is the program. On failure `status` gets the system's
// error number, or -2 if `program` is given together with `byShell`, which isn't supported.
int32_t btk_run_program(const char* program, const char* arguments, bool wait, bool byShell,
                        bool inTemp, int32_t* status);

int32_t btk_run_command_shell(const char* command, bool wait, bool byShell);

// Runs the command in the shell and waits for its end. `code` gets its exit code. Returns 1 if the
// command was started, else 0.
int32_t btk_run_via_temp_batch(const char* command, int32_t* code);

// Starts a program in the background, where an interrupt from the keyboard doesn't reach it. With
// `inTemp`, the program runs in the folder for temporary files. Returns 1 if it was started, else
// 0.
int32_t btk_run_detached(const char* command, bool byShell, bool inTemp);
// Starts a program in the background, where an interrupt from the keyboard doesn't reach it.
// Returns the handle of the program, or NO_HANDLE on failure.
win::Handle btk_run_detached_handle(const char* command, bool byShell);

using btkCommandHook = void (*)();
// These two functions set functions that are called before and after a program is started, except
// by btk_run_via_temp_batch and btk_run_detached. Null removes the function that was set before.
// They return `hook`.
btkCommandHook btk_set_command_start_hook(btkCommandHook hook);
btkCommandHook btk_set_command_end_hook(btkCommandHook hook);

// A function with ten arguments, by which the application can be told of events of any kind. This
// library never calls it by itself. btk_call_event_hook passes its arguments to it, and does
// nothing if no function was set.
using btkEventHook = void (*)(void*, void*, void*, void*, void*, void*, void*, void*, void*, void*);
btkEventHook btk_set_event_hook(btkEventHook hook);  // returns `hook`
void btk_call_event_hook(void* a, void* b, void* c, void* d, void* e, void* f, void* g, void* h,
                         void* i, void* j);

// ---- Running commands. The functions return the exit code, or -1 if there is none

enum btkCommandMode : int32_t {
  BTK_COMMAND_WAIT = 1,
  BTK_COMMAND_BACKGROUND = 2,  // returns 0 when the command was started
  // Lets the application run the command, by calling the function that is bound to
  // "uit_system_call" (services/named_functions.h).
  BTK_COMMAND_APPLICATION = 3,
};
int32_t zem_run_command(const char* command, int32_t mode, int32_t* status);
int32_t zem_exec_command(int32_t mode, const char* format, ...);
// Runs a command in the way that `mode` tells (btkCommandMode). `status` may be null; it gets the
// exit code, or -1 if there is none. Returns 0 if the exit code is 0, else 100.
int32_t zem_system_call(int32_t* status, int32_t mode, const char* format, ...);
int32_t Dcl_com(const char* command);
// Runs a command with the application's function "uit_system_call", stores the result in `status`
// and returns 1. Returns 0 when there is no such function.
int32_t uit_system_call(const char* command, int32_t* status);

// The functions below return 1 when the command was started and 0 when not. If the format is
// invalid, zem_exec_command_new returns -1 and the others 0.
int32_t zem_exec_command_new(bool wait, const char* format, ...);  // through the shell
// Starts a command. If `wait` is set, waits for its end, and `status` gets the exit code. Otherwise
// `status` becomes 1 if the command was started, else 0. With `byShell` the command runs in the
// shell, but only if `wait` isn't set. With `inTemp` it runs in the folder for temporary files.
int32_t zem_exec_command_new(bool wait, bool byShell, bool inTemp, int32_t* status,
                             const char* format, ...);
int32_t zem_exec_background_shell(const char* format, ...);
// Starts a command in the background, in the folder for temporary files. Returns 1 if it was
// started, else 0.
int32_t zem_start_background_process(const char* format, ...);

// Runs a program and waits for it. Returns 0, or -1 when it can't be started. An exit code other
// than 0 is reported on standard error.
int32_t zem_spawn_for_version_check(const char* program, const char* const* arguments);
int32_t btk_spawn_command_line(const char* line);

int btk_run_configured_command();  // always -1: this build has no configured command

// Opens a file, or an address such as "https://…", with the program that the user's desktop has
// chosen for it. Returns 0, or 1 when the file doesn't exist or no program opens it.
int32_t Shell_Open(const char* document);

// ---- Texts of commands. The caller frees new texts with freemem

// Returns a copy of the command, which the caller frees with freemem. If the command begins with
// the path of an existing program and this path contains blanks, it is put in quotes.
char* btk_quote_command_path(const char* command);
char* btk_quote_if_blank(const char* text);  // a text that contains quotes isn't changed
bool btk_is_executable_file(const char* path);

// Replaces each %NAME% by the value of that environment variable. Unknown variables are left
// unchanged.
void btk_expand_percent_variables(const char* text, btkString* result);

inline constexpr size_t BTK_COMMAND_WORDS = 32;
inline constexpr size_t BTK_COMMAND_ROOM = 2078;
// Splits a line at blanks into `words`, which end with a null pointer and are stored in `buffer`.
// Returns 0, or -1 if there are too many words or the line is too long.
int32_t btk_split_command_line(const char* line, char* (&words)[BTK_COMMAND_WORDS],
                               char (&buffer)[BTK_COMMAND_ROOM]);
