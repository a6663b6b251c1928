/*
 * Wraps the default process functions and some system calls, so that a recording stores their
 * results and a replay takes the results from there without touching other processes. Calls that
 * give only true or false go through recorded(); those with further results, such as an exit code
 * or a text, list these in their own record function. If btkSbController::Instance() gives no
 * controller, the wrapped function is called directly. In a replay, a single substitute number
 * serves as the handle of the processes that are opened.
 */
#include "toolkit/sandbox/processes.h"

#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "toolkit/sandbox/recording.h"

using win::Handle;

namespace {

constexpr Handle kSubstitute{kSbSubstitute};

// Returns true if this call is answered from a recording. Calls that are made inside another
// recorded call reach the system even in a replay.
bool isReplay() { return btkSbController::Instance() && btkSbIsReplay(); }

// Makes a call whose result is true or false, and records it.
template <class Operation>
bool recorded(const char* name, const Operation& operation) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return operation();
  bool result = false;
  const std::string log = std::string(name) + "()";
  controller->Call(
      name, &log, [&] { result = operation(); },
      [&](btkSbRecord& record) {
        // Stores the result in a recording. In a replay, which doesn't run the operation, this
        // fills in `result`.
        record.tag(result);
        record.errors();
      });
  return result;
}

bool kill(Handle process) {
  return recorded("Process_Kill", [=] { return btkDefaultProcessFunctions.kill(process); });
}

bool open(Handle* process, uint32_t id) {
  const bool result =
      recorded("Process_Open", [=] { return btkDefaultProcessFunctions.open(process, id); });
  // The operation that would set the handle isn't run in a replay, so it is set here, according to
  // the recorded result.
  if (isReplay()) *process = result ? kSubstitute : win::NO_HANDLE;
  return result;
}

bool close(Handle process) {
  // The substitute belongs to no real process, so a replay reports success without a system call.
  // Other handles are really closed.
  return (isReplay() && process == kSubstitute) || btkDefaultProcessFunctions.close(process);
}

bool signal(uint32_t group) {
  return recorded("Process_Signal", [=] { return btkDefaultProcessFunctions.signal(group); });
}

bool canWait(Handle process) {
  return recorded("Process_CanWait", [=] { return btkDefaultProcessFunctions.canWait(process); });
}

// `closes` reaches the default function only if that runs, so a replay has to act on it
// separately.
bool wait(Handle process, uint32_t* code, bool waits, bool closes) {
  const auto wait = [&] { return btkDefaultProcessFunctions.wait(process, code, waits, closes); };
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return wait();
  bool result = false;
  const std::string log = "Process_Wait()";
  controller->Call(
      "Process_Wait", &log, [&] { result = wait(); },
      [&](btkSbRecord& record) {
        record.optionalBlock(code, sizeof(*code));
        record.tag(result);
        record.errors();
        // A replay has real threads, too, so the handle of a thread has to be closed.
        if (record.isReading() && result && closes) close(process);
      });
  return result;
}

bool checkExist(Handle process) {
  return recorded("Process_CheckExist",
                  [=] { return btkDefaultProcessFunctions.checkExist(process); });
}

bool checkZombie(Handle process) {
  return recorded("Process_CheckZombie",
                  [=] { return btkDefaultProcessFunctions.checkZombie(process); });
}

// Needs no record, since a replay answers with a constant. It equals the handle that open() gives
// then, so handles don't tell processes apart in a replay.
Handle getCurrent() { return isReplay() ? kSubstitute : btkDefaultProcessFunctions.getCurrent(); }

uint32_t getCurrentId() {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return btkDefaultProcessFunctions.getCurrentId();
  uint32_t id = 0;
  const std::string log = "Process_GetCurrentId()";
  controller->Call(
      "Process_GetCurrentId", &log, [&] { id = btkDefaultProcessFunctions.getCurrentId(); },
      [&](btkSbRecord& record) {
        record.number(id);
        record.errors();
      });
  return id;
}

}  // namespace

bool btkSbTerminateProcess(Handle process, uint32_t code) {
  return recorded("TerminateProcess", [=] { return win::TerminateProcess(process, code); });
}

bool btkSbGetExitCodeProcess(Handle process, uint32_t* code) {
  bool result = false;
  btkSbCall(
      "GetExitCodeProcess", [&] { result = win::GetExitCodeProcess(process, code); },
      [&](btkSbRecord& record) {
        record.tag(result);
        // The code is recorded even if the call has failed, so `code` must not be null.
        record.number(*code);
        record.errors();
      });
  return result;
}

// A replay returns the recorded text without calling `ask`.
std::string btkSbProcessText(const char* call, Handle process, std::string (*ask)(Handle process)) {
  std::string text;
  btkSbCall(
      call, [&] { text = ask(process); },
      [&](btkSbRecord& record) {
        record.text(text);
        record.errors();
      });
  return text;
}

// Designated initializers must keep the order in which btkProcessFunctions declares its members.
const btkProcessFunctions btkSbProcessFunctions = {
    .kill = kill,
    .open = open,
    .close = close,
    .signal = signal,
    .canWait = canWait,
    .wait = wait,
    .checkExist = checkExist,
    .checkZombie = checkZombie,
    .getCurrent = getCurrent,
    .getCurrentId = getCurrentId,
};
