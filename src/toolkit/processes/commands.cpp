/*
 * Runs commands given as text, directly or through the shell, and tells whether they started or
 * what they returned. The launchers with a `wait` argument go through `run`, which starts the line
 * and lets `finish` turn the outcome into a result and a status. The functions that take a format
 * first build and check their text, and start nothing when it is refused. The hooks are global
 * pointers shared by all callers, and a `Hooks` object on the stack calls them around a launch.
 */
#include "toolkit/processes/commands.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "platform/plat/env.h"
#include "platform/plat/path.h"
#include "platform/plat/process.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "platform/win/handle.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/processes/spawn.h"
#include "toolkit/processes/start.h"
#include "toolkit/report/formatted.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/report/switches.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/named_functions.h"

namespace {

constexpr size_t kCommandRoom = 2048;
constexpr int32_t kTraceCommands = 98765;  // a run mode

btkCommandHook startHook = nullptr;
btkCommandHook endHook = nullptr;
btkEventHook eventHook = nullptr;

// Calls the function of btk_set_command_start_hook when it is created, before a program is started,
// and that of btk_set_command_end_hook when it is destroyed. So both are called even if the program
// can't be started.
class Hooks {
 public:
  Hooks() { call(startHook); }
  ~Hooks() { call(endHook); }
  // A copy would call the end hook a second time, without a start hook before it.
  Hooks(const Hooks&) = delete;

 private:
  static void call(btkCommandHook hook) {
    if (hook) hook();
  }
};

// Does what follows after starting a program. With `wait`, waits for its end and stores its exit
// code in `status`. Without `wait`, stores 1 there if the program was started, else 0. Returns 1 if
// it was started, else 0. `status` may be null.
int32_t finish(bool started, win::Handle process, bool wait, int32_t* status) {
  // The exit code replaces this value only after a successful wait. If Process_Wait fails,
  // `status` keeps the 1 of a started program.
  if (status) *status = started;
  if (!started) return 0;
  uint32_t code = 0;
  if (wait && Process_Wait(process, &code, true, false) && status) {
    *status = static_cast<int32_t>(code);
  }
  // The handle is closed here whether or not there was a wait, so callers must not use it after
  // this function.
  win::CloseHandle(process);
  return 1;
}

// Returns the length of the program's path at the start of a command. The path may contain blanks.
// Returns 0 if there is no such program.
size_t pathLength(const std::string& command) {
  for (size_t end = 0; end < command.size();) {
    // Tries each prefix that ends at a blank, the shortest first, and at last the whole command.
    // For "/opt/my tool x" it tests "/opt/my", then "/opt/my tool", and returns 12 if that is a
    // program. Searching from `end + 1` makes each round move on and keeps the first prefix from
    // being empty.
    end = std::min(command.find(' ', end + 1), command.size());
    if (btk_is_executable_file(command.substr(0, end).c_str())) return end;
  }
  return 0;
}

std::string quotedPath(const std::string& command) {
  // Without a blank there is nothing to quote. A command with quotes anywhere is left as the
  // caller quoted it, since a second pair would break up the first.
  if (command.find(' ') == command.npos || command.find('"') != command.npos) return command;
  const size_t length = pathLength(command);
  return length ? '"' + command.substr(0, length) + '"' + command.substr(length) : command;
}

// Prepares a command for the shell: puts the path of the program into single quotes, where the
// shell expands nothing, because a folder can be named "$(anything)". The rest of the command is
// left for the shell to interpret.
std::string forShell(const std::string& command) {
  std::string path = command.substr(0, pathLength(command));
  size_t rest = path.size();
  // A path that is already in double quotes is taken out of them, to be quoted anew. In "/opt/my
  // tool" x, with the quotes, the closing one is at 13, so `rest` is 14 and the remaining text is
  // the blank and the x.
  if (const size_t end = command.find('"', 1); command.starts_with('"') && end != command.npos) {
    path = command.substr(1, end - 1);
    rest = end + 1;
    if (!btk_is_executable_file(path.c_str())) return command;
  }
  // Commands such as "exit 3" or "sh -c true" name no path with a slash, so the shell gets them
  // unchanged and finds them itself.
  if (path.empty()) return command;
  std::string quoted = "'";
  for (const char unit : plat::LinuxPath(path.c_str())) {
    // Nothing can be escaped inside single quotes, so a quote in the path ends the quoted part,
    // adds an escaped quote and opens a new part: it's becomes 'it'\''s'.
    quoted += unit == '\'' ? "'\\''" : std::string(1, unit);
  }
  return quoted + "'" + command.substr(rest);
}

bool startLine(const char* command, bool byShell, const btkStart& start, win::Handle* process) {
  // The text that forShell returns is a temporary, which lives until btkStartLine has returned.
  // Its pointer must not be kept longer.
  return btkStartLine(byShell ? forShell(command).c_str() : command, byShell, start, process,
                      nullptr);
}

int32_t run(const char* command, bool wait, bool byShell, bool inTemp, int32_t* status) {
  const std::string folder = inTemp ? plat::TempFolder() : "";
  win::Handle process = win::NO_HANDLE;
  const bool started = startLine(command, byShell, {.folder = folder.c_str()}, &process);
  return finish(started, process, wait, status);
}

char* copyOf(const std::string& text) {
  auto* copy = static_cast<char*>(getmem(static_cast<uint32_t>(text.size() + 1)));
  return copy ? strcpy(copy, text.c_str()) : nullptr;
}

// Returns the command `text`, which was made from `format`. Reports an error and returns null if
// the format is invalid or the command is too long: running only a part of a command could do harm.
// `routine` is the function's name for the error message.
const char* commandOf(const char* routine, const char* format,
                      const std::optional<std::string>& text) {
  if (!text || !btk_is_format(format)) {
    msg_fatal(routine, "bad format %s", format);
  } else if (text->size() >= kCommandRoom) {
    // The limit leaves a place for the terminating zero: 2047 bytes pass, 2048 are refused.
    msg_fatal(routine, "resulting command string too long");
  } else {
    // The pointer leads into the caller's `text` and is valid only as long as that is.
    return text->c_str();
  }
  return nullptr;
}

}  // namespace

