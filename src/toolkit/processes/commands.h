// Commands: run now, in the background, or through the shell.
//
// Formats are those of runtime/print.h, and a command has 2047 bytes at most: a longer one isn't run. What comes from
// outside belongs into an argument of its own (spawn.h), since the shell reads a command as it stands.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/strings/string.h"

// ---- Launchers. 1 when the program was started, else 0

// After `wait`, the status is the exit code. In the folder for temporary files, if `inTemp` is set.
int32_t btk_run_process(const char* command, bool wait, bool byShell, bool inTemp, int32_t* status);

// A program whose name may hold blanks; null when it is the first word of the arguments. The status of a failure is
// the system's reason, or -2 for a program that the shell is to run.
int32_t btk_run_program(const char* program, const char* arguments, bool wait, bool byShell,
                        bool inTemp, int32_t* status);

int32_t btk_run_command_shell(const char* command, bool wait, bool byShell);

int32_t btk_run_via_temp_batch(const char* command, int32_t* code);  // by the shell, to its end

// In the background: an interrupt from the keyboard doesn't reach it.
int32_t btk_run_detached(const char* command, bool byShell, bool inTemp);
win::Handle btk_run_detached_handle(const char* command, bool byShell);  // or NO_HANDLE

// Around each launch, but for the last three. Null takes one away; they answer the hook.
using btkCommandHook = void (*)();
btkCommandHook btk_set_command_start_hook(btkCommandHook hook);
btkCommandHook btk_set_command_end_hook(btkCommandHook hook);

// For an application's own events, which nobody here raises. The hook gets what the call got; without one, nothing
// happens.
using btkEventHook = void (*)(void*, void*, void*, void*, void*, void*, void*, void*, void*, void*);
btkEventHook btk_set_event_hook(btkEventHook hook);  // answers it
void btk_call_event_hook(void* a, void* b, void* c, void* d, void* e, void* f, void* g, void* h,
                         void* i, void* j);

// ---- Commands and their exit codes; -1 when there is none

enum btkCommandMode : int32_t {
  BTK_COMMAND_WAIT = 1,
  BTK_COMMAND_BACKGROUND = 2,  // 0 when it was started
  BTK_COMMAND_APPLICATION =
      3,  // by the function that is bound to "uit_system_call" (report/named_functions.h)
};
int32_t zem_run_command(const char* command, int32_t mode, int32_t* status);
int32_t zem_exec_command(int32_t mode, const char* format, ...);
int32_t zem_system_call(int32_t* status, int32_t mode, const char* format, ...);  // 0, or 100
int32_t Dcl_com(const char* command);
int32_t uit_system_call(const char* command, int32_t* status);  // 0 when no function is bound

// As the launchers answer.
int32_t zem_exec_command_new(bool wait, const char* format, ...);  // by the shell
// By the shell only without `wait`.
int32_t zem_exec_command_new(bool wait, bool byShell, bool inTemp, int32_t* status,
                             const char* format, ...);
int32_t zem_exec_background_shell(const char* format, ...);
int32_t zem_start_background_process(const char* format, ...);  // in the folder for temporary files

// Waits for the program. 0, or -1 when it can't be started; an exit code that isn't 0 is reported on standard error.
int32_t zem_spawn_for_version_check(const char* program, const char* const* arguments);
int32_t btk_spawn_command_line(const char* line);

int btk_run_configured_command();  // -1: this build has none

// ---- Texts of commands. New texts are for freemem

// In quotes, if the command begins with the path of a program that holds blanks.
char* btk_quote_command_path(const char* command);
char* btk_quote_if_blank(const char* text);  // one with quotes stays as it is
bool btk_is_executable_file(const char* path);

void btk_expand_percent_variables(const char* text, btkString* result);  // unknown names stay

// The words between blanks, with a null behind them. -1 when there are too many, or the line is too long.
inline constexpr size_t BTK_COMMAND_WORDS = 32;
inline constexpr size_t BTK_COMMAND_ROOM = 2078;
int32_t btk_split_command_line(const char* line, char* (&words)[BTK_COMMAND_WORDS],
                               char (&buffer)[BTK_COMMAND_ROOM]);
