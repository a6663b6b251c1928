#include "toolkit/processes/primitives.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "platform/plat/text.h"
#include "platform/win/console.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"
#include "toolkit/core/abort.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/processes/command_line.h"
#include "toolkit/processes/start.h"
#include "toolkit/runtime/process_functions.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/services/signals.h"

using win::Handle;

namespace {

bool isReady(Handle handle, uint32_t milliseconds) {
  return win::WaitForSingleObject(handle, milliseconds) == win::WAIT_DONE;
}

}  // namespace

// ---- Processes

bool Process_Kill(Handle process) { return btk_process_functions().kill(process); }
bool Process_Open(Handle* process, uint32_t id) {
  return btk_process_functions().open(process, id);
}
bool Process_Close(Handle process) { return btk_process_functions().close(process); }
bool Process_Signal(uint32_t group) { return btk_process_functions().signal(group); }
bool Process_CanWait(Handle process) { return btk_process_functions().canWait(process); }
bool Process_Wait(Handle process, uint32_t* code, bool wait, bool close) {
  return btk_process_functions().wait(process, code, wait, close);
}
bool Process_CheckZombie(Handle process) { return btk_process_functions().checkZombie(process); }
uint32_t Process_GetCurrentId() { return btk_process_functions().getCurrentId(); }
uint32_t Process_GetParentId() { return static_cast<uint32_t>(getppid()); }

bool Process_IsRunning(Handle process) {
  return btk_process_functions().checkExist(process) &&
         !btk_process_functions().checkZombie(process);
}
bool Process_HasExited(Handle process) {
  return btk_process_functions().canWait(process)
             ? btk_process_functions().wait(process, nullptr, false, false)
             : !Process_IsRunning(process);
}
int32_t Process_State(Handle process) {
  if (!btk_process_functions().checkExist(process)) return 0;
  return btk_process_functions().checkZombie(process) ? -1 : 1;
}

bool Process_Create(Handle* process, uint32_t* id, const char* command, const char* folder,
                    Handle input, Handle output, Handle errors, uint32_t flags) {
  if (!command) return false;
  btkStart start = {.folder = folder,
                    .group = flags & BTK_PROCESS_GROUP ? btkGroup::Own : btkGroup::Ours};
  if (!(flags & BTK_PROCESS_NO_HANDLES)) start.streams = {true, input, output, errors};
  return btkStartLine(command, flags & BTK_PROCESS_SHELL, start, process, id);
}

// ---- Command lines

char* Process_ComspecCommand(const char* command) {
  const char* shell = win::getenv("COMSPEC");
  if (!shell) return nullptr;
  const std::string line =
      std::string(shell) + " /e:8196 /c" + (command ? std::string(" ") + command : "");
  auto* result = static_cast<char*>(btk_malloc(line.size() + 1));
  return result ? strcpy(result, line.c_str()) : nullptr;
}

char** Process_SplitCommandLine(char* line, int32_t* count) {
  constexpr char kBlanks[] = " \t\n\v\f\r";
  if (!line) return nullptr;
  std::vector<char*> words;
  char* next = line;
  // Each word is moved towards the start of `line`, directly behind the previous word. `end` is the
  // end of the last word that was moved. A word never needs more room than it had in the line, so
  // no later word is overwritten.
  char* end = line;
  while (*(next += strspn(next, kBlanks))) {
    const char quote = *next == '"' || *next == '\'' ? *next++ : 0;
    const char quotes[] = {quote, 0};
    const size_t length = strcspn(next, quote ? quotes : kBlanks);
    const bool isLast = !next[length];
    words.push_back(end);
    memmove(end, next, length);
    next += length + (isLast ? 0 : 1);
    end += length;
    *end++ = 0;
    if (isLast) break;
  }
  auto** result = static_cast<char**>(btk_malloc((words.size() + 1) * sizeof(char*)));
  if (!result) return nullptr;
  std::copy(words.begin(), words.end(), result);
  if (count) *count = static_cast<int32_t>(words.size());
  return result;
}

void Process_NormalizeCommandLine(char* line) {
  std::u16string wide = plat::ToUtf16(line);
  strcpy(line, plat::ToUtf8(btk_cmdline_normalize(wide.data())).c_str());
}

// ---- This process

void Process_InstallStopHandler(void (*handler)(int32_t signal)) {
  constexpr int32_t kInterrupt = 2, kTermination = 15;
  sig_set_handler(kInterrupt, handler);
  sig_set_handler(kTermination, handler);
}

bool Process_PutEnv(const char* name, const char* value) {
  return btk_putenv((std::string(name) + "=" + value).c_str()) == 0;
}

// ---- Pipes and streams

bool Pipe_Create(Handle* writeEnd, Handle* readEnd, bool) {
  return win::CreatePipe(readEnd, writeEnd);
}

