/*
 * Determines where the traceback of a crash goes and writes the lines at its top. The path is
 * built from the name, the time setting and the current folder, then kept until SetTraceName
 * discards it or RefreshTracePath replaces it. The crash hook, TraceThread, asks for that path and
 * passes it on to the traceback writer. The header's default texts are kept apart from the path,
 * in fixed buffers that need no heap memory.
 */
#include "toolkit/processes/trace_log.h"

#include <cstdlib>
#include <mutex>

#include "platform/plat/lasting.h"
#include "platform/win/thread.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/start.h"
#include "toolkit/paths/entry.h"
#include "toolkit/processes/traceback.h"
#include "toolkit/runtime/table.h"
#include "toolkit/time/calendar.h"

namespace {

// The mutex guards all other fields. `path` may only be used as it is while `isFound` is true.
struct Settings {
  std::mutex mutex;
  btkString name = "traceback";
  bool hasTime = false;
  btkString path;
  bool isFound = false;
};
plat::Lasting<Settings> settings;

struct ShortText {
  char text[32];
  // Copies the text, so the caller's may go away afterwards. Null is stored as "", which still
  // counts as a text in the header, except for the exit status.
  void set(const char* value) { snprintf(text, sizeof(text), "%s", value ? value : ""); }
};
constinit ShortText datecodeText = {"NA"}, machineText = {"NA"}, processText = {"NA"};
constinit ShortText exitStatus = {""};
void (*headerHook)() = nullptr;

btkString currentTime(const char* format) {
  btkTime now;
  btkString text;
  return *btk_time_format(btk_time_now(&now), &text, format, false);
}

// The caller must hold the mutex.
void findPath(Settings* all) {
  // If the variable is set, it overrides SetTraceName: a value other than 1 turns the time off
  // again.
  if (const char* option = btk_getenv("ZOK_TRACELOG_OPT")) all->hasTime = atoi(option) == 1;
  // Works on a copy, since otherwise each new search would append another time to the stored name.
  btkString name = all->name;
  if (all->hasTime) name += "_" + currentTime("%y_%m_%d_%H_%M");
  btkFSEntry file;
  file.SetToCurrentDirectory();
  file /= btkFSEntry(name + ".log");
  all->path = file.MB();
}

}  // namespace

// ---- The file

void SetTraceName(const char* name, int32_t hasTime) {
  Settings& all = *settings;
  const std::lock_guard lock(all.mutex);
  if (hasTime == 1) all.hasTime = true;
  if (name) all.name = btkString("traceback_") + name;
  // Makes the next TracePath build the path from the new name.
  all.isFound = false;
}

btkString TracePath() {
  Settings& all = *settings;
  const std::lock_guard lock(all.mutex);
  if (!all.isFound) findPath(&all);
  all.isFound = true;
  return all.path;
}

btkString RefreshTracePath() {
  Settings& all = *settings;
  const std::lock_guard lock(all.mutex);
  findPath(&all);
  return all.path;
}

void InstallTraceHook() {
  btk_ensure_initialized();
  btk_set_traceback_hook_ex(TraceThread, false);
  TracePath();  // determines the path now, because there may be no memory for it after a crash
}

namespace {
// After a crash, a hook writes a file that describes it. Installs this hook when this library is
// loaded. Doesn't determine the path of the file yet, because the current folder may still change.
// The path is determined when the first thread starts.
__attribute__((constructor)) void traceFromTheStart() {
  btk_ensure_initialized();
  btk_set_traceback_hook_ex(TraceThread, false);
}
}  // namespace

// `exception` may be null; the file then says that there is no proper information. The four null
// texts leave their lines out of the header.
void TraceThread(void* exception) {
  btk_traceback_exception(static_cast<const win::Failure*>(exception), TracePath(),
                          win::GetCurrentThreadId(), nullptr, nullptr, nullptr, nullptr);
}

// ---- Its header

void WriteTraceHeader(FILE* stream, const char* buildTime, const char* kind, const char* datecode,
                      const char* machineType, const char* processId, const char* release,
                      const char* productVersion, const char* productTitle, const char* trail) {
  constexpr const char* kLine = "-------------------------------------------------\n";
  const auto write = [&](const char* format, const char* text) {
    if (text) fprintf(stream, format, text);
  };
  fputs(kLine, stream);
  // The temporary string lives until `write` returns, so its text stays valid while it is printed.
  write("The trace creation timestamp is: %s\n", currentTime(nullptr));
  write("The executable build timestamp is: %s\n", buildTime);
  write("The datecode is: %s\n", datecode ? datecode : datecodeText.text);
  write("The zem machine type is: %s\n", machineType ? machineType : machineText.text);
  write("The process ID is: %s\n", processId ? processId : processText.text);
  write("The traceback type is : %s\n", kind ? kind : "CRASH");
  // The hook gets no stream. Its place is fixed, after the traceback type and before the exit
  // status.
  if (headerHook) headerHook();
  // An empty status becomes null here, so its line is left out until SetLoggerExitStatus sets a
  // text.
  write("The logger exit status is: %s\n", exitStatus.text[0] ? exitStatus.text : nullptr);
  write("The Trail is: %s\n", trail);
  write("The release is: %s\n", release);
  write("The product version is: %s\n", productVersion);
  write("The product title is: %s\n", productTitle);
  fputs(kLine, stream);
}

void SetTraceHeaderDefaults(const char* datecode, const char* machineType, const char* processId) {
  datecodeText.set(datecode);
  machineText.set(machineType);
  processText.set(processId);
}

void SetLoggerExitStatus(const char* status) { exitStatus.set(status); }
void SetTraceHeaderHook(void (*hook)()) { headerHook = hook; }
