#include "toolkit/runtime/process_functions.h"

#include "platform/win/console.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"

using win::Handle;

namespace {

constexpr uint32_t kEndedCode = 2;
constexpr uint32_t kUnknownCode = 0xFFFFFFFF;

bool killProcess(Handle process) { return win::TerminateProcess(process, kEndedCode); }

bool openProcess(Handle* process, uint32_t id) {
  *process = win::OpenProcess(id);
  return *process != win::NO_HANDLE;
}

bool signalGroup(uint32_t group) {
  return win::GenerateConsoleCtrlEvent(win::CONSOLE_BREAK, group);
}

bool waitForProcess(Handle process, uint32_t* code, bool wait, bool close) {
  const uint32_t limit = wait ? win::FOREVER : 0;
  if (win::WaitForSingleObject(process, limit) != win::WAIT_DONE) return false;
  if (code && !win::GetExitCodeProcess(process, code)) *code = kUnknownCode;
  if (close) win::CloseHandle(process);
  return true;
}

bool exists(Handle process) { return win::WaitForSingleObject(process, 0) == win::WAIT_TIMED_OUT; }

}  // namespace

const btkProcessFunctions btkDefaultProcessFunctions = {
    .kill = killProcess,
    .open = openProcess,
    .close = win::CloseHandle,
    .signal = signalGroup,
    .canWait = [](Handle) { return true; },
    .wait = waitForProcess,
    .checkExist = exists,
    .checkZombie = [](Handle) { return false; },
    .getCurrent = [] { return win::THIS_PROCESS; },
    .getCurrentId = win::GetCurrentProcessId,
};

namespace {
constinit const btkProcessFunctions* functionsInUse = &btkDefaultProcessFunctions;
}

const btkProcessFunctions& btk_process_functions() { return *functionsInUse; }
void btk_set_process_functions(const btkProcessFunctions* replacement) {
  functionsInUse = replacement ? replacement : &btkDefaultProcessFunctions;
}