// ---- Launchers

int32_t btk_run_process(const char* command, bool wait, bool byShell, bool inTemp,
                        int32_t* status) {
  const Hooks hooks;
  // For the shell the command stays as it is, because startLine puts the path into single quotes.
  // A direct start gets double quotes around a path with blanks instead.
  return run(byShell ? command : quotedPath(command).c_str(), wait, byShell, inTemp, status);
}

int32_t btk_run_program(const char* program, const char* arguments, bool wait, bool byShell,
                        bool inTemp, int32_t* status) {
  const Hooks hooks;
  if (program && byShell) {
    // Nothing is started here, but both hooks are still called, because `hooks` already exists.
    if (status) *status = -2;
    return 0;
  }
  // The name is always put in quotes, so "sh" with the arguments -c true gives "sh" -c true.
  // Without a name, `arguments` is the whole command and its path is searched for.
  const std::string command =
      program ? "\"" + std::string(program) + "\" " + arguments : quotedPath(arguments);
  const int32_t started = run(command.c_str(), wait, byShell, inTemp, status);
  // Replaces the 0 that `finish` stored. The error is read before `hooks` is destroyed, so the end
  // hook can't change it first.
  if (!started && status) *status = static_cast<int32_t>(win::GetLastError());
  return started;
}

int32_t btk_run_command_shell(const char* command, bool wait, bool byShell) {
  const Hooks hooks;
  return run(command, wait, byShell, false, nullptr);
}

// In spite of its name, this needs no batch file: the shell accepts a command of any length and
// inherits this process's environment.
int32_t btk_run_via_temp_batch(const char* command, int32_t* code) {
  return run(command, true, true, false, code);
}

int32_t btk_run_detached(const char* command, bool byShell, bool inTemp) {
  const std::string folder = inTemp ? plat::TempFolder() : "";
  // No handle is asked for, so the caller can't wait for this program or learn its exit code.
  return startLine(command, byShell, {.folder = folder.c_str(), .group = btkGroup::Own}, nullptr);
}

win::Handle btk_run_detached_handle(const char* command, bool byShell) {
  win::Handle process = win::NO_HANDLE;
  // The result isn't checked, because `process` already holds NO_HANDLE for a failure. After a
  // successful start the handle is left open for the caller.
  startLine(command, byShell, {.group = btkGroup::Own}, &process);
  return process;
}

