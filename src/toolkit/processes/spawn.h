// Starting programs: with their arguments, or with a command line.
//
// Arguments arrive as they were given, whatever quotes and blanks they hold. A command line is read by the rules of
// platform/win/process.h, or by the shell.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/status.h"
#include "toolkit/processes/env_block.h"

// Whether this user may open a file so. False when it is missing.
enum btkFileRight : uint32_t {
  BTK_MAY_READ = 0x80000000,
  BTK_MAY_WRITE = 0x40000000,
  BTK_MAY_RUN = 0x20000000,
  BTK_MAY_ALL = 0x10000000,
};
bool btk_file_access_check(const char16_t* path, uint32_t rights);

enum btkSpawnFlag : uint32_t {
  BTK_SPAWN_CONSOLE = 1,        // look at BTK_SPAWN_CONSOLE_MODE. There is one kind of console here
  BTK_SPAWN_SHELL = 2,          // which runs the line, or the program with its arguments
  BTK_SPAWN_SAME_GROUP = 4,     // else an interrupt from the keyboard doesn't reach it
  BTK_SPAWN_NO_HANDLES = 0x10,  // it never gets others than its three streams
  BTK_SPAWN_INPUT = 0x20,       // the given handles take the place of this process's streams
  BTK_SPAWN_OUTPUT = 0x40,
  BTK_SPAWN_ERRORS = 0x80,
  BTK_SPAWN_CONSOLE_MODE = 0x700,  // 0, 0x100, 0x200 or 0x400; others are refused
  BTK_SPAWN_JOIN = 0x800,          // program and arguments become a command line, without quotes
};

// The handle is the caller's; he may leave out both results. An environment is any array of NAME=value texts; null
// passes on that of this process.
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
