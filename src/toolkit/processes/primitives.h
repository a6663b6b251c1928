// Processes, threads, pipes and events, as the rooms above start, watch and end them.
//
// What is done to a process goes through a table of functions, which a recording can replace.
#pragma once

#include <cstdint>

#include "platform/win/thread.h"
#include "toolkit/core/time.h"

// ---- Processes

struct btkProcessFunctions {
  bool (*kill)(win::Handle process);  // its exit code is 2
  bool (*open)(win::Handle* process, uint32_t id);
  bool (*close)(win::Handle process);
  bool (*signal)(uint32_t group);  // to a process with a group of its own, and to its children
  bool (*canWait)(win::Handle process);
  // False while it runs. Else the exit code is stored, all ones when only the parent may know it.
  bool (*wait)(win::Handle process, uint32_t* code, bool wait, bool close);
  bool (*checkExist)(win::Handle process);
  bool (*checkZombie)(win::Handle process);
  win::Handle (*getCurrent)();
  uint32_t (*getCurrentId)();
};
extern const btkProcessFunctions btkDefaultProcessFunctions;
// Before and after the threads that use them. Null brings the default ones back.
void btk_set_process_functions(const btkProcessFunctions* functions);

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
int32_t Process_State(win::Handle process);  // 0 gone, -1 a zombie, 1 running

enum btkProcessCreation : uint32_t {
  BTK_PROCESS_HIDDEN = 1,  // nothing has windows here
  BTK_PROCESS_GROUP = 2,   // so that Process_Signal reaches it alone
  BTK_PROCESS_SHELL = 4,
  BTK_PROCESS_NO_HANDLES = 8,  // the given streams aren't passed on
};
// INVALID_HANDLE passes on the stream of this process. The handle is the caller's; both results may be null.
bool Process_Create(win::Handle* process, uint32_t* id, const char* command, const char* folder,
                    win::Handle input, win::Handle output, win::Handle errors, uint32_t flags);

// ---- Command lines

// What has the shell run the command: "/bin/sh /e:8196 /c COMMAND", for btk_free.
char* Process_ComspecCommand(const char* command);

// The words, for btk_free, with a null behind them; they lie in the changed line. A quote at the start of a word holds
// it together up to the next of its kind.
char** Process_SplitCommandLine(char* line, int32_t* count);
void Process_NormalizeCommandLine(char* line);  // as btk_cmdline_normalize (command_line.h)

// ---- Of this process

void Process_InstallStopHandler(void (*handler)(int32_t signal));  // for SIGINT and SIGTERM
bool Process_PutEnv(const char* name, const char* value);

// ---- Pipes and streams

bool Pipe_Create(win::Handle* writeEnd, win::Handle* readEnd, bool inheritable);

// True at the end of the pipe, too: reading then gives 0 bytes.
bool Pipe_HasOutput(win::Handle readEnd);
bool Pipe_WaitOutput(win::Handle readEnd, const btkTimeVal& timeOut);

// Not there: they report it through btk_abort.
bool Pipe_CheckOutput();
bool StdStream_CheckOutput();

bool StdStream_HasConsoleKey(win::Handle console);
win::Handle StdStream_Input();  // each call gives a handle to be closed; the stream stays open
win::Handle StdStream_Output();
win::Handle StdStream_Error();

int64_t Handle_Read(win::Handle handle, void* buffer, uint32_t count);  // -1 for a failure
int64_t Handle_Write(win::Handle handle, const void* buffer, uint32_t count);
bool Handle_MakeInheritable(win::Handle* duplicate, win::Handle handle);
bool Handle_Close(win::Handle handle);

// ---- Events, which stay set until they are reset

win::Handle Event_Create(bool isSet);
bool Event_Set(win::Handle event);
bool Event_Reset(win::Handle event);
bool Event_Close(win::Handle event);
bool Event_IsSet(win::Handle event);
bool Event_Wait(win::Handle event, double seconds);  // below 0: without end

// ---- Threads with an exit code

win::Handle CreateStrictThread(win::ThreadFunction function, void* argument);  // or INVALID_HANDLE
void WaitStrictThread(win::Handle thread, uint32_t* code);
bool CheckStrictThread(win::Handle thread, uint32_t* code);  // false while it runs
bool JoinStrictThread(win::Handle thread, uint32_t* code, bool wait);
bool StrictThreadEnded(win::Handle thread);
void FreeStrictThread(win::Handle thread);  // one that has ended