// Returns the new hook, not the one it replaces, so the result can't be used to restore an earlier
// hook.
btkCommandHook btk_set_command_start_hook(btkCommandHook hook) { return startHook = hook; }
btkCommandHook btk_set_command_end_hook(btkCommandHook hook) { return endHook = hook; }

btkEventHook btk_set_event_hook(btkEventHook hook) { return eventHook = hook; }
void btk_call_event_hook(void* a, void* b, void* c, void* d, void* e, void* f, void* g, void* h,
                         void* i, void* j) {
  if (eventHook) eventHook(a, b, c, d, e, f, g, h, i, j);
}

// ---- Commands

int32_t zem_run_command(const char* command, int32_t mode, int32_t* status) {
  const Hooks hooks;
  const std::string line = forShell(command);
  int32_t result = 0;
  if (mode == BTK_COMMAND_BACKGROUND) {
    // Passes the original command, not `line`, because startLine prepares it for the shell itself.
    // The hooks of this function stand around the start, since btk_run_detached calls none.
    result = btk_run_detached(command, true, false) ? 0 : -1;
  } else if (mode != BTK_COMMAND_APPLICATION || !uit_system_call(line.c_str(), &result)) {
    result = btk_system(line.c_str());
  }
  // Reduces all negative results to one value, so callers need to compare with -1 only. This holds
  // for results of the application's function as well.
  if (result < 0) result = -1;
  if (status) *status = result;
  return result;
}

int32_t zem_exec_command(int32_t mode, const char* format, ...) {
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  return command ? zem_run_command(command, mode, nullptr) : -1;
}

int32_t zem_system_call(int32_t* status, int32_t mode, const char* format, ...) {
  constexpr int32_t kFailed = 100;
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  // A refused command counts as -1. So "exit 7" gives a `status` of 7 and a refused one -1, while
  // both return 100.
  const int32_t result = command ? zem_run_command(command, mode, nullptr) : -1;
  if (status) *status = result;
  return result == 0 ? 0 : kFailed;
}

int32_t Dcl_com(const char* command) {
  if (get_run_mode() == kTraceCommands) printf("Dcl_com:  %s\n", command);
  // The command is passed as an argument and not as the format, so percent signs in it keep their
  // meaning for the shell.
  return zem_exec_command(BTK_COMMAND_WAIT, "%s", command);
}

int32_t uit_system_call(const char* command, int32_t* status) {
  constexpr int32_t kNoApplication = 1;
  if (get_input_mode() == kNoApplication || !zem_is_bound("uit_system_call")) return 0;
  using SystemCall = int32_t(const char* command);
  // The name is bound to a function of unknown type. Whoever binds it must use exactly this
  // signature, or the call is undefined.
  const int32_t result = reinterpret_cast<SystemCall*>(zem_call("uit_system_call"))(command);
  if (status) *status = result;
  return 1;
}

int32_t zem_exec_command_new(bool wait, const char* format, ...) {
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  // The exit code is dropped here. A caller that needs it has to use the overload with `status`.
  return command ? btk_run_command_shell(command, wait, true) : -1;
}

int32_t zem_exec_command_new(bool wait, bool byShell, bool inTemp, int32_t* status,
                             const char* format, ...) {
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  // When `wait` is set, `byShell` has no effect and the program is started directly. If the
  // command is refused, `status` isn't written.
  return command ? btk_run_process(command, wait, byShell && !wait, inTemp, status) : -1;
}

int32_t zem_exec_background_shell(const char* format, ...) {
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  return command && btk_run_detached(command, true, false);
}

int32_t zem_start_background_process(const char* format, ...) {
  BTK_FORMATTED(text);
  const char* const command = commandOf(__func__, format, text);
  return command && btk_run_detached(command, false, true);
}

