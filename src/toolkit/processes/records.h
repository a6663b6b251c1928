// Describes processes and threads by the same struct, so that several of them can be waited for at
// once. More functions for processes are in primitives.h.
#pragma once

#include <cstdint>

#include "platform/win/thread.h"

enum btkProcKind : int32_t { BTK_PROC_PROCESS = 1, BTK_PROC_THREAD = 2 };

struct btkProc {
  int32_t kind;
  uint32_t id;
  win::Handle handle;
};

// Finds a running process by its id. Returns a btkProc, which contains the id and a handle, or null
// if there is no such process. The caller frees it with zem_free_proc.
btkProc* zem_open_proc(uint32_t id);
int32_t zem_proc_exists(uint32_t id);  // returns 1 or 0
void zem_free_proc(btkProc** proc);    // the process continues to run

// Creates a thread. Returns a btkProc, which contains its id and its handle, or null if the system
// has no resources for another thread. `kind` has to be BTK_PROC_THREAD; any other value is
// reported as a serious internal error.
btkProc* zem_create_thread(int32_t kind, win::ThreadFunction function, void* argument);
[[noreturn]] void zem_exit_thread(uint32_t code);

bool zem_proc_running(const btkProc* proc);
bool zem_kill_proc(const btkProc* proc);    // the exit code is then -1
uint32_t zem_proc_id(const btkProc* proc);  // null means this process

// Waits until one of the processes or threads has ended, and returns its index in `procs`; `code`
// gets its exit code. On failure prints a message and returns -1. `count` is 1 to 1000.
int32_t zem_wait_for_subproc(int32_t count, btkProc* const* procs, uint32_t* code);
