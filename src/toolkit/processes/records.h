// Processes and threads in records, of which several are waited for together. Further processes: primitives.h.
#pragma once

#include <cstdint>

#include "platform/win/thread.h"

enum btkProcKind : int32_t { BTK_PROC_PROCESS = 1, BTK_PROC_THREAD = 2 };

struct btkProc {
  int32_t kind;
  uint32_t id;
  win::Handle handle;
};

// Null when there is no such process.
btkProc* zem_open_proc(uint32_t id);
int32_t zem_proc_exists(uint32_t id);  // 1 or 0
void zem_free_proc(btkProc** proc);    // the process goes on

// Null when the system has no room for another thread. Kind BTK_PROC_PROCESS is a serious error.
btkProc* zem_create_thread(int32_t kind, win::ThreadFunction function, void* argument);
[[noreturn]] void zem_exit_thread(uint32_t code);

bool zem_proc_running(const btkProc* proc);
bool zem_kill_proc(const btkProc* proc);    // its exit code is -1
uint32_t zem_proc_id(const btkProc* proc);  // null: this process

// Waits until one of them has ended and answers its index, or -1 with a message. 1 to 1000 of them.
int32_t zem_wait_for_subproc(int32_t count, btkProc* const* procs, uint32_t* code);