int32_t zem_spawn_for_version_check(const char* program, const char* const* arguments) {
  std::vector<std::string> words = {program};
  // The words are handed over separately, so quotes around the name would count as part of it. One
  // is removed at each end, if present.
  if (words[0].starts_with('"')) words[0].erase(0, 1);
  if (words[0].ends_with('"')) words[0].pop_back();
  for (; arguments && *arguments; arguments++) words.emplace_back(*arguments);

  const Hooks hooks;
  win::Handle process = win::NO_HANDLE;
  if (!btkStartWords(words, {.group = btkGroup::OwnUnlessAtTerminal}, &process, nullptr)) {
    fprintf(stderr, "zem_spawn_for_version_check() : SPAWN FAILED: %s\n",
            win::ErrorText(win::GetLastError()).c_str());
    return -1;
  }
  uint32_t code = 0;
  Process_Wait(process, &code, true, true);
  if (code != 0) {
    fprintf(stderr, "zem_spawn_for_version_check() : SPAWNED PROCESS DID NOT EXIT NORMALLY\n");
  }
  return 0;
}

int32_t btk_spawn_command_line(const char* line) {
  // The splitter takes a writable text, so it gets a copy of `line`.
  std::string text = line;
  int32_t count = 0;
  char** words = Process_SplitCommandLine(text.data(), &count);
  // The remaining words serve as the argument list, whose end is found by its null pointer. An
  // empty line has no first word and gives -1.
  const int32_t result = count > 0 ? zem_spawn_for_version_check(words[0], words + 1) : -1;
  btk_free(words);
  return result;
}

int btk_run_configured_command() { return -1; }

int32_t Shell_Open(const char* document) {
  if (!document || !*document) return 1;
  std::string target = document;
  // A text that starts with a dash could be read as an option by xdg-open, so it is never passed
  // on as an address but looked up as a file.
  const bool isAddress = target[0] != '-' && target.find("://") != target.npos;
  if (!isAddress) {
    const plat::Disk& disk = btk_disk();
    target = disk.realPath(disk.existingPath(document).c_str());
    if (target.empty()) return 1;
  }
  const char* const arguments[] = {target.c_str(), nullptr};
  const btkStatus status = btk_process_spawn_argv(nullptr, nullptr, "xdg-open", arguments, nullptr,
                                                  nullptr, {}, {}, {}, 0);
  return status == BTK_E_OK ? 0 : 1;
}

// ---- Texts of commands

char* btk_quote_command_path(const char* command) { return copyOf(quotedPath(command)); }

char* btk_quote_if_blank(const char* text) {
  // Only the plain blank counts, not a tab. Unlike btk_quote_command_path, this quotes the whole
  // text and needs no existing program.
  const bool needsQuotes = strchr(text, ' ') && !strchr(text, '"');
  return copyOf(needsQuotes ? "\"" + std::string(text) + "\"" : text);
}

bool btk_is_executable_file(const char* path) {
  const std::string name = plat::LinuxPath(path);
  // A bare name such as "sh" gives false even if a program of that name is installed. So
  // pathLength accepts only paths with a slash.
  return name.find('/') != name.npos && !plat::FindProgram(name).empty();
}

void btk_expand_percent_variables(const char* text, btkString* result) {
  std::string expanded;
  while (const char* start = strchr(text, '%')) {
    const char* end = strchr(start + 1, '%');
    // A single percent sign is ordinary text, as in "100%".
    if (!end) break;
    const std::string name(start + 1, end);
    const char* value = btk_getenv(name.c_str());
    // An unknown name is copied with both its signs, and the search goes on after the second. In
    // "50% of %HOME%" the first pair encloses " of ", so HOME has only one sign left and stays as
    // it is.
    expanded.append(text, start).append(value ? value : "%" + name + "%");
    text = end + 1;
  }
  *result = (expanded + text).c_str();
}

int32_t btk_split_command_line(const char* line, char* (&words)[BTK_COMMAND_WORDS],
                               char (&buffer)[BTK_COMMAND_ROOM]) {
  size_t count = 0;
  // Set before the length is checked, so the list is valid and empty even if the line is refused.
  words[0] = nullptr;
  if (strlen(line) >= sizeof(buffer)) return -1;
  strcpy(buffer, line);
  char* rest = nullptr;
  for (char* word = strtok_r(buffer, " ", &rest); word; word = strtok_r(nullptr, " ", &rest)) {
    // The last place is kept for the null pointer, so 31 words fit. At the 32nd, the first 31 are
    // already in `words`, still ended by null.
    if (count + 1 == BTK_COMMAND_WORDS) return -1;
    words[count++] = word;
    words[count] = nullptr;
  }
  return 0;
}
