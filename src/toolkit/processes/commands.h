// Running commands: in the foreground or background, directly or through the shell.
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

// With `wait`, `status` gets the program's exit code. `inTemp` runs the program in the folder for
// temporary files.
int32_t btk_run_process(const char* command, bool wait, bool byShell, bool inTemp, int32_t* status);

// Starts a program whose name may contain blanks. If `program` is null, the first word of
// `arguments` is the program. On failure `status` gets the system's error number, or -2 if
// `program` is given together with `byShell`, which isn't supported.
int32_t btk_run_program(const char* program, const char* arguments, bool wait, bool byShell,
                        bool inTemp, int32_t* status);

int32_t btk_run_command_shell(const char* command, bool wait, bool byShell);

// Runs the command in the shell and waits for it.
int32_t btk_run_via_temp_batch(const char* command, int32_t* code);

// Start a program in the background, where an interrupt from the keyboard doesn't reach it.
int32_t btk_run_detached(const char* command, bool byShell, bool inTemp);
// Returns NO_HANDLE on failure.
win::Handle btk_run_detached_handle(const char* command, bool byShell);

using btkCommandHook = void (*)();
// Set hooks that are called before and after a program is started, except by the functions
// btk_run_via_temp_batch and btk_run_detached. Null removes a hook. Return the new hook.
btkCommandHook btk_set_command_start_hook(btkCommandHook hook);
btkCommandHook btk_set_command_end_hook(btkCommandHook hook);

// A hook for events of an application; this library never calls it. btk_call_event_hook passes its
// arguments to the hook, and does nothing if there is none.
using btkEventHook = void (*)(void*, void*, void*, void*, void*, void*, void*, void*, void*, void*);
btkEventHook btk_set_event_hook(btkEventHook hook);  // returns `hook`
void btk_call_event_hook(void* a, void* b, void* c, void* d, void* e, void* f, void* g, void* h,
                         void* i, void* j);

// ---- Running commands. The functions return the exit code, or -1 if there is none

enum btkCommandMode : int32_t {
  BTK_COMMAND_WAIT = 1,
  BTK_COMMAND_BACKGROUND = 2,  // returns 0 when the command was started
  // Calls the function that is bound to "uit_system_call" (services/named_functions.h).
  BTK_COMMAND_APPLICATION = 3,
};
int32_t zem_run_command(const char* command, int32_t mode, int32_t* status);
int32_t zem_exec_command(int32_t mode, const char* format, ...);
// Returns 0 if the exit code is 0, else 100.
int32_t zem_system_call(int32_t* status, int32_t mode, const char* format, ...);
int32_t Dcl_com(const char* command);
// Returns 0 when no function is bound.
int32_t uit_system_call(const char* command, int32_t* status);

// These functions return 1 when the command was started, 0 when not, and -1 for an invalid format.
int32_t zem_exec_command_new(bool wait, const char* format, ...);  // through the shell
// Ignores `byShell` if `wait` is true.
int32_t zem_exec_command_new(bool wait, bool byShell, bool inTemp, int32_t* status,
                             const char* format, ...);
int32_t zem_exec_background_shell(const char* format, ...);
// Runs in the folder for temporary files.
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

// If the command begins with the path of a program that contains blanks, puts that path in quotes.
char* btk_quote_command_path(const char* command);
char* btk_quote_if_blank(const char* text);  // a text that contains quotes isn't changed
bool btk_is_executable_file(const char* path);

// Unknown variables are left unchanged.
void btk_expand_percent_variables(const char* text, btkString* result);

inline constexpr size_t BTK_COMMAND_WORDS = 32;
inline constexpr size_t BTK_COMMAND_ROOM = 2078;
// Splits a line at blanks. The list of words ends with a null pointer. Returns 0, or -1 if there
// are too many words or the line is too long.
int32_t btk_split_command_line(const char* line, char* (&words)[BTK_COMMAND_WORDS],
                               char (&buffer)[BTK_COMMAND_ROOM]);
