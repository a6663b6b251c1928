// Basic functions for processes, threads, pipes and events, used by the modules above.
//
// Operations on processes are called through a table of functions (runtime/process_functions.h).
#pragma once

#include <cstdint>

#include "platform/win/thread.h"
#include "toolkit/time/time.h"

// ---- Processes

bool Process_Kill(win::Handle process);
bool Process_Open(win::Handle* process, uint32_t id);
bool Process_Close(win::Handle process);
bool Process_Signal(uint32_t group);
bool Process_CanWait(win::Handle process);
bool Process_Wait(win::Handle process, uint32_t* code, bool wait, bool close);
bool Process_CheckZombie(win::Handle process);
uint32_t Process_GetCurrentId();
uint32_t Process_GetParentId();

bool Process_IsRunning(win::Handle process);
bool Process_HasExited(win::Handle process);
int32_t Process_State(win::Handle process);  // 0: doesn't exist, -1: zombie, 1: running

enum btkProcessCreation : uint32_t {
  BTK_PROCESS_HIDDEN = 1,  // has no effect: there are no windows here
  // The process gets a process group of its own, so that Process_Signal reaches only this process
  // and its children.
  BTK_PROCESS_GROUP = 2,
  BTK_PROCESS_SHELL = 4,
  BTK_PROCESS_NO_HANDLES = 8,  // doesn't pass on the given streams
};
// Starts a process. Where a stream is INVALID_HANDLE, it uses that of this process. The caller has
// to close the process handle. `process` and `id` may be null.
bool Process_Create(win::Handle* process, uint32_t* id, const char* command, const char* folder,
                    win::Handle input, win::Handle output, win::Handle errors, uint32_t flags);

// ---- Command lines

// Returns a command line that runs `command` in the shell: "/bin/sh /e:8196 /c COMMAND". The caller
// frees it with btk_free.
char* Process_ComspecCommand(const char* command);

// Splits a command line into words and returns them as an array, which ends with a null pointer.
// The caller frees the array with btk_free. The words are stored in `line`, which is changed. A
// word that begins with a quote extends to the next quote of the same kind.
char** Process_SplitCommandLine(char* line, int32_t* count);
void Process_NormalizeCommandLine(char* line);  // same as btk_cmdline_normalize (command_line.h)

// ---- This process

void Process_InstallStopHandler(void (*handler)(int32_t signal));  // for SIGINT and SIGTERM
bool Process_PutEnv(const char* name, const char* value);

// ---- Pipes and streams

bool Pipe_Create(win::Handle* writeEnd, win::Handle* readEnd, bool inheritable);

// Returns whether a pipe has data. Also true when the pipe has ended; reading then returns 0 bytes.
bool Pipe_HasOutput(win::Handle readEnd);
bool Pipe_WaitOutput(win::Handle readEnd, const btkTimeVal& timeOut);

// The two functions below aren't supported on this system: they call btk_abort.
bool Pipe_CheckOutput();
bool StdStream_CheckOutput();

bool StdStream_HasConsoleKey(win::Handle console);
// The three functions below return a new handle for a standard stream of this process. The caller
// closes it; the stream itself remains open.
win::Handle StdStream_Input();
win::Handle StdStream_Output();
win::Handle StdStream_Error();

int64_t Handle_Read(win::Handle handle, void* buffer, uint32_t count);  // -1 on failure
int64_t Handle_Write(win::Handle handle, const void* buffer, uint32_t count);
bool Handle_MakeInheritable(win::Handle* duplicate, win::Handle handle);
bool Handle_Close(win::Handle handle);

// ---- Events. An event remains set until it is reset

win::Handle Event_Create(bool isSet);
bool Event_Set(win::Handle event);
bool Event_Reset(win::Handle event);
bool Event_Close(win::Handle event);
bool Event_IsSet(win::Handle event);
bool Event_Wait(win::Handle event, double seconds);  // a negative time means no limit

// ---- Threads with an exit code

// Creates a thread and returns its handle, or INVALID_HANDLE on failure.
win::Handle CreateStrictThread(win::ThreadFunction function, void* argument);
void WaitStrictThread(win::Handle thread, uint32_t* code);
bool CheckStrictThread(win::Handle thread, uint32_t* code);  // false while the thread is running
bool JoinStrictThread(win::Handle thread, uint32_t* code, bool wait);
bool StrictThreadEnded(win::Handle thread);
void FreeStrictThread(win::Handle thread);  // only for a thread that has ended
