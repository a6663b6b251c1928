#include "toolkit/processes/start.h"

#include "platform/win/crt.h"
#include "platform/win/handle.h"

namespace {

const char* folderOf(const btkStart& start) {
  return start.folder && *start.folder ? start.folder : nullptr;
}

uint32_t flagsOf(const btkStart& start) { return start.ownGroup ? win::NEW_PROCESS_GROUP : 0; }

bool handOver(const win::ProcessInformation& child, win::Handle* process, uint32_t* id) {
  if (id) *id = child.id;
  if (process) {
    *process = child.process;
  } else {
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
    for (const std::string& variable : *start.environment) variables += variable + '\0';
  }
  win::ProcessInformation child;
  return win::CreateProcessA(nullptr, line.c_str(), flagsOf(start),
                             start.environment ? variables.c_str() : nullptr, folderOf(start),
                             &start.streams, &child) &&
         handOver(child, process, id);
}

bool btkStartWords(const std::vector<std::string>& words, const btkStart& start,
                   win::Handle* process, uint32_t* id) {
  win::ProcessInformation child;
  return win::CreateProcessOf(words, flagsOf(start), start.environment, folderOf(start),
                              &start.streams, &child) &&
         handOver(child, process, id);
}
