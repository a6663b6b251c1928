// Starting programs, either with separate arguments or with a command line.
//
// Separate arguments reach the program unchanged, even with quotes and blanks. A command line is
// split by the rules of platform/win/process.h, or by the shell.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/status.h"
#include "toolkit/processes/env_block.h"

// Ways of opening a file, for btk_file_access_check. That function returns whether the user may
// open the file in this way. It returns false if the file doesn't exist.
enum btkFileRight : uint32_t {
  BTK_MAY_READ = 0x80000000,
  BTK_MAY_WRITE = 0x40000000,
  BTK_MAY_RUN = 0x20000000,
  BTK_MAY_ALL = 0x10000000,
};
bool btk_file_access_check(const char16_t* path, uint32_t rights);

enum btkSpawnFlag : uint32_t {
  BTK_SPAWN_CONSOLE = 1,  // checks BTK_SPAWN_CONSOLE_MODE, but has no other effect here
  BTK_SPAWN_SHELL = 2,    // the shell runs the command line, or the program with its arguments
  // The child belongs to the same process group as this process. Without this flag, an interrupt
  // from the keyboard doesn't reach it, unless its standard input is a terminal.
  BTK_SPAWN_SAME_GROUP = 4,
  BTK_SPAWN_NO_HANDLES = 0x10,  // has no effect: a child gets only its three standard streams
  // The argument `input` becomes the standard input of the child. The next two flags do the same
  // for `output` and `errors`.
  BTK_SPAWN_INPUT = 0x20,
  BTK_SPAWN_OUTPUT = 0x40,
  BTK_SPAWN_ERRORS = 0x80,
  BTK_SPAWN_CONSOLE_MODE = 0x700,  // must be 0, 0x100, 0x200 or 0x400
  BTK_SPAWN_JOIN = 0x800,          // joins program and arguments to a command line, without quotes
};

// The functions below start a program. The caller has to close the handle `process`; `process` and
// `id` may be null. `environment` is any array of NAME=value texts; null means the environment of
// this process.
btkStatus btk_process_spawn(win::Handle* process, uint32_t* id, const char* command,
                            const char* folder, btkEnvBlock environment, win::Handle input,
                            win::Handle output, win::Handle errors, uint32_t flags);
btkStatus btk_process_spawn_w(win::Handle* process, uint32_t* id, const char16_t* command,
                              const char16_t* folder, btkEnvBlockW environment, win::Handle input,
                              win::Handle output, win::Handle errors, uint32_t flags);
btkStatus btk_process_spawn_argv(win::Handle* process, uint32_t* id, const char* program,
                                 const char* const* arguments, const char* folder,
                                 btkEnvBlock environment, win::Handle input, win::Handle output,
                                 win::Handle errors, uint32_t flags);
btkStatus btk_process_spawn_argv_w(win::Handle* process, uint32_t* id, const char16_t* program,
                                   const char16_t* const* arguments, const char16_t* folder,
                                   btkEnvBlockW environment, win::Handle input, win::Handle output,
                                   win::Handle errors, uint32_t flags);