namespace {

bool hasOutput(Handle readEnd) {
  uint32_t waiting = 0;
  if (!win::PeekNamedPipe(readEnd, &waiting)) return win::GetLastError() == win::ERROR_PIPE_ENDED;
  return waiting > 0;
}

// Returns whether data from this handle has to be recorded, so that the program's run can be
// replayed later. That is so for pipes and devices, since in a replay nobody is at the other end. A
// replay has copies of the files that were read, and standard output is written normally.
bool isRecorded(Handle handle) {
  const int descriptor = btkSbFlags() ? win::DescriptorOf(handle) : -1;
  struct stat info;
  return descriptor >= 0 && descriptor != STDOUT_FILENO && descriptor != STDERR_FILENO &&
         fstat(descriptor, &info) == 0 && !S_ISREG(info.st_mode);
}

template <class Operation, class Fields>
void transfer(const char* name, Handle handle, const Operation& operation, const Fields& fields) {
  if (isRecorded(handle)) {
    btkSbCall(name, operation, fields);
  } else {
    operation();
  }
}

}  // namespace

bool Pipe_HasOutput(Handle readEnd) {
  bool result = false;
  btkSbCall(
      "Pipe_HasOutput", [&] { result = hasOutput(readEnd); },
      [&](btkSbRecord& record) { record.tag(result); });
  return result;
}
bool Pipe_WaitOutput(Handle readEnd, const btkTimeVal& timeOut) {
  bool result = false;
  btkSbCall(
      "Pipe_WaitOutput", [&] { result = isReady(readEnd, timeOut.ToWait()) && hasOutput(readEnd); },
      [&](btkSbRecord& record) { record.tag(result); });
  return result;
}

bool Pipe_CheckOutput() {
  btk_abort("PipeCheckOutput: NOT SUPPORTED", __func__, "zaderiv/baselib/baselibsrc/osapic",
            __LINE__);
  return true;
}
bool StdStream_CheckOutput() {
  btk_abort("StdStream_CheckOutput: NOT SUPPORTED", __func__, "zaderiv/baselib/baselibsrc/osapic",
            __LINE__);
  return true;
}

bool StdStream_HasConsoleKey(Handle console) { return win::HasConsoleKey(console); }
Handle StdStream_Input() { return win::GetStdHandle(win::STANDARD_INPUT); }
Handle StdStream_Output() { return win::GetStdHandle(win::STANDARD_OUTPUT); }
Handle StdStream_Error() { return win::GetStdHandle(win::STANDARD_ERROR); }

int64_t Handle_Read(Handle handle, void* buffer, uint32_t count) {
  int64_t result = -1;
  const auto read = [&] {
    uint32_t done = 0;
    const bool isRead = win::ReadFile(handle, buffer, count, &done);
    if (isRead || win::GetLastError() == win::ERROR_PIPE_ENDED) result = done;
  };
  transfer("Handle_Read", handle, read, [&](btkSbRecord& record) {
    size_t size = std::max<int64_t>(result, 0);
    record.number(result);
    record.optionalBytes(buffer, &size, count);
    record.errors();
  });
  return result;
}
int64_t Handle_Write(Handle handle, const void* buffer, uint32_t count) {
  int64_t result = -1;
  const auto write = [&] {
    uint32_t done = 0;
    if (win::WriteFile(handle, buffer, count, &done)) result = done;
  };
  transfer("Handle_Write", handle, write, [&](btkSbRecord& record) {
    record.number(result);
    record.errors();
  });
  return result;
}

// This only duplicates the handle. Nothing has to be marked as inheritable, because a child process
// is given its streams explicitly.
bool Handle_MakeInheritable(Handle* duplicate, Handle handle) {
  *duplicate = handle;
  if (handle == win::INVALID_HANDLE || handle == win::THIS_THREAD) return false;
  const Handle made = win::DuplicateHandle(handle);
  if (made == win::NO_HANDLE) return false;
  *duplicate = made;
  return true;
}
bool Handle_Close(Handle handle) { return win::CloseHandle(handle); }

// ---- Events

Handle Event_Create(bool isSet) { return win::CreateEvent(true, isSet); }
bool Event_Set(Handle event) { return btk_event_set(event); }
bool Event_Reset(Handle event) { return btk_event_reset(event); }
bool Event_Close(Handle event) { return win::CloseHandle(event); }
bool Event_IsSet(Handle event) { return btk_event_timedwait(event, 0) == BTK_E_OK; }
bool Event_Wait(Handle event, double seconds) {
  const btkTimeVal limit = seconds < 0 ? btkTimeVal::Infinite() : btkTimeVal(seconds);
  return btk_event_timedwait(event, limit) == BTK_E_OK;
}

// ---- Threads with an exit code

Handle CreateStrictThread(win::ThreadFunction function, void* argument) {
  Handle thread;
  return btkSbCreateThread(function, argument, &thread) ? thread : win::INVALID_HANDLE;
}

void WaitStrictThread(Handle thread, uint32_t* code) { JoinStrictThread(thread, code, true); }
bool CheckStrictThread(Handle thread, uint32_t* code) {
  return JoinStrictThread(thread, code, false);
}
bool JoinStrictThread(Handle thread, uint32_t* code, bool wait) {
  if (wait) {
    btkSbThreadSync("thread_wait");
  } else if (!Process_HasExited(thread)) {
    return false;
  }
  if (!isReady(thread, win::FOREVER)) return false;  // a replay hasn't waited for it above
  if (code) win::GetExitCodeThread(thread, code);
  return true;
}
bool StrictThreadEnded(Handle thread) { return Process_HasExited(thread); }

void FreeStrictThread(Handle thread) {
  if (!Process_Wait(thread, nullptr, false, true)) {
    printf("FreeStrictThread: warning pid leak\n");
  }
}
