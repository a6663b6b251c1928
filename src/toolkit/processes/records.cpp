#include "toolkit/processes/records.h"

#include <vector>

#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/serious_error.h"

namespace {

constexpr int32_t kMostProcs = 1000;
constexpr uint32_t kKilledCode = 0xFFFFFFFF;

btkProc* recordOf(const btkProc& proc) {
  auto* record = static_cast<btkProc*>(getmem(sizeof(btkProc)));
  if (record) {
    *record = proc;
  } else {
    win::CloseHandle(proc.handle);
  }
  return record;
}

int32_t refuse(const char* reason) {
  msg_fatal("zem_wait_for_subproc", "%s", reason);
  return -1;
}

}  // namespace

btkProc* zem_open_proc(uint32_t id) {
  const win::Handle handle = win::OpenProcess(id);
  return handle == win::NO_HANDLE ? nullptr : recordOf({BTK_PROC_PROCESS, id, handle});
}

int32_t zem_proc_exists(uint32_t id) {
  btkProc* proc = zem_open_proc(id);
  if (!proc) return 0;
  zem_free_proc(&proc);
  return 1;
}

void zem_free_proc(btkProc** proc) {
  if (!*proc) return;
  win::CloseHandle((*proc)->handle);
  freemem(*proc);
  *proc = nullptr;
}

btkProc* zem_create_thread(int32_t kind, win::ThreadFunction function, void* argument) {
  if (kind != BTK_PROC_THREAD) {
    btk_serious_internal_error();
    return nullptr;
  }
  btkProc thread = {kind, 0, {}};
  if (!win::CreateThread(function, argument, 0, &thread.handle, &thread.id)) return nullptr;
  return recordOf(thread);
}

void zem_exit_thread(uint32_t code) { win::ExitThread(code); }

bool zem_proc_running(const btkProc* proc) {
  const uint32_t result = win::WaitForSingleObject(proc->handle, 0);
  if (result == win::WAIT_FAILED) btk_serious_internal_error();
  return result == win::WAIT_TIMED_OUT;
}

bool zem_kill_proc(const btkProc* proc) {
  switch (proc->kind) {
    case BTK_PROC_PROCESS:
      return win::TerminateProcess(proc->handle, kKilledCode);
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
  const int32_t ended = win::WaitForAny(handles.data(), handles.size(), nullptr, 0, win::FOREVER);
  if (ended < 0) return refuse("WaitForMultipleObjects () failed.");

  const btkProc& proc = *procs[ended];
  uint32_t own;
  if (!code) code = &own;
  if (proc.kind == BTK_PROC_THREAD) {
    if (!win::GetExitCodeThread(proc.handle, code)) refuse("GetExitCodeThread () failed.");
  } else if (!win::GetExitCodeProcess(proc.handle, code)) {
    refuse("GetExitCodeProcess () failed.");
  }
  return ended;
}
