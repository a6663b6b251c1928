#include <unistd.h>

#include <cerrno>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/lasting.h"
#include "platform/plat/path.h"
#include "platform/plat/pipe_signal.h"
#include "platform/plat/process.h"
#include "platform/win/crt.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/texts.h"
#include "platform/win/variables.h"
#include "platform/win/wait.h"

namespace win {
namespace {

using Words = std::vector<std::string>;

template <class Character>
Words listOf(const Character* const* texts) {
  Words list;
  for (; texts && *texts; texts++) list.push_back(narrowOf(*texts));
  return list;
}

struct Command {
  std::string program;
  Words words;  // the first word is the name that the program sees as its own
};

template <class Character>
Command commandOf(const Character* program, const Character* const* arguments, bool alongPath) {
  Command command = {plat::LinuxPath(narrowOf(program)), listOf(arguments)};
  if (command.words.empty()) command.words.emplace_back();
  if (!alongPath && command.program.find('/') == std::string::npos) {
    command.program.insert(0, "./");
  }
  return command;
}

std::vector<char*> pointersTo(Words* words) {
  std::vector<char*> pointers;
  for (std::string& word : *words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  return pointers;
}

// Replaces the program in this process by another one, like execve(). Doesn't return on success;
// returns -1 on failure.
template <class Character>
int64_t turnInto(Command command, const Character* const* environment) {
  Words variables = environment ? listOf(environment) : plat::Environment();
  for (std::string& variable : variables) {
    if (environment) variable = linuxVariable(variable);
  }
  ::execve(plat::FindProgram(command.program).c_str(), pointersTo(&command.words).data(),
           pointersTo(&variables).data());
  return -1;
}

template <class Character>
int64_t start(int mode, const Command& command, const Character* const* environment) {
  if (mode == SPAWN_IN_PLACE) return turnInto(command, environment);
  const Words variables = listOf(environment);
  const StartupInfo startup = {.program = command.program.c_str()};
  ProcessInformation child;
  if (!CreateProcessOf(command.words, 0, environment ? &variables : nullptr, nullptr, &startup,
                       &child)) {
    return -1;
  }
  if (mode != SPAWN_AND_WAIT) return static_cast<int64_t>(child.process);
  uint32_t code = 0;
  WaitForSingleObject(child.process, FOREVER);
  const bool known = GetExitCodeProcess(child.process, &code);
  CloseHandle(child.process);
  return known ? int64_t{code} : -1;
}

constexpr const char* const* kOwn = nullptr;  // stands for the environment of this process
constexpr const char16_t* const* kOwnWide = nullptr;

// ---- Commands at the other end of a stream

struct Commands {
  std::mutex lock;
  std::map<FILE*, plat::Child> running;
};

plat::Lasting<Commands> commands;

struct CommandInput {
  int descriptor;
  pid_t owner = getpid();
};

// Writes to the input of a command that popen has started. Returns the number of bytes written, or
// 0 on failure. If the command has ended, SIGPIPE doesn't end this process. Always fails in a
// forked child, since the buffered bytes may be its parent's.
ssize_t writeToCommand(void* cookie, const char* bytes, size_t count) {
  const auto* const input = static_cast<const CommandInput*>(cookie);
  if (input->owner != getpid()) {
    errno = EBADF;
    return 0;
  }
  const plat::PipeSignalHeld held;
  size_t written;
  plat::WriteAll(input->descriptor, {bytes, count}, &written);
  return static_cast<ssize_t>(written);
}
int closeCommand(void* cookie) {
  const std::unique_ptr<CommandInput> input(static_cast<CommandInput*>(cookie));
  return ::close(input->descriptor);
}

FILE* streamTo(int descriptor) {
  auto input = std::make_unique<CommandInput>(CommandInput{descriptor});
  FILE* const stream =
      fopencookie(input.get(), "w", {nullptr, writeToCommand, nullptr, closeCommand});
  if (stream) static_cast<void>(input.release());
  return stream;
}

}  // namespace

// ---- Run by the shell

int system(const char* command) {
  if (!command) return 1;  // tells the caller that a shell exists
  return static_cast<int>(start(SPAWN_AND_WAIT, {"/bin/sh", {"sh", "-c", command}}, kOwn));
}
int wsystem(const char16_t* command) {
  return system(command ? narrowOf(command).c_str() : nullptr);
}

FILE* popen(const char* command, const char* mode) {
  const bool reads = narrowOf(mode).starts_with('r');
  plat::Child child;
  if (!plat::Start({"/bin/sh", "-c", narrowOf(command)},
                   reads ? plat::CHILD_OUTPUT : plat::CHILD_INPUT, &child,
                   {.ownGroup = false, .keepsStatus = plat::HostDropsStatus()})) {
    return nullptr;
  }
  FILE* stream = reads ? ::fdopen(child.output, "r") : streamTo(child.input);
  if (!stream) {
    plat::ClosePipes(&child);
    plat::Wait(child, -1);
    return nullptr;
  }
  const std::lock_guard guard(commands->lock);
  commands->running[stream] = child;
  return stream;
}
FILE* wpopen(const char16_t* command, const char16_t* mode) {
  return popen(narrowOf(command).c_str(), narrowOf(mode).c_str());
}

int pclose(FILE* stream) {
  plat::Child child;
  {
    const std::lock_guard guard(commands->lock);
    const auto known = commands->running.find(stream);
    if (known == commands->running.end()) {
      errno = EINVAL;
      return -1;
    }
    child = known->second;
    commands->running.erase(known);
  }
  ::fclose(stream);
  child.input = child.output = -1;  // closed together with the stream
  const int status = plat::Wait(child, -1);
  plat::ClosePipes(&child);
  return status == plat::STATUS_LOST ? -1 : status;
}

// ---- In the place of this process

int64_t execv(const char* program, const char* const* arguments) {
  return turnInto(commandOf(program, arguments, false), kOwn);
}
int64_t execvp(const char* program, const char* const* arguments) {
  return turnInto(commandOf(program, arguments, true), kOwn);
}
int64_t execve(const char* program, const char* const* arguments, const char* const* environment) {
  return turnInto(commandOf(program, arguments, false), environment);
}
int64_t execvpe(const char* program, const char* const* arguments, const char* const* environment) {
  return turnInto(commandOf(program, arguments, true), environment);
}
int64_t wexecv(const char16_t* program, const char16_t* const* arguments) {
  return turnInto(commandOf(program, arguments, false), kOwnWide);
}
int64_t wexecvp(const char16_t* program, const char16_t* const* arguments) {
  return turnInto(commandOf(program, arguments, true), kOwnWide);
}
int64_t wexecve(const char16_t* program, const char16_t* const* arguments,
                const char16_t* const* environment) {
  return turnInto(commandOf(program, arguments, false), environment);
}
int64_t wexecvpe(const char16_t* program, const char16_t* const* arguments,
                 const char16_t* const* environment) {
  return turnInto(commandOf(program, arguments, true), environment);
}

// ---- Beside this process

int64_t spawnv(int mode, const char* program, const char* const* arguments) {
  return start(mode, commandOf(program, arguments, false), kOwn);
}
int64_t spawnvp(int mode, const char* program, const char* const* arguments) {
  return start(mode, commandOf(program, arguments, true), kOwn);
}
int64_t spawnve(int mode, const char* program, const char* const* arguments,
                const char* const* environment) {
  return start(mode, commandOf(program, arguments, false), environment);
}
int64_t spawnvpe(int mode, const char* program, const char* const* arguments,
                 const char* const* environment) {
  return start(mode, commandOf(program, arguments, true), environment);
}
int64_t wspawnv(int mode, const char16_t* program, const char16_t* const* arguments) {
  return start(mode, commandOf(program, arguments, false), kOwnWide);
}
int64_t wspawnvp(int mode, const char16_t* program, const char16_t* const* arguments) {
  return start(mode, commandOf(program, arguments, true), kOwnWide);
}
int64_t wspawnve(int mode, const char16_t* program, const char16_t* const* arguments,
                 const char16_t* const* environment) {
  return start(mode, commandOf(program, arguments, false), environment);
}
int64_t wspawnvpe(int mode, const char16_t* program, const char16_t* const* arguments,
                  const char16_t* const* environment) {
  return start(mode, commandOf(program, arguments, true), environment);
}

}  // namespace win
