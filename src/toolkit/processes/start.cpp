/*
 * Creates processes from a command line or from separate words, by the same path for both. Each
 * public function packs its own system call into a lambda, and hasStarted runs that lambda through
 * the sandbox controller before it hands out the handle and the id. On failure, neither output is
 * written, so callers must look at the result first.
 */
#include "toolkit/processes/start.h"

#include <unistd.h>

#include "platform/win/crt.h"
#include "platform/win/handle.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/handles.h"

namespace {

const char* folderOf(const btkStart& start) {
  return start.folder && *start.folder ? start.folder : nullptr;
}

uint32_t flagsOf(const btkStart& start) {
  const win::Handle input = start.streams.input;
  const auto isAtTerminal = [&] {
    const bool isGiven = start.streams.hasStreams && input != win::INVALID_HANDLE;
    return isatty(isGiven ? win::DescriptorOf(input) : STDIN_FILENO) == 1;
  };
  // The terminal is only looked at for OwnUnlessAtTerminal, because the other two groups settle
  // the answer first.
  const bool isOwn = start.group == btkGroup::Own ||
                     (start.group == btkGroup::OwnUnlessAtTerminal && !isAtTerminal());
  return isOwn ? win::NEW_PROCESS_GROUP : 0;
}

// Starts a program by calling `start`, and returns whether that succeeded. When a recorded run is
// replayed, no program is started: the result and the process id come from the recording.
template <class Operation>
bool hasStarted(const Operation& start, win::Handle* process, uint32_t* id) {
  win::ProcessInformation child = {};
  bool result = false;
  btkSbCall(
      "CreateProcess", [&] { result = start(&child); },
      [&](btkSbRecord& record) {
        record.number(result);
        record.number(child.id);
        record.errors();
        // A replay has no real process, so a successful one gets a substitute handle to give to
        // the caller.
        if (record.isReading() && result) child.process = win::Handle{kSbSubstitute};
      });
  if (!result) return false;
  if (id) *id = child.id;
  if (process) {
    *process = child.process;
  } else {
    // Without `process`, nobody else could close this handle.
    win::CloseHandle(child.process);
  }
  return true;
}

}  // namespace

bool btkStartLine(const char* command, bool byShell, const btkStart& start, win::Handle* process,
                  uint32_t* id) {
  const std::string line = (byShell ? win::getenv("COMSPEC") + std::string(" /c ") : "") + command;
  std::string variables;
  if (start.environment) {
    // "A=1" and "B=2" become "A=1\0B=2\0". The zero that c_str() adds then ends the whole block.
    for (const std::string& variable : *start.environment) variables += variable + '\0';
  }
  const auto create = [&](win::ProcessInformation* child) {
    return win::CreateProcessA(nullptr, line.c_str(), flagsOf(start),
                               start.environment ? variables.c_str() : nullptr, folderOf(start),
                               &start.streams, child);
  };
  return hasStarted(create, process, id);
}

bool btkStartWords(const std::vector<std::string>& words, const btkStart& start,
                   win::Handle* process, uint32_t* id) {
  const auto create = [&](win::ProcessInformation* child) {
    return win::CreateProcessOf(words, flagsOf(start), start.environment, folderOf(start),
                                &start.streams, child);
  };
  return hasStarted(create, process, id);
}
