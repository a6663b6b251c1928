#include "toolkit/processes/records.h"

#include <vector>

#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/serious_error.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/processes.h"

namespace {

constexpr int32_t kMostProcs = 1000;
constexpr uint32_t kKilledCode = 0xFFFFFFFF;

void close(const btkProc& proc) {
  proc.kind == BTK_PROC_PROCESS ? Process_Close(proc.handle) : win::CloseHandle(proc.handle);
}

btkProc* recordOf(const btkProc& proc) {
  auto* record = static_cast<btkProc*>(getmem(sizeof(btkProc)));
  if (record) {
    *record = proc;
  } else {
    close(proc);
  }
  return record;
}

int32_t refuse(const char* reason) {
  msg_fatal("zem_wait_for_subproc", "%s", reason);
  return -1;
}

}  // namespace

btkProc* zem_open_proc(uint32_t id) {
  win::Handle handle;
  return Process_Open(&handle, id) ? recordOf({BTK_PROC_PROCESS, id, handle}) : nullptr;
}

int32_t zem_proc_exists(uint32_t id) {
  btkProc* proc = zem_open_proc(id);
  if (!proc) return 0;
  zem_free_proc(&proc);
  return 1;
}

void zem_free_proc(btkProc** proc) {
  if (!*proc) return;
  close(**proc);
  freemem(*proc);
  *proc = nullptr;
}

btkProc* zem_create_thread(int32_t kind, win::ThreadFunction function, void* argument) {
  if (kind != BTK_PROC_THREAD) {
    btk_serious_internal_error();
    return nullptr;
  }
  btkProc thread = {kind, 0, {}};
  if (!btkSbCreateThread(function, argument, &thread.handle)) return nullptr;
  thread.id = win::GetThreadId(thread.handle);
  return recordOf(thread);
}

void zem_exit_thread(uint32_t code) { win::ExitThread(code); }

bool zem_proc_running(const btkProc* proc) {
  const int32_t result = btk_event_timedwait(proc->handle, 0);
  if (result == BTK_E_SYSTEM_ERROR) btk_serious_internal_error();
  return result == BTK_E_TIMEDOUT;
}

bool zem_kill_proc(const btkProc* proc) {
  switch (proc->kind) {
    case BTK_PROC_PROCESS:
      return btkSbTerminateProcess(proc->handle, kKilledCode);
    case BTK_PROC_THREAD:
      return win::TerminateThread(proc->handle, kKilledCode);
    default:
      return false;
  }
}

uint32_t zem_proc_id(const btkProc* proc) { return proc ? proc->id : win::GetCurrentProcessId(); }

int32_t zem_wait_for_subproc(int32_t count, btkProc* const* procs, uint32_t* code) {
  if (count > kMostProcs) return refuse("too many processes.");
  if (count <= 0) return refuse("too few processes.");
  std::vector<win::Handle> handles;
  for (int32_t i = 0; i < count; i++) handles.push_back(procs[i]->handle);
  int32_t ended = -1;
  btkSbCall(
      "WaitForMultipleObjects",
      [&] { ended = win::WaitForAny(handles.data(), handles.size(), nullptr, 0, win::FOREVER); },
      [&](btkSbRecord& record) { record.number(ended); });
  if (ended < 0) return refuse("WaitForMultipleObjects () failed.");

  const btkProc& proc = *procs[ended];
  uint32_t own;
  if (!code) code = &own;
  if (proc.kind == BTK_PROC_THREAD) {
    win::WaitForSingleObject(proc.handle, win::FOREVER);  // a replay hasn't waited for it above
    if (!win::GetExitCodeThread(proc.handle, code)) refuse("GetExitCodeThread () failed.");
  } else if (!btkSbGetExitCodeProcess(proc.handle, code)) {
    refuse("GetExitCodeProcess () failed.");
  }
  return ended;
}
